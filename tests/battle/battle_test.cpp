#include "battle/battle_test.h"

#include "battle/ai/tree_builder.h"
#include "battle/buffs/hurt_buffs.h"
#include "battle/bullets/moving_bullets.h"
#include "battle/units/area_query.h"
#include "foundation/notify_mgr.h"

TEST_F(BattleTest, KillsCountAfterTheDeathAnimation) {
    battle.hero();
    LogicMonster& monster = battle.monster(1, {3, 0, 0});
    frames(2);
    int32_t damage = 2000;
    monster.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
    const PooledRef<LogicMonster> ref(&monster);
    frames(10);
    EXPECT_TRUE(ref);
    EXPECT_EQ(UnitMgr::GetInstance().mSpawner.mKillCount, 0);
    frames(20);
    EXPECT_FALSE(ref);
    EXPECT_EQ(UnitMgr::GetInstance().mSpawner.mKillCount, 1);
    EXPECT_EQ(&battle.monster(1, {3, 0, 0}), &monster);
    EXPECT_FALSE(monster.Die());
    EXPECT_EQ(GameMgr::GetInstance().mExtraKillCount, 0);
    monster.HandleHitDie(1);
    frames(30);
    EXPECT_EQ(GameMgr::GetInstance().mExtraKillCount, 1) << "no skill has killed this monster";
}

/// A monster gets its model from a pool. Effects on the previous owner of the model must not reappear on it.
TEST_F(BattleTest, PooledModelsKeepNoOldEffects) {
    battle.hero();
    battle.row<EffectConfig>({{"id", 1}, {"modelId", 10}});
    LogicMonster& monster = battle.monster(1, {3, 0, 0});
    EffectItem* const effect = spawnEffectOn(monster, 1);
    UnitMgr::GetInstance().RemoveEventMonster(monster);
    EXPECT_EQ(spawnEffectOn(monster, 1), nullptr);
    EXPECT_EQ(&battle.monster(1, {3, 0, 0}), &monster);
    EXPECT_FALSE(effect->object().activeInHierarchy());
    EXPECT_EQ(spawnEffectOn(monster, 1), effect);
}

TEST_F(BattleTest, LastingAreaHitsOnItsInterval) {
    battle.hero();
    LogicMonster& monster = battle.monster(1, {3, 0, 0});
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::LongTimeRound}, {"damagemult", 1}, {"radius", 2},
                              {"time", 1.75}, {"interval", 0.5}});
    frames(1);
    fire(shot(), 1, {.pos = {3, 0, 0}});
    std::vector<int64_t> lost;
    for (int i = 0; i < 8; ++i) {
        frames(1, 0.25f);
        lost.push_back(1000 - monster.mData->HP());
    }
    EXPECT_EQ(lost, (std::vector<int64_t>{100, 100, 200, 200, 300, 300, 400, 400}));
    EXPECT_TRUE(BulletMgr::GetInstance().bullets().empty());
}

TEST_F(BattleTest, ProjectileGrowsWithWhatItPierces) {
    battle.hero();
    std::vector<LogicMonster*> line;
    for (int i = 2; i <= 8; i += 2) line.push_back(&battle.monster(1, {static_cast<float>(i), 0, 0}));
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::MoveLineBoom}, {"damagemult", 1}, {"time", 2},
                              {"speed", 10}, {"modelId", 11}});
    frames(1);
    fire<Bullet_MoveLineBoom>(shot(), 1, {.dir = {1, 0, 0}})->AddPierceAttackMult(3, 0.5f);
    frames(60);
    std::vector<int64_t> lost;
    for (const LogicMonster* monster : line) lost.push_back(1000 - monster->mData->HP());
    EXPECT_EQ(lost, (std::vector<int64_t>{100, 150, 200, 0}));
}

TEST_F(BattleTest, FlyingSwordsRiseAndDive) {
    LogicHero& hero = battle.hero();
    LogicMonster& monster = battle.monster(1, {3, 0, 0});
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::BulletFeiJian}, {"damagemult", 1}, {"delay", 0.2},
                              {"radius", 3}, {"time", 5}, {"speed", 12}});
    battle.row<PositiveSkillConfig>({{"id", 1}, {"type", EHeroSkillType::FeiJianShu}, {"cd", 100},
                                     {"interval", 0.2}, {"radius", 8}, {"times", 1}, {"bullets", "[1]"}});
    battle.row<SkillConfig>({{"id", 1}});
    hero.AddSkill(1);
    frames(200);
    EXPECT_EQ(monster.mData->HP(), 800);  // the monster survives the first dive, so the sword attacks again
}

TEST_F(BattleTest, SwordsCircleAndShardsLeaveInPairs) {
    LogicHero& hero = battle.hero();
    const std::array around{&battle.monster(1, {0, 0, -3}), &battle.monster(1, {-3, 0, 0}), &battle.monster(1, {0, 0, 3})};
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::HuShenJianQi}, {"damagemult", 0.5},
                              {"anglespeed", 180}, {"modelId", 12}});
    battle.row<BulletConfig>({{"id", 2}, {"type", EBulletType::Bullet_HanYingBingXian}, {"damagemult", 1},
                              {"time", 9}, {"speed", 1}, {"modelId", 11}});
    battle.row<PositiveSkillConfig>({{"id", 1}, {"type", EHeroSkillType::SkillHuShenJianQi}, {"cd", 100},
                                     {"time", 2}, {"radius", 3}, {"times", 3}, {"bullets", "[1]"}});
    battle.row<PositiveSkillConfig>({{"id", 2}, {"type", EHeroSkillType::HanYingBingXian}, {"cd", 100},
                                     {"delay", 0.1}, {"interval", 0.5}, {"times", 4}, {"bullets", "[2]"}});
    battle.row<SkillConfig>({{"id", 1}});
    battle.row<SkillConfig>({{"id", 2}});
    hero.AddSkill(1);
    frames(40, 0.1f);
    for (const LogicMonster* monster : around) EXPECT_EQ(damageTaken(*monster), 3 * 50);  // three swords in a full turn
    hero.AddSkill(2);
    EXPECT_EQ(countPerFrame(20, bullets), "00000002222244444444");
}

TEST_F(BattleTest, AreaBulletsHitUnitsInside) {
    battle.hero();
    const std::array monsters{&battle.monster(1, {2, 0, 0}), &battle.monster(1, {4, 0, 0}), &battle.monster(1, {0, 0, 4})};
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::Rect}, {"damagemult", 1}, {"w", 2}, {"h", 10}});
    battle.row<BulletConfig>({{"id", 2}, {"type", EBulletType::Sector}, {"damagemult", 1}, {"radius", 5},
                              {"angle", 60}});
    battle.row<BulletConfig>({{"id", 3}, {"type", EBulletType::Bullet_Annular}, {"damagemult", 1}, {"radius", 5},
                              {"radius2", 3}});
    frames(1);
    const auto strike = [&](int32_t bulletId) {
        std::array<int64_t, 3> hits{};
        for (size_t i = 0; i < 3; ++i) hits[i] = -damageTaken(*monsters[i]);
        fire(shot(), bulletId, {.dir = {1, 0, 0}});
        frames(3);
        for (size_t i = 0; i < 3; ++i) hits[i] += damageTaken(*monsters[i]);
        return hits;
    };
    EXPECT_EQ(strike(1), (std::array<int64_t, 3>{100, 100, 0}));
    EXPECT_EQ(strike(2), (std::array<int64_t, 3>{100, 100, 0}));
    EXPECT_EQ(strike(3), (std::array<int64_t, 3>{0, 100, 100}));
}

TEST_F(BattleTest, BuffsStackAndRevertTheirChanges) {
    LogicHero& hero = battle.hero();
    LogicMonster& monster = battle.monster(1, {3, 0, 0});
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffMonsterHpHit}, {"time", 2}, {"interval", 0.5},
                            {"times", 2}, {"propertyvalue", 0.1}, {"propertyvalue2", -0.4}, {"replace", 1}});
    battle.row<BuffConfig>({{"id", 2}, {"type", EBuffType::BuffAttackMult}, {"time", 1}, {"propertyvalue", 0.5}});
    battle.row<BuffConfig>({{"id", 3}, {"type", EBuffType::Buff_MaBi}, {"time", 0.5}});
    frames(1);
    monster.AddBuff(1);
    frames(6, 0.1f);
    EXPECT_EQ(damageTaken(monster), 10);
    monster.AddBuff(1);
    EXPECT_FLOAT_EQ(monster.mData->mMultSpeed, 0.6f);
    frames(19, 0.1f);
    EXPECT_EQ(damageTaken(monster), 10 + 4 * 20);
    frames(2, 0.1f);
    EXPECT_FLOAT_EQ(monster.mData->mMultSpeed, 1);

    hero.AddBuff(2);
    EXPECT_EQ(hero.mData->Attack(), 150);
    frames(12, 0.1f);
    EXPECT_EQ(hero.mData->Attack(), 100);

    dynamic_cast<Buff_MaBi*>(monster.AddBuff(3))->mOverBuffId = 2;
    EXPECT_FALSE(monster.CanLogic());
    frames(7, 0.1f);
    EXPECT_TRUE(monster.CanLogic());
    EXPECT_FLOAT_EQ(monster.mData->mMultAttack, 1.5f);
}

/// The last mark kills the monster, which clears its buffs while one of them is being updated.
TEST_F(BattleTest, MarksStackUntilTheyDetonate) {
    battle.hero();
    LogicMonster& monster = battle.monster(1, {3, 0, 0});
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffAccumulateDamage}, {"time", 0.55}, {"times", 3},
                            {"propertyvalue", 600}});
    frames(1);
    std::vector<int64_t> damages;
    for (const int wait : {1, 1, 1, 1, 6, 1, 1}) {
        monster.AddBuff(1);
        damages.push_back(damageTaken(monster));
        frames(wait, 0.1f);
    }
    EXPECT_EQ(damages, (std::vector<int64_t>{0, 0, 600, 600, 600, 600, 600}));
    monster.AddBuff(1);
    EXPECT_TRUE(monster.Die());
    EXPECT_TRUE(monster.mBuffLst.empty());
}

TEST_F(BattleTest, PassiveSkillsReactToTheHero) {
    LogicHero& hero = battle.hero();
    UnitHeroData& data = *hero.mHeroData;
    data.SetHP(750);
    learnPassive("1", EPassiveSkillType::PassiveLossHpAddAttack, "[0.1,0.05]", true);
    EXPECT_FLOAT_EQ(data.mExtraAttack, 0.1f);
    learnPassive("2", EPassiveSkillType::PassiveLossHpAddAttack, "[0.1,0.1]", true);  // replaces the lower level
    EXPECT_FLOAT_EQ(data.mExtraAttack, 0.2f);
    data.SetHP(950);
    EXPECT_FLOAT_EQ(data.mExtraAttack, 0);
    learnPassive("3", EPassiveSkillType::PassiveTenPercentNoHurt, "[0.1,0]");
    for (int32_t damage : {90, 150, 150}) hero.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
    EXPECT_EQ(data.HP(), 950 - 90 - 150);
}

TEST_F(BattleTest, ShieldBonusesEndWithTheShield) {
    LogicHero& hero = battle.hero();
    UnitHeroData& data = *hero.mHeroData;
    data.mMaxExtraHP = 1000;
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffExtraHP}, {"time", 1}, {"propertyvalue", 0.3}});
    learnPassive("1", EPassiveSkillType::PassiveHuDunAttackUp, "[0.5]", true);
    learnPassive("2", EPassiveSkillType::PassiveHuDunCritMultUp, "[0.2,10]", true);
    hero.AddBuff(1);
    EXPECT_EQ(data.Attack(), 150);
    EXPECT_FLOAT_EQ(data.mMultCrit, 10);
    learnPassive("3", EPassiveSkillType::PassiveHuDunAttackUp, "[0.75]", true);  // applies only to the next shield
    int32_t damage = 100;
    hero.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
    frames(1);
    EXPECT_EQ(data.HP(), 1000);
    EXPECT_FLOAT_EQ(data.mMultCrit, 0);  // the shield is no longer full enough
    frames(60);
    EXPECT_EQ(data.Attack(), 100);
    EXPECT_EQ(data.ExtraHP(), 0);

    hero.AddBuff(1);
    EXPECT_EQ(data.Attack(), 175);
    battle.row<BuffConfig>({{"id", 2}, {"type", EBuffType::BuffHpHit}, {"time", 1}, {"propertyvalue", 5000}});
    hero.AddBuff(2);  // uses up the shield and kills the hero in the same frame
    frames(1);
    EXPECT_TRUE(hero.Die());
    EXPECT_EQ(data.Attack(), 100);
}

TEST_F(BattleTest, BladesDashAtTheHero) {
    battle.hero();
    battle.row<MonsterSkillConfig>({{"id", 1}, {"type", EMonsterSkillType::SkillDaoGuangLianShan}, {"cd", 10},
                                    {"delay", 0.2}, {"time", 0.7}, {"interval", 0.3}, {"times", 2}, {"moveSpeed", 10},
                                    {"bullet", "[1]"}});
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::Bind_Unit}, {"damagemult", 1}, {"modelId", 11}});
    battle.row<MonsterConfig>({{"id", 3}, {"modelId", 3}, {"hp", 1000}, {"boss", 1}, {"skills", "[1]"}, {"atk", 7}});
    LogicMonster& boss = battle.monster(3, {0, 0, -20});
    frames(1, 0.1f);
    boss.CreateSkill(0);
    EXPECT_EQ(countPerFrame(22, bullets), "0011111000001111100000");  // wind-up, blade and dash, pause
    EXPECT_NEAR(boss.Pos().z, -10, 0.1f);
    EXPECT_TRUE(boss.mSkillLst.empty());
}

TEST_F(BattleTest, SummonerWaitsForItsSummons) {
    battle.hero();
    battle.row<MonsterSkillConfig>({{"id", 1}, {"type", EMonsterSkillType::Skill_YaoHuaZhanFang}, {"delay", 0.5},
                                    {"interval", 2}, {"times", 3}, {"radius", 4}, {"monsterId", 1}});
    battle.row<MonsterConfig>({{"id", 3}, {"modelId", 3}, {"hp", 1000}, {"boss", 1}, {"skills", "[1]"}});
    LogicMonster& boss = battle.monster(3, {0, 0, 10});
    const auto& all = UnitMgr::GetInstance().mMonsterLst;
    frames(1);
    boss.CreateSkill(0);
    frames(8, 0.1f);
    ASSERT_EQ(all.size(), 4);
    EXPECT_NEAR(length(all[1]->Pos() - boss.Pos()), 4, 0.1f);
    EXPECT_FALSE(boss.CanLogic());
    while (all.size() > 1) {
        int32_t damage = 2000;
        all.back()->HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
        frames(10, 0.1f);
    }
    EXPECT_TRUE(boss.CanLogic());
}

TEST_F(BattleTest, BehaviourTreesChaseAttackAndFlee) {
    LogicHero& hero = battle.hero();
    battle.row<MonsterSkillConfig>({{"id", 1}, {"type", EMonsterSkillType::SkillNormal}, {"cd", 0.1},
                                    {"delay", 0.5}, {"time", 1}, {"times", 1}, {"bullet", "[1]"}, {"attackDis", 2}});
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::Round}, {"damagemult", 1}, {"radius", 3}});
    battle.row<MonsterConfig>({{"id", 3}, {"modelId", 2}, {"hp", 1000}, {"radius", 0.4}, {"speed", 2000}, {"atk", 9},
                               {"ai", 15}, {"skills", "[1]"}, {"moveDis", 1}});
    LogicMonster& pig = battle.monster(3, {8, 0, 0});
    frames(100, 0.1f);
    EXPECT_LT(length(pig.Pos() - hero.Pos()), 2.1f);
    EXPECT_GT(damageTaken(hero), 4 * 9);  // attacks repeatedly, although the cooldown ends before the cast does

    battle.row<MonsterConfig>({{"id", 4}, {"modelId", 2}, {"hp", 1000}, {"speed", 2000}, {"ai", 52}});
    const PooledRef<LogicMonster> fleeing(&battle.monster(4, {8, 0, 0}));
    int ticks = 0;
    for (; !fleeing->Die(); ++ticks) frames(1, BTTree::TickInterval);
    EXPECT_EQ(ticks, 72);  // initialises its tree, runs away ten times for seven ticks, then disappears
}

/// The target may die and return to its pool while a behaviour tree still uses it.
TEST_F(BattleTest, BehaviourTreesSurviveLosingTheirTarget) {
    const LogicHero& hero = battle.hero();
    battle.row<MonsterConfig>({{"id", 3}, {"modelId", 2}, {"hp", 1000}, {"radius", 0.4}, {"speed", 2000}, {"ai", 15},
                               {"moveDis", 1}});
    LogicMonster &pig = battle.monster(3, {8, 0, 0}), &bait = battle.monster(1, {40, 0, 0});
    pig.SetBTVariableValue("target", &bait);
    frames(20, 0.1f);
    EXPECT_GT(pig.Pos().x, 9);

    static const TreeDefinition turns(1003, R"(
BTSelector
  BTSequence
    BTAction; CheckTargetValid
    BTWait: waitTime = 0.5
    MonsterTurnTarget
  SetIntValue: target = randomState, value = 1)");
    BTTree& tree = *BTPoolMgr::GetInstance().Spawn(1003);
    tree.set("own", &pig);
    tree.set("target", &bait);
    tree.Tick(BTTree::TickInterval);
    UnitMgr::GetInstance().RemoveEventMonster(bait);
    for (int i = 0; i < 2; ++i) tree.Tick(BTTree::TickInterval);
    EXPECT_EQ(std::get<int32_t>(tree.find("randomState")->value), 1);
    tree.Release();

    frames(100, 0.1f);
    EXPECT_LT(length(pig.Pos() - hero.Pos()), 2.1f);
}

TEST_F(BattleTest, GoblinsAlertEachOtherAndReturnHome) {
    LogicHero& hero = battle.hero(100000);
    battle.row<MonsterSkillConfig>({{"id", 1}, {"type", EMonsterSkillType::SkillNormal}, {"cd", 1}, {"bullet", "[1]"},
                                    {"attackDis", 2}});
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::Round}, {"damagemult", 1}, {"radius", 3}});
    battle.row<MonsterConfig>({{"id", 3}, {"modelId", 2}, {"hp", 1000}, {"radius", 0.4}, {"speed", 2000}, {"atk", 9},
                               {"ai", 2}, {"skills", "[1]"}});
    const LogicMonster &seer = battle.monster(3, {5, 0, 0}), &called = battle.monster(3, {10, 0, 0});
    const LogicMonster& far = battle.monster(3, {0, 0, 17});
    frames(60, 0.1f);
    EXPECT_LT(length(seer.Pos() - hero.Pos()), 3);
    EXPECT_LT(length(called.Pos() - hero.Pos()), 3);
    EXPECT_GT(length(far.Pos() - hero.Pos()), 12);
    EXPECT_LT(hero.mData->HP(), 100000);

    int32_t damage = 100;
    UnitMgr::GetInstance().mMonsterLst[0]->HandleHited(damage, 0, EAttackType::Sword, DamageNumber::Hit);
    hero.SetPos({45, 0, 0});
    frames(60, 0.1f);
    EXPECT_GT(seer.Pos().x, 15);  // follows the hero as far as its territory allows
    frames(200, 0.1f);
    EXPECT_LT(length(seer.Pos() - Vec3{5, 0, 0}), 5);
    EXPECT_EQ(damageTaken(seer), 0);
    EXPECT_FALSE(seer.Invincilbe());
}

TEST_F(BattleTest, BossesAppearAndCastInPairs) {
    battle.hero();
    for (const char* id : {"1", "2", "3", "4", "5"})
        battle.row<MonsterSkillConfig>({{"id", id}, {"type", EMonsterSkillType::SkillNormal}, {"cd", 9}, {"time", 1},
                                        {"interval", 9}});
    battle.row<MonsterConfig>({{"id", 3}, {"modelId", 3}, {"hp", 1000}, {"boss", 1}, {"ai", 32},
                               {"skills", "[1,2,3,4,5]"}});
    const LogicMonster& boss = battle.monster(3, {20, 0, 0});
    std::string casts;
    for (int i = 0; i < 9; ++i) {
        frames(1, BTTree::TickInterval);
        casts += std::to_string(boss.mSkillLst.size());
    }
    EXPECT_EQ(casts, "000000002");  // waits for two seconds, finds a target, then casts two skills
    EXPECT_LT(boss.Direct().x, -0.9f);
    frames(8, 0.01f);
    EXPECT_LT(boss.Direct().z, -0.9f);  // turns to the camera for this attack
}

/// The pet walks beside the hero, catches up, and is removed from the team when it dies.
TEST_F(BattleTest, PetFollowsTheHero) {
    battle.unit(4, "LogicPet", "UnitRender", "Partner");
    battle.row<PetConfig>({{"id", 1}, {"modelId", 4}, {"ai", 101}});
    LogicHero& hero = battle.hero();
    UnitMgr& units = UnitMgr::GetInstance();
    EXPECT_EQ(units.AddPet(2), nullptr);
    hero.SetPos({0, 0, -9});
    LogicUnit& pet = *units.AddPet(1);
    const auto distance = [&] { return length(pet.Pos() - hero.Pos()); };
    for (int i = 0; i < 12; ++i) {
        frames(1, 0.1f);
        EXPECT_LT(distance(), 1.3f);  // from its first frame
    }
    hero.OpMove(1, 0);
    frames(200);
    EXPECT_GT(hero.Pos().x, 10);
    EXPECT_LT(distance(), 2.5f);
    hero.OpStop();
    frames(50);
    EXPECT_GT(distance(), 0.7f);
    const Vec3 place = pet.Pos();
    frames(20);
    EXPECT_EQ(pet.Pos(), place);
    hero.SetPos(place + Vec3{5, 0, 0});
    frames(20);
    EXPECT_NE(pet.Pos(), place);
    hero.SetPos({-20, 0, 0});  // a long distance, while the pet is still walking
    for (int i = 0; i < 20 && distance() > 12; ++i) frames(1);
    for (int i = 0; i < 15; ++i) {
        frames(1);
        EXPECT_LT(distance(), 1.3f);
    }

    const Vec3 start = pet.Pos();
    battle.monster(1, {}).SetPos(start + Vec3{0.7f, 0, 0});
    for (const auto& [checkCollider, moved] : {std::pair(true, 0.0f), {false, 0.2f}}) {
        pet.MoveOffset({0.2f, 0, 0}, 0, checkCollider);
        EXPECT_NEAR(pet.Pos().x - start.x, moved, 0.001f);
    }

    int32_t damage = 1'000'000;
    pet.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
    frames(1);
    EXPECT_THAT(units.mTeamLst, testing::ElementsAre(&hero));
    frames(6, 0.1f);
    EXPECT_FALSE(pet.object().active());
}

/// A hidden pet returns to the start position in its tree. Showing a unit again keeps the variables of its tree.
TEST_F(BattleTest, HiddenUnitsKeepTheirTree) {
    static const TreeDefinition tree(1020, "BTSelector \"root\"\n  CheckOwnUnit", {{"initPos", Vec3{3, 0, 4}}});
    battle.unit(4, "LogicPet", "UnitRender", "Partner");
    battle.row<PetConfig>({{"id", 1}, {"modelId", 4}, {"ai", 1020}});
    battle.row<MonsterConfig>({{"id", 3}, {"modelId", 2}, {"hp", 1000}, {"radius", 0.4}, {"ai", 1020},
                               {"moveDis", 2}});
    battle.hero();
    LogicUnit& pet = *UnitMgr::GetInstance().AddPet(1);
    pet.Hide();
    EXPECT_EQ(pet.Pos(), Vec3(3, 0, 4));
    LogicMonster& monster = battle.monster(3, {5, 0, 0});
    monster.SetBTVariableValue("moveDis", 7.0f);
    monster.Show();
    EXPECT_EQ(std::get<float>(monster.mBTree->find("moveDis")->value), 7);
}

TEST_F(BattleTest, EveryBehaviourTreeCanBeBuilt) {
    for (const auto& [id, needs] : treeRequirements()) {
        if (id >= 1000) continue;  // defined by other tests
        BTTree* const tree = BTPoolMgr::GetInstance().Spawn(id);
        ASSERT_TRUE(tree) << id;
        tree->Release();
    }

    static const TreeDefinition typo(1000, "BTSequence \"root\"\n  BTWait \"here\": waittime = 1");
    static const TreeDefinition leaf(1001, "BTWait: waitTime = 1\n  BTWait");  // this type has no children
    EXPECT_THROW(BTPoolMgr::GetInstance().Spawn(1000), FormatError);
    EXPECT_THROW(BTPoolMgr::GetInstance().Spawn(1001), FormatError);
}

/// Each case starts with `moveDis` 0. The node `counts` adds 1 in each tick in which it runs.
TEST_F(BattleTest, EveryBehaviourTreeNodeWorks) {
    const std::string counts = "AddFloatValue: target = moveDis, value = 1.0";
    const struct {
        std::string nodes;
        float after;  // value of `moveDis` after two ticks
    } cases[] = {
        {"BTConditionAction; ConditionBool(value = hited, compare = false)\n" + counts, 2},
        {"BTAction; ConditionFail\n" + counts, 0},
        {"BTAction; ConditionSucess, ConditionFloatSmaller(value = moveDis, compare = 0.5)\n" + counts, 1},
        {"BTAction; ConditionFloatBigger(value = moveDis, compare = 0.5)\n" + counts, 0},
        {"BTAction; ConditionIntValue(value = randomState, compare = 0, type = Equal)\n" + counts, 2},
        {"BTAction; ConditionIntValue(value = randomState, compare = 1, type = Bigger)\n" + counts, 0},
        {"BTLog: value = all is well\n" + counts, 2},
        {"BTSequenceExtra\n  BTAction; ConditionFail\n  " + counts + "\n" + counts, 2},  // succeeds although a child fails
        {"BTParallel\n  BTAction; ConditionFail\n  " + counts + "\n" + counts, 2},  // runs all children, then fails
        {"BTParallel\n  " + counts + "\n  BTWait: waitTime = 1\n  " + counts, 1},  // the waiting child delays the next one
    };
    int32_t id = 1100;
    for (const auto& [nodes, after] : cases) {
        const TreeDefinition known(id, withChildren("BTSequence", {nodes}));
        BTTree& tree = *BTPoolMgr::GetInstance().Spawn(id++);
        tree.Tick(BTTree::TickInterval);
        tree.Tick(BTTree::TickInterval);
        EXPECT_EQ(std::get<float>(tree.find("moveDis")->value), after) << nodes;
        tree.Release();
    }
}

/// A selector at the root has no parent that resets it: it continues with the child that succeeded.
TEST_F(BattleTest, BehaviourTreeRootCanBeASelector) {
    static const TreeDefinition counts(1004, R"(
BTSelector
  BTAction; CheckBoolValue(value = hited, target = true)
  AddFloatValue: target = moveDis, value = 1.0)");
    BTTree& tree = *BTPoolMgr::GetInstance().Spawn(1004);
    tree.Tick(BTTree::TickInterval);
    tree.set("hited", true);
    tree.Tick(BTTree::TickInterval);
    EXPECT_EQ(std::get<float>(tree.find("moveDis")->value), 2);
    tree.Release();
    ASSERT_EQ(BTPoolMgr::GetInstance().Spawn(1004), &tree);
    tree.set("hited", true);
    tree.Tick(BTTree::TickInterval);
    EXPECT_EQ(std::get<float>(tree.find("moveDis")->value), 0);
    tree.Release();
}

/// A monster may be removed during its own update by its behaviour tree, by a buff, or by a script that receives an
/// event.
TEST_F(BattleTest, MonstersCanBeRemovedDuringTheirUpdate) {
    static std::function<void(LogicMonster&)> leave;
    static const ActionBinding leaves("TestLeave", "unit", [](LogicMonster& unit) { leave(unit); });
    static const TreeDefinition tree(1005, R"(
BTSelector
  CheckOwnUnit
  BTSequence
    BTSequence
      TestLeave
    MonsterSetPartnerLock: areaLen = 5.0)");
    battle.hero();
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffHpHit}, {"time", 9}, {"interval", 0.1},
                            {"propertyvalue", 1}});
    battle.row<MonsterConfig>({{"id", 3}, {"modelId", 2}, {"hp", 1000}, {"radius", 0.4}, {"ai", 1005}, {"boss", 1},
                               {"propid", "[1]"}, {"propratio", "[100]"}});
    UnitMgr& units = UnitMgr::GetInstance();
    problems.clear();
    for (const bool byBuff : {false, true})
        for (const auto go : {&UnitMgr::RemoveEventMonster, &UnitMgr::RemoveMonsterBoom}) {
            SCOPED_TRACE(byBuff);
            int left = 0;
            leave = [&](LogicMonster& unit) {
                ++left;
                (units.*go)(unit);
                // The new monster may get the same model from the pool.
                if (!byBuff && go == &UnitMgr::RemoveEventMonster) battle.monster(1, {9, 0, 0});
            };
            LogicMonster& monster = battle.monster(3, {5, 0, 0});
            if (byBuff) {
                NotifyMgr::GetInstance().OnMsg(GameEvent::BossHp, [&](const Args&) { leave(monster); }, &units);
                monster.AddBuff(1);
            }
            frames(10, 0.1f);
            NotifyMgr::GetInstance().UnMsg(GameEvent::BossHp, &units);
            EXPECT_EQ(left, 1);
            EXPECT_FALSE(units.mSpawner.mInBossState);  // the boss was removed, not killed
        }
    EXPECT_THAT(problems, testing::IsEmpty());
}

/// Fleeing monsters stop while they are stunned or rooted, and continue afterwards: agents of the crowd as well as
/// bosses.
TEST_F(BattleTest, StunnedOrRootedMonstersStop) {
    static const TreeDefinition runs(1006, R"(
BTSelector
  CheckOwnUnit
  MonsterRunaway: maxTime = 99.0)");
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::Buff_MaBi}, {"time", 1}});
    battle.row<BuffConfig>({{"id", 2}, {"type", EBuffType::BuffTwine}, {"time", 1}});
    for (const char* model : {"2", "3"})
        for (const int32_t buff : {1, 2}) {
            SCOPED_TRACE(std::string(model) + " " + std::to_string(buff));
            battle.row<MonsterConfig>({{"id", model + std::to_string(buff)}, {"modelId", model}, {"hp", 1000},
                                       {"radius", 0.4}, {"speed", 2000}, {"dizzy", 1}, {"ai", 1006}});
            LogicMonster& monster = battle.monster(std::stoi(model + std::to_string(buff)), {5, 0, 5});
            const auto distanceIn = [&](int steps) {
                const Vec3 from = monster.Pos();
                frames(steps, 0.1f);
                return length(monster.Pos() - from);
            };
            EXPECT_GT(distanceIn(10), 0.5f);
            monster.AddBuff(buff);
            distanceIn(4);  // the monster needs up to 0.4 s to stop
            EXPECT_LT(distanceIn(5), 0.01f);
            distanceIn(4);
            EXPECT_GT(distanceIn(5), 0.5f);
            UnitMgr::GetInstance().RemoveEventMonster(monster);
        }
}

/// A wall hides the hero from a monster.
TEST_F(BattleTest, WallsBlockLineOfSight) {
    static const TreeDefinition watches(1002, R"(
BTSelector
  BTSequence
    MonsterFindOneTarget: dis = 50.0
    BTAction "sees him"; CheckRayTarget, CheckHaveRender, CheckHaveMapTarget(have = false), CheckGameTime(inNight = false)
    SetIntValue: target = randomState, value = 1
  SetIntValue: target = randomState, value = 2)");
    battle.hero();
    LogicMonster& monster = battle.monster(1, {10, 0, 0});
    BTTree& tree = *BTPoolMgr::GetInstance().Spawn(1002);
    tree.set("own", PooledRef<LogicUnit>(&monster));
    const auto sees = [&] {
        frames(1);
        tree.Tick(BTTree::TickInterval);
        return std::get<int32_t>(tree.find("randomState")->value);
    };
    EXPECT_EQ(sees(), 1);
    SceneObject& wall = SceneObject::create("wall");
    wall.layer = "Rock";
    wall.transform().setPosition({5, 0, 0});
    wall.add<BoxCollider>().size = {1, 4, 4};
    EXPECT_EQ(sees(), 2);
    tree.Release();
}

/// Plays two battles with the same seed. They differ if a pooled object keeps a field from its previous use.
TEST_F(GameTest, SecondBattleIsLikeTheFirst) {
    const auto play = [this] {
        restart();
        gameRandom().seed(1);
        BattleFixture battle(folder.string());
        battle.row<MonsterSkillConfig>({{"id", 1}, {"type", EMonsterSkillType::SkillNormal}, {"cd", 2}, {"time", 1},
                                        {"bullet", "[1]"}, {"attackDis", 2}});
        battle.row<MonsterConfig>({{"id", 1}, {"modelId", 2}, {"hp", 300}, {"radius", 0.4}, {"speed", 2000},
                                   {"atk", 9}, {"ai", 15}, {"skills", "[1]"}, {"moveDis", 1}});
        battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::Round}, {"damagemult", 1}, {"radius", 1}});
        battle.row<BulletConfig>({{"id", 2}, {"type", EBulletType::BulletFeiJian}, {"damagemult", 1},
                                  {"delay", 0.2}, {"radius", 3}, {"time", 5}, {"speed", 12}, {"modelId", 11}});
        battle.row<PositiveSkillConfig>({{"id", 1}, {"type", EHeroSkillType::FeiJianShu}, {"cd", 1},
                                         {"interval", 0.1}, {"radius", 8}, {"times", 5}, {"bullets", "[2]"}});
        battle.row<SkillConfig>({{"id", 1}});
        LogicHero& hero = battle.hero(100000);
        hero.AddSkill(1);
        std::vector<float> state;
        for (int i = 0; i < 400; ++i) {
            if (i % 4 == 0) battle.monster(1, randomDirection() * 10);
            frames(1);
            for (const LogicMonster* monster : UnitMgr::GetInstance().mMonsterLst) state.push_back(monster->Pos().x);
            state.push_back(static_cast<float>(hero.mData->HP()));
        }
        return state;
    };
    const std::vector<float> first = play();
    EXPECT_LT(first.back(), 100000);
    EXPECT_EQ(first, play());
}
