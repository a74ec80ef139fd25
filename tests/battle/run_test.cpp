#include "battle/battle_test.h"
#include "flow/scene_mgr.h"
#include "foundation/notify_mgr.h"
#include "platform/scene/collision.h"
#include "platform/scene/effect.h"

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
    arena.row<PositiveSkillConfig>({{"id", "10"}, {"type", typeId(EHeroSkillType::FeiJianShu)}, {"passive", "[20,21]"}, {"cd", "1"}});
    arena.row<SkillConfig>({{"id", "10"}});
    for (const char* id : {"20", "21", "22"}) {
        arena.row<PassiveSkillConfig>({{"id", id}, {"type", typeId(EPassiveSkillType::PassiveCommon)}, {"posiveskills", "[10]"}});
        arena.row<SkillConfig>({{"id", id}, {"passive", "1"}});
    }
    LogicHero& hero = arena.hero();
    for (const int32_t id : {20, 10, 21, 21, 22}) hero.AddSkill(id);
    std::string seen;
    for (const auto& passive : game.mSkillBattleDataDict.at(10)->mPassiveLst) seen += std::to_string(passive->id) + "x" + std::to_string(passive->num) + " ";
    EXPECT_EQ(seen, "20x1 21x2 ");
}

/// What goes on, by who asked for a pause: the time of the run, the battle's clock, what is seen of bullets.
TEST_F(RunTest, PausesStopWhatTheySay) {
    arena.hero();
    Effect& flames = SceneObject::create("flames", MapMgr::GetInstance().mModel.get()).add<Effect>();
    const auto passes = [&](auto pause) {
        pause();
        const float time = game.mTime, clock = GameConsts::sTime, age = flames.age;
        frames(5, 0.1f);
        return std::string(game.mTime > time ? "time " : "") + (GameConsts::sTime > clock ? "clock " : "") + (flames.age > age ? "flames" : "");
    };
    EXPECT_EQ(passes([&] { game.PauseLogic(true); }), "time flames");
    EXPECT_EQ(passes([&] { game.SetPauseGame(true); }), "");
    EXPECT_EQ(passes([&] { game.ChangePauseGame(false); }), "");  // what the player stopped stays so
    EXPECT_EQ(passes([&] { game.SetPauseGame(false); }), "time clock flames");
    EXPECT_EQ(passes([&] { game.ChangePauseGame(true); }), "time ");
    EXPECT_EQ(passes([&] { game.ChangePauseGame(false); }), "time clock flames");
}

/// The game stands still and goes on: so do all motions, each at its own speed.
TEST_F(RunTest, WhoIsParalysedStaysSoAfterAPause) {
    arena.hero();
    LogicMonster &walks = arena.monster(1, {5, 0, 0}), &isParalysed = arena.monster(1, {-5, 0, 0});
    for (LogicMonster* monster : {&walks, &isParalysed}) monster->SetFloat(EAnimParametor::Speed, 1);
    frames(3, 0.1f);
    isParalysed.SetMaBi(true);
    const auto whoMoves = [&] {
        std::string seen;
        for (const LogicMonster* monster : {&walks, &isParalysed}) {
            const BoxFigure& figure = *monster->object().get<BoxFigure>();
            const float before = figure.phase;
            frames(1, 0.1f);
            seen += figure.phase == before ? '-' : '+';
        }
        return seen;
    };
    EXPECT_EQ(whoMoves(), "+-");
    game.SetPauseGame(true);
    EXPECT_EQ(whoMoves(), "--");
    game.SetPauseGame(false);
    EXPECT_EQ(whoMoves(), "+-");
}

/// A boss comes, the ground around him is poisoned from outside, and his fall wins the run.
TEST_F(RunTest, BossesBringPoisonAndTheEnd) {
    arena.row<MapPoisonousConfig>({{"id", "1"}, {"times", "[5,3]"}, {"radiuses", "[5,2]"}, {"interval", "1"}, {"hurtRadio", "0.1"}});
    arena.row<MapConfig>({{"id", "1"}, {"bosscount", "[3]"}, {"bosspercount", "[2]"}, {"bossmonsters", "[[2,99]]"}, {"poisonouses", "[1]"}});
    UnitMgr& units = UnitMgr::GetInstance();
    MapMgr::GetInstance().mMapCfg = MapConfig::GetInstance().GetConfigItem(1);
    units.mSpawner.initMapData(MapMgr::GetInstance().mMapCfg);
    LogicHero& hero = arena.hero();
    arena.monster(1, {5, 0, 5});
    for (int i = 0; i < 3; ++i) units.mSpawner.AddKill();
    EXPECT_TRUE(units.mSpawner.mInBoss);
    EXPECT_TRUE(units.mMonsterLst.empty());
    hero.SetPos({4, 0, 0});
    frames(5, 0.1f);
    EXPECT_EQ(countPerFrame(8, [&] { frames(9, 0.1f); return damageTaken(hero) / 100; }), "00000123");
    ASSERT_EQ(units.mMonsterLst.size(), 1);  // there is no monster 99, which counts as beaten
    int32_t hurt = 5000;
    units.GetBoss()->HandleHited(hurt, 0, EAttackType::Common, DamageNumber::Hit);
    frames(100, 0.1f);
    EXPECT_EQ(scene->ends, 1);
    EXPECT_EQ(units.mSpawner.mBossLst, std::vector{2});
    EXPECT_EQ(units.mSpawner.GetBossKillProgress(), "1/1");
    EXPECT_EQ(loop().time().scale, 1);
}

/// The crowd makes way for a boss, and the player leaves at once: nobody stays behind in a scene without a battle.
TEST_F(RunTest, NobodyOutlivesTheBattle) {
    arena.row<MapConfig>({{"id", "1"}, {"bosscount", "[3]"}, {"bosspercount", "[1]"}, {"bossmonsters", "[[2]]"}});
    MapMgr::GetInstance().mMapCfg = MapConfig::GetInstance().GetConfigItem(1);
    UnitMgr::GetInstance().mSpawner.initMapData(MapMgr::GetInstance().mMapCfg);
    arena.hero();
    arena.monster(1, {5, 0, 5});
    UnitMgr::GetInstance().mSpawner.BornBossMonsters();
    const Ref<Transform> model = MapMgr::GetInstance().mModel;
    GameMgr::GetInstance().ClearDatas();
    frames(1, 0.1f);
    EXPECT_TRUE(model->children().empty());
}

/// The bars and the hero look for a boss, not for what an event brought before him or for one that is falling.
TEST_F(RunTest, TheBossIsOneWhoFights) {
    UnitMgr& units = UnitMgr::GetInstance();
    EXPECT_EQ(units.GetBoss(), nullptr);
    LogicMonster& crowd = arena.monster(1, {5, 0, 0});
    EXPECT_EQ(units.GetBoss(), &crowd);
    LogicMonster &first = arena.monster(2, {0, 0, 5}), &second = arena.monster(2, {0, 0, -5});
    EXPECT_EQ(units.GetBoss(), &first);
    first.SetDie(true);
    EXPECT_EQ(units.GetBoss(), &second);
    second.SetDie(true);
    EXPECT_EQ(units.GetBoss(), &first);
}

/// One that no phase brought stops him only as long as he watches it fall; what it called falls with it.
TEST_F(RunTest, BossesMayComeByThemselves) {
    arena.row<MapConfig>({{"id", "1"}});
    UnitMgr::GetInstance().mSpawner.initMapData(MapConfig::GetInstance().GetConfigItem(1));
    arena.unit(4, "LogicSummonRvoMonster", "MonsterRender", "Monster");
    arena.row<MonsterConfig>({{"id", "3"}, {"modelId", "4"}, {"hp", "1000"}, {"radius", "0.4"}});
    LogicHero& hero = arena.hero();
    LogicMonster& boss = arena.monster(2, {5, 0, 5});
    LogicMonster& called = arena.monster(3, {5, 0, 8});
    called.SetDependMonster(&boss);
    frames(3, 0.1f);
    EXPECT_FALSE(called.Die());
    int32_t hurt = 5000;
    boss.HandleHited(hurt, 0, EAttackType::Common, DamageNumber::Hit);
    boss.HandleDie();  // before the other one is stepped
    frames(1, 0.1f);
    EXPECT_FALSE(hero.CanLogic());
    frames(60, 0.1f);
    EXPECT_TRUE(hero.CanLogic());
    EXPECT_FALSE(hero.Invincilbe());
    EXPECT_TRUE(UnitMgr::GetInstance().mMonsterLst.empty());
}

TEST_F(RunTest, HeroesSlideAlongWalls) {
    const float slant = std::sqrt(0.5f);
    const struct {
        Vec3 fromWall, way, moved;
    } cases[] = {
        {{-1, 0, 0}, {-1, 0, 0}, {-1, 0, 0}},
        {{-1, 0, 0}, {slant, 0, slant}, {0, 0, 1}},
        {{-1, 0, 0}, {slant, 0, -slant}, {0, 0, -1}},
        {{-1, 0, 0}, {1, 0, 0}, {0, 0, 1}},
        {{-slant, 0, slant}, {1, 0, 0}, {slant, 0, slant}},
    };
    LogicHero& hero = arena.hero();
    SceneObject& wall = SceneObject::create("wall");
    wall.layer = "Rock";
    wall.add<BoxCollider>().size = {40, 4, 1};
    for (const auto& [fromWall, way, moved] : cases) {
        wall.transform().setPosition(fromWall * -1);
        wall.transform().setRotation(Quat::lookRotation(fromWall));
        hero.SetPos({});
        hero.SetMoveDirect(way);
        hero.Move(0.5f);
        EXPECT_LT(length(hero.Pos() - moved * 0.5f), 0.01f) << way.x << " " << way.z << ": " << hero.Pos().x << " " << hero.Pos().z;
    }
}

TEST_F(RunTest, AHeroMayRiseAgain) {
    LogicHero& hero = arena.hero();
    const auto strike = [&] {
        int32_t hurt = 5000;
        hero.HandleHited(hurt, 0, EAttackType::Common, DamageNumber::Hit);
    };
    game.SetReviveTimes(1);
    hero.mResistDeathTimes = 1;
    hero.mResistRecoverHp = 0.5f;
    strike();
    EXPECT_EQ(hero.mData->HP(), 500);  // this one was resisted
    const auto revivals = count(GameEvent::OpenReviveUI);
    strike();
    frames(25, 0.1f);
    EXPECT_EQ(*revivals, 1);
    EXPECT_TRUE(game.mPauseGame);
    NotifyMgr::GetInstance().SendMsg(GameEvent::MajorRivive);
    EXPECT_EQ(hero.mData->HP(), 1000);
    EXPECT_FALSE(game.mPauseGame);
    strike();
    frames(25, 0.1f);
    EXPECT_EQ(scene->ends, 1);
    EXPECT_EQ(*revivals, 1);
}

/// Slots keep their numbers, and a skill that he gave up keeps its statistics.
TEST_F(RunTest, SkillsMayBeSwitched) {
    for (const char* id : {"10", "11", "12"}) {
        arena.row<PositiveSkillConfig>({{"id", id}, {"type", typeId(EHeroSkillType::FeiJianShu)}, {"cd", "10"}});
        arena.row<SkillConfig>({{"id", id}});
    }
    LogicHero& hero = arena.hero();
    hero.AddSkill(10);
    hero.AddSkill(11);
    EXPECT_FALSE(hero.SwitchSkill(12, 99));
    EXPECT_TRUE(hero.SwitchSkill(12, 10));
    EXPECT_EQ(hero.GetSkillByIndex(0)->mCfg->id, 11);
    EXPECT_EQ(hero.GetSkillByIndex(1)->mCfg->id, 12);
    EXPECT_EQ(hero.GetSkill(10), nullptr);
    EXPECT_FALSE(game.mSkillBattleDataDict.at(10)->mIsUsing);
    for (int32_t i = 0; i < 2; ++i) hero.GetSkillByIndex(i)->mCdTime = 5;
    hero.LessSkillCd(2, 1, EAttackType::Sword);
    EXPECT_EQ(hero.GetSkillByIndex(0)->mCdTime + hero.GetSkillByIndex(1)->mCdTime, 8);
    hero.LessSkillCd(2, 5, EAttackType::Ice);
    EXPECT_EQ(hero.GetSkillByIndex(0)->mCdTime + hero.GetSkillByIndex(1)->mCdTime, 8);
}

/// Each number that he begins with is a skill of its own, also the one that he has already. The dash is apart from them.
TEST_F(RunTest, HeroesBeginWithWhatIsNamed) {
    arena.row<HeroConfig>({{"id", "2"}, {"modelId", "1"}, {"dashSkill", "9"}});
    arena.row<PositiveSkillConfig>({{"id", "9"}, {"type", typeId(EHeroSkillType::Dash)}});
    arena.row<PositiveSkillConfig>({{"id", "10"}, {"type", typeId(EHeroSkillType::FeiJianShu)}, {"cd", "10"}});
    arena.row<SkillConfig>({{"id", "10"}});
    HeroData owned;
    owned.mId = 2;
    owned.mSkillId = 10;
    for (const auto& [attribute, value] : {std::pair(eAttr::Shield, 500), std::pair(eAttr::HpMax, 1000)}) {
        const auto data = std::make_shared<AttrData>();
        data->AttrType = attribute;
        data->AttrValue = value;
        owned.mAttrDict[attribute] = data;
    }
    game.mInitHeroSkills = {10};
    LogicHero& hero = *UnitMgr::GetInstance().AddMajor({}, owned);
    EXPECT_EQ(hero.mSkillDataLst.size(), 2);
    EXPECT_TRUE(hero.mDashSkill);
    EXPECT_EQ(hero.GetSkill(9), nullptr);
    EXPECT_EQ(hero.mData->mMaxExtraHP, 500);
    hero.mHeroData->HandleApplyAttrSkill(ESkillAttrType::ShieldMaxMult, 0.2f);
    EXPECT_EQ(hero.mData->mMaxExtraHP, 700);
}

/// The crowd is kept up to its number, as the last birth or kill left it: who goes otherwise leaves a gap. After a boss it
/// begins to grow whoever is still there.
TEST_F(RunTest, TheCrowdGrowsToItsNumber) {
    arena.row<MapConfig>({{"id", "1"}, {"killcount", "[99]"}, {"existmonsters", "[3]"}, {"detectinterval", "[0.05]"}, {"perBornCount", "[2]"},
                          {"normalcount", "[99]"}, {"normalmonsters", "[[1]]"}, {"bosscount", "[50]"}, {"bosspercount", "[1,1]"}, {"bossmonsters", "[[2]]"}});
    MapMgr::GetInstance().mMapCfg = MapConfig::GetInstance().GetConfigItem(1);
    UnitMgr& units = UnitMgr::GetInstance();
    units.mSpawner.initMapData(MapMgr::GetInstance().mMapCfg);
    arena.hero();
    units.mSpawner.SetInitMapFlag();
    const auto crowd = [&] { return units.mMonsterLst.size(); };
    EXPECT_EQ(countPerFrame(3, crowd), "233");
    units.RemoveEventMonster(*units.mMonsterLst[0]);
    EXPECT_EQ(countPerFrame(2, crowd), "22");
    units.RemoveMonster(*units.mMonsterLst[0], 0, EAttackType::Common);
    EXPECT_EQ(countPerFrame(2, crowd), "33");

    units.mSpawner.BornBossMonsters();
    frames(40, 0.1f);
    for (int i = 0; i < 4; ++i) arena.monster(1, {5, 0, 5});
    EXPECT_EQ(countPerFrame(2, crowd), "55");
    units.RemoveMonster(*units.GetBoss(), 0, EAttackType::Common);
    EXPECT_EQ(countPerFrame(3, crowd), "666");
}

/// It bites after the monsters' step: who sees a boss fall is safe from that moment on.
TEST_F(RunTest, PoisonSparesWhoWatches) {
    arena.row<MapPoisonousConfig>({{"id", "1"}, {"times", "[9]"}, {"radiuses", "[1]"}, {"interval", "0.1"}, {"hurtRadio", "0.1"}});
    MonsterSpawner& waves = UnitMgr::GetInstance().mSpawner;
    LogicHero& hero = arena.hero();
    LogicMonster& boss = arena.monster(2, {9, 0, 0});
    hero.SetPos({4, 0, 0});
    waves.mInBoss = true;
    waves.mPoisonourHandler.InitPoisonous(1);
    EXPECT_EQ(countPerFrame(2, [&] { return damageTaken(hero); }), "100200");
    boss.mData->SetHP(0);
    EXPECT_EQ(countPerFrame(2, [&] { return damageTaken(hero); }), "200200");
}
