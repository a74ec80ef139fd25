#include "battle/core/game_consts.h"

#include <initializer_list>

#include "battle/buffs/types.h"
#include "battle/bullets/types.h"
#include "battle/map_events/types.h"
#include "battle/monster_skills/types.h"
#include "battle/passives/types.h"
#include "battle/skills/types.h"
#include "config/config_mgr.h"
#include "platform/class_binding.h"
#include "platform/scene/animator.h"
#include "platform/scene/collision.h"

/// Layer numbers that scene objects use.
enum Layer {
    Hero = 6, Obstruct = 7, Rock = 8, Water = 9, FlyMonster = 10, Monster = 11, Boss = 12, FlyBoss = 13, Plant = 14,
    Build = 15, Partner = 16
};

static int32_t layerMask(std::initializer_list<Layer> layers) {
    int32_t mask = 0;
    for (const Layer layer : layers) mask |= 1 << layer;
    return mask;
}

void GameConsts::initConsts() {
    registerLayers({{"Hero", Hero}, {"Obstruct", Obstruct}, {"Rock", Rock}, {"Water", Water}, {"FlyMonster", FlyMonster},
                    {"Monster", Monster}, {"Boss", Boss}, {"FlyBoss", FlyBoss}, {"Plant", Plant}, {"Build", Build},
                    {"Partner", Partner}});
    heroMask = layerMask({Hero});
    monsterMask = layerMask({Monster, Boss, FlyMonster, FlyBoss});
    sceneUnitMask = layerMask({Hero, Monster, Boss, FlyMonster, FlyBoss});
    monsterMoveMask = layerMask({Rock, Obstruct, Water, Boss, FlyBoss});
    flyMonsterMoveMask = layerMask({Rock, Boss, FlyBoss});
    bossMoveMask = layerMask({Rock, Hero, Monster, Boss, FlyMonster, FlyBoss});
    bossDashMoveMask = layerMask({Rock, Water});
    heroMoveMask = layerMask({Plant, Rock, Water, Obstruct, Boss, FlyBoss});
    petMoveMask = layerMask({Build, Boss, Plant, Rock, Monster, Obstruct});
    petUnitMask = layerMask({Monster, Hero, Boss});
    partnerMoveMask = layerMask({Monster, Hero, Build, Partner});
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

/// Declared in `config/config_mgr.h`, which calls it before it loads the tables.
void initBattleConstants() { HeroConst::InitFeiHuoLeiLanPoints(); }

// Bindings through which scripts read the constants. The bound classes have no objects; `Of` is the struct whose members a
// binding lists.
template <auto Value>
static constexpr auto reads = property(+[] { return *Value; });
template <class Consts>
struct ScriptView : Object {};

#define READS(name, ...) {#name, reads<&Of::name>},
static ClassBinding<ScriptView<GameConsts>> gameConsts("GameConsts", [] {
    using Of = GameConsts;
    return std::vector<Member>{GameConsts_VALUES(READS) READS(sTime) READS(heroMask) READS(monsterMask) READS(sceneUnitMask)
                               READS(monsterMoveMask) READS(flyMonsterMoveMask) READS(bossMoveMask) READS(bossDashMoveMask)};
}());
static ClassBinding<ScriptView<LogicConsts>> logicConsts("LogicConsts", [] {
    using Of = LogicConsts;
    return std::vector<Member>{READS(sLogicPerTime) READS(AnimParametor) READS(attackHash) READS(timeHash)};
}());
static ClassBinding<ScriptView<HeroConst>> heroConst("HeroConst", [] {
    using Of = HeroConst;
    return std::vector<Member>{HeroConst_VALUES(READS) READS(sFeiHuoLeiLanPoints)};
}());
static ClassBinding<ScriptView<MapConsts>> mapConsts("MapConsts", [] {
    using Of = MapConsts;
    return std::vector<Member>{MapConsts_VALUES(READS) {"AreaShowSize", &Of::AreaShowSize}};
}());
#undef READS

static EnumBinding<EAnimParametor> animParametors("EAnimParametor", {
#define X(member, value, name) {#member, value},
    ANIMATOR_PARAMETERS(X)
#undef X
});
static BIND_ENUM(EUnitType);
static BIND_ENUM(EAttackType);
static BIND_ENUM(EAttrType);
static BIND_ENUM(EFsmAction);
static BIND_ENUM(EMapType);
static BIND_ENUM(EBulletType);
static BIND_ENUM(EBuffType);
static BIND_ENUM(EHeroSkillType);
static BIND_ENUM(ESkillAttrType);
static BIND_ENUM(EMonsterSkillType);
static BIND_ENUM(EPassiveSkillType);
static BIND_ENUM(EMapEventType);
