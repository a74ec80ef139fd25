#include "foundation/singleton.h"

#include "game_test.h"

namespace {
struct Clock : SingletonBase<Clock> {
    static inline std::string life;
    static inline bool broken = false;
    int hour = 0;
    void onCreate() override {
        life += "made ";
        if (broken) throw InvalidOperation("no battery");
        hour = 12;
    }
    void OnDestory() override { life += "gone "; }
};
struct Radio : SingletonScriptBehaviour<Radio> {};
}  // namespace

class SingletonTest : public GameTest {
   protected:
    void SetUp() override { Clock::life.clear(); }
};

TEST_F(SingletonTest, IsMadeOnFirstUseAndAnewAfterItsEnd) {
    Clock::DoDestroyInstance();  // there is none yet
    EXPECT_EQ(Clock::TryGetInstance(), nullptr);
    Clock& first = Clock::GetInstance();
    first.hour = 3;
    Clock::DoDestroyInstance();
    EXPECT_EQ(Clock::TryGetInstance(), nullptr);
    EXPECT_EQ(first.hour, 3);  // its methods may still be running: the memory goes with the frame
    EXPECT_EQ(Clock::GetInstance().hour, 12);
    EXPECT_EQ(Clock::life, "made gone made ");
}

TEST_F(SingletonTest, OneThatFailedToBeginStays) {
    Clock::broken = true;
    EXPECT_THROW(Clock::GetInstance(), InvalidOperation);
    Clock::broken = false;
    EXPECT_EQ(Clock::GetInstance().hour, 0);
    EXPECT_EQ(Clock::life, "made ");
}

TEST_F(SingletonTest, AComponentStandsOnTheGlobalObjectUnlessASceneBringsIt) {
    SceneObject& scene = SceneObject::create("from a scene");
    Radio& brought = scene.add<Radio>();
    SceneObject::create("second").add<Radio>();
    EXPECT_EQ(&Radio::GetInstance(), &brought);
    scene.destroy();
    frames(1);
    EXPECT_EQ(Radio::TryGetInstance(), nullptr);
    EXPECT_EQ(&Radio::GetInstance().object(), Global::GlobalObj());

    loop().destroyScene();
    frames(1);
    EXPECT_NE(Radio::TryGetInstance(), nullptr);
    Radio::DoDestroyInstance();
    EXPECT_EQ(Radio::TryGetInstance(), nullptr);
    EXPECT_NE(&Radio::GetInstance(), nullptr);  // a new one, while the old one waits for the end of the frame
    frames(1);
    EXPECT_NE(Radio::TryGetInstance(), nullptr);
}
