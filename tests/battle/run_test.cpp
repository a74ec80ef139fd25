#include "battle/battle_test.h"
#include "flow/scene_mgr.h"
#include "foundation/notify_mgr.h"

/// A run and what it tells the scene that it belongs to.
class RunTest : public BattleTest {
   protected:
    struct Heard : SceneBase {
        int ends = 0;
        void onEvent(ESceneEvent id, const Args&) override { ends += id == ESceneEvent::EndDungeon; }
    };
    RunTest() { SceneMgr::GetInstance().mCurScene = scene; }
    /// How often an event comes from now on.
    std::shared_ptr<int> count(GameEvent event) {
        const auto times = std::make_shared<int>(0);
        NotifyMgr::GetInstance().OnMsg(event, [times](const Args&) { ++*times; }, &mListener, false);
        return times;
    }
    const std::shared_ptr<Heard> scene = std::make_shared<Heard>();
    GameMgr& game = GameMgr::GetInstance();

   private:
    Object mListener;
};

TEST_F(RunTest, EndsOnce) {
    arena.hero();
    game.SetReviveTimes(2);
    const auto revivals = count(GameEvent::OpenReviveUI);
    game.HandleMajorDie();
    EXPECT_EQ(*revivals, 1);
    game.FailGameOver();
    game.WinGameOver();
    game.FailGameOver();
    game.HandleMajorDie();  // his last motion was still on its way
    EXPECT_EQ(scene->ends, 1);
    EXPECT_EQ(*revivals, 1);
    EXPECT_EQ(game.mReviveTimes, 1);
}

/// What a skill was strengthened by stands in its statistics, whichever of the two came first.
TEST_F(RunTest, SkillsKnowWhatStrengthenedThem) {
    arena.row<PositiveSkillConfig>({{"id", "10"}, {"type", "4"}, {"passive", "[20,21]"}, {"cd", "1"}});
    arena.row<SkillConfig>({{"id", "10"}});
    for (const char* id : {"20", "21", "22"}) {
        arena.row<PassiveSkillConfig>({{"id", id}, {"type", "1"}, {"posiveskills", "[10]"}});
        arena.row<SkillConfig>({{"id", id}, {"passive", "1"}});
    }
    LogicHero& hero = arena.hero();
    for (const int32_t id : {20, 10, 21, 21, 22}) hero.AddSkill(id);
    std::string seen;
    for (const auto& passive : game.mSkillBattleDataDict.at(10)->mPassiveLst) seen += std::to_string(passive->id) + "x" + std::to_string(passive->num) + " ";
    EXPECT_EQ(seen, "20x1 21x2 ");
}
