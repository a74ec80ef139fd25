#include "battle/battle_test.h"
#include "battle/skills/types.h"

namespace {
using enum ESkillAttrType;
using StateBinding = BattleFixture::Cells;
const StateBinding line{{"type", typeId(EBulletType::MoveLine)}, {"speed", "20"}, {"time", "0.25"}, {"modelId", "11"}};
const StateBinding blade{{"type", typeId(EBulletType::ZhouTianJianJue)}, {"time", "0.25"}, {"modelId", "20"}};
const StateBinding halfBlade{{"type", typeId(EBulletType::ZhouTianJianJue)}, {"time", "0.25"}, {"modelId", "20"}, {"damagemult", "0.5"}};
const StateBinding ring{{"type", typeId(EBulletType::HuShenJianQi)}, {"speed", "10"}, {"time", "1"}, {"modelId", "12"}};
const StateBinding giant{{"type", typeId(EBulletType::JuJian)}, {"time", "0.25"}, {"modelId", "11"}};
const StateBinding cut{{"type", typeId(EBulletType::JianHeng)}, {"w", "1"}, {"h", "4"}};
const StateBinding halfCut{{"type", typeId(EBulletType::JianHeng)}, {"w", "1"}, {"h", "4"}, {"damagemult", "0.5"}};
const StateBinding heavy{{"type", typeId(EBulletType::QianJunJianJue)}, {"radius", "3.5"}, {"delay", "0.05"}, {"interval", "0.15"}};
const StateBinding drop{{"type", typeId(EBulletType::DaQianJianXia)}, {"speed", "20"}, {"radius", "1"}};
const StateBinding burstingDrop{{"type", typeId(EBulletType::DaQianJianXia)}, {"speed", "20"}, {"radius", "1"}, {"triggerbullet", "99"}};
const StateBinding circle{{"type", typeId(EBulletType::QianHuanJianZhen)}, {"radius", "4"}};
const StateBinding smallCircle{{"type", typeId(EBulletType::QianHuanJianZhen)}, {"radius", "2"}};
const StateBinding falls{{"type", typeId(EBulletType::ZhongJian)}, {"radius", "9"}, {"time", "0.05"}};
const StateBinding starLine{{"type", typeId(EBulletType::ZhuMoJianZhen)}, {"w", "0.4"}};
const StateBinding blast{{"type", typeId(EBulletType::Round)}, {"radius", "1"}};
const StateBinding spirit{{"type", typeId(EBulletType::LockTarget)}};
const StateBinding seeker{{"type", typeId(EBulletType::BulletFeiJian)}, {"radius", "2"}, {"delay", "0.15"}, {"speed", "100"}, {"time", "3"}};
const StateBinding burstingSeeker{{"type", typeId(EBulletType::BulletFeiJian)}, {"radius", "2"}, {"delay", "0.15"}, {"speed", "100"}, {"time", "3"},
                         {"triggerbullet", "99"}};
const StateBinding hovers{{"type", typeId(EBulletType::LingYunJianJueJianXuan)}, {"speed", "30"}, {"time", "0.15"}, {"modelId", "11"}, {"triggerbullet", "99"}};
const StateBinding returns{{"type", typeId(EBulletType::LingYunJianJueJianFan)}, {"speed", "30"}, {"speed2", "30"}, {"time", "0.15"}, {"modelId", "11"},
                  {"triggerbullet", "99"}};
const StateBinding ahead{{"type", typeId(EBulletType::ZiWeiJianJUe)}, {"speed", "20"}, {"time", "0.25"}, {"modelId", "11"}, {"triggerbullet", "99"}};
const StateBinding halfAhead{{"type", typeId(EBulletType::ZiWeiJianJUe)}, {"speed", "20"}, {"time", "0.25"}, {"modelId", "11"}, {"damagemult", "0.5"}};
const StateBinding shortAhead{{"type", typeId(EBulletType::ZiWeiJianJUe)}, {"speed", "15"}, {"time", "0.15"}, {"modelId", "11"}, {"triggerbullet", "99"}};

const std::vector<CastCase> allAround{
    {"a fan begins at its left edge", {{"type", "1"}, {"times", "3"}, {"angle", "30"}, {"angle2", "10"}, {"radius", "1"}},
     {line}, {}, "310 200 0 0"},
    {"a wider fan", {{"type", "1"}, {"times", "3"}, {"angle", "30"}, {"angle2", "10"}, {"radius", "1"}},
     {line}, {{BulletCount, 3}}, "630 300 0 0"},
    {"a great sword to each side", {{"type", "6"}, {"times", "3"}}, {blade}, {{BulletCount, 1}}, "440 100 100 100"},
    {"one that turns, and its own critical hits", {{"type", "6"}, {"times", "1"}}, {blade, halfBlade},
     {{Rotate, 1}, {ESkillAttrType::Crit, 100}, {ESkillAttrType::CritHarm, 2}, {CritHarmRatio, 100}, {SkillCritHarmMult, 0.5f}},
     "110 150 0 0"},
    {"giants fall outward", {{"type", "5"}, {"delay", "0.15"}, {"time", "0.75"}, {"radius", "3"}},
     {giant}, {{BulletCount, 1}}, "0220 100 100 0"},
    {"blades cross and burst", {{"type", "5"}, {"delay", "0.15"}, {"time", "0.65"}}, {giant, cut, halfCut},
     {{JianHeng, 0.15f}, {JianHengDelay, 0.25f}, {JianHengBaoFa, 0.45f}}, "0110000 350 0 0"},
    {"guards, one more than there are", {{"type", "2"}, {"time", "0.25"}, {"radius", "3"}, {"times", "3"}},
     {ring}, {{BulletCount, 1}}, "110 100 100 100"},
    {"guards that breathe", {{"type", "2"}, {"time", "0.35"}, {"radius", "1"}, {"times", "4"}},
     {ring}, {{AreaBigger, 3}}, "1110 100 100 100"},
    {"heavy swords fall twice, twice", {{"type", "8"}, {"interval", "0.15"}, {"targetradius", "3"}}, {{}, heavy},
     {{BulletCount, 1}, {Times, 1}, {Area, 1}}, "112110 400 400 400"},
    {"rain that bursts", {{"type", "10"}, {"time", "0.4"}, {"interval", "1"}, {"times", "2"}, {"radius", "3"}},
     {{}, burstingDrop}, {{Boom, 1}}, "220 0 0 220"},
    {"rain on two sides, twice as fast", {{"type", "10"}, {"time", "0.4"}, {"interval", "1"}, {"times", "1"}, {"radius", "3"}},
     {drop}, {{BindMajor, 1}, {AngleSpeed, 1}, {PenYong, 0}}, "20 100 100 0"},
    {"a circle takes the hero's own attack", {{"type", "3"}, {"time", "0.45"}, {"interval", "0.15"}},
     {circle}, {{SkillAttackMult, 1}}, "00000 300 300 300"},
    {"a circle closes", {{"type", "3"}, {"time", "0.45"}, {"interval", "0.15"}},
     {circle}, {{FocusMaxAttackMult, 2}, {FocusMinRadius, 1}, {SkillAttackMult, 1}}, "00000 244 244 244"},
    {"a wider circle, a heavy blade, a blast", {{"type", "3"}, {"time", "0.05"}, {"interval", "1"}},
     {smallCircle, falls, smallCircle}, {{AreaBigger, 1}, {Epee, 100}, {Boom, 0.5f}}, "0 350 350 350"},
    {"all lines of a star, and its points", {{"type", "9"}, {"time", "0.05"}, {"radius", "3"}},
     {starLine, blast}, {{PerCount, 8}, {Boom, 1}}, "0 500 500 0"},
    {"spirits take turns", {{"type", "12"}, {"time", "0.45"}, {"delay", "0.05"}, {"interval", "0.15"}, {"radius", "4"},
                            {"times", "2"}},
     {spirit}, {{PerCount, 2}}, "00000 400 200 200"},
    {"loud spirits", {{"type", "12"}, {"time", "0.05"}, {"radius", "4"}, {"times", "3"}},
     {{}, blast}, {{Area, 0.5f}}, "0 150 150 150"},
};
/// Only the monster ahead is near.
const std::vector<CastCase> atOne{
    {"a sword dives twice", {{"type", "4"}, {"interval", "0.05"}, {"radius", "5"}, {"times", "1"}},
     {seeker}, {}, "111111110 200 0 0"},
    {"a sword dives once and bursts", {{"type", "4"}, {"interval", "0.05"}, {"radius", "5"}, {"times", "1"}},
     {{}, burstingSeeker}, {{Boom, 0.5f}, {PierceCount, -1}}, "11120 115 0 0"},
    {"one sword after the other", {{"type", "7"}, {"interval", "0.05"}, {"times", "1"}},
     {line}, {{BulletCount, 1}, {LockMonster, 1}}, "1210 200 0 0"},
    {"a sword stays out there", {{"type", "7"}, {"times", "1"}},
     {{}, hovers}, {{XuanTing, 1}, {LockMonster, 1}}, "1111210 110 0 0"},
    {"a broad sword comes back", {{"type", "7"}, {"times", "1"}}, {{}, {}, {}, {}, {}, returns},
     {{XuanTing, 1}, {JianFan, 1}, {AreaBigger, 1}, {LockMonster, 1}}, "1111211110 110 0 0"},
    {"swords out of a gate grow, and are huge", {{"type", "11"}, {"time", "0.45"}, {"interval", "0.15"}}, {ahead, halfAhead},
     {{AttackNum, 1}, {ZhongJian, 100}, {ZhongJianAttack, 1}}, "011110 333 0 0"},
    {"a sword bursts where its time ends", {{"type", "11"}, {"time", "0.05"}, {"interval", "0.05"}},
     {shortAhead}, {}, "110 10 0 0"},
    {"a circle around somebody", {{"type", "3"}, {"time", "0.05"}, {"targetradius", "3"}},
     {smallCircle}, {{LockTarget, 1}}, "0 100 0 0"},
};
}  // namespace

TEST_F(SkillCastTest, EachSwordCastDoesTheSameTwice) {
    arena.model(20, R"({"name": "blade", "components": [{"class": "BulletMoveRender"}, {"class": "BoxCollider", "fields": {
        "size": {"x": 0.5, "y": 1, "z": 1}, "center": {"x": 0, "y": 0.5, "z": 3}, "touches": ["Boss"]}}]})");
    runCases(allAround);
    for (LogicMonster* other : {monsters[1], monsters[2]}) other->SetPos({-40, 0, 0});
    runCases(atOne);
}

/// Who knows that art has a sword set off another one with each hit, which takes one in a hundred here. Cuts and circles don't.
TEST_F(SkillCastTest, HitsOfSwordsSetOffOthers) {
    arena.row<BulletConfig>({{"id", "98"}, {"type", typeId(EBulletType::LockTarget)}, {"damagemult", "0.01"}});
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

/// Formations may strengthen him while he stands in them, and weaken all others. Each time at the beginning of a strike.
TEST_F(SkillCastTest, FormationsStrengthenAndWeaken) {
    arena.row<BuffConfig>({{"id", "1"}, {"type", typeId(EBuffType::BuffAttackMult)}, {"time", "0.25"}, {"propertyvalue", "1"}});
    arena.row<BuffConfig>({{"id", "2"}, {"type", typeId(EBuffType::BuffExtraHurt)}, {"time", "0.25"}, {"attacktype", "2"}, {"propertyvalue", "0.25"}});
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

/// A table may leave out whatever it likes.
TEST_F(SkillCastTest, SwordCastsWithoutFiguresEndByThemselves) {
    for (int32_t type = 1; type <= 12; ++type)
        runCases({{"empty", {{"type", std::to_string(type)}}, {{}, {}, {}},
                 {{BulletCount, 2}, {PerCount, 3}, {Interval, -1}, {TimeAdding, 0.5f}, {FocusMinRadius, 1}, {Boom, 1}, {JianHeng, 0}},
                 "00000000 0 0 0"}});
}
