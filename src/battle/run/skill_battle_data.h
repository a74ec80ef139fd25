#pragma once
#include <cstdint>
#include <vector>

#include "platform/ref.h"

class LogicMonster;

/// What one of the hero's skills did in this run.
struct SkillBattleData : Object {
    struct Passive {
        int32_t id = 0, num = 0;
    };
    int32_t mId = 0;
    bool mIsUsing = true;
    int64_t mDamage = 0;
    int32_t mKill = 0, mKillNormal = 0, mKillElite = 0;
    std::vector<int32_t> mKillBoss;
    std::vector<Passive> mPassiveLst;  ///< what was attached to it, and how often

    void AddDamage(int32_t damage) { mDamage += damage; }
    void AddKill(const LogicMonster& monster);
    void AddPassive(int32_t id);
};
