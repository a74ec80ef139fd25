#include "battle/battle_test.h"
#include "battle/bullets/monster_bullets.h"
#include "battle/units/area_query.h"

using enum EMonsterSkillType;

/// Monster 3 is a boss with one skill, monster 4 a summon that dies with its summoner, monster 5 a totem.
class MonsterSkillsTest : public BattleTest {
   protected:
    MonsterSkillsTest() {
        battle.row<MonsterConfig>({{"id", 3}, {"modelId", 3}, {"hp", 1000}, {"boss", 1}, {"skills", "[1]"}, {"atk", 10}});
        battle.unit(4, "LogicSummonRvoMonster", "MonsterRender", "Monster");
        battle.unit(5, "LogicTuTengMonster", "MonsterRender", "Monster");
        battle.row<MonsterConfig>({{"id", 4}, {"modelId", 4}, {"hp", 1000}, {"radius", 0.4}});
        battle.row<MonsterConfig>({{"id", 5}, {"modelId", 5}, {"hp", 1000}, {"skills", "[2]"}, {"atk", 10}});
        battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::Rect}, {"damagemult", 1}, {"w", 1}, {"h", 20}});
    }
    using Cells = BattleFixture::Cells;
    void skill(int32_t id, EMonsterSkillType type, const Cells& cells) {
        battle.row<MonsterSkillConfig>({{"id", id}, {"type", type}}, cells);
    }
    /// Adds a boss 6 m from the hero, whose only skill has the boss's id, and starts a cast.
    LogicMonster& castOnce(int32_t id) {
        battle.row<MonsterConfig>({{"id", id}, {"modelId", 3}, {"hp", 1000}, {"boss", 1}, {"skills", std::vector{id}}});
        LogicMonster& boss = battle.monster(id, {6, 0, 0});
        frames(1, 0.1f);
        boss.CreateSkill(0);
        return boss;
    }
    /// Returns the number of hits on the hero in each frame of 0.1 s; a hit deals 10 damage.
    std::string hits(int steps) {
        const LogicHero& hero = *UnitMgr::GetInstance().mMajor;
        int64_t before = damageTaken(hero);
        return countPerFrame(steps, [&] { return (damageTaken(hero) - std::exchange(before, damageTaken(hero))) / 10; });
    }
};

TEST_F(MonsterSkillsTest, BeamsRotateAndDefeatedTotemsChangeSides) {
    const LogicHero& hero = battle.hero();
    skill(1, SkillSuoHunMuGuang, {{"delay", 0.25}, {"time", 2.95}, {"interval", 0.55}, {"angle", 90}, {"bullet", "[1]"}});
    LogicMonster& boss = battle.monster(3, {8, 0, 0});
    frames(1, 0.1f);
    boss.CreateSkill(0);
    frames(30, 0.1f);
    EXPECT_EQ(damageTaken(hero), 10);  // only the first shot hits: the beam rotates away from the hero
    EXPECT_TRUE(boss.mSkillLst.empty());

    skill(2, SkillRotateFire, {{"time", 3}, {"interval", 0.55}, {"bullet", "[1]"}});
    const LogicMonster& other = battle.monster(2, {-3, 0, 0});
    auto& totem = dynamic_cast<LogicTuTengMonster&>(battle.monster(5, {4, 0, 0}));
    frames(1, 0.1f);
    totem.CreateSkill(0);
    frames(8, 0.1f);
    EXPECT_EQ(damageTaken(hero), 30);
    EXPECT_EQ(damageTaken(other), 0);
    int32_t damage = 2000;
    totem.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
    EXPECT_FALSE(totem.Die());
    frames(15, 0.1f);
    EXPECT_EQ(damageTaken(hero), 30);
    EXPECT_EQ(damageTaken(other), 20);  // the defeated totem stays and attacks monsters
}

TEST_F(MonsterSkillsTest, PreciseBeamsBeginAtTheMonster) {
    battle.hero();
    battle.row<BulletConfig>({{"id", 2}, {"type", EBulletType::Rect}, {"damagemult", 1}, {"w", 1}, {"h", 8}});
    skill(1, SkillJingQueSheXian, {{"interval", 0.25}, {"bullet", "[2]"}});
    LogicMonster& boss = battle.monster(3, {6, 0, 0});
    frames(1, 0.1f);
    boss.CreateSkill(0);
    EXPECT_EQ(hits(9), "101001001");
}

TEST_F(MonsterSkillsTest, CrossedBeamsOutliveTheirCast) {
    battle.hero();
    skill(1, Skill_CrossLight, {{"delay", 0.15}, {"time", 1}, {"moveSpeed", 1}, {"bullet", "[2]"}});
    battle.row<BulletConfig>({{"id", 2}, {"type", EBulletType::Bullet_CrossLight}, {"damagemult", 1}, {"time", 1.95},
                              {"w", 0.5}, {"h", 30}, {"anglespeed", 360}, {"interval", 0.1}});
    LogicMonster& boss = battle.monster(3, {4, 0, 0});
    frames(1, 0.1f);
    boss.CreateSkill(0);
    EXPECT_EQ(countPerFrame(25, bullets), "0222222222222222222200000");
    EXPECT_GT(damageTaken(*UnitMgr::GetInstance().mMajor), 20);

    boss.mSkillDataLst[0].mCdTime = 0;
    boss.CreateSkill(0);
    frames(5, 0.1f);
    EXPECT_EQ(bullets(), 2);
    int32_t damage = 2000;
    boss.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
    frames(1, 0.1f);
    EXPECT_EQ(bullets(), 0);  // removed with their monster
}

TEST_F(MonsterSkillsTest, FlyingWeaponsTurnAtWalls) {
    for (const Vec3 side : {Vec3{1, 0, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, -1}}) {
        SceneObject& wall = SceneObject::create("wall");
        wall.layer = "Rock";
        wall.transform().setPosition(side * 12);
        BoxCollider& box = wall.add<BoxCollider>();
        box.size = {side.x != 0 ? 1.0f : 24, 4, side.z != 0 ? 1.0f : 24};
        box.onTransformChanged();
    }
    frames(1);
    RoamingPath path{randomDirection()};
    Vec3 pos;
    float reached = 0;
    for (int i = 0; i < 3000; ++i) {
        pos = path.advance(pos, 2, 0.5f, 0.02f);
        reached = std::max({reached, std::abs(pos.x), std::abs(pos.z)});
    }
    EXPECT_GT(reached, 8);
    EXPECT_LT(reached, 11.5f);

    battle.hero();
    skill(1, Skill_WuQiLuanWu, {{"count", 2}, {"radius", 2}, {"interval", 0.55}, {"times", 3}, {"bullet", "[2]"}});
    battle.row<BulletConfig>({{"id", 2}, {"type", EBulletType::Monster_WuQiLuanWu}, {"damagemult", 1}, {"time", 0.75},
                              {"speed", 6}, {"triggerbullet", 3}});
    battle.row<BulletConfig>({{"id", 3}, {"type", EBulletType::MoveLine}, {"time", 0.15}});
    LogicMonster& boss = battle.monster(3, {4, 0, 0});
    frames(1, 0.1f);
    boss.CreateSkill(0);
    // Each weapon fires three bullets at once, and again before it ends.
    EXPECT_EQ(countPerFrame(9, bullets), "882222860");
}

TEST_F(MonsterSkillsTest, RingsAppearAtTheHerosOldPosition) {
    LogicHero& hero = battle.hero();
    skill(1, SkillSealRing, {{"delay", 0.25}, {"time", 0.95}, {"bullet", "[2]"}});
    battle.model(13, R"({"name": "seal", "components": [{"class": "BulletMoveRender"}, {"class": "SphereCollider",
        "fields": {"radius": 1, "touches": ["Hero"]}}]})");
    battle.row<BulletConfig>({{"id", 2}, {"type", EBulletType::Monster_SealRing}, {"damagemult", 1}, {"modelId", 13}});
    LogicMonster& boss = battle.monster(3, {8, 0, 0});
    frames(1, 0.1f);
    boss.CreateSkill(0);
    hero.SetPos({0, 0, 5});
    EXPECT_EQ(countPerFrame(12, bullets), "001111111000");
    EXPECT_EQ(damageTaken(hero), 0);
    boss.mSkillDataLst[0].mCdTime = 0;
    boss.CreateSkill(0);
    frames(6, 0.1f);
    EXPECT_EQ(damageTaken(hero), 10);  // one hit, although the hero stays in the ring
}

TEST_F(MonsterSkillsTest, SummonsDieWithTheirSummoner) {
    battle.hero();
    skill(1, Skill_SummonMonster, {{"time", 1}, {"interval", 0.75}, {"times", 3}, {"radius", 5}, {"monsterId", 4}});
    LogicMonster& boss = battle.monster(3, {8, 0, 0});
    MapMgr::GetInstance().mBossCenterPos = {20, 0, 0};
    const auto& all = UnitMgr::GetInstance().mMonsterLst;
    frames(1, 0.1f);
    boss.CreateSkill(0);
    EXPECT_EQ(countPerFrame(11, [&] { return all.size(); }), "44444444777");
    EXPECT_NEAR(length(all.back()->Pos() - Vec3{20, 0, 0}), 5, 1);
    int32_t damage = 2000;
    boss.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
    frames(2, 0.1f);
    EXPECT_TRUE(std::ranges::all_of(all, &LogicMonster::Die));
}

/// The animation determines the time of the explosion, here that of the sample game's moths.
TEST_F(MonsterSkillsTest, SelfDestructingMonstersAreRemoved) {
    std::filesystem::copy_file("content/motions/fly.json", device().packagedFolder + "Resources/motions/monster.json",
                               std::filesystem::copy_options::overwrite_existing);
    battle.hero();
    skill(1, SkillZiBao, {{"time", 0.25}, {"bullet", "[1]"}});
    LogicMonster& moth = battle.monster(3, {6, 0, 0});
    frames(1, 0.1f);
    moth.CreateSkill(0);
    EXPECT_EQ(countPerFrame(10, [&] { return moth.object().activeInHierarchy(); }), "1111111000");
}

/// Compares the number of bullets in each frame. Each bullet lasts for one frame.
TEST_F(MonsterSkillsTest, EverySkillFiresOnSchedule) {
    struct Case {
        EMonsterSkillType type;
        Cells row;
        std::string bullets;
    };
    const Cells attack{{"delay", 0.25}, {"time", 0.5}, {"times", 3}, {"radius", 1}};
    const Cells volleys{{"delay", 0.15}, {"interval", 0.25}, {"time", 0.75}, {"times", 3}, {"radius", 1}, {"angle", 30}};
    const Cells slowVolleys{{"delay", 0.15}, {"interval", 0.35}, {"time", 0.75}, {"times", 3}, {"radius", 1}};
    const Cells lanes{{"interval", 0.35}, {"time", 0.75}, {"times", 3}, {"radius", 5}, {"triggerDis", 20}};
    const Cells manyLanes{{"interval", 0.35}, {"time", 0.75}, {"times", 30}, {"radius", 5}, {"triggerDis", 20}};
    const Cells noLanes{{"interval", 0.35}, {"time", 0.75}, {"times", 3}, {"radius", 0}, {"triggerDis", 20}};
    const Case cases[] = {
        // attacks on the ground
        {SkillDiCi, {{"time", 0.25}, {"times", 4}}, "00500"},
        {Skill_DiCi_Strength, {{"delay", 0.15}, {"interval", 0.3}, {"time", 1.05}, {"times", 2}}, "030000300000"},
        {SkillBengDaiLingYu, attack, "00100"},
        {Skill_BengDaiLingYU_Strength, attack, "00300"},
        {Skill_ShiSunLuoDi, volleys, "001001000"},
        {Skill_ShiSunDanMu, volleys, "001001000"},
        {SkillXieXiangZhaDi, attack, "00100"},
        {Skill_XieXiangZhaDi_Strength, volleys, "001001001"},
        {Skill_ENiuZhongTa, {{"delay", 0.15}, {"time", 0.35}, {"times", 4}}, "01040"},
        {SkillShiMingHongZhu, attack, "00300"},
        {Skill_HenChongZhiZhuang, lanes, "300030000"},
        {Skill_HenChongZhiZhuang, manyLanes, ":000:0000"},  // ten lanes (`:` follows 9): five in each direction
        {Skill_HenChongZhiZhuang, noLanes, "000000000"},
        // thrown bullets
        {SkillDuYe, attack, "00100"},
        {Skill_DuNangLuanSa, volleys, "010010010"},
        {Skill_BaoZhaDan, volleys, "001001000"},
        {Skill_GenZhongDan, volleys, "001001000"},
        {SkillWuQiTouZhi, attack, "00400"},
        {Skill_WuQiHuiXuan, {{"delay", 0.15}, {"time", 0.55}}, "0111100"},
        // volleys
        {Skill_AngledDanMu, volleys, "003003000"},
        {Skill_ZhuiZhongDanMu, volleys, "003003000"},
        {Skill_NormalDanMu, volleys, "003003000"},
        {Skill_HuaBanSanShe, volleys, "003003000"},
        {Skill_GuangShuPaoTai, attack, "00300"},
        {Skill_GuangShuPaoTai, {{"delay", 0.25}, {"time", 0.5}, {"times", 0}}, "00000"},
        {Skill_GuiHuoQiu, slowVolleys, "030003000"},
        {Skill_JiGuangLeiShe, slowVolleys, "030003000"},
        // beams
        {Skill_LightDanMu, volleys, "003333300"},
        {Skill_LightDanMu_Strength, volleys, "003333300"},
        // attacks with the monster's body
        {SkillDaoGuangYiShan, {{"delay", 0.15}, {"time", 0.35}, {"angle", 30}}, "03000"},
        {SkillDaFengChe, volleys, "001001010"},
        {SkillGuiQiPenTu, attack, "00100"},
        {Skill_LianXuGuiQiPenTu, {{"delay", 0.15}, {"time", 1.05}, {"interval", 0.25}, {"moveTime", 0.15}, {"moveSpeed", 1}},
         "010000100000"},
        {Skill_BodyAttack, {{"time", 0.45}}, "1111000"},
        // without a wind-up
        {SkillDaoGuangYiShan, {{"time", 0.35}, {"angle", 30}}, "30000"},
        {SkillDaoGuangLianShan, {{"time", 0.35}, {"times", 1}}, "01000"},
        {SkillENiuChongZhuang, {{"delay", -1}, {"time", 0.35}}, "10000"},
        {SkillDuYe, {{"delay", -1}}, "1000"},
        {SkillXieXiangZhaDi, {{"delay", -1}, {"time", 0.25}}, "1000"},
        {Skill_GuiHuoQiu, {{"delay", -1}, {"interval", 0.35}, {"time", 0.35}, {"times", 3}}, "3000"},
        // effects on other units
        {SkillLvWuAddHp, attack, "10000"},
        {Skill_JingLingGuiHuo, attack, "00100"},
    };
    battle.hero();
    battle.row<BulletConfig>({{"id", 2}, {"type", EBulletType::MoveLine}, {"time", 0.15}});
    for (int id = 10; const Case& test : cases) {
        battle.row<MonsterSkillConfig>({{"id", ++id}, {"type", test.type}, {"bullet", "[2,2,2,2]"}}, test.row);
        LogicMonster& boss = castOnce(id);
        std::string counts;
        while (counts.size() < test.bullets.size()) {
            frames(1, 0.1f);
            counts += static_cast<char>('0' + bullets());
        }
        EXPECT_EQ(counts, test.bullets) << "skill " << typeId(test.type);
        UnitMgr::GetInstance().RemoveEventMonster(boss);
        BulletMgr::GetInstance().Release();
    }
}

/// The `effects` column names the telegraphs. Counts those that are visible in each frame.
TEST_F(MonsterSkillsTest, EveryAttackHasATelegraph) {
    const Cells times{{"delay", 0.25}, {"interval", 0.35}, {"time", 0.9}, {"times", 3}};
    const std::tuple<EMonsterSkillType, const char*, const char*> cases[] = {
        {Skill_XieXiangZhaDi_Strength, "[1,1,1]", "11011111111000"},
        {Skill_XieXiangZhaDi_Strength, "[1]", "11000000000000"},
        {Skill_DiCi_Strength, "[0,0,1]", "11000000000000"},
        {SkillSheXian, "[0,1]", "11000000000000"},
        {SkillSuoHunMuGuang, "[0,1]", "11000000000000"},
        {Skill_LianXuGuiQiPenTu, "[1]", "11111100000000"},
        {Skill_BengDaiLingYU_Strength, "[1]", "33000000000000"},
        {Skill_LightDanMu, "[1,1]", "33033300000000"},  // the first effect appears with the beams
    };
    battle.hero();
    battle.row<EffectConfig>({{"id", 1}, {"modelId", 10}});
    for (int id = 10; const auto& [type, effects, telegraphs] : cases) {
        battle.row<MonsterSkillConfig>({{"id", ++id}, {"type", type}, {"effects", effects}, {"bullet", "[1]"}}, times);
        LogicMonster& boss = castOnce(id);
        const auto visibleEffects = [] {
            return std::ranges::count_if(MapMgr::GetInstance().mEffect->children(),
                                         [](const Transform* effect) { return effect->object().active(); });
        };
        EXPECT_EQ(countPerFrame(14, visibleEffects), telegraphs) << "skill " << typeId(type) << " with " << effects;
        UnitMgr::GetInstance().RemoveEventMonster(boss);
    }
}

/// The hits on the hero in each frame. The hero stands at the origin; the bullet starts at `from` on the x axis.
TEST_F(MonsterSkillsTest, EveryBulletHitsTheHero) {
    using enum EBulletType;
    struct Case {
        EBulletType type;
        float from;
        Cells row;
        std::string hits;
    };
    const Case cases[] = {
        {MonsterLongTimeRound, 1, {{"radius", 2}, {"time", 0.55}, {"interval", 0.15}}, "010100"},
        {MonsterDuYe, -5, {{"speed", 20}, {"triggerbullet", 3}}, "00010"},
        {Monster_GuiQiPenTu, -3, {{"radius", 4}, {"angle", 20}, {"delay", 0.15}}, "0010"},
        {Monster_GuiQiPenTu, -3, {{"radius", 3}, {"angle", 20}, {"delay", 0.15}}, "0000"},
        // The hero is behind its sector, but in range of the bullet that follows.
        {Monster_GuiQiPenTu, 3, {{"radius", 4}, {"angle", 20}, {"triggerbullet", 4}}, "0100"},
        {Monster_WuQiTouZhi_Rect, -1, {{"speed", 10}, {"time", 0.4}, {"time2", 0.2}, {"modelId", 13}}, "0100010"},
        {Monster_WuQiTouZhi_Rect, -1, {{"speed", 10}, {"time", 0.55}, {"modelId", 13}}, "0100010"},  // returns without a pause
        {Monster_WuQiTouZhi_Round, -5, {{"speed", 20}, {"time2", 0.5}, {"interval", 0.25}, {"radius", 1}}, "000100100"},
        {Monster_GuangShuPaoTai, 0, {{"w", 9}, {"h", 9}, {"time", 0.55}, {"interval", 0.25}}, "100100"},
        {Monster_ShiSun, 1, {{"delay", 0.15}, {"radius", 2}}, "01000"},
        {Monster_ShiSun, 1, {{"radius", 2}}, "10000"},
        {Monster_ZiBao, 1, {{"radius", 2}, {"time2", 2}, {"triggerbullet", 4}}, "12000"},
        {Monster_ShiSun_Time, 1, {{"delay", 0.15}, {"radius", 2}, {"time", 1}}, "00000"},  // does nothing without a boss
        {Monster_ShiSunDanMu, 1, {{"delay", 0.15}, {"radius", 2}, {"time2", 3}, {"triggerbullet", 4}}, "01300"},
        {Monster_ShiSunDanMu, 1, {{"radius", 2}, {"time2", 3}, {"triggerbullet", 4}}, "13000"},
        {Monster_HenChongZhiZhuang, -2, {{"time", 0.9}, {"speed", 10}, {"modelId", 13}}, "0001000"},
        {Monster_HenChongZhiZhuang, -2,
         {{"delay", 0.15}, {"time", 0.9}, {"speed", 10}, {"modelId", 13}, {"interval", 0.25}, {"triggerbullet", 4}}, "000012002"},
        {Bullet_BaoZhaDan, -5, {{"speed", 20}, {"triggerbullet", 3}}, "00010"},
        {Bullet_BaoZhaDan, -5, {{"triggerbullet", 3}}, "01000"},
        // Turns for one frame.
        {Bullet_GenZhongDan, -4, {{"speed", 10}, {"time", 2}, {"delay", 0.15}, {"radius", 1}, {"modelId", 13}}, "0000010"},
    };
    battle.hero();
    battle.model(13, R"({"name": "ball", "components": [{"class": "BulletMoveRender"}, {"class": "SphereCollider",
        "fields": {"radius": 0.5, "touches": ["Hero"]}}]})");
    battle.row<BulletConfig>({{"id", 3}, {"type", MonsterBulletRound}, {"damagemult", 1}, {"radius", 1}});
    battle.row<BulletConfig>({{"id", 4}, {"type", MonsterBulletRound}, {"damagemult", 1}, {"radius", 90}});
    for (int id = 10; const Case& test : cases) {
        battle.row<BulletConfig>({{"id", ++id}, {"type", test.type}, {"damagemult", 1}}, test.row);
        frames(1, 0.1f);
        fire({EUnitType::Monster, EAttackType::Common, 10}, id,
             {.pos = {test.from, 0, 0}, .dir = {1, 0, 0}, .targetPos = Vec3()});
        EXPECT_EQ(hits(static_cast<int>(test.hits.size())), test.hits) << "bullet " << typeId(test.type);
        BulletMgr::GetInstance().Release();
    }
}

TEST_F(MonsterSkillsTest, StalagmitesEndWithTheirBoss) {
    battle.hero();
    skill(1, Skill_ShiSunLuoDi, {{"time", 0.05}, {"bullet", "[2]"}});
    skill(2, Skill_XieXiangZhaDi_Strength, {{"delay", 0.05}, {"times", 1}, {"bullet", "[9]"}});
    battle.row<MonsterConfig>({{"id", 6}, {"modelId", 3}, {"hp", 1000}, {"boss", 1}, {"skills", "[1,2]"}});
    battle.row<BulletConfig>({{"id", 2}, {"type", EBulletType::Monster_ShiSun}, {"radius", 1}, {"time2", 5.9},
                              {"triggerbullet", 3}});
    battle.row<BulletConfig>({{"id", 3}, {"type", EBulletType::MoveLine}, {"time", 0.25}});
    LogicMonster& boss = battle.monster(6, {6, 0, 0});
    const auto dropStone = [&] {
        boss.SetSkillCd(0);
        boss.CreateSkill(0);
        frames(2, 0.1f);
    };
    dropStone();
    EXPECT_EQ(countPerFrame(3, bullets), "111");
    boss.CreateSkill(1);
    EXPECT_EQ(countPerFrame(4, bullets), "5550");
    dropStone();
    EXPECT_EQ(bullets(), 1);
    int32_t damage = 2000;
    boss.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
    frames(2, 0.1f);
    EXPECT_EQ(bullets(), 0);
}

TEST_F(MonsterSkillsTest, AurasAffectNearbyUnits) {
    LogicHero& hero = battle.hero();
    skill(1, SkillMonsterBuff, {{"interval", 0.5}, {"radius", 3}, {"buffId", "[1,2]"}});
    skill(2, SkillHeroBuff, {{"interval", 0.5}, {"radius", 3}, {"buffId", "[1,2]"}});
    for (const int id : {1, 2})
        battle.row<BuffConfig>({{"id", id}, {"type", EBuffType::BuffAttackMult}, {"time", 9}, {"propertyvalue", 1}});
    battle.row<MonsterConfig>({{"id", 6}, {"modelId", 3}, {"hp", 1000}, {"skills", "[1,2]"}});
    LogicMonster& caster = battle.monster(6, {5, 0, 0});
    const LogicMonster &near = battle.monster(2, {7, 0, 0}), &far = battle.monster(2, {12, 0, 0});
    frames(1, 0.1f);
    caster.CreateSkill(0);
    caster.CreateSkill(1);
    frames(1, 0.1f);
    EXPECT_TRUE(near.GetBuff(1) && !far.GetBuff(1) && !hero.GetBuff(2));
    hero.SetPos({3, 0, 0});
    frames(8, 0.1f);
    EXPECT_TRUE(hero.GetBuff(2) && !hero.GetBuff(1));
}
