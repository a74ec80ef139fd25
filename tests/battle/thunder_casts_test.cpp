#include "battle/battle_test.h"
#include "battle/skills/types.h"

namespace {
using enum ESkillAttrType;
using Bullet = BattleFixture::Cells;
const Bullet target{{"type", typeId(EBulletType::LockTarget)}};
const Bullet weakTarget{{"type", typeId(EBulletType::LockTarget)}, {"damagemult", "0.5"}};
const Bullet beam{{"type", typeId(EBulletType::BoxRay)}, {"w", "1"}, {"h", "2"}};
const Bullet cloud{{"type", typeId(EBulletType::YunJiLeiLan)}, {"radius", "1"}, {"speed", "15"}, {"time", "0.25"}, {"interval", "0.15"}};
const Bullet drums{{"type", typeId(EBulletType::LeiTingShanYao)}, {"radius", "2"}, {"delay", "0.05"}, {"interval", "0.15"}};
const Bullet quickDrums{{"type", typeId(EBulletType::LeiTingShanYao)}, {"radius", "4"}, {"interval", "0.05"}};
const Bullet rain{{"type", typeId(EBulletType::Rect)}, {"w", "6"}, {"h", "2"}};
const Bullet corner{{"type", typeId(EBulletType::Bullet_LeiYu_Boom)}, {"radius", "1.5"}, {"interval", "0.05"}, {"damagemult", "0.1"}};
const Bullet keg{{"type", typeId(EBulletType::ZhuXingLeiFa)}, {"speed", "20"}, {"radius", "1"}, {"time", "0.32"}, {"interval", "0.15"}, {"delay", "0.05"},
              {"triggerbullet", "99"}};
const Bullet pillar{{"type", typeId(EBulletType::TianShanLeiLan)}, {"speed", "30"}, {"time", "0.15"}, {"modelId", "11"}};
const Bullet slowPillar{{"type", typeId(EBulletType::TianShanLeiLan)}, {"speed", "10"}, {"time", "0.25"}, {"modelId", "11"}};
const Bullet whip{{"type", typeId(EBulletType::MoveLine)}, {"speed", "20"}, {"time", "0.35"}, {"modelId", "11"}};
const Bullet stray{{"type", typeId(EBulletType::FeiHooLeiLan)}, {"time", "0.25"}, {"modelId", "11"}, {"triggerbullet", "99"}};
const Bullet quarterTurns{{"type", typeId(EBulletType::FeiHuoLeiLan_Rotate)}, {"radius", "3"}, {"speed", "94.25"}, {"time", "0.25"}, {"modelId", "11"}};
const Bullet wide{{"type", typeId(EBulletType::Round)}, {"radius", "4"}};
const Bullet homing{{"type", typeId(EBulletType::ShenXiaoLeiFa_MoveMajor)}, {"radius", "4"}, {"speed", "10"}, {"h", "1"}, {"interval", "0.05"}};
const Bullet ring{{"type", typeId(EBulletType::DangMoLeiHuan)}, {"time", "0.35"}, {"interval", "0.15"}, {"modelId", "13"}};

/// Where a skill picks a random position, the row leaves only one; where it picks a random target, there are enough
/// hits for all.
const std::vector<CastCase> cases{
    {"bolts", {{"type", "15"}, {"times", "30"}, {"time", "0.15"}, {"interval", "0.05"}, {"targetradius", "4"}}, {target},
     {}, "000 200 200 200"},
    {"bolts that leave pools", {{"type", "15"}, {"time", "0.05"}, {"interval", "0.05"}, {"targetradius", "4"}},
     {target, weakTarget},
     {{BulletCount, 30}, {Area, 1}, {TimeAdding, 0.1f}, {BanBuLeiChi, 99}, {BanBuLeiChiRatio, 101}}, "000 120 120 120"},
    {"a beam that grows", {{"type", "16"}, {"time", "0.35"}, {"interval", "0.15"}, {"radius", "1.5"}}, {beam},
     {{AttackAdding, 1}}, "00000 260 0 0"},
    {"long beams", {{"type", "16"}, {"time", "0.05"}, {"interval", "0.15"}, {"targetradius", "2"}}, {beam},
     {{BulletCount, 1}, {TimeAdding, 0.1f}, {Len, 2}}, "000 100 100 0"},
    {"a cloud", {{"type", "17"}, {"times", "1"}, {"interval", "0.15"}}, {cloud}, {}, "01100 0 0 100"},
    {"a wide cloud", {{"type", "17"}, {"times", "1"}, {"interval", "0.15"}}, {cloud},
     {{TimeAdding, 0.1f}, {AreaBigger, 3}}, "011100 100 100 200"},
    {"drums", {{"type", "18"}}, {drums},
     {{LockMajor, 1}, {BulletCount, 1}, {AttackAdding, 0.5f}, {AreaBigger, 1}}, "1110 300 300 300"},
    {"quick drums", {{"type", "18"}}, {drums, quickDrums}, {{BigSpeedUp, 1}, {BulletCount, 2}}, "1100 300 300 300"},
    {"rain", {{"type", "19"}, {"time", "0.35"}, {"interval", "0.15"}}, {rain, corner}, {}, "00000 200 200 0"},
    {"rain that ends in blasts", {{"type", "19"}, {"time", "0.05"}, {"interval", "1"}}, {target, rain, corner},
     {{Area, 1}, {Area, 1}, {Interval, 0.05f}, {TimeAdding, 0.1f}, {Boom, 2}}, "0400 240 240 0"},
    {"kegs", {{"type", "20"}, {"times", "1"}, {"targetradius", "3"}}, {keg}, {{BulletCount, 1}}, "222210 110 0 0"},
    {"a large keg", {{"type", "20"}, {"times", "1"}, {"radius", "3"}}, {target, keg},
     {{Area, 1}, {AreaBigger, 3}, {Times, 1}, {BanBuLeiChi, 99}, {BanBuLeiChiRatio, 101}}, "1111220 130 0 120"},
    {"pillars", {{"type", "22"}, {"times", "2"}}, {pillar}, {}, "20 200 0 0"},
    {"pillars that close in", {{"type", "22"}, {"times", "1"}, {"radius", "4"}}, {target, target, target, slowPillar},
     {{BulletCount, 1}, {ESkillAttrType::TianShanLeiLan, 1}, {Times, 1}, {TimeAdding, 0.1f}, {AnimSpeed, 2}}, "2220 100 100 0"},
    {"whips", {{"type", "23"}, {"times", "2"}, {"interval", "0.15"}}, {whip}, {}, "111100 0 0 200"},
    {"whips to both sides", {{"type", "23"}, {"times", "1"}}, {whip}, {{BackAttack, 1}, {BindHeroDirect, 1}}, "2200 100 100 0"},
    {"stray balls", {{"type", "24"}, {"times", "1"}, {"interval", "0.15"}}, {stray},
     {{BulletCount, 1}, {Boom, 0.5f}, {AreaBigger, 3}}, "112110 30 30 30"},
    {"a ball that circles", {{"type", "24"}, {"times", "1"}}, {target, quarterTurns},
     {{ESkillAttrType::FeiHuoLeiLan, 1}}, "1100 0 100 100"},
    {"dice", {{"type", "25"}, {"times", "1"}}, {wide, target, {{"type", "12"}, {"radius", "4"}, {"damagemult", "0.1"}}},
     {{BulletCount, 1}, {Area, 100}}, "00 220 220 220"},
    {"dice that come home", {{"type", "25"}, {"times", "2"}}, {target, homing},
     {{ESkillAttrType::ShenXiaoLeiFa, 1}}, "00 200 200 200"},
    {"ripples", {{"type", "26"}, {"times", "1"}, {"targetradius", "4"}}, {ring}, {{Times, 2}}, "33300 400 400 200"},
    {"quick ripples", {{"type", "26"}, {"times", "1"}}, {target, ring, target},
     {{DangMoLeiHuan1, 1}, {AnimSpeed, 2}}, "1000 100 100 100"},
    {"ripples around others alone", {{"type", "26"}, {"targetradius", "4"}}, {ring},
     {{Times, 2}, {AreaBigger, -0.9f}}, "22200 200 200 0"},
    {"lightning that jumps",
     {{"type", "21"}, {"times", "2"}, {"interval", "0.15"}, {"radius", "4"}, {"targetradius", "5"},
      {"reduceattackspeed", "0.25"}}, {target}, {{LockMonster, 1}}, "0000 100 50 75"},
    {"two chains that begin with the same",
     {{"type", "21"}, {"times", "2"}, {"interval", "0.15"}, {"radius", "4"}, {"targetradius", "5"},
      {"reduceattackspeed", "0.25"}}, {target}, {{PerCount, 1}}, "0000 200 100 150"},
};
}  // namespace

TEST_F(SkillCastTest, ThunderSkillsAreRepeatable) {
    HeroConst::InitFeiHuoLeiLanPoints();
    hero.SetMoveDirect({0, 0, 1});
    battle.model(13, R"({"name": "ring",
        "components": [{"class": "BulletRender"}, {"class": "CollisionCollect", "fields": {"mRender": ""}}],
        "children": [{"name": "reach", "components": [{"class": "SphereCollider", "fields": {"radius": 3, "touches": ["Boss"]}},
                                                      {"class": "BulletCollision", "fields": {"mCollect": ""}}]}]})");
    runCases(cases);
}

TEST_F(SkillCastTest, EmptyRowsOfThunderCastsDoNothing) {
    for (const char* type : {"15", "16", "17", "18", "19", "20", "21", "22", "23", "24", "25", "26"})
        for (const char* times : {"0", "2"})
            runCases({{type, {{"type", type}, {"times", times}}, {}, {{Area, 1}, {Boom, 1}, {PerCount, 1}}, "0000 0 0 0"}});
}
