#include <sstream>

#include "battle/battle_test.h"

/// For each type a buff is added twice, then a second row of the same type that lasts longer.
TEST_F(BattleTest, BuffsChangeAValueWhileTheyLast) {
    battle.row<SkillConfig>({{"id", 1}});
    battle.row<PositiveSkillConfig>({{"id", 1}, {"type", EHeroSkillType::XuanLongZhua}, {"cd", 100}});
    using Hero = LogicHero;
    struct Case {
        EBuffType type;
        const char* value;
        float (*probe)(Hero&);
        // Values before, after the first, after the second and with the other row; with only the other row; after all
        // have ended.
        const char* expected;
    };
    using enum EBuffType;
    const Case cases[] = {
        {BuffAttackMult, "0.5", [](Hero& hero) { return hero.mData->mMultAttack; }, "1 1.5 1.5 2 1.5 1"},
        {BuffAttackTypeMult, "0.5", [](Hero& hero) { return hero.mData->GetAttackTypeMult(EAttackType::Ice); },
         "1 1.5 1.5 2 1.5 1"},
        {BuffCritMult, "20", [](Hero& hero) { return hero.mData->Crit(); }, "0 20 20 40 20 0"},
        {BuffCritHarmMult, "0.5", [](Hero& hero) { return hero.mData->CritHarm(); }, "1 1.5 1.5 2 1.5 1"},
        {BuffSpeedMult, "0.25", [](Hero& hero) { return hero.mData->mMultSpeed; }, "1 1.25 1.25 1.5 1.25 1"},
        // The end of the first buff resets the damage reduction to its minimum.
        {BuffWoundMult, "0.25", [](Hero& hero) { return hero.mData->mWoundMult; }, "0 0.25 0.25 0.5 0.15 0.15"},
        {BuffSkillCdMult, "1.5", [](Hero& hero) { return hero.GetSkill(1)->mCdMult; }, "1 1.5 1.5 1.5 1 1"},
        // The hero only stores this factor, and it has no effect. It is 0 until the first buff; the end of any buff sets it to 1.
        {BuffSlowSpeed, "0.25", [](Hero& hero) { return hero.SlowSpeed(); }, "0 0.75 0.75 0.75 1 1"},
        // Flags apply until the last buff with them ends.
        {BuffInvincible, "0", [](Hero& hero) { return float(hero.Invincilbe()); }, "0 1 1 1 1 0"},
        {BuffDizzy, "0", [](Hero& hero) { return float(hero.CanLogic()); }, "1 0 0 0 0 1"},
        {BuffTwine, "0", [](Hero& hero) { return float(hero.CanMove()); }, "1 0 0 0 0 1"},
        {Buff_MaBi, "0", [](Hero& hero) { return float(hero.CanLogic()); }, "1 0 0 0 0 1"},
        {Buff_Forbid_RecoverQi, "0", [](Hero& hero) { return float(hero.mCanRecoverQi); }, "1 0 0 0 0 1"},
    };
    LogicHero& hero = battle.hero();
    hero.AddSkill(1);
    for (int id = 0; const Case& test : cases) {
        for (const float time : {0.45f, 0.95f})
            battle.row<BuffConfig>({{"id", ++id}, {"type", test.type}, {"time", time}, {"propertyvalue", test.value},
                                    {"attacktype", EAttackType::Ice}});
        std::ostringstream values;
        values << test.probe(hero);
        for (const int buff : {id - 1, id - 1, id}) {
            hero.AddBuff(buff);
            values << ' ' << test.probe(hero);
        }
        for (int i = 0; i < 2; ++i) {
            frames(5, 0.1f);
            values << ' ' << test.probe(hero);
        }
        EXPECT_EQ(values.str(), test.expected) << "buff " << typeId(test.type);
        EXPECT_TRUE(hero.mBuffLst.empty());
    }
}

/// A stun and a paralysis that overlap: the unit can act when both have ended, whichever ends first.
TEST_F(BattleTest, UnitsCannotActUntilTheLastStunEnds) {
    using enum EBuffType;
    LogicHero& hero = battle.hero();
    for (int id = 0; const auto& [first, last] : {std::pair{BuffDizzy, Buff_MaBi}, {Buff_MaBi, BuffDizzy}}) {
        battle.row<BuffConfig>({{"id", ++id}, {"type", first}, {"time", 0.15}});
        hero.AddBuff(id);
        battle.row<BuffConfig>({{"id", ++id}, {"type", last}, {"time", 0.35}});
        hero.AddBuff(id);
        EXPECT_EQ(countPerFrame(5, [&] { return int(hero.CanLogic()); }), "00011") << "buff " << typeId(last);
    }
}

TEST_F(BattleTest, PeriodicBuffsDamageAndHeal) {
    struct Case {
        EBuffType type;
        const char* value;
        int damage;
    };
    using enum EBuffType;
    const Case cases[] = {{BuffHpHit, "7", 21}, {BuffChopHp, "7", 0}, {BuffHpAdd, "7", -21}, {BuffHpRatioAdd, "0.01", -30}};
    LogicHero& hero = battle.hero();
    for (int id = 0; const Case& test : cases) {
        battle.row<BuffConfig>({{"id", ++id}, {"type", test.type}, {"time", 0.55}, {"interval", 0.15},
                                {"propertyvalue", test.value}});
        hero.mData->SetHP(500);
        hero.AddBuff(id);
        frames(9, 0.1f);
        EXPECT_EQ(500 - hero.mData->HP(), test.damage) << "buff " << typeId(test.type);
    }
}

/// The hero heals by a part of the damage while the buff lasts. At its end the healed amount is dealt as area damage,
/// once, whatever bullet type its row names.
TEST_F(BattleTest, LifeStealHealsAndExplodesOnce) {
    battle.row<BulletConfig>({{"id", 9}, {"type", EBulletType::LongTimeRound}, {"time", 9}, {"damagemult", 2}, {"radius", 3}});
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffBlood}, {"time", 0.45}, {"propertyvalue", 0.1},
                            {"propertyvalue2", 9}});
    LogicHero& hero = battle.hero();
    LogicMonster& monster = battle.monster(1, {2, 0, 0});
    hero.mData->SetHP(500);
    hero.AddBuff(1);
    int32_t damage = 200;
    monster.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
    EXPECT_EQ(hero.mData->HP(), 520);
    frames(6, 0.1f);
    EXPECT_EQ(damageTaken(monster), 200 + 2 * 20);
    EXPECT_EQ(hero.mData->HP(), 520);  // the explosion itself does not heal
}

/// A unit that is killed by a buff loses all its buffs: the next unit from the pool starts without any.
TEST_F(BattleTest, BuffsEndWithTheirUnit) {
    battle.hero();
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffSlowSpeed}, {"time", 9}, {"propertyvalue", 0.5}});
    battle.row<BuffConfig>({{"id", 2}, {"type", EBuffType::BuffHpHit}, {"time", 9}, {"interval", 0.15}, {"propertyvalue", 9999}});
    battle.row<BuffConfig>({{"id", 3}, {"type", EBuffType::Buff_MaBi}, {"time", 9}});
    LogicMonster* monster = &battle.monster(1, {5, 0, 0});
    for (const int id : {1, 2, 3}) monster->AddBuff(id);
    EXPECT_EQ(monster->SlowSpeed(), 0.5f);
    frames(12, 0.1f);
    EXPECT_TRUE(UnitMgr::GetInstance().mMonsterLst.empty());
    monster = &battle.monster(1, {5, 0, 0});
    EXPECT_TRUE(monster->mBuffLst.empty());
    EXPECT_EQ(monster->SlowSpeed(), 1);
    EXPECT_TRUE(monster->CanLogic() && monster->CanMove());
}

/// Two buffs with the same effect show it once, until both have ended.
TEST_F(BattleTest, BuffsShareTheirEffect) {
    battle.model(13, R"({"name": "aura", "components": [{"class": "EffectItem", "fields": {"loop": true}}]})");
    battle.row<EffectConfig>({{"id", 5}, {"modelId", 13}, {"mountType", 1}});
    for (const auto& [id, time] : {std::pair{1, 0.25f}, {2, 0.45f}})
        battle.row<BuffConfig>({{"id", id}, {"type", EBuffType::BuffSpeedMult}, {"time", time}, {"effectId", 5}});
    LogicHero& hero = battle.hero();
    const auto auras = [&] {
        return std::ranges::count_if(hero.transform().children(),
                                     [](const Transform* child) { return child->object().name == "aura"; });
    };
    for (const int id : {1, 2}) hero.AddBuff(id);
    EXPECT_EQ(countPerFrame(6, auras), "111100");
}

/// A dash moves the unit along its direction for the duration of the buff.
TEST_F(BattleTest, BuffsMoveTheirUnit) {
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::Dash}, {"time", 0.45}, {"speed", 5}});
    LogicHero& hero = battle.hero();
    hero.AddBuff(1);
    frames(9, 0.1f);
    EXPECT_NEAR(length(hero.Pos()), 4 * 0.1f * 5, 0.001f);
}
