#include "battle/game_consts.h"

#include <initializer_list>

#include "config/config_mgr.h"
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
