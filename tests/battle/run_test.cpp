#include "battle/battle_test.h"
#include "flow/scene_mgr.h"
#include "foundation/notify_mgr.h"
#include "platform/scene/collision.h"
#include "platform/scene/effect.h"

/// Tests of a whole run. Counts how often the run reports its end to the scene.
class RunTest : public BattleTest {
   protected:
    struct Heard : SceneBase {
        int ends = 0;
        void onEvent(ESceneEvent id, const Args&) override { ends += id == ESceneEvent::EndDungeon; }
    };
    RunTest() { SceneMgr::GetInstance().mCurScene = scene; }
    /// Returns a counter of an event, starting at 0.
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
    battle.hero();
    game.SetReviveTimes(2);
    const auto revivals = count(GameEvent::OpenReviveUI);
    game.HandleMajorDie();
    EXPECT_EQ(*revivals, 1);
    game.FailGameOver();
    game.WinGameOver();
    game.FailGameOver();
    game.HandleMajorDie();  // as if the hero's death animation had ended late
    EXPECT_EQ(scene->ends, 1);
    EXPECT_EQ(*revivals, 1);
    EXPECT_EQ(game.mReviveTimes, 1);
}

/// Closing the game gives up the run.
TEST_F(RunTest, EndsWithTheProgram) {
    battle.hero();
    game.onAppQuit();
    EXPECT_EQ(scene->ends, 1);
}
TEST_F(RunTest, StaysOpenIfTheProgramEndsWhileItLoads) {
    game.onAppQuit();
    EXPECT_EQ(scene->ends, 0);
}

/// The statistics of a skill list its upgrades, whether they were learned before or after the skill.
TEST_F(RunTest, SkillStatisticsListUpgrades) {
    battle.row<PositiveSkillConfig>({{"id", 10}, {"type", EHeroSkillType::FeiJianShu}, {"passive", "[20,21]"},
                                     {"cd", 1}});
    battle.row<SkillConfig>({{"id", 10}});
    for (const char* id : {"20", "21", "22"}) {
        battle.row<PassiveSkillConfig>({{"id", id}, {"type", EPassiveSkillType::PassiveCommon},
                                        {"posiveskills", "[10]"}});
        battle.row<SkillConfig>({{"id", id}, {"passive", 1}});
    }
    LogicHero& hero = battle.hero();
    for (const int32_t id : {20, 10, 21, 21, 22}) hero.AddSkill(id);
    std::string upgrades;
    for (const auto& passive : game.mSkillBattleDataDict.at(10)->mPassiveLst)
        upgrades += std::to_string(passive->id) + "x" + std::to_string(passive->num) + " ";
    EXPECT_EQ(upgrades, "20x1 21x2 ");
}

/// Each kind of pause stops different clocks: the time of the run, the battle's clock, and the animations of bullets.
TEST_F(RunTest, EachPauseStopsItsOwnClocks) {
    battle.hero();
    Effect& flames = SceneObject::create("flames", MapMgr::GetInstance().mModel.get()).add<Effect>();
    const auto runningClocks = [&](auto pause) {
        pause();
        const double time = game.mTime, clock = GameConsts::sTime;
        const float age = flames.progress;
        frames(5, 0.1f);
        return std::string(game.mTime > time ? "time " : "") + (GameConsts::sTime > clock ? "clock " : "") +
               (flames.progress > age ? "flames" : "");
    };
    EXPECT_EQ(runningClocks([&] { game.PauseLogic(true); }), "time flames");
    EXPECT_EQ(runningClocks([&] { game.SetPauseGame(true); }), "");
    EXPECT_EQ(runningClocks([&] { game.ChangePauseGame(false); }), "");  // the player's pause continues
    EXPECT_EQ(runningClocks([&] { game.SetPauseGame(false); }), "time clock flames");
    EXPECT_EQ(runningClocks([&] { game.ChangePauseGame(true); }), "time ");
    EXPECT_EQ(runningClocks([&] { game.ChangePauseGame(false); }), "time clock flames");
}

/// A pause stops all animations. Afterwards each continues at its own speed.
TEST_F(RunTest, ParalysisSurvivesAPause) {
    battle.hero();
    LogicMonster &walks = battle.monster(1, {5, 0, 0}), &isParalysed = battle.monster(1, {-5, 0, 0});
    for (LogicMonster* monster : {&walks, &isParalysed}) monster->SetFloat(EAnimParametor::Speed, 1);
    frames(3, 0.1f);
    isParalysed.SetMaBi(true);
    const auto movement = [&] {
        std::string signs;
        for (const LogicMonster* monster : {&walks, &isParalysed}) {
            const BoxFigure& figure = *monster->object().get<BoxFigure>();
            const float before = figure.phase;
            frames(1, 0.1f);
            signs += figure.phase == before ? '-' : '+';
        }
        return signs;
    };
    EXPECT_EQ(movement(), "+-");
    game.SetPauseGame(true);
    EXPECT_EQ(movement(), "--");
    game.SetPauseGame(false);
    EXPECT_EQ(movement(), "+-");
}

/// The map lists numbers of kills, and how many elites appear at each.
TEST_F(RunTest, ElitesAppearInStages) {
    battle.row<MapConfig>({{"id", 1}, {"elitistcount", "[2,4,5]"}, {"elitistpercount", "[1,2,1]"},
                           {"elitistmonsters", "[[1],[1],[1]]"}});
    UnitMgr& units = UnitMgr::GetInstance();
    units.mSpawner.initMapData(MapConfig::GetInstance().GetConfigItem(1));
    battle.hero();
    EXPECT_EQ(countPerFrame(6, [&] { units.mSpawner.AddKill(); return units.mMonsterLst.size(); }), "011344");
}

/// The boss appears, the poison closes in around the boss area, and killing the boss wins the run.
TEST_F(RunTest, BossStartsThePoisonAndEndsTheRun) {
    battle.row<MapPoisonousConfig>({{"id", 1}, {"times", "[5,3]"}, {"radiuses", "[5,2]"}, {"interval", 1},
                                    {"hurtRadio", 0.1}});
    battle.row<MapConfig>({{"id", 1}, {"bosscount", "[3]"}, {"bosspercount", "[2]"}, {"bossmonsters", "[[2,99]]"},
                           {"poisonouses", "[1]"}});
    UnitMgr& units = UnitMgr::GetInstance();
    MapMgr::GetInstance().mMapCfg = MapConfig::GetInstance().GetConfigItem(1);
    units.mSpawner.initMapData(MapMgr::GetInstance().mMapCfg);
    LogicHero& hero = battle.hero();
    battle.monster(1, {5, 0, 5});
    for (int i = 0; i < 3; ++i) units.mSpawner.AddKill();
    EXPECT_TRUE(units.mSpawner.mInBoss);
    EXPECT_TRUE(units.mMonsterLst.empty());
    struct BossArea : EffectItem {
        std::string warnings;  // the stages that were announced
        void SetChildActive(int32_t stage, bool) override { warnings += std::to_string(stage); }
    };
    BossArea& area = SceneObject::create().add<BossArea>();
    area.SetTime(100);
    MapMgr::GetInstance().mBossEffect = &area;
    hero.SetPos({4, 0, 0});
    frames(5, 0.1f);
    EXPECT_EQ(countPerFrame(8, [&] { frames(9, 0.1f); return damageTaken(hero) / 100; }), "00000123");
    EXPECT_EQ(area.warnings, "01");
    ASSERT_EQ(units.mMonsterLst.size(), 1);  // monster 99 has no row and counts as killed
    int32_t damage = 5000;
    units.GetBoss()->HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
    frames(100, 0.1f);
    EXPECT_EQ(scene->ends, 1);
    EXPECT_EQ(units.mSpawner.mBossLst, std::vector{2});
    EXPECT_EQ(units.mSpawner.GetBossKillProgress(), "1/1");
    EXPECT_EQ(loop().time().scale, 1);
}

/// The player leaves at the moment when the monsters are removed for a boss. No model may stay in the scene.
TEST_F(RunTest, UnitsAreRemovedWithTheBattle) {
    battle.row<MapConfig>({{"id", 1}, {"bosscount", "[3]"}, {"bosspercount", "[1]"}, {"bossmonsters", "[[2]]"}});
    MapMgr::GetInstance().mMapCfg = MapConfig::GetInstance().GetConfigItem(1);
    UnitMgr::GetInstance().mSpawner.initMapData(MapMgr::GetInstance().mMapCfg);
    battle.hero();
    battle.monster(1, {5, 0, 5});
    UnitMgr::GetInstance().mSpawner.BornBossMonsters();
    const Ref<Transform> model = MapMgr::GetInstance().mModel;
    GameMgr::GetInstance().ClearDatas();
    frames(1, 0.1f);
    EXPECT_TRUE(model->children().empty());
}

/// A monster can be paralysed while it dies or leaves for a boss fight. Its last animation must go on, because its end removes
/// the model.
TEST_F(RunTest, ParalysedMonstersLeave) {
    battle.row<MapConfig>({{"id", 1}, {"bosscount", "[3]"}, {"bosspercount", "[1]"}, {"bossmonsters", "[[2]]"}});
    MapMgr::GetInstance().mMapCfg = MapConfig::GetInstance().GetConfigItem(1);
    UnitMgr::GetInstance().mSpawner.initMapData(MapMgr::GetInstance().mMapCfg);
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::Buff_MaBi}, {"time", 0.1}});
    battle.hero();
    const PooledRef<LogicMonster> dying(&battle.monster(1, {5, 0, 0})), leaving(&battle.monster(1, {5, 0, 5}));
    dying->SetDie(true);
    frames(1, 0.1f);
    dying->AddBuff(1);
    frames(10, 0.1f);
    EXPECT_FALSE(dying);
    UnitMgr::GetInstance().mSpawner.BornBossMonsters();
    leaving->AddBuff(1);
    frames(10, 0.1f);
    EXPECT_FALSE(leaving);
}

/// GetBoss prefers living bosses to dying ones, and both to other monsters.
TEST_F(RunTest, LivingBossesComeFirst) {
    UnitMgr& units = UnitMgr::GetInstance();
    EXPECT_EQ(units.GetBoss(), nullptr);
    LogicMonster& other = battle.monster(1, {5, 0, 0});
    EXPECT_EQ(units.GetBoss(), &other);
    LogicMonster &first = battle.monster(2, {0, 0, 5}), &second = battle.monster(2, {0, 0, -5});
    EXPECT_EQ(units.GetBoss(), &first);
    first.SetDie(true);
    EXPECT_EQ(units.GetBoss(), &second);
    second.SetDie(true);
    EXPECT_EQ(units.GetBoss(), &first);
}

/// A boss outside of a boss fight stops the hero only while its death is shown. The monsters that it summoned die with it.
TEST_F(RunTest, BossesCanSpawnOutsideOfBossFights) {
    battle.row<MapConfig>({{"id", 1}});
    UnitMgr::GetInstance().mSpawner.initMapData(MapConfig::GetInstance().GetConfigItem(1));
    battle.unit(4, "LogicSummonRvoMonster", "MonsterRender", "Monster");
    battle.row<MonsterConfig>({{"id", 3}, {"modelId", 4}, {"hp", 1000}, {"radius", 0.4}});
    LogicHero& hero = battle.hero();
    LogicMonster& boss = battle.monster(2, {5, 0, 5});
    LogicMonster& summoned = battle.monster(3, {5, 0, 8});
    summoned.SetDependMonster(&boss);
    frames(3, 0.1f);
    EXPECT_FALSE(summoned.Die());
    int32_t damage = 5000;
    boss.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
    boss.HandleDie();  // before the summoned monster is updated
    frames(1, 0.1f);
    EXPECT_FALSE(hero.CanLogic());
    frames(60, 0.1f);
    EXPECT_TRUE(hero.CanLogic());
    EXPECT_FALSE(hero.Invincilbe());
    EXPECT_TRUE(UnitMgr::GetInstance().mMonsterLst.empty());
}

/// While a boss dies, the hero is invincible and stands still. Buffs with these effects keep their own time.
TEST_F(RunTest, BuffsOutlastTheDeathOfABoss) {
    battle.row<MapConfig>({{"id", 1}});
    UnitMgr::GetInstance().mSpawner.initMapData(MapConfig::GetInstance().GetConfigItem(1));
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffInvincible}, {"time", 3}});
    battle.row<BuffConfig>({{"id", 2}, {"type", EBuffType::BuffDizzy}, {"time", 3}});
    battle.row<BuffConfig>({{"id", 3}, {"type", EBuffType::BuffInvincible}, {"time", 0.25}});
    LogicHero& hero = battle.hero();
    const auto invincibleAndStopped = [&] {
        frames(14, 0.1f);
        return (hero.Invincilbe() ? 2 : 0) + (hero.CanLogic() ? 0 : 1);
    };
    for (const auto& [buffs, expected] : {std::pair(std::vector{1, 2}, "3330"), {{3}, "3000"}}) {
        for (const int32_t id : buffs) hero.AddBuff(id);
        battle.monster(2, {5, 0, 5}).mData->SetHP(0);
        EXPECT_EQ(countPerFrame(4, invincibleAndStopped), expected);
    }
}

/// Every attempt to add a buff updates the display, even if there is no such buff.
TEST_F(RunTest, AddedBuffsUpdateTheDisplay) {
    LogicHero& hero = battle.hero();
    const auto updates = count(GameEvent::UpdateBuff);
    hero.AddBuff(0);
    EXPECT_EQ(*updates, 1);
}

/// A boss removes all other monsters, even a totem, which cannot be killed.
TEST_F(RunTest, BossesAppearOnAnEmptyField) {
    battle.unit(4, "LogicTuTengMonster", "MonsterRender", "Monster");
    battle.row<MonsterConfig>({{"id", 3}, {"modelId", 4}, {"hp", 1000}});
    battle.row<MapConfig>({{"id", 1}, {"bosscount", "[3]"}, {"bosspercount", "[1]"}, {"bossmonsters", "[[2]]"}});
    MapMgr::GetInstance().mMapCfg = MapConfig::GetInstance().GetConfigItem(1);
    UnitMgr::GetInstance().mSpawner.initMapData(MapMgr::GetInstance().mMapCfg);
    battle.hero();
    const SceneObject &monster = battle.monster(1, {5, 0, 5}).object(), &totem = battle.monster(3, {5, 0, 0}).object();
    UnitMgr::GetInstance().mSpawner.BornBossMonsters();
    frames(10, 0.1f);
    EXPECT_FALSE(monster.active());
    EXPECT_FALSE(totem.active());
}

/// Scripts and buffs may change any value of a unit. The next unit that gets the same object begins without these changes.
TEST_F(RunTest, UnitsInheritNoValues) {
    battle.unit(4, "LogicPet", "UnitRender", "Partner");
    battle.row<PetConfig>({{"id", 1}, {"modelId", 4}});
    UnitMgr& units = UnitMgr::GetInstance();
    std::set<LogicUnit*> used;
    for (int life = 0; life < 2; ++life) {
        LogicUnit& hero = battle.hero();
        used.insert({&hero, units.AddPet(1), &battle.monster(1, {5, 0, 5})});
        for (LogicUnit* unit : used) {
            UnitData& data = *unit->mData;
            EXPECT_EQ(data.mMultCrit, 0);
            EXPECT_EQ(data.mMultSpeed, 1);
            EXPECT_EQ(data.mBlood, 0);
            data.mMultCrit = data.mMultSpeed = data.mBlood = 5;
            units.removeFromLists(*unit);
            unit->Release();
        }
    }
    EXPECT_EQ(used.size(), 3);
}

TEST_F(RunTest, HeroesSlideAlongWalls) {
    const float diagonal = std::sqrt(0.5f);
    const struct {
        Vec3 fromWall, direction, moved;
    } cases[] = {
        {{-1, 0, 0}, {-1, 0, 0}, {-1, 0, 0}},
        {{-1, 0, 0}, {diagonal, 0, diagonal}, {0, 0, 1}},
        {{-1, 0, 0}, {diagonal, 0, -diagonal}, {0, 0, -1}},
        {{-1, 0, 0}, {1, 0, 0}, {0, 0, 1}},
        {{-diagonal, 0, diagonal}, {1, 0, 0}, {diagonal, 0, diagonal}},
    };
    LogicHero& hero = battle.hero();
    SceneObject& wall = SceneObject::create("wall");
    wall.layer = "Rock";
    wall.add<BoxCollider>().size = {40, 4, 1};
    for (const auto& [fromWall, direction, moved] : cases) {
        wall.transform().setPosition(fromWall * -1);
        wall.transform().setRotation(Quat::lookRotation(fromWall));
        hero.SetPos({});
        hero.SetMoveDirect(direction);
        hero.Move(0.5f);
        EXPECT_LT(length(hero.Pos() - moved * 0.5f), 0.01f)
            << direction.x << " " << direction.z << ": " << hero.Pos().x << " " << hero.Pos().z;
    }
}

TEST_F(RunTest, HeroCanBeRevived) {
    LogicHero& hero = battle.hero();
    const auto strike = [&] {
        int32_t damage = 5000;
        hero.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
    };
    game.SetReviveTimes(1);
    hero.mResistDeathTimes = 1;
    hero.mResistRecoverHp = 0.5f;
    strike();
    EXPECT_EQ(hero.mData->HP(), 500);  // the first death is resisted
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

TEST_F(RunTest, HitsDelayTheRecoveryOfQi) {
    LogicHero& hero = battle.hero();
    UnitHeroData& data = *hero.mHeroData;
    data.mMaxQiHp = 100;
    data.mQiHp = 50;
    data.mQiSpeed = 0.1f;
    data.mMaxQiCd = 3;
    int32_t damage = 10;
    hero.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
    frames(25, 0.1f);
    EXPECT_EQ(data.mQiHp, 40);
    frames(25, 0.1f);
    EXPECT_GT(data.mQiHp, 40);
}

/// A revival calls off the end that began with the death, even if a script only restores the HP. The next death counts once.
TEST_F(RunTest, RevivalCallsOffTheEnd) {
    LogicHero& hero = battle.hero();
    game.SetReviveTimes(9);
    const auto reports = count(GameEvent::OpenReviveUI);
    int deaths = 0;
    const std::function<void()> revivals[]{[&] { hero.HanleMajorRevive(); }, [&] { hero.mData->RecoverHp(); }};
    for (const auto& revive : revivals) {
        hero.mData->SetHP(0);
        frames(5, 0.1f);
        revive();
        frames(5, 0.1f);
        EXPECT_FALSE(hero.Invincilbe());
        hero.mData->SetHP(0);
        frames(15, 0.1f);
        EXPECT_EQ(*reports, deaths);
        frames(15, 0.1f);
        EXPECT_EQ(*reports, ++deaths);
        NotifyMgr::GetInstance().SendMsg(GameEvent::MajorRivive);
    }
}

/// Skills in the other slots stay there, and a replaced skill keeps its statistics.
TEST_F(RunTest, SkillsCanBeReplaced) {
    for (const char* id : {"10", "11", "12"}) {
        battle.row<PositiveSkillConfig>({{"id", id}, {"type", EHeroSkillType::FeiJianShu}, {"cd", 10}});
        battle.row<SkillConfig>({{"id", id}});
    }
    LogicHero& hero = battle.hero();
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

/// Each listed id becomes a skill of its own, even if the hero already has it. The dash skill is not in the list of
/// skills.
TEST_F(RunTest, HeroStartsWithTheListedSkills) {
    battle.row<HeroConfig>({{"id", 2}, {"modelId", 1}, {"dashSkill", 9}});
    battle.row<PositiveSkillConfig>({{"id", 9}, {"type", EHeroSkillType::Dash}});
    battle.row<PositiveSkillConfig>({{"id", 10}, {"type", EHeroSkillType::FeiJianShu}, {"cd", 10}});
    battle.row<SkillConfig>({{"id", 10}});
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
    learnPassive(11, EPassiveSkillType::PassiveLanDun, "[]");
    hero.ClearSkills();
    EXPECT_TRUE(hero.mSkillDataLst.empty());
    EXPECT_TRUE(hero.mActions.all().empty());
    EXPECT_TRUE(hero.mDashSkill);
    hero.Release();
    EXPECT_FALSE(hero.mDashSkill);
}

/// The spawner adds monsters up to `existmonsters`. It counts spawns and kills: monsters that are removed in another way are not
/// replaced until the next kill. After a boss fight it starts again, regardless of the monsters that are left.
TEST_F(RunTest, MonsterCountIsRefilled) {
    battle.row<MapConfig>({{"id", 1}, {"killcount", "[99]"}, {"existmonsters", "[3]"}, {"detectinterval", "[0.05]"},
                           {"perBornCount", "[2]"}, {"normalcount", "[99]"}, {"normalmonsters", "[[1]]"}, {"bosscount", "[50]"},
                           {"bosspercount", "[1,1]"}, {"bossmonsters", "[[2]]"}});
    MapMgr::GetInstance().mMapCfg = MapConfig::GetInstance().GetConfigItem(1);
    UnitMgr& units = UnitMgr::GetInstance();
    units.mSpawner.initMapData(MapMgr::GetInstance().mMapCfg);
    battle.hero();
    units.mSpawner.SetInitMapFlag();
    const auto monsters = [&] { return units.mMonsterLst.size(); };
    EXPECT_EQ(countPerFrame(3, monsters), "233");
    units.RemoveEventMonster(*units.mMonsterLst[0]);
    EXPECT_EQ(countPerFrame(2, monsters), "22");
    units.RemoveMonster(*units.mMonsterLst[0], 0, EAttackType::Common);
    EXPECT_EQ(countPerFrame(2, monsters), "33");

    units.mSpawner.BornBossMonsters();
    frames(40, 0.1f);
    for (int i = 0; i < 4; ++i) battle.monster(1, {5, 0, 5});
    EXPECT_EQ(countPerFrame(2, monsters), "55");
    units.RemoveMonster(*units.GetBoss(), 0, EAttackType::Common);
    EXPECT_EQ(countPerFrame(3, monsters), "666");
}

/// The poison is updated after the monsters, so it does no damage in the frame in which the boss dies.
TEST_F(RunTest, PoisonStopsWhenTheBossDies) {
    battle.row<MapPoisonousConfig>({{"id", 1}, {"times", "[9]"}, {"radiuses", "[1]"}, {"interval", 0.1},
                                    {"hurtRadio", 0.1}});
    MonsterSpawner& spawner = UnitMgr::GetInstance().mSpawner;
    LogicHero& hero = battle.hero();
    LogicMonster& boss = battle.monster(2, {9, 0, 0});
    hero.SetPos({4, 0, 0});
    spawner.mInBoss = true;
    spawner.mPoisonourHandler.InitPoisonous(1);
    EXPECT_EQ(countPerFrame(2, [&] { return damageTaken(hero); }), "100200");
    boss.mData->SetHP(0);
    EXPECT_EQ(countPerFrame(2, [&] { return damageTaken(hero); }), "200200");
}
