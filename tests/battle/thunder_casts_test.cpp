#include "battle/battle_test.h"

namespace {
using enum ESkillAttrType;
using Bullet = BattleFixture::Cells;
using Skill = EHeroSkillType;
const Bullet target{{"type", EBulletType::LockTarget}};
const Bullet weakTarget{{"type", EBulletType::LockTarget}, {"damagemult", 0.5}};
const Bullet beam{{"type", EBulletType::BoxRay}, {"w", 1}, {"h", 2}};
const Bullet cloud{{"type", EBulletType::YunJiLeiLan}, {"radius", 1}, {"speed", 15}, {"time", 0.25}, {"interval", 0.15}};
const Bullet drums{{"type", EBulletType::LeiTingShanYao}, {"radius", 2}, {"delay", 0.05}, {"interval", 0.15}};
const Bullet quickDrums{{"type", EBulletType::LeiTingShanYao}, {"radius", 4}, {"interval", 0.05}};
const Bullet rain{{"type", EBulletType::Rect}, {"w", 6}, {"h", 2}};
const Bullet corner{{"type", EBulletType::Bullet_LeiYu_Boom}, {"radius", 1.5}, {"interval", 0.05}, {"damagemult", 0.1}};
const Bullet star{{"type", EBulletType::ZhuXingLeiFa}, {"speed", 20}, {"radius", 1}, {"time", 0.32}, {"interval", 0.15},
                  {"delay", 0.05}, {"triggerbullet", Burst}};
const Bullet pillar{{"type", EBulletType::TianShanLeiLan}, {"speed", 30}, {"time", 0.15}, {"modelId", 11}};
const Bullet slowPillar{{"type", EBulletType::TianShanLeiLan}, {"speed", 10}, {"time", 0.25}, {"modelId", 11}};
const Bullet whip{{"type", EBulletType::MoveLine}, {"speed", 20}, {"time", 0.35}, {"modelId", 11}};
const Bullet ball{{"type", EBulletType::FeiHooLeiLan}, {"time", 0.25}, {"modelId", 11}, {"triggerbullet", Burst}};
const Bullet quarterTurns{{"type", EBulletType::FeiHuoLeiLan_Rotate}, {"radius", 3}, {"speed", 94.25}, {"time", 0.25},
                          {"modelId", 11}};
const Bullet wide{{"type", EBulletType::Round}, {"radius", 4}};
const Bullet homing{{"type", EBulletType::ShenXiaoLeiFa_MoveMajor}, {"radius", 4}, {"speed", 10}, {"h", 1}, {"interval", 0.05}};
const Bullet ring{{"type", EBulletType::DangMoLeiHuan}, {"time", 0.35}, {"interval", 0.15}, {"modelId", 13}};

/// Where a skill picks a random position, the row leaves only one; where it picks a random target, there are enough
/// hits for all.
const std::vector<CastCase> cases{
    {"bolts", Skill::ZhuXieLeiFa, {{"times", 30}, {"time", 0.15}, {"interval", 0.05}, {"targetradius", 4}}, {target},
     {}, "000 200 200 200"},
    {"bolts that leave pools", Skill::ZhuXieLeiFa, {{"time", 0.05}, {"interval", 0.05}, {"targetradius", 4}},
     {target, weakTarget},
     {{BulletCount, 30}, {Area, 1}, {TimeAdding, 0.1f}, {BanBuLeiChi, Burst}, {BanBuLeiChiRatio, 101}}, "000 120 120 120"},
    {"a beam that grows", Skill::ShenHOngLeiGuang, {{"time", 0.35}, {"interval", 0.15}, {"radius", 1.5}}, {beam},
     {{AttackAdding, 1}}, "00000 260 0 0"},
    {"long beams", Skill::ShenHOngLeiGuang, {{"time", 0.05}, {"interval", 0.15}, {"targetradius", 2}}, {beam},
     {{BulletCount, 1}, {TimeAdding, 0.1f}, {Len, 2}}, "000 100 100 0"},
    {"a cloud", Skill::YunJiLeiLan, {{"times", 1}, {"interval", 0.15}}, {cloud}, {}, "01100 0 0 100"},
    {"a wide cloud", Skill::YunJiLeiLan, {{"times", 1}, {"interval", 0.15}}, {cloud},
     {{TimeAdding, 0.1f}, {AreaBigger, 3}}, "011100 100 100 200"},
    {"drums", Skill::LeiTingYaoLing, {}, {drums},
     {{LockMajor, 1}, {BulletCount, 1}, {AttackAdding, 0.5f}, {AreaBigger, 1}}, "1110 300 300 300"},
    {"quick drums", Skill::LeiTingYaoLing, {}, {drums, quickDrums}, {{BigSpeedUp, 1}, {BulletCount, 2}}, "1100 300 300 300"},
    {"rain", Skill::QiuLingLeiYu, {{"time", 0.35}, {"interval", 0.15}}, {rain, corner}, {}, "00000 200 200 0"},
    {"rain that ends in blasts", Skill::QiuLingLeiYu, {{"time", 0.05}, {"interval", 1}}, {target, rain, corner},
     {{Area, 1}, {Area, 1}, {Interval, 0.05f}, {TimeAdding, 0.1f}, {Boom, 2}}, "0400 240 240 0"},
    {"stars", Skill::ZhuXingLeiFa, {{"times", 1}, {"targetradius", 3}}, {star}, {{BulletCount, 1}}, "222210 110 0 0"},
    {"a large star", Skill::ZhuXingLeiFa, {{"times", 1}, {"radius", 3}}, {target, star},
     {{Area, 1}, {AreaBigger, 3}, {Times, 1}, {BanBuLeiChi, Burst}, {BanBuLeiChiRatio, 101}}, "1111220 130 0 120"},
    {"pillars", Skill::TianShanLeiLan, {{"times", 2}}, {pillar}, {}, "20 200 0 0"},
    {"pillars that close in", Skill::TianShanLeiLan, {{"times", 1}, {"radius", 4}}, {target, target, target, slowPillar},
     {{BulletCount, 1}, {ESkillAttrType::TianShanLeiLan, 1}, {Times, 1}, {TimeAdding, 0.1f}, {AnimSpeed, 2}}, "2220 100 100 0"},
    {"whips", Skill::JingShenLeiBian, {{"times", 2}, {"interval", 0.15}}, {whip}, {}, "111100 0 0 200"},
    {"whips to both sides", Skill::JingShenLeiBian, {{"times", 1}}, {whip},
     {{BackAttack, 1}, {BindHeroDirect, 1}}, "2200 100 100 0"},
    {"balls that stay", Skill::FeiHuoLeiLan, {{"times", 1}, {"interval", 0.15}}, {ball},
     {{BulletCount, 1}, {Boom, 0.5f}, {AreaBigger, 3}}, "112110 30 30 30"},
    {"a ball that circles", Skill::FeiHuoLeiLan, {{"times", 1}}, {target, quarterTurns},
     {{ESkillAttrType::FeiHuoLeiLan, 1}}, "1100 0 100 100"},
    {"bolts around the hero", Skill::ShenXiaoLeiFa, {{"times", 1}},
     {wide, target, {{"type", EBulletType::Round}, {"radius", 4}, {"damagemult", 0.1}}},
     {{BulletCount, 1}, {Area, 100}}, "00 220 220 220"},
    {"bolts that move to the hero", Skill::ShenXiaoLeiFa, {{"times", 2}}, {target, homing},
     {{ESkillAttrType::ShenXiaoLeiFa, 1}}, "00 200 200 200"},
    {"rings", Skill::DangMoLeiHuan, {{"times", 1}, {"targetradius", 4}}, {ring}, {{Times, 2}}, "33300 400 400 200"},
    {"quick rings", Skill::DangMoLeiHuan, {{"times", 1}}, {target, ring, target},
     {{DangMoLeiHuan1, 1}, {AnimSpeed, 2}}, "1000 100 100 100"},
    {"rings around others alone", Skill::DangMoLeiHuan, {{"targetradius", 4}}, {ring},
     {{Times, 2}, {AreaBigger, -0.9f}}, "22200 200 200 0"},
    {"lightning that jumps", Skill::WoLongFeiDian,
     {{"times", 2}, {"interval", 0.15}, {"radius", 4}, {"targetradius", 5}, {"reduceattackspeed", 0.25}},
     {target}, {{LockMonster, 1}}, "0000 100 50 75"},
    {"two chains that begin with the same", Skill::WoLongFeiDian,
     {{"times", 2}, {"interval", 0.15}, {"radius", 4}, {"targetradius", 5}, {"reduceattackspeed", 0.25}},
     {target}, {{PerCount, 1}}, "0000 200 100 150"},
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
    for (auto type = int32_t(Skill::ZhuXieLeiFa); type <= int32_t(Skill::DangMoLeiHuan); ++type)
        for (const int times : {0, 2})
            runCases({{"empty", Skill(type), {{"times", times}}, {}, {{Area, 1}, {Boom, 1}, {PerCount, 1}}, "0000 0 0 0"}});
}
