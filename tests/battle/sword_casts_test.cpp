#include "battle/battle_test.h"

namespace {
using enum ESkillAttrType;
using Bullet = BattleFixture::Cells;
using Skill = EHeroSkillType;
const Bullet line{{"type", EBulletType::MoveLine}, {"speed", 20}, {"time", 0.25}, {"modelId", 11}};
const Bullet blade{{"type", EBulletType::ZhouTianJianJue}, {"time", 0.25}, {"modelId", 20}};
const Bullet halfBlade{{"type", EBulletType::ZhouTianJianJue}, {"time", 0.25}, {"modelId", 20}, {"damagemult", 0.5}};
const Bullet ring{{"type", EBulletType::HuShenJianQi}, {"speed", 10}, {"time", 1}, {"modelId", 12}};
const Bullet giant{{"type", EBulletType::JuJian}, {"time", 0.25}, {"modelId", 11}};
const Bullet cut{{"type", EBulletType::JianHeng}, {"w", 1}, {"h", 4}};
const Bullet halfCut{{"type", EBulletType::JianHeng}, {"w", 1}, {"h", 4}, {"damagemult", 0.5}};
const Bullet heavy{{"type", EBulletType::QianJunJianJue}, {"radius", 3.5}, {"delay", 0.05}, {"interval", 0.15}};
const Bullet drop{{"type", EBulletType::DaQianJianXia}, {"speed", 20}, {"radius", 1}};
const Bullet burstingDrop{{"type", EBulletType::DaQianJianXia}, {"speed", 20}, {"radius", 1}, {"triggerbullet", Burst}};
const Bullet circle{{"type", EBulletType::QianHuanJianZhen}, {"radius", 4}};
const Bullet smallCircle{{"type", EBulletType::QianHuanJianZhen}, {"radius", 2}};
const Bullet falls{{"type", EBulletType::ZhongJian}, {"radius", 9}, {"time", 0.05}};
const Bullet starLine{{"type", EBulletType::ZhuMoJianZhen}, {"w", 0.4}};
const Bullet blast{{"type", EBulletType::Round}, {"radius", 1}};
const Bullet spirit{{"type", EBulletType::LockTarget}};
const Bullet seeker{{"type", EBulletType::BulletFeiJian}, {"radius", 2}, {"delay", 0.15}, {"speed", 100}, {"time", 3}};
const Bullet burstingSeeker{{"type", EBulletType::BulletFeiJian}, {"radius", 2}, {"delay", 0.15}, {"speed", 100},
                            {"time", 3}, {"triggerbullet", Burst}};
const Bullet hovers{{"type", EBulletType::LingYunJianJueJianXuan}, {"speed", 30}, {"time", 0.15}, {"modelId", 11},
                    {"triggerbullet", Burst}};
const Bullet returns{{"type", EBulletType::LingYunJianJueJianFan}, {"speed", 30}, {"speed2", 30}, {"time", 0.15},
                     {"modelId", 11}, {"triggerbullet", Burst}};
const Bullet ahead{{"type", EBulletType::ZiWeiJianJUe}, {"speed", 20}, {"time", 0.25}, {"modelId", 11}, {"triggerbullet", Burst}};
const Bullet halfAhead{{"type", EBulletType::ZiWeiJianJUe}, {"speed", 20}, {"time", 0.25}, {"modelId", 11}, {"damagemult", 0.5}};
const Bullet shortAhead{{"type", EBulletType::ZiWeiJianJUe}, {"speed", 15}, {"time", 0.15}, {"modelId", 11},
                        {"triggerbullet", Burst}};

const std::vector<CastCase> surroundedCases{
    {"fan, first sword on the left", Skill::SkillQingFengJian, {{"times", 3}, {"angle", 30}, {"angle2", 10}, {"radius", 1}},
     {line}, {}, "310 200 0 0"},
    {"fan with three more swords", Skill::SkillQingFengJian, {{"times", 3}, {"angle", 30}, {"angle2", 10}, {"radius", 1}},
     {line}, {{BulletCount, 3}}, "630 300 0 0"},
    {"great swords on all sides", Skill::ZhouTianJianJue, {{"times", 3}}, {blade}, {{BulletCount, 1}}, "440 100 100 100"},
    {"rotating great sword with its own critical hits", Skill::ZhouTianJianJue, {{"times", 1}}, {blade, halfBlade},
     {{Rotate, 1}, {ESkillAttrType::Crit, 100}, {ESkillAttrType::CritHarm, 2}, {CritHarmRatio, 100}, {SkillCritHarmMult, 0.5f}},
     "110 150 0 0"},
    {"giant swords fall outwards", Skill::XuanTianJianJue, {{"delay", 0.15}, {"time", 0.75}, {"radius", 3}},
     {giant}, {{BulletCount, 1}}, "0220 100 100 0"},
    {"giant sword with cross cuts and an explosion", Skill::XuanTianJianJue, {{"delay", 0.15}, {"time", 0.65}},
     {giant, cut, halfCut}, {{JianHeng, 0.15f}, {JianHengDelay, 0.25f}, {JianHengBaoFa, 0.45f}}, "0110000 350 0 0"},
    {"sword ring with one more sword", Skill::SkillHuShenJianQi, {{"time", 0.25}, {"radius", 3}, {"times", 3}},
     {ring}, {{BulletCount, 1}}, "110 100 100 100"},
    {"sword ring that grows and shrinks", Skill::SkillHuShenJianQi, {{"time", 0.35}, {"radius", 1}, {"times", 4}},
     {ring}, {{AreaBigger, 3}}, "1110 100 100 100"},
    {"two heavy swords with two hits each", Skill::QianJunJianJue, {{"interval", 0.15}, {"targetradius", 3}}, {{}, heavy},
     {{BulletCount, 1}, {Times, 1}, {Area, 1}}, "112110 400 400 400"},
    {"sword rain with explosions", Skill::DaQianJianXia, {{"time", 0.4}, {"interval", 1}, {"times", 2}, {"radius", 3}},
     {{}, burstingDrop}, {{Boom, 1}}, "220 0 0 220"},
    {"sword rain on two sides at double speed", Skill::DaQianJianXia,
     {{"time", 0.4}, {"interval", 1}, {"times", 1}, {"radius", 3}}, {drop},
     {{BindMajor, 1}, {AngleSpeed, 1}, {PenYong, 0}}, "20 100 100 0"},
    {"formation that uses the hero's attack", Skill::QianHuanJianZheng, {{"time", 0.45}, {"interval", 0.15}},
     {circle}, {{SkillAttackMult, 1}}, "00000 300 300 300"},
    {"shrinking formation", Skill::QianHuanJianZheng, {{"time", 0.45}, {"interval", 0.15}},
     {circle}, {{FocusMaxAttackMult, 2}, {FocusMinRadius, 1}, {SkillAttackMult, 1}}, "00000 244 244 244"},
    {"larger formation with a heavy sword and an explosion", Skill::QianHuanJianZheng, {{"time", 0.05}, {"interval", 1}},
     {smallCircle, falls, smallCircle}, {{AreaBigger, 1}, {Epee, 100}, {Boom, 0.5f}}, "0 350 350 350"},
    {"star formation with explosions at its points", Skill::ZhuMoJianZhen, {{"time", 0.05}, {"radius", 3}},
     {starLine, blast}, {{PerCount, 8}, {Boom, 1}}, "0 500 500 0"},
    {"sword spirits attack in turn", Skill::XuanLingJianZhen,
     {{"time", 0.45}, {"delay", 0.05}, {"interval", 0.15}, {"radius", 4}, {"times", 2}}, {spirit},
     {{PerCount, 2}}, "00000 400 200 200"},
    {"sword spirits with area damage", Skill::XuanLingJianZhen, {{"time", 0.05}, {"radius", 4}, {"times", 3}},
     {{}, blast}, {{Area, 0.5f}}, "0 150 150 150"},
};
/// Cases with only the monster ahead in range.
const std::vector<CastCase> singleTargetCases{
    {"flying sword with two dives", Skill::FeiJianShu, {{"interval", 0.05}, {"radius", 5}, {"times", 1}},
     {seeker}, {}, "111111110 200 0 0"},
    {"flying sword with one dive and an explosion", Skill::FeiJianShu, {{"interval", 0.05}, {"radius", 5}, {"times", 1}},
     {{}, burstingSeeker}, {{Boom, 0.5f}, {PierceCount, -1}}, "11120 115 0 0"},
    {"swords one after the other", Skill::LingYunJianJue, {{"interval", 0.05}, {"times", 1}},
     {line}, {{BulletCount, 1}, {LockMonster, 1}}, "1210 200 0 0"},
    {"hovering sword", Skill::LingYunJianJue, {{"times", 1}},
     {{}, hovers}, {{XuanTing, 1}, {LockMonster, 1}}, "1111210 110 0 0"},
    {"broad returning sword", Skill::LingYunJianJue, {{"times", 1}}, {{}, {}, {}, {}, {}, returns},
     {{XuanTing, 1}, {JianFan, 1}, {AreaBigger, 1}, {LockMonster, 1}}, "1111211110 110 0 0"},
    {"sword gate with growing and huge swords", Skill::ZiWeiJianJue, {{"time", 0.45}, {"interval", 0.15}}, {ahead, halfAhead},
     {{AttackNum, 1}, {ZhongJian, 100}, {ZhongJianAttack, 1}}, "011110 333 0 0"},
    {"sword that explodes at the end of its time", Skill::ZiWeiJianJue, {{"time", 0.05}, {"interval", 0.05}},
     {shortAhead}, {}, "110 10 0 0"},
    {"formation around a monster", Skill::QianHuanJianZheng, {{"time", 0.05}, {"targetradius", 3}},
     {smallCircle}, {{LockTarget, 1}}, "0 100 0 0"},
};
}  // namespace

TEST_F(SkillCastTest, SwordSkillsAreRepeatable) {
    battle.model(20, R"({"name": "blade", "components": [{"class": "BulletMoveRender"}, {"class": "BoxCollider", "fields": {
        "size": {"x": 0.5, "y": 1, "z": 1}, "center": {"x": 0, "y": 0.5, "z": 3}, "touches": ["Boss"]}}]})");
    runCases(surroundedCases);
    for (LogicMonster* other : {monsters[1], monsters[2]}) other->SetPos({-40, 0, 0});
    runCases(singleTargetCases);
}

/// With this passive skill each sword hit triggers another sword, which deals 1 % of the attack here. Hits by
/// `JianHeng` cuts and formations do not.
TEST_F(SkillCastTest, SwordHitsTriggerAnotherSword) {
    battle.row<BulletConfig>({{"id", 98}, {"type", EBulletType::LockTarget}, {"damagemult", 0.01}});
    hero.mNingJian = true;
    hero.mNingJianProb = 100;
    hero.mNingJianBulletId = 98;
    runCases({{"a fan", Skill::SkillQingFengJian, {{"times", 3}, {"angle", 30}, {"angle2", 10}, {"radius", 1}},
               {line}, {}, "310 202 0 0"},
              {"giants", Skill::XuanTianJianJue, {{"time", 0.75}, {"radius", 3}}, {giant}, {{BulletCount, 1}}, "220 101 101 0"},
              {"cuts", Skill::XuanTianJianJue, {{"time", 0.15}}, {giant, cut}, {{JianHeng, 0.05f}}, "110 200 0 0"},
              {"guards", Skill::SkillHuShenJianQi, {{"time", 0.25}, {"radius", 3}, {"times", 4}}, {ring}, {}, "110 101 101 101"},
              {"a heavy sword", Skill::QianJunJianJue, {}, {heavy}, {}, "130 101 101 101"},
              {"rain", Skill::DaQianJianXia, {{"time", 0.4}, {"interval", 1}, {"times", 1}, {"radius", 3}},
               {drop}, {}, "110 0 0 101"},
              {"a circle", Skill::QianHuanJianZheng, {{"time", 0.05}}, {circle}, {}, "0 100 100 100"}});
}

/// With these passive skills formations strengthen the hero inside, or weaken monsters, at the beginning of each hit.
TEST_F(SkillCastTest, FormationsBuffTheHeroAndDebuffMonsters) {
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffAttackMult}, {"time", 0.25}, {"propertyvalue", 1}});
    battle.row<BuffConfig>({{"id", 2}, {"type", EBuffType::BuffExtraHurt}, {"time", 0.25}, {"attacktype", EAttackType::Sword},
                            {"propertyvalue", 0.25}});
    const auto expectDamage = [&](const std::string& damage) {
        runCases({{"a circle", Skill::QianHuanJianZheng, {{"time", 0.45}, {"interval", 0.15}}, {circle}, {},
                   "000000000 " + damage}});
    };
    hero.mWenQuZhenYan = true;
    hero.mWenQuZhenYanBuffId = 1;
    expectDamage("500 500 500");
    hero.mWenQuZhenYan = false;
    hero.mWuQuZhenYan = true;
    hero.mWuQuZhenYanBuffId = 2;
    expectDamage("375 375 375");
}

/// Rows without models and numbers.
TEST_F(SkillCastTest, SwordSkillsWithoutModelsExpire) {
    for (auto type = int32_t(Skill::SkillQingFengJian); type <= int32_t(Skill::XuanLingJianZhen); ++type)
        runCases({{"empty", Skill(type), {}, {{}, {}, {}},
                   {{BulletCount, 2}, {PerCount, 3}, {Interval, -1}, {TimeAdding, 0.5f}, {FocusMinRadius, 1}, {Boom, 1},
                    {JianHeng, 0}}, "00000000 0 0 0"}});
}
