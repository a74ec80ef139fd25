#include "battle/game_consts.h"

#include <initializer_list>

#include "battle/kinds.h"
#include "config/config_mgr.h"
#include "platform/class_table.h"
#include "platform/scene/animator.h"
#include "platform/scene/collider.h"

/// Numbers of the layers that scene objects name.
enum Layer {
    Hero = 6, Obstruct = 7, Rock = 8, Water = 9, FlyMonster = 10, Monster = 11, Boss = 12, FlyBoss = 13, Plant = 14,
    Build = 15, Partner = 16
};

static int32_t maskOf(std::initializer_list<Layer> layers) {
    int32_t mask = 0;
    for (const Layer layer : layers) mask |= 1 << layer;
    return mask;
}

void GameConsts::initConsts() {
    defineLayers({{"Hero", Hero}, {"Obstruct", Obstruct}, {"Rock", Rock}, {"Water", Water}, {"FlyMonster", FlyMonster},
                  {"Monster", Monster}, {"Boss", Boss}, {"FlyBoss", FlyBoss}, {"Plant", Plant}, {"Build", Build},
                  {"Partner", Partner}});
    heroMask = maskOf({Hero});
    monsterMask = maskOf({Monster, Boss, FlyMonster, FlyBoss});
    sceneUnitMask = maskOf({Hero, Monster, Boss, FlyMonster, FlyBoss});
    monsterMoveMask = maskOf({Rock, Obstruct, Water, Boss, FlyBoss});
    flyMonsterMoveMask = maskOf({Rock, Boss, FlyBoss});
    bossMoveMask = maskOf({Rock, Hero, Monster, Boss, FlyMonster, FlyBoss});
    bossDashMoveMask = maskOf({Rock, Water});
    heroMoveMask = maskOf({Plant, Rock, Water, Obstruct, Boss, FlyBoss});
}

void LogicConsts::InitAnimators() {
#define X(member, value, name) AnimParametor[EAnimParametor::member] = parameterId(name);
    ANIMATOR_PARAMETERS(X)
#undef X
    attackHash = parameterId("attack");
    timeHash = parameterId("time");
}

void HeroConst::InitFeiHuoLeiLanPoints() {
    sFeiHuoLeiLanPoints = {
        {{-10, 0, 6}, {7, 0, 10}, {-5, 0, 10}, {6, 0, 3}},
        {{-5, 0, 10}, {6, 0, 1}, {5, 0, 4}, {5, 0, 9}},
        {{5, 0, 13}, {6, 0, 5}, {6, 0, 2}, {-5, 0, 10}},
        {{6, 0, 3}, {5, 0, 10}, {5, 0, 7}, {-5, 0, 10}},
        {{10, 0, 5}, {6, 0, -10}, {5, 0, -5}, {-5, 0, 10}},
        {{-15, 0, -5}, {6, 0, -10}, {10, 0, -5}, {6, 0, 10}},
        {{-5, 0, -5}, {7, 0, -3}, {-5, 0, 8}, {5, 0, 7}},
        {{-8, 0, 7}, {3, 0, -3}, {-4, 0, 8}, {3, 0, 6}},
        {{13, 0, 6}, {9, 0, -2}, {-5, 0, 3}, {-2, 0, 7}},
        {{20, 0, 1}, {11, 0, -2}, {8, 0, 5}, {-4, 0, -6}},
        {{-20, 0, -1}, {-11, 0, 2}, {-8, 0, -5}, {-4, 0, 16}},
        {{-13, 0, -6}, {-9, 0, 2}, {5, 0, -3}, {2, 0, -7}},
        {{50, 0, 50}, {20, 0, 15}, {3, 0, -12}, {6, 0, -7}},
    };
}

void makeBattleLists() { HeroConst::InitFeiHuoLeiLanPoints(); }

// What scripts read of it; only the battle changes it.
template <auto Value>
static constexpr auto reads = getter(+[] { return *Value; });
namespace {
struct ReadGameConsts : Object {};
struct ReadLogicConsts : Object {};
}  // namespace

static Define<ReadGameConsts> gameConsts("GameConsts", {
    {"sTime", reads<&GameConsts::sTime>},
});
static Define<ReadLogicConsts> logicConsts("LogicConsts", {
    {"AnimParametor", reads<&LogicConsts::AnimParametor>},
    {"attackHash", reads<&LogicConsts::attackHash>},
    {"timeHash", reads<&LogicConsts::timeHash>},
});

static DefineEnum<EAnimParametor> animParametors("EAnimParametor", {
#define X(member, value, name) {#member, value},
    ANIMATOR_PARAMETERS(X)
#undef X
});
static DefineEnum<EAttackType> attackTypes("EAttackType", {
    {"Common", 1}, {"Sword", 2}, {"Thunder", 3}, {"Ice", 4}, {"Wind", 5}, {"Fire", 6}, {"End", 7},
});
static DefineEnum<EUnitType> unitTypes("EUnitType", {{"Hero", 1}, {"Monster", 2}, {"Partner", 3}, {"MapData", 4}, {"All", 5}});
static DefineEnum<EBuffType> buffTypes("EBuffType", {
    {"Dash", 1}, {"BuffExtraHurt", 2}, {"BuffMove", 4}, {"BuffSpeedMult", 5}, {"BuffAttackMult", 6},
    {"BuffAttackTypeMult", 7}, {"BuffHpHit", 8}, {"BuffDizzy", 9}, {"BuffTwine", 10}, {"BuffAccumulateDamage", 11},
    {"BuffSlowSpeed", 12}, {"Buff_MaBi", 13}, {"BuffSkillCdMult", 14}, {"BuffCritMult", 15}, {"BuffCritHarmMult", 16},
    {"BuffCiXi", 17}, {"BuffWoundMult", 18}, {"BuffExtraHP", 19}, {"BuffInvincible", 20}, {"BuffBingHanHit", 21},
    {"BuffChopHp", 26}, {"BuffHpAdd", 27}, {"BuffHpRatioAdd", 28}, {"BuffMonsterHpHit", 29}, {"BuffBlood", 30},
    {"Buff_Forbid_RecoverQi", 31},
});
static DefineEnum<EFsmAction> fsmActions("EFsmAction", {
    {"SetCanMove", 1}, {"Attack", 2}, {"AffectSkill", 3}, {"BeginAffectSkill", 4}, {"BeginAttack", 5}, {"Dash", 6},
    {"EnterSpecialState", 7}, {"ExitSpecialState", 8}, {"SetFastMultSpeed", 9}, {"BeginSpecialAttack", 10},
    {"SpecialAttack", 11}, {"BowStartAttack", 12}, {"BowSpecialAttack", 13}, {"Die", 14}, {"Hit", 15},
    {"ToolAttackStart", 16}, {"ToolAttack", 17}, {"Boom", 18},
});
