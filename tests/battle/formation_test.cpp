#include "battle/battle_test.h"

TEST_F(BattleTest, StarFormationHitsOncePerLine) {
    LogicHero& hero = battle.hero();
    hero.SetPos({20, 0, 0});
    // In the centre, at a point of the star, and where two lines cross between them.
    const std::array monsters{&battle.monster(1, {20, 0, 0}), &battle.monster(1, {30, 0, 0}), &battle.monster(2, {25, 0, 0})};
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::ZhuMoJianZhen}, {"damagemult", 1}, {"w", 0.4}});
    battle.row<BulletConfig>({{"id", 2}, {"type", EBulletType::Round}, {"damagemult", 1}, {"radius", 1}});
    battle.row<PositiveSkillConfig>({{"id", 1}, {"type", EHeroSkillType::ZhuMoJianZhen}, {"cd", 100},
                                     {"delay", 0.15}, {"interval", 0.25}, {"time", 1.15}, {"radius", 10},
                                     {"bullets", "[1,2]"}});
    battle.row<SkillConfig>({{"id", 1}});
    hero.AddSkill(1);
    upgrade(1, {{ESkillAttrType::LockMajor, 4}, {ESkillAttrType::PerCount, 2}, {ESkillAttrType::Boom, 1}});
    hero.mSkillCdTime = 0;
    frames(11, 0.1f);
    EXPECT_EQ(damageTaken(*monsters[0]), 300);
    EXPECT_EQ(damageTaken(*monsters[1]), 300);
    EXPECT_EQ(damageTaken(*monsters[2]), 200);
    frames(3, 0.1f);
    EXPECT_EQ(damageTaken(*monsters[1]), 300 + 200);  // the explosion at the end
    EXPECT_TRUE(hero.mSkillLst.empty());
}

/// The first formation looks for a target around the hero, the next one around the position of the last.
TEST_F(BattleTest, FormationsStartNearTheLastOne) {
    LogicHero& hero = battle.hero();
    const std::array monsters{&battle.monster(1, {6, 0, 0}), &battle.monster(1, {12, 0, 0})};
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::QianHuanJianZhen}, {"damagemult", 1},
                              {"radius", 1}});
    battle.row<PositiveSkillConfig>({{"id", 1}, {"type", EHeroSkillType::QianHuanJianZheng}, {"cd", 1},
                                     {"interval", 1}, {"time", 0.1}, {"targetradius", 6.5}, {"bullets", "[1]"}});
    battle.row<SkillConfig>({{"id", 1}});
    hero.AddSkill(1);
    upgrade(1, {{ESkillAttrType::LockTarget, 1}});
    hero.mSkillCdTime = 0;
    frames(4, 0.1f);
    EXPECT_EQ(damageTaken(*monsters[0]), 100);
    frames(60, 0.1f);
    EXPECT_GT(damageTaken(*monsters[1]), 0);
}
