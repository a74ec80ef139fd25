#include "battle/battle_test.h"
#include "battle/bullets/thunder_bullets.h"
#include "foundation/notify_mgr.h"

TEST_F(BattleTest, ChainLightningNeverJumpsBack) {
    LogicHero& hero = battle.hero();
    std::vector<LogicMonster*> monsters;
    for (float x : {3, 5, 7, 9, 11}) monsters.push_back(&battle.monster(1, {x, 0, 0}));
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::LockTarget}, {"damagemult", 1}});
    battle.row<PositiveSkillConfig>({{"id", 1}, {"type", EHeroSkillType::WoLongFeiDian}, {"cd", 100}, {"interval", 0.35},
                                     {"radius", 4}, {"targetradius", 2.2}, {"times", 3}, {"reduceattackspeed", 0.25},
                                     {"bullets", "[1]"}});
    battle.row<SkillConfig>({{"id", 1}});
    hero.AddSkill(1);
    upgrade(1, {{ESkillAttrType::LockMonster, 1}, {ESkillAttrType::PerCount, 1}});
    hero.mSkillCdTime = 0;
    std::vector<std::vector<int64_t>> history;  // damage to each monster, whenever it changes
    for (int i = 0; i < 14; ++i) {
        frames(1, 0.1f);
        std::vector<int64_t> damages;
        for (const LogicMonster* monster : monsters) damages.push_back(damageTaken(*monster));
        if (history.empty() || history.back() != damages) history.push_back(damages);
    }
    // Two chains take the same path; the damage decreases with each jump.
    const std::vector<std::vector<int64_t>> expected{
        {0, 0, 0, 0, 0}, {200, 0, 0, 0, 0}, {200, 150, 0, 0, 0}, {200, 150, 100, 0, 0}, {200, 150, 100, 50, 0}};
    EXPECT_EQ(history, expected);
    EXPECT_TRUE(hero.mSkillLst.empty());
}

TEST_F(BattleTest, LightningBallsFollowTheirPath) {
    LogicHero& hero = battle.hero();
    const std::array monsters{&battle.monster(1, {4, 0, 0}), &battle.monster(1, {4, 0, 4}), &battle.monster(1, {0, 0, 4}),
                              &battle.monster(2, {-3, 0, 0})};
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::FeiHooLeiLan}, {"damagemult", 1}, {"time", 9}, {"speed", 10},
                              {"modelId", 11}, {"triggerbullet", 2}});
    battle.row<BulletConfig>({{"id", 2}, {"type", EBulletType::Round}, {"damagemult", 1}, {"radius", 1}});
    frames(1, 0.1f);
    const std::array corners{Vec3{4, 0, 0}, Vec3{4, 0, 4}, Vec3{0, 0, 4}, Vec3{0, 0, 0}};
    auto* const ball = fire<Bullet_FeiHuoLeiLan>(shot(), 1, {.pos = hero.Pos()});
    ball->SetPoints(corners);
    ball->SetExtraData(true, 100, 0, 3);
    frames(20, 0.1f);
    for (size_t i = 0; i < 3; ++i) EXPECT_EQ(damageTaken(*monsters[i]), 100);
    EXPECT_EQ(damageTaken(*monsters[3]), 200);  // the explosion at the end, with three times the radius
    EXPECT_EQ(bullets(), 0);
}

TEST_F(BattleTest, ChainLightningContinuesFromAKilledTarget) {
    LogicHero& hero = battle.hero();
    battle.monster(1, {3, 0, 0}).mData->SetHP(10);
    battle.monster(1, {5, 0, 0});
    battle.model(14, R"({"name": "bolt", "components": [{"class": "EffectShanDianItem", "fields": {"totalTime": 9}}]})");
    battle.row<EffectConfig>({{"id", 5}, {"modelId", 14}, {"mountType", 1}});
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::LockTarget}, {"damagemult", 1}});
    battle.row<PositiveSkillConfig>({{"id", 1}, {"type", EHeroSkillType::WoLongFeiDian}, {"cd", 100}, {"interval", 0.15},
                                     {"radius", 4}, {"targetradius", 2.2}, {"times", 1}, {"bullets", "[1]"},
                                     {"effects", "[5]"}});
    battle.row<SkillConfig>({{"id", 1}});
    hero.AddSkill(1);
    hero.mSkillLst.add(hero.GetSkill(1)->CreateSkill());
    frames(3, 0.1f);
    std::vector<std::pair<long, long>> bolts;  // start and length of each bolt, m
    for (const Transform* bolt : MapMgr::GetInstance().mEffect->children())
        bolts.emplace_back(std::lround(bolt->position().x), std::lround(bolt->localScale().z));
    EXPECT_EQ(bolts, (std::vector<std::pair<long, long>>{{0, 3}, {3, 2}}));
}

/// The effect of the rain may contain obstacles, so the crowd updates its obstacles when the effect starts and ends.
TEST_F(BattleTest, LightningRainUpdatesObstacles) {
    LogicHero& hero = battle.hero();
    battle.model(14, R"({"name": "rain", "components": [{"class": "EffectAnimatorItem", "fields": {"loop": true}}]})");
    battle.row<EffectConfig>({{"id", 5}, {"modelId", 14}});
    battle.row<PositiveSkillConfig>({{"id", 1}, {"type", EHeroSkillType::QiuLingLeiYu}, {"cd", 100}, {"time", 0.25},
                                     {"interval", 1}, {"effects", "[5]"}});
    battle.row<SkillConfig>({{"id", 1}});
    hero.AddSkill(1);
    int updates = 0;
    NotifyMgr::GetInstance().OnMsg(GameEvent::BuildObstacles, [&](const Args&) { ++updates; }, &hero);
    hero.mSkillLst.add(hero.GetSkill(1)->CreateSkill());
    EXPECT_EQ(countPerFrame(4, [&] { return updates; }), "1122");
    NotifyMgr::GetInstance().UnMsg(GameEvent::BuildObstacles, &hero);
    hero.mSkillLst.add(hero.GetSkill(1)->CreateSkill());  // still active when the test ends the battle
}

/// Bullets with empty rows expire, even those that never reach their target. The exception is the one that moves to the hero:
/// without speed it stays.
TEST_F(BattleTest, ThunderBulletsWithEmptyRowsExpire) {
    battle.hero();
    using enum EBulletType;
    for (int32_t id = 0; const EBulletType type : {YunJiLeiLan, LeiTingShanYao, ZhuXingLeiFa, FeiHooLeiLan, FeiHuoLeiLan_Rotate,
                                                   ShenXiaoLeiFa_MoveMajor, DangMoLeiHuan, TianShanLeiLan, Bullet_LeiYu_Boom})
        for (const int speed : {0, 8}) {
            battle.row<BulletConfig>({{"id", ++id}, {"type", type}, {"speed", speed}});
            fire(shot(), id, {.pos = {5, 0, 0}, .targetPos = Vec3{5, 0, 3}});
            frames(15, 0.1f);
            EXPECT_EQ(bullets(), type == ShenXiaoLeiFa_MoveMajor && speed == 0) << "type " << typeId(type) << ", speed " << speed;
            BulletMgr::GetInstance().Release();
        }
}
