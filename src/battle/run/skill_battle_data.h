#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "battle/core/saturating_math.h"

class LogicMonster;
class PositiveSkillData;

/// A passive skill and how often the hero has learned it.
struct PassiveData : Object {
    int32_t id = 0, num = 0;
};
using PassiveCounts = std::vector<std::shared_ptr<PassiveData>>;
/// Adds 1 to the count of a passive skill.
void countPassive(PassiveCounts& counts, int32_t id);

/// Statistics of one active skill in a run.
struct SkillBattleData : Object {
    int32_t mId = 0;
    bool mIsUsing = true;
    int64_t mDamage = 0;
    int32_t mKill = 0, mKillNormal = 0, mKillElite = 0;
    std::vector<int32_t> mKillBoss;
    PassiveCounts mPassiveLst;  ///< passive skills that upgraded it

    void initData(const PositiveSkillData& slot);  ///< counts the passive skills that the slot starts with
    void AddDamage(int32_t damage) { addTo(mDamage, damage); }
    void AddKill(const LogicMonster& monster);
    void AddPassive(int32_t id) { countPassive(mPassiveLst, id); }
};
