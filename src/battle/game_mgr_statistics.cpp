// `GameMgr`: loot and statistics of a run.
#include <algorithm>
#include <tuple>

#include "battle/core/saturating_math.h"
#include "battle/core/table_rows.h"
#include "battle/game_mgr.h"
#include "battle/passives/types.h"
#include "battle/skills/hero_skill.h"
#include "config/tables/maps.h"
#include "config/tables/skills.h"
#include "foundation/notify_mgr.h"

void GameMgr::AddRelicNum(int32_t count) {
    AddManaAirNum(count);
    raiseEvent(GameEvent::UpdateRelic);
}
std::shared_ptr<MapPropCfgItem> GameMgr::GetBossLoot(int32_t index) const {
    return static_cast<size_t>(index) < mBossLootLst.size() ? GetPropCfgByItemId(mBossLootLst[size_t(index)]) : nullptr;
}
std::shared_ptr<MapPropCfgItem> GameMgr::GetPropCfgByItemId(int32_t itemId) {
    for (const auto prop : MapPropConfig::GetInstance().rows())
        if (prop->itemId == itemId) return prop;
    return nullptr;
}

// ------------------------------------------------------------------ skills

/// Null if the hero never had the skill.
static SkillBattleData* dataOf(const GameMgr& game, int32_t skillId) {
    const auto entry = game.mSkillBattleDataDict.find(skillId);
    return entry == game.mSkillBattleDataDict.end() ? nullptr : entry->second.get();
}

void GameMgr::AddSkillBattleData(const PositiveSkillData& slot, int32_t id) {
    const auto data = makeRecord<SkillBattleData>();
    data->mId = id;
    data->initData(slot);
    mSkillBattleDataDict[id] = data;
}
void GameMgr::HandleLearnPassive(int32_t skillId, int32_t passiveId) {
    if (SkillBattleData* data = dataOf(*this, skillId)) data->AddPassive(passiveId);
}
void GameMgr::HandleSkillDamage(int32_t skillId, int32_t damage) {
    if (SkillBattleData* data = dataOf(*this, skillId)) data->AddDamage(damage);
}
void GameMgr::HandleMonsterDie(int32_t skillId, const LogicMonster& monster) {
    if (SkillBattleData* data = dataOf(*this, skillId))
        data->AddKill(monster);
    else if (skillId < 0)
        ++mExtraKillCount;
}
void GameMgr::RemovePositiveSkill(int32_t id) {
    mChoices.unlearnSkill(id);
    if (SkillBattleData* data = dataOf(*this, id)) data->mIsUsing = false;
}

int64_t GameMgr::GetTotalDamage() const {
    int64_t total = 0;
    for (const auto& [id, data] : mSkillBattleDataDict) addTo(total, data->mDamage);
    return std::max<int64_t>(total, 1);
}
std::vector<std::shared_ptr<SkillBattleData>> GameMgr::GetSkillBattleDataLst() const {
    std::vector<std::shared_ptr<SkillBattleData>> used;
    for (const auto& [id, data] : mSkillBattleDataDict)
        if (data->mDamage > 0) used.push_back(data);
    std::ranges::stable_sort(used, std::greater(), [](const auto& data) {
        return std::tuple(data->mIsUsing, data->mDamage, data->mKill);
    });
    return used;
}

/// Without those that upgrade one active skill, which `SkillBattleData` counts.
PassiveCounts GameMgr::GetQiangHuaDataLst() const {
    PassiveCounts counts;
    for (const int32_t id : mChoices.mLearnSkills) {
        const auto skill = findRow<SkillConfig>(id);
        const auto passive = findRow<PassiveSkillConfig>(id);
        const bool isPassive = !skill || skill->passive;
        if (isPassive && passive && passive->type != static_cast<int32_t>(EPassiveSkillType::PassiveCommon))
            countPassive(counts, id);
    }
    return counts;
}
