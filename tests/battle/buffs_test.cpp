#include <sstream>

#include "battle/battle_test.h"
#include "battle/buffs/types.h"

/// A buff of each kind is added twice, then one of another row of the same kind that lasts longer.
TEST_F(BattleTest, BuffsChangeAValueForAWhile) {
    arena.row<SkillConfig>({{"id", "1"}});
    arena.row<PositiveSkillConfig>({{"id", "1"}, {"type", typeId(EHeroSkillType::XuanLongZhua)}, {"cd", "100"}});
    using Hero = LogicHero;
    struct Case {
        EBuffType type;
        const char* value;
        float (*probe)(Hero&);
        const char* seen;  // before; once, twice, beside the other; the other alone; after
    };
    using enum EBuffType;
    const Case cases[] = {
        {BuffAttackMult, "0.5", [](Hero& hero) { return hero.mData->mMultAttack; }, "1 1.5 1.5 2 1.5 1"},
        {BuffAttackTypeMult, "0.5", [](Hero& hero) { return hero.mData->GetAttackTypeMult(EAttackType::Ice); },
         "1 1.5 1.5 2 1.5 1"},
        {BuffCritMult, "20", [](Hero& hero) { return hero.mData->Crit(); }, "0 20 20 40 20 0"},
        {BuffCritHarmMult, "0.5", [](Hero& hero) { return hero.mData->CritHarm(); }, "1 1.5 1.5 2 1.5 1"},
        {BuffSpeedMult, "0.25", [](Hero& hero) { return hero.mData->mMultSpeed; }, "1 1.25 1.25 1.5 1.25 1"},
        {BuffWoundMult, "0.25", [](Hero& hero) { return hero.mData->mWoundMult; }, "0 0.25 0.25 0.5 0.15 0.15"},
        {BuffSkillCdMult, "1.5", [](Hero& hero) { return hero.GetSkill(1)->mCdMult; }, "1 1.5 1.5 1.5 1 1"},
        {BuffSlowSpeed, "0.25", [](Hero& hero) { return hero.SlowSpeed(); }, "0 0.75 0.75 0.75 1 1"},
        // What forbids or allows something holds until the last one ends.
        {BuffInvincible, "0", [](Hero& hero) { return float(hero.Invincilbe()); }, "0 1 1 1 1 0"},
        {BuffDizzy, "0", [](Hero& hero) { return float(hero.CanLogic()); }, "1 0 0 0 0 1"},
        {BuffTwine, "0", [](Hero& hero) { return float(hero.CanMove()); }, "1 0 0 0 0 1"},
        {Buff_Forbid_RecoverQi, "0", [](Hero& hero) { return float(hero.mCanRecoverQi); }, "1 0 0 0 0 1"},
    };
    LogicHero& hero = arena.hero();
    hero.AddSkill(1);
    for (int id = 0; const Case& one : cases) {
        const std::string type = std::to_string(int(one.type));
        for (const char* time : {"0.45", "0.95"})
            arena.row<BuffConfig>({{"id", std::to_string(++id)}, {"type", type}, {"time", time}, {"propertyvalue", one.value},
                                   {"attacktype", "4"}});
        std::ostringstream seen;
        seen << one.probe(hero);
        for (const int buff : {id - 1, id - 1, id}) {
            hero.AddBuff(buff);
            seen << ' ' << one.probe(hero);
        }
        for (int i = 0; i < 2; ++i) {
            frames(5, 0.1f);
            seen << ' ' << one.probe(hero);
        }
        EXPECT_EQ(seen.str(), one.seen) << "buff " << type;
        EXPECT_TRUE(hero.mBuffLst.empty());
    }
}

TEST_F(BattleTest, BuffsHurtAndHealAgainAndAgain) {
    struct Case {
        EBuffType type;
        const char* value;
        int lost;
    };
    using enum EBuffType;
    const Case cases[] = {{BuffHpHit, "7", 21}, {BuffChopHp, "7", 0}, {BuffHpAdd, "7", -21}, {BuffHpRatioAdd, "0.01", -30}};
    LogicHero& hero = arena.hero();
    for (int id = 0; const Case& one : cases) {
        const std::string name = std::to_string(++id);
        arena.row<BuffConfig>({{"id", name}, {"type", std::to_string(int(one.type))}, {"time", "0.55"}, {"interval", "0.15"},
                               {"propertyvalue", one.value}});
        hero.mData->SetHP(500);
        hero.AddBuff(id);
        frames(9, 0.1f);
        EXPECT_EQ(500 - hero.mData->HP(), one.lost) << "buff " << int(one.type);
    }
}

/// He lives on what he strikes, and what he drank bursts out of him, once, whatever class its row names.
TEST_F(BattleTest, BloodHealsAndBursts) {
    arena.row<BulletConfig>({{"id", "9"}, {"type", typeId(EBulletType::LongTimeRound)}, {"time", "9"}, {"damagemult", "2"}, {"radius", "3"}});
    arena.row<BuffConfig>({{"id", "1"}, {"type", typeId(EBuffType::BuffBlood)}, {"time", "0.45"}, {"propertyvalue", "0.1"}, {"propertyvalue2", "9"}});
    LogicHero& hero = arena.hero();
    LogicMonster& monster = arena.monster(1, {2, 0, 0});
    hero.mData->SetHP(500);
    hero.AddBuff(1);
    int32_t hurt = 200;
    monster.HandleHited(hurt, 0, EAttackType::Common, DamageNumber::Hit);
    EXPECT_EQ(hero.mData->HP(), 520);
    frames(6, 0.1f);
    EXPECT_EQ(damageTaken(monster), 200 + 2 * 20);
    EXPECT_EQ(hero.mData->HP(), 520);  // the burst comes when it no longer heals
}

/// Whoever dies of a buff, with others on him, begins his next life without any.
TEST_F(BattleTest, BuffsEndWithTheirUnit) {
    arena.hero();
    arena.row<BuffConfig>({{"id", "1"}, {"type", typeId(EBuffType::BuffSlowSpeed)}, {"time", "9"}, {"propertyvalue", "0.5"}});
    arena.row<BuffConfig>({{"id", "2"}, {"type", typeId(EBuffType::BuffHpHit)}, {"time", "9"}, {"interval", "0.15"}, {"propertyvalue", "9999"}});
    arena.row<BuffConfig>({{"id", "3"}, {"type", typeId(EBuffType::Buff_MaBi)}, {"time", "9"}});
    LogicMonster* monster = &arena.monster(1, {5, 0, 0});
    for (const int id : {1, 2, 3}) monster->AddBuff(id);
    EXPECT_EQ(monster->SlowSpeed(), 0.5f);
    frames(12, 0.1f);
    EXPECT_TRUE(UnitMgr::GetInstance().mMonsterLst.empty());
    monster = &arena.monster(1, {5, 0, 0});
    EXPECT_TRUE(monster->mBuffLst.empty());
    EXPECT_EQ(monster->SlowSpeed(), 1);
    EXPECT_TRUE(monster->CanLogic() && monster->CanMove());
}

/// Two buffs with one effect show it once, until both are over.
TEST_F(BattleTest, BuffsShareTheirEffect) {
    arena.model(13, R"({"name": "aura", "components": [{"class": "EffectItem", "fields": {"loop": true}}]})");
    arena.row<EffectConfig>({{"id", "5"}, {"modelId", "13"}, {"mountType", "1"}});
    for (const char* id : {"1", "2"})
        arena.row<BuffConfig>({{"id", id}, {"type", typeId(EBuffType::BuffSpeedMult)}, {"time", id[0] == '1' ? "0.25" : "0.45"}, {"effectId", "5"}});
    LogicHero& hero = arena.hero();
    const auto auras = [&] {
        return std::ranges::count_if(hero.transform().children(), [](const Transform* child) { return child->object().name == "aura"; });
    };
    for (const int id : {1, 2}) hero.AddBuff(id);
    EXPECT_EQ(countPerFrame(6, auras), "111100");
}

/// A lunge takes him along his way, and ends with its time.
TEST_F(BattleTest, BuffsMoveTheirUnit) {
    arena.row<BuffConfig>({{"id", "1"}, {"type", typeId(EBuffType::Dash)}, {"time", "0.45"}, {"speed", "5"}});
    LogicHero& hero = arena.hero();
    hero.AddBuff(1);
    frames(9, 0.1f);
    EXPECT_NEAR(length(hero.Pos()), 4 * 0.1f * 5, 0.001f);
}
