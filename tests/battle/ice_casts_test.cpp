#include "battle/battle_test.h"

namespace {
using enum ESkillAttrType;
using Bullet = BattleFixture::Cells;
using Skill = EHeroSkillType;
const Bullet frost{{"type", EBulletType::Bullet_RoundBuff}, {"radius", 1}};
const Bullet landing{{"type", EBulletType::Bullet_XueLongYueYuan}, {"radius", 1}};
const Bullet ball{{"type", EBulletType::BulletRoundMove}, {"radius", 3}, {"speed", 40}, {"modelId", 11}, {"interval", 0.15},
                  {"triggerbullet", Burst}};
const Bullet hole{{"type", EBulletType::Bullet_XuanLongChi}, {"radius", 1}, {"time", 0.25}, {"interval", 0.15},
                  {"triggerbullet", Burst}};
const Bullet stone{{"type", EBulletType::Bullet_YuChengBingXian}, {"radius", 1}, {"delay", 0.05}, {"triggerbullet", Burst}};
const Bullet breath{{"type", EBulletType::MoveLineBoom}, {"speed", 20}, {"time", 0.25}, {"modelId", 11}};
const Bullet wave{{"type", EBulletType::BulletAnimCollider}, {"speed", 20}, {"time", 0.25}, {"modelId", 11}};
const Bullet whirl{{"type", EBulletType::Bullet_BingXuanFeng}, {"speed", 20}, {"time", 0.25}, {"angle", 60}, {"radius", 2},
                   {"modelId", 11}};

const std::vector<CastCase> cases{
    {"holes anywhere", Skill::XuanLongXu, {{"radius", 3}, {"times", 2}}, {hole}, {}, "22000000 200 200 0"},
    {"holes below monsters", Skill::XuanLongXu, {{"targetradius", 5}, {"times", 2}}, {hole, hole},
     {{LockMonster, 1}, {TimeAdding, 1}, {DanMu, 3}}, "22000000 230 230 0"},
    {"breath", Skill::XuanLongTuXi, {{"time", 0.35}, {"interval", 0.15}, {"times", 2}}, {breath},
     {{PierceCount, 1}, {AttackAdding, 0.5f}}, "22220000 400 0 0"},
    {"breath to both sides", Skill::XuanLongTuXi, {{"time", 0.15}, {"interval", 0.15}, {"times", 1}}, {breath, breath},
     {{TotalAngle, 180}, {Boom, 1}}, "22000000 0 0 100"},
    {"waves all around", Skill::XuanLongJi, {{"times", 2}}, {wave}, {}, "22000000 100 100 0"},
    {"waves in a fan", Skill::XuanLongJi, {{"times", 2}}, {wave, wave, wave, wave},
     {{TotalAngle, 90}, {BulletCount, 1}, {Boom, 1}, {TBullet, 0}}, "33000000 100 0 100"},
    {"hail anywhere", Skill::YuChengBingXian, {{"radius", 3}, {"time", 0.35}, {"interval", 0.15}}, {stone},
     {}, "10100000 0 100 0"},
    {"hail on monsters", Skill::YuChengBingXian, {{"time", 0.35}, {"interval", 0.9}}, {stone, stone},
     {{LockMonster, 1}, {PerCount, 1}, {IceBullet, 2}, {Delay, 98}}, "26220000 440 0 0"},
    {"storm", Skill::BingFengXueYu, {{"radius", 3}, {"time", 0.35}, {"interval", 0.15}}, {frost},
     {{BulletCount, 2}, {AreaBigger, 1}, {JuXueChenLing, Burst}}, "00000000 200 0 0"},
    {"whirls", Skill::BingXuanFeng, {{"times", 2}, {"angle", 90}}, {whirl}, {{BulletCount, 1}}, "33000000 100 0 100"},
    {"a zigzag", Skill::BingXuanFeng, {{"times", 1}}, {whirl}, {{ZhuanShu2, 1}, {AreaBigger, 2}}, "11000000 100 0 0"},
    {"snowballs", Skill::JiSuXueTuan, {{"times", 2}, {"radius", 3}}, {ball}, {{IceBullet, 2}}, "26260000 0 0 110"},
    {"snowballs that roll on", Skill::JiSuXueTuan, {{"times", 2}, {"radius", 3}}, {ball, ball, ball},
     {{ZhuanShu2, 2}, {JuXueChenLing, Burst}}, "22220000 10 0 100"},
    {"a hop", Skill::TiaoZhuXueTuan, {{"times", 2}, {"interval", 0.15}, {"radius", 3}}, {landing, landing},
     {{JuXueChenLing, Burst}}, "00000000 100 0 0"},
    {"two hops", Skill::TiaoZhuXueTuan, {{"times", 3}, {"interval", 0.1}, {"radius", 3}},
     {landing, landing, frost, landing, landing, breath},
     {{PerCount, 1}, {ZhuanShu1, 1}, {ZhuanShu2, 1}, {Collision, 1}, {AreaBigger, 1}}, "24420000 300 300 600"},
    {"nothing in its row", Skill::TiaoZhuXueTuan, {}, {}, {{JuXueChenLing, Burst}}, "00000000 0 0 0"},
};
}  // namespace

/// Tries every hero skill without times, radii and speeds in its row, first alone and then with every upgrade.
TEST_F(SkillCastTest, SkillsWithEmptyRowsDoNoHarm) {
    battle.row<BulletConfig>({{"id", 98}, {"type", EBulletType::MoveLine}, {"modelId", 11}});
    problems.clear();
    for (const auto& [type, entry] : TypeRegistry<PositiveSkillData>::all()) {
        if (type == int32_t(Skill::Dash)) continue;
        SCOPED_TRACE(entry.name);
        const int32_t skill = 100000 + type;
        battle.row<PositiveSkillConfig>({{"id", skill}, {"type", type}, {"bullets", "[98,98]"}});
        battle.row<SkillConfig>({{"id", skill}});
        hero.AddSkill(skill);
        for (int round = 0; round < 2; ++round) {
            hero.mSkillLst.add(hero.GetSkill(skill)->CreateSkill());
            frames(20, 0.1f);
            EXPECT_LE(bullets(), 10);
            // Some upgrades have the id of a row as their value.
            EXPECT_THAT(problems, testing::Each(testing::HasSubstr("there is no")));
            problems.clear();
            for (int32_t code = 1; code < 70; ++code) upgrade(skill, {{static_cast<ESkillAttrType>(code), 1}});
        }
        hero.mSkillLst.clear();
        BulletMgr::GetInstance().Release();
    }
}

TEST_F(SkillCastTest, IceSkillsAreRepeatable) {
    battle.row<BulletConfig>({{"id", 98}, {"type", EBulletType::Bullet_YuChengBingXian_Delay}, {"radius", 2}, {"delay", 0.15},
                              {"damagemult", 1}});
    runCases(cases);
}
