#include "foundation/singleton.h"

#include "game_test.h"

namespace {
struct Clock : SingletonBase<Clock> {
    static inline std::string life;
    static inline bool broken = false;
    int hour = 0;
    void onCreate() override {
        life += "created ";
        if (broken) throw InvalidOperation("no battery");
        hour = 12;
    }
    void OnDestory() override { life += "destroyed "; }
};
struct Radio : SingletonScriptBehaviour<Radio> {};
}  // namespace

class SingletonTest : public GameTest {
   protected:
    void SetUp() override { Clock::life.clear(); }
};

TEST_F(SingletonTest, IsCreatedOnFirstUseAndAgainAfterDestruction) {
    Clock::DoDestroyInstance();  // nothing to destroy yet
    EXPECT_EQ(Clock::TryGetInstance(), nullptr);
    Clock& first = Clock::GetInstance();
    first.hour = 3;
    Clock::DoDestroyInstance();
    EXPECT_EQ(Clock::TryGetInstance(), nullptr);
    EXPECT_EQ(first.hour, 3);  // still valid until the end of the frame, because its methods may be running
    EXPECT_EQ(Clock::GetInstance().hour, 12);
    EXPECT_EQ(Clock::life, "created destroyed created ");
}

TEST_F(SingletonTest, StaysAfterAFailedOnCreate) {
    Clock::broken = true;
    EXPECT_THROW(Clock::GetInstance(), InvalidOperation);
    Clock::broken = false;
    EXPECT_EQ(Clock::GetInstance().hour, 0);
    EXPECT_EQ(Clock::life, "created ");
}

TEST_F(SingletonTest, ComponentIsOnTheGlobalObjectUnlessASceneHasIt) {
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
    // A new instance, although the old one exists until the end of the frame.
    EXPECT_NE(&Radio::GetInstance(), nullptr);
    frames(1);
    EXPECT_NE(Radio::TryGetInstance(), nullptr);
}
