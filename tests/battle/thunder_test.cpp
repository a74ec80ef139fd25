#include "battle/battle_test.h"
#include "battle/bullets/thunder_bullets.h"
#include "battle/skills/types.h"
#include "foundation/notify_mgr.h"

TEST_F(BattleTest, LightningJumpsOnAndNeverBack) {
    LogicHero& hero = arena.hero();
    std::vector<LogicMonster*> row;
    for (float x : {3, 5, 7, 9, 11}) row.push_back(&arena.monster(1, {x, 0, 0}));
    arena.row<BulletConfig>({{"id", "1"}, {"type", typeId(EBulletType::LockTarget)}, {"damagemult", "1"}});
    arena.row<PositiveSkillConfig>({{"id", "1"}, {"type", typeId(EHeroSkillType::WoLongFeiDian)}, {"cd", "100"}, {"interval", "0.35"}, {"radius", "4"}, {"targetradius", "2.2"},
                                    {"times", "3"}, {"reduceattackspeed", "0.25"}, {"bullets", "[1]"}});
    arena.row<SkillConfig>({{"id", "1"}});
    hero.AddSkill(1);
    upgrade(1, {{ESkillAttrType::LockMonster, 1}, {ESkillAttrType::PerCount, 1}});
    hero.mSkillCdTime = 0;
    std::vector<std::vector<int64_t>> all;
    for (int i = 0; i < 14; ++i) {
        frames(1, 0.1f);
        std::vector<int64_t> now;
        for (const LogicMonster* monster : row) now.push_back(damageTaken(*monster));
        if (all.empty() || all.back() != now) all.push_back(now);
    }
    // Two chains on one way, each weaker with every jump.
    EXPECT_EQ(all, (std::vector<std::vector<int64_t>>{{0, 0, 0, 0, 0}, {200, 0, 0, 0, 0}, {200, 150, 0, 0, 0}, {200, 150, 100, 0, 0},
                                                      {200, 150, 100, 50, 0}}));
    EXPECT_TRUE(hero.mSkillLst.empty());
}

TEST_F(BattleTest, BallsFollowTheirWays) {
    LogicHero& hero = arena.hero();
    const std::array monsters{&arena.monster(1, {4, 0, 0}), &arena.monster(1, {4, 0, 4}), &arena.monster(1, {0, 0, 4}), &arena.monster(2, {-3, 0, 0})};
    arena.row<BulletConfig>({{"id", "1"}, {"type", typeId(EBulletType::FeiHooLeiLan)}, {"damagemult", "1"}, {"time", "9"}, {"speed", "10"}, {"modelId", "11"}, {"triggerbullet", "2"}});
    arena.row<BulletConfig>({{"id", "2"}, {"type", typeId(EBulletType::Round)}, {"damagemult", "1"}, {"radius", "1"}});
    frames(1, 0.1f);
    const std::array way{Vec3{4, 0, 0}, Vec3{4, 0, 4}, Vec3{0, 0, 4}, Vec3{0, 0, 0}};
    auto* const ball = fire<Bullet_FeiHuoLeiLan>(shot(), 1, {.pos = hero.Pos()});
    ball->SetPoints(way);
    ball->SetExtraData(true, 100, 0, 3);
    frames(20, 0.1f);
    for (size_t i = 0; i < 3; ++i) EXPECT_EQ(damageTaken(*monsters[i]), 100);
    EXPECT_EQ(damageTaken(*monsters[3]), 200);  // the blast where it ends, three times as wide
    EXPECT_EQ(bullets(), 0);
}

TEST_F(BattleTest, LightningGoesOnFromWhoFell) {
    LogicHero& hero = arena.hero();
    arena.monster(1, {3, 0, 0}).mData->SetHP(10);
    arena.monster(1, {5, 0, 0});
    arena.model(14, R"({"name": "bolt", "components": [{"class": "EffectShanDianItem", "fields": {"totalTime": 9}}]})");
    arena.row<EffectConfig>({{"id", "5"}, {"modelId", "14"}, {"mountType", "1"}});
    arena.row<BulletConfig>({{"id", "1"}, {"type", typeId(EBulletType::LockTarget)}, {"damagemult", "1"}});
    arena.row<PositiveSkillConfig>({{"id", "1"}, {"type", typeId(EHeroSkillType::WoLongFeiDian)}, {"cd", "100"}, {"interval", "0.15"}, {"radius", "4"}, {"targetradius", "2.2"},
                                    {"times", "1"}, {"bullets", "[1]"}, {"effects", "[5]"}});
    arena.row<SkillConfig>({{"id", "1"}});
    hero.AddSkill(1);
    hero.mSkillLst.add(hero.GetSkill(1)->CreateSkill());
    frames(3, 0.1f);
    std::vector<std::pair<long, long>> bolts;  // where they start, and their length, in metres
    for (const Transform* bolt : MapMgr::GetInstance().mEffect->children())
        bolts.emplace_back(std::lround(bolt->position().x), std::lround(bolt->localScale().z));
    EXPECT_EQ(bolts, (std::vector<std::pair<long, long>>{{0, 3}, {3, 2}}));
}

/// What the rain shows may be solid: the crowd looks anew when it comes and when it is gone.
TEST_F(BattleTest, RainAsksForObstacles) {
    LogicHero& hero = arena.hero();
    arena.model(14, R"({"name": "rain", "components": [{"class": "EffectAnimatorItem", "fields": {"loop": true}}]})");
    arena.row<EffectConfig>({{"id", "5"}, {"modelId", "14"}});
    arena.row<PositiveSkillConfig>({{"id", "1"}, {"type", typeId(EHeroSkillType::QiuLingLeiYu)}, {"cd", "100"}, {"time", "0.25"}, {"interval", "1"}, {"effects", "[5]"}});
    arena.row<SkillConfig>({{"id", "1"}});
    hero.AddSkill(1);
    int asked = 0;
    NotifyMgr::GetInstance().OnMsg(GameEvent::BuildObstacles, [&](const Args&) { ++asked; }, &hero);
    hero.mSkillLst.add(hero.GetSkill(1)->CreateSkill());
    EXPECT_EQ(countPerFrame(4, [&] { return asked; }), "1122");
    NotifyMgr::GetInstance().UnMsg(GameEvent::BuildObstacles, &hero);
    hero.mSkillLst.add(hero.GetSkill(1)->CreateSkill());  // it still rains when the battle is taken down
}

/// A row may leave out whatever it likes. None of them stays for ever, also no spark that never comes near enough, but one that
/// cannot run stands there.
TEST_F(BattleTest, ThunderBulletsEndWithoutTheirNumbers) {
    arena.hero();
    for (int32_t id = 0; const char* type : {"23", "25", "26", "28", "29", "31", "32", "33", "61"})
        for (const char* speed : {"0", "8"}) {
            arena.row<BulletConfig>({{"id", std::to_string(++id)}, {"type", type}, {"speed", speed}});
            fire(shot(), id, {.pos = {5, 0, 0}, .targetPos = Vec3{5, 0, 3}});
            frames(15, 0.1f);
            EXPECT_EQ(bullets(), std::string(type) + speed == "310") << "kind " << type << ", speed " << speed;
            BulletMgr::GetInstance().Release();
        }
}
