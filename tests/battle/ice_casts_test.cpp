#include "battle/battle_test.h"
#include "battle/skills/types.h"

namespace {
using enum ESkillAttrType;
using Bullet = BattleFixture::Cells;
const Bullet frost{{"type", typeId(EBulletType::Bullet_RoundBuff)}, {"radius", "1"}};
const Bullet landing{{"type", typeId(EBulletType::Bullet_XueLongYueYuan)}, {"radius", "1"}};
const Bullet ball{{"type", typeId(EBulletType::BulletRoundMove)}, {"radius", "3"}, {"speed", "40"}, {"modelId", "11"}, {"interval", "0.15"},
               {"triggerbullet", "99"}};
const Bullet hole{{"type", typeId(EBulletType::Bullet_XuanLongChi)}, {"radius", "1"}, {"time", "0.25"}, {"interval", "0.15"}, {"triggerbullet", "99"}};
const Bullet stone{{"type", typeId(EBulletType::Bullet_YuChengBingXian)}, {"radius", "1"}, {"delay", "0.05"}, {"triggerbullet", "99"}};
const Bullet breath{{"type", typeId(EBulletType::MoveLineBoom)}, {"speed", "20"}, {"time", "0.25"}, {"modelId", "11"}};
const Bullet wave{{"type", typeId(EBulletType::BulletAnimCollider)}, {"speed", "20"}, {"time", "0.25"}, {"modelId", "11"}};
const Bullet whirl{{"type", typeId(EBulletType::Bullet_BingXuanFeng)}, {"speed", "20"}, {"time", "0.25"}, {"angle", "60"}, {"radius", "2"}, {"modelId", "11"}};

const std::vector<CastCase> cases{
    {"holes anywhere", {{"type", "33"}, {"radius", "3"}, {"times", "2"}}, {hole}, {}, "22000000 200 200 0"},
    {"holes below monsters", {{"type", "33"}, {"targetradius", "5"}, {"times", "2"}}, {hole, hole},
     {{LockMonster, 1}, {TimeAdding, 1}, {DanMu, 3}}, "22000000 230 230 0"},
    {"breath", {{"type", "34"}, {"time", "0.35"}, {"interval", "0.15"}, {"times", "2"}}, {breath},
     {{PierceCount, 1}, {AttackAdding, 0.5f}}, "22220000 400 0 0"},
    {"breath to both sides", {{"type", "34"}, {"time", "0.15"}, {"interval", "0.15"}, {"times", "1"}}, {breath, breath},
     {{TotalAngle, 180}, {Boom, 1}}, "22000000 0 0 100"},
    {"waves all around", {{"type", "37"}, {"times", "2"}}, {wave}, {}, "22000000 100 100 0"},
    {"waves in a fan", {{"type", "37"}, {"times", "2"}}, {wave, wave, wave, wave},
     {{TotalAngle, 90}, {BulletCount, 1}, {Boom, 1}, {TBullet, 0}}, "33000000 100 0 100"},
    {"hail anywhere", {{"type", "35"}, {"radius", "3"}, {"time", "0.35"}, {"interval", "0.15"}}, {stone}, {}, "10100000 0 100 0"},
    {"hail on monsters", {{"type", "35"}, {"time", "0.35"}, {"interval", "0.9"}}, {stone, stone},
     {{LockMonster, 1}, {PerCount, 1}, {IceBullet, 2}, {Delay, 98}}, "26220000 440 0 0"},
    {"storm", {{"type", "32"}, {"radius", "3"}, {"time", "0.35"}, {"interval", "0.15"}}, {frost},
     {{BulletCount, 2}, {AreaBigger, 1}, {JuXueChenLing, 99}}, "00000000 200 0 0"},
    {"whirls", {{"type", "45"}, {"times", "2"}, {"angle", "90"}}, {whirl}, {{BulletCount, 1}}, "33000000 100 0 100"},
    {"a zigzag", {{"type", "45"}, {"times", "1"}}, {whirl}, {{ZhuanShu2, 1}, {AreaBigger, 2}}, "11000000 100 0 0"},
    {"snowballs", {{"type", "39"}, {"times", "2"}, {"radius", "3"}}, {ball}, {{IceBullet, 2}}, "26260000 0 0 110"},
    {"snowballs that roll on", {{"type", "39"}, {"times", "2"}, {"radius", "3"}}, {ball, ball, ball},
     {{ZhuanShu2, 2}, {JuXueChenLing, 99}}, "22220000 10 0 100"},
    {"a hop", {{"type", "40"}, {"times", "2"}, {"interval", "0.15"}, {"radius", "3"}}, {landing, landing},
     {{JuXueChenLing, 99}}, "00000000 100 0 0"},
    {"two hops",
     {{"type", "40"}, {"times", "3"}, {"interval", "0.1"}, {"radius", "3"}},
     {landing, landing, frost, landing, landing, breath},
     {{PerCount, 1}, {ZhuanShu1, 1}, {ZhuanShu2, 1}, {Collision, 1}, {AreaBigger, 1}}, "24420000 300 300 600"},
    {"nothing in its row", {{"type", "40"}}, {}, {{JuXueChenLing, 99}}, "00000000 0 0 0"},
};
}  // namespace

/// Tries every hero skill without times, radii and speeds in its row, first alone and then with every upgrade.
TEST_F(SkillCastTest, SkillsWithEmptyRowsDoNoHarm) {
    battle.row<BulletConfig>({{"id", "98"}, {"type", typeId(EBulletType::MoveLine)}, {"modelId", "11"}});
    problems.clear();
    for (int32_t kind = 0; kind < 600; ++kind) {
        if (!TypeRegistry<PositiveSkillData>::find(kind) || kind == int32_t(EHeroSkillType::Dash)) continue;
        SCOPED_TRACE(kind);
        const int32_t skill = 100000 + kind;
        const std::string id = std::to_string(skill);
        battle.row<PositiveSkillConfig>({{"id", id}, {"type", std::to_string(kind)}, {"bullets", "[98,98]"}});
        battle.row<SkillConfig>({{"id", id}});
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
    battle.row<BulletConfig>({{"id", "98"}, {"type", typeId(EBulletType::Bullet_YuChengBingXian_Delay)}, {"radius", "2"}, {"delay", "0.15"}, {"damagemult", "1"}});
    runCases(cases);
}
