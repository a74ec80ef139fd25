#include "battle/battle_test.h"
#include "battle/bullets/ice_bullets.h"
#include "battle/core/limits.h"

TEST_F(BattleTest, ClawsAlternateAndGrantQiOnce) {
    LogicHero& hero = battle.hero();
    const std::array monsters{&battle.monster(1, {3, 0, 0}), &battle.monster(1, {-3, 0, 0}), &battle.monster(1, {0, 0, 3})};
    for (const auto& [id, mult] : {std::pair{1, 1.0f}, {2, 0.1f}})
        battle.row<BulletConfig>({{"id", id}, {"type", EBulletType::Bullet_XuanLongZhua}, {"damagemult", mult}, {"radius", 4},
                                  {"angle", 90}});
    battle.row<PositiveSkillConfig>({{"id", 1}, {"type", EHeroSkillType::XuanLongZhua}, {"cd", 100}, {"interval", 0.25},
                                     {"times", 3}, {"bullets", "[1,2]"}});
    battle.row<SkillConfig>({{"id", 1}});
    hero.AddSkill(1);
    upgrade(1, {{ESkillAttrType::BackAttack, 1}, {ESkillAttrType::RecoverQi, 2.7f}});
    hero.SetDirect({1, 0, 0});
    hero.mData->mCrit = 100;
    hero.mHeroData->mMaxQiHp = 100;
    hero.mSkillCdTime = 0;
    frames(20, 0.1f);
    for (const LogicMonster* monster : monsters) EXPECT_EQ(damageTaken(*monster), monster == monsters[2] ? 0 : 210);
    EXPECT_EQ(hero.mHeroData->mQiHp, 25);  // only the first of six critical hits restores qi
}

TEST_F(BattleTest, TeethBiteAndComeBack) {
    LogicHero& hero = battle.hero();
    const std::array monsters{&battle.monster(1, {3, 0, 0}), &battle.monster(1, {6, 0, 0}), &battle.monster(1, {9, 0, 0})};
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::MoveXuanLongYa_Move}, {"damagemult", 1}, {"radius", 1},
                              {"time", 0.55}, {"time2", 0.25}, {"modelId", 11}, {"triggerbullet", 2}});
    // Started as a tooth, although the row has another type.
    battle.row<BulletConfig>({{"id", 2}, {"type", EBulletType::MoveLine}, {"damagemult", 0.5}, {"speed", 10}, {"time", 5}});
    battle.row<BulletConfig>({{"id", 3}, {"type", EBulletType::Round}, {"damagemult", 0.1}, {"radius", 0.5}});
    battle.row<PositiveSkillConfig>({{"id", 1}, {"type", EHeroSkillType::XuanLongYa}, {"cd", 100}, {"radius", 8}, {"times", 1},
                                     {"bullets", "[1,1,3]"}});
    battle.row<SkillConfig>({{"id", 1}});
    hero.AddSkill(1);
    upgrade(1, {{ESkillAttrType::DanMu, 2}});
    hero.SetDirect({1, 0, 0});
    hero.mSkillCdTime = 0;
    frames(2, 0.1f);
    EXPECT_EQ(countPerFrame(17, bullets), "11311111111110000");  // the two splinters hit one frame later
    EXPECT_EQ(damageTaken(*monsters[0]), 50);
    EXPECT_EQ(damageTaken(*monsters[1]), 50);
    EXPECT_EQ(damageTaken(*monsters[2]), 100 + 10);
}

/// While too many bullets exist, a cast cannot fire its shards. They must not stay at the hero.
TEST_F(BattleTest, ShardsThatCannotBeFiredDisappear) {
    LogicHero& hero = battle.hero();
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::MoveLine}, {"time", 9}});
    battle.row<BulletConfig>({{"id", 2}, {"type", EBulletType::Bullet_HanYingBingXian}, {"modelId", 11}});
    battle.row<PositiveSkillConfig>({{"id", 1}, {"type", EHeroSkillType::HanYingBingXian}, {"cd", 100}, {"times", 2},
                                     {"bullets", "[2]"}});
    battle.row<SkillConfig>({{"id", 1}});
    hero.AddSkill(1);
    while (bullets() < MaxAlive) fire(shot(), 1, {});
    hero.mSkillLst.add(hero.GetSkill(1)->CreateSkill());
    const auto shards = [&] {
        return std::ranges::count_if(hero.GetBulletPoint(0)->children(), [](const Transform* child) {
            return child->object().name == "arrow" && child->object().activeInHierarchy();
        });
    };
    EXPECT_EQ(shards(), 2);
    frames(5, 0.1f);
    EXPECT_EQ(shards(), 0);
}

TEST_F(BattleTest, NeedlesExplodeWhereTheirTargetDied) {
    battle.hero();
    LogicMonster& monster = battle.monster(1, {3, 0, 0});
    const LogicMonster& other = battle.monster(2, {4, 0, 0});
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::BulletNingHuaBingXian}, {"damagemult", 6}, {"delay", 0.15},
                              {"interval", 0.45}, {"time", 3}, {"triggerbullet", 2}});
    battle.row<BulletConfig>({{"id", 2}, {"type", EBulletType::Round}, {"damagemult", 1}, {"radius", 2}});
    frames(1);
    fire<Bullet_NingHuaBingXian>(shot(), 1, {.target = &monster})->mIceRatio = 100;
    frames(32, 0.1f);
    EXPECT_FALSE(monster.mData);  // killed by the second hit
    EXPECT_EQ(damageTaken(other), 2 * 100);
    EXPECT_EQ(bullets(), 0);
}
