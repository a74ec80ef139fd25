#include "battle/battle_test.h"
#include "battle/skills/types.h"

namespace {
using enum ESkillAttrType;
using Bullet = BattleFixture::Cells;
const Bullet line{{"type", typeId(EBulletType::MoveLine)}, {"speed", "20"}, {"time", "0.25"}, {"modelId", "11"}};
const Bullet blade{{"type", typeId(EBulletType::ZhouTianJianJue)}, {"time", "0.25"}, {"modelId", "20"}};
const Bullet halfBlade{{"type", typeId(EBulletType::ZhouTianJianJue)}, {"time", "0.25"}, {"modelId", "20"}, {"damagemult", "0.5"}};
const Bullet ring{{"type", typeId(EBulletType::HuShenJianQi)}, {"speed", "10"}, {"time", "1"}, {"modelId", "12"}};
const Bullet giant{{"type", typeId(EBulletType::JuJian)}, {"time", "0.25"}, {"modelId", "11"}};
const Bullet cut{{"type", typeId(EBulletType::JianHeng)}, {"w", "1"}, {"h", "4"}};
const Bullet halfCut{{"type", typeId(EBulletType::JianHeng)}, {"w", "1"}, {"h", "4"}, {"damagemult", "0.5"}};
const Bullet heavy{{"type", typeId(EBulletType::QianJunJianJue)}, {"radius", "3.5"}, {"delay", "0.05"}, {"interval", "0.15"}};
const Bullet drop{{"type", typeId(EBulletType::DaQianJianXia)}, {"speed", "20"}, {"radius", "1"}};
const Bullet burstingDrop{{"type", typeId(EBulletType::DaQianJianXia)}, {"speed", "20"}, {"radius", "1"}, {"triggerbullet", "99"}};
const Bullet circle{{"type", typeId(EBulletType::QianHuanJianZhen)}, {"radius", "4"}};
const Bullet smallCircle{{"type", typeId(EBulletType::QianHuanJianZhen)}, {"radius", "2"}};
const Bullet falls{{"type", typeId(EBulletType::ZhongJian)}, {"radius", "9"}, {"time", "0.05"}};
const Bullet starLine{{"type", typeId(EBulletType::ZhuMoJianZhen)}, {"w", "0.4"}};
const Bullet blast{{"type", typeId(EBulletType::Round)}, {"radius", "1"}};
const Bullet spirit{{"type", typeId(EBulletType::LockTarget)}};
const Bullet seeker{{"type", typeId(EBulletType::BulletFeiJian)}, {"radius", "2"}, {"delay", "0.15"}, {"speed", "100"}, {"time", "3"}};
const Bullet burstingSeeker{{"type", typeId(EBulletType::BulletFeiJian)}, {"radius", "2"}, {"delay", "0.15"}, {"speed", "100"}, {"time", "3"},
                         {"triggerbullet", "99"}};
const Bullet hovers{{"type", typeId(EBulletType::LingYunJianJueJianXuan)}, {"speed", "30"}, {"time", "0.15"}, {"modelId", "11"}, {"triggerbullet", "99"}};
const Bullet returns{{"type", typeId(EBulletType::LingYunJianJueJianFan)}, {"speed", "30"}, {"speed2", "30"}, {"time", "0.15"}, {"modelId", "11"},
                  {"triggerbullet", "99"}};
const Bullet ahead{{"type", typeId(EBulletType::ZiWeiJianJUe)}, {"speed", "20"}, {"time", "0.25"}, {"modelId", "11"}, {"triggerbullet", "99"}};
const Bullet halfAhead{{"type", typeId(EBulletType::ZiWeiJianJUe)}, {"speed", "20"}, {"time", "0.25"}, {"modelId", "11"}, {"damagemult", "0.5"}};
const Bullet shortAhead{{"type", typeId(EBulletType::ZiWeiJianJUe)}, {"speed", "15"}, {"time", "0.15"}, {"modelId", "11"}, {"triggerbullet", "99"}};

const std::vector<CastCase> surroundedCases{
    {"fan, first sword on the left", {{"type", "1"}, {"times", "3"}, {"angle", "30"}, {"angle2", "10"}, {"radius", "1"}},
     {line}, {}, "310 200 0 0"},
    {"fan with three more swords", {{"type", "1"}, {"times", "3"}, {"angle", "30"}, {"angle2", "10"}, {"radius", "1"}},
     {line}, {{BulletCount, 3}}, "630 300 0 0"},
    {"great swords on all sides", {{"type", "6"}, {"times", "3"}}, {blade}, {{BulletCount, 1}}, "440 100 100 100"},
    {"rotating great sword with its own critical hits", {{"type", "6"}, {"times", "1"}}, {blade, halfBlade},
     {{Rotate, 1}, {ESkillAttrType::Crit, 100}, {ESkillAttrType::CritHarm, 2}, {CritHarmRatio, 100}, {SkillCritHarmMult, 0.5f}},
     "110 150 0 0"},
    {"giant swords fall outwards", {{"type", "5"}, {"delay", "0.15"}, {"time", "0.75"}, {"radius", "3"}},
     {giant}, {{BulletCount, 1}}, "0220 100 100 0"},
    {"giant sword with cross cuts and an explosion", {{"type", "5"}, {"delay", "0.15"}, {"time", "0.65"}}, {giant, cut, halfCut},
     {{JianHeng, 0.15f}, {JianHengDelay, 0.25f}, {JianHengBaoFa, 0.45f}}, "0110000 350 0 0"},
    {"sword ring with one more sword", {{"type", "2"}, {"time", "0.25"}, {"radius", "3"}, {"times", "3"}},
     {ring}, {{BulletCount, 1}}, "110 100 100 100"},
    {"sword ring that grows and shrinks", {{"type", "2"}, {"time", "0.35"}, {"radius", "1"}, {"times", "4"}},
     {ring}, {{AreaBigger, 3}}, "1110 100 100 100"},
    {"two heavy swords with two hits each", {{"type", "8"}, {"interval", "0.15"}, {"targetradius", "3"}}, {{}, heavy},
     {{BulletCount, 1}, {Times, 1}, {Area, 1}}, "112110 400 400 400"},
    {"sword rain with explosions", {{"type", "10"}, {"time", "0.4"}, {"interval", "1"}, {"times", "2"}, {"radius", "3"}},
     {{}, burstingDrop}, {{Boom, 1}}, "220 0 0 220"},
    {"sword rain on two sides at double speed", {{"type", "10"}, {"time", "0.4"}, {"interval", "1"}, {"times", "1"}, {"radius", "3"}},
     {drop}, {{BindMajor, 1}, {AngleSpeed, 1}, {PenYong, 0}}, "20 100 100 0"},
    {"formation that uses the hero's attack", {{"type", "3"}, {"time", "0.45"}, {"interval", "0.15"}},
     {circle}, {{SkillAttackMult, 1}}, "00000 300 300 300"},
    {"shrinking formation", {{"type", "3"}, {"time", "0.45"}, {"interval", "0.15"}},
     {circle}, {{FocusMaxAttackMult, 2}, {FocusMinRadius, 1}, {SkillAttackMult, 1}}, "00000 244 244 244"},
    {"larger formation with a heavy sword and an explosion", {{"type", "3"}, {"time", "0.05"}, {"interval", "1"}},
     {smallCircle, falls, smallCircle}, {{AreaBigger, 1}, {Epee, 100}, {Boom, 0.5f}}, "0 350 350 350"},
    {"star formation with explosions at its points", {{"type", "9"}, {"time", "0.05"}, {"radius", "3"}},
     {starLine, blast}, {{PerCount, 8}, {Boom, 1}}, "0 500 500 0"},
    {"sword spirits attack in turn", {{"type", "12"}, {"time", "0.45"}, {"delay", "0.05"}, {"interval", "0.15"}, {"radius", "4"},
                            {"times", "2"}},
     {spirit}, {{PerCount, 2}}, "00000 400 200 200"},
    {"sword spirits with area damage", {{"type", "12"}, {"time", "0.05"}, {"radius", "4"}, {"times", "3"}},
     {{}, blast}, {{Area, 0.5f}}, "0 150 150 150"},
};
/// Cases with only the monster ahead in range.
const std::vector<CastCase> singleTargetCases{
    {"flying sword with two dives", {{"type", "4"}, {"interval", "0.05"}, {"radius", "5"}, {"times", "1"}},
     {seeker}, {}, "111111110 200 0 0"},
    {"flying sword with one dive and an explosion", {{"type", "4"}, {"interval", "0.05"}, {"radius", "5"}, {"times", "1"}},
     {{}, burstingSeeker}, {{Boom, 0.5f}, {PierceCount, -1}}, "11120 115 0 0"},
    {"swords one after the other", {{"type", "7"}, {"interval", "0.05"}, {"times", "1"}},
     {line}, {{BulletCount, 1}, {LockMonster, 1}}, "1210 200 0 0"},
    {"hovering sword", {{"type", "7"}, {"times", "1"}},
     {{}, hovers}, {{XuanTing, 1}, {LockMonster, 1}}, "1111210 110 0 0"},
    {"broad returning sword", {{"type", "7"}, {"times", "1"}}, {{}, {}, {}, {}, {}, returns},
     {{XuanTing, 1}, {JianFan, 1}, {AreaBigger, 1}, {LockMonster, 1}}, "1111211110 110 0 0"},
    {"sword gate with growing and huge swords", {{"type", "11"}, {"time", "0.45"}, {"interval", "0.15"}}, {ahead, halfAhead},
     {{AttackNum, 1}, {ZhongJian, 100}, {ZhongJianAttack, 1}}, "011110 333 0 0"},
    {"sword that explodes at the end of its time", {{"type", "11"}, {"time", "0.05"}, {"interval", "0.05"}},
     {shortAhead}, {}, "110 10 0 0"},
    {"formation around a monster", {{"type", "3"}, {"time", "0.05"}, {"targetradius", "3"}},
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
    battle.row<BulletConfig>({{"id", "98"}, {"type", typeId(EBulletType::LockTarget)}, {"damagemult", "0.01"}});
    hero.mNingJian = true;
    hero.mNingJianProb = 100;
    hero.mNingJianBulletId = 98;
    runCases({{"a fan", {{"type", "1"}, {"times", "3"}, {"angle", "30"}, {"angle2", "10"}, {"radius", "1"}},
             {line}, {}, "310 202 0 0"},
            {"giants", {{"type", "5"}, {"time", "0.75"}, {"radius", "3"}}, {giant}, {{BulletCount, 1}}, "220 101 101 0"},
            {"cuts", {{"type", "5"}, {"time", "0.15"}}, {giant, cut}, {{JianHeng, 0.05f}}, "110 200 0 0"},
            {"guards", {{"type", "2"}, {"time", "0.25"}, {"radius", "3"}, {"times", "4"}}, {ring}, {}, "110 101 101 101"},
            {"a heavy sword", {{"type", "8"}}, {heavy}, {}, "130 101 101 101"},
            {"rain", {{"type", "10"}, {"time", "0.4"}, {"interval", "1"}, {"times", "1"}, {"radius", "3"}},
             {drop}, {}, "110 0 0 101"},
            {"a circle", {{"type", "3"}, {"time", "0.05"}}, {circle}, {}, "0 100 100 100"}});
}

/// With these passive skills formations strengthen the hero inside, or weaken monsters, at the beginning of each hit.
TEST_F(SkillCastTest, FormationsBuffTheHeroAndDebuffMonsters) {
    battle.row<BuffConfig>({{"id", "1"}, {"type", typeId(EBuffType::BuffAttackMult)}, {"time", "0.25"}, {"propertyvalue", "1"}});
    battle.row<BuffConfig>({{"id", "2"}, {"type", typeId(EBuffType::BuffExtraHurt)}, {"time", "0.25"}, {"attacktype", "2"}, {"propertyvalue", "0.25"}});
    const auto strikes = [&](const std::string& lost) {
        runCases({{"a circle", {{"type", "3"}, {"time", "0.45"}, {"interval", "0.15"}}, {circle}, {}, "000000000 " + lost}});
    };
    hero.mWenQuZhenYan = true;
    hero.mWenQuZhenYanBuffId = 1;
    strikes("500 500 500");
    hero.mWenQuZhenYan = false;
    hero.mWuQuZhenYan = true;
    hero.mWuQuZhenYanBuffId = 2;
    strikes("375 375 375");
}

/// Rows without models and numbers.
TEST_F(SkillCastTest, SwordSkillsWithoutModelsExpire) {
    for (int32_t type = 1; type <= 12; ++type)
        runCases({{"empty", {{"type", std::to_string(type)}}, {{}, {}, {}},
                 {{BulletCount, 2}, {PerCount, 3}, {Interval, -1}, {TimeAdding, 0.5f}, {FocusMinRadius, 1}, {Boom, 1}, {JianHeng, 0}},
                 "00000000 0 0 0"}});
}
