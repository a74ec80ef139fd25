/*
 * Keeps the state of the farm's plots and skills in step with the server's messages and exposes it
 * to scripts. The full report goes through `FarmPlantMgr::InitData`, later changes through
 * `Update` and `UpdateFarmSkill`, and the two static mergers put the records into the maps by key.
 * Ripeness is not stored: a plot holds the time and compares it with the server's clock at each
 * question.
 */
#include "lobby/farm_plant_mgr.h"

#include "config/tables/alchemy.h"
#include "config/tables/items.h"
#include "lobby/lobby_message_mgr.h"
#include "lobby/record_merger.h"

static constexpr RecordMerger<FarmPlantData, msg::pFarm> plotMerger{
    &FarmPlantData::InitData, &FarmPlantData::UpdateData, [](const msg::pFarm& farm) { return farm.index(); }};
// Has no fill functions, because the map holds the skill messages themselves and not a class built
// from them.
static constexpr RecordMerger<msg::pFarmSkill> skillMerger{
    nullptr, nullptr, [](const msg::pFarmSkill& skill) { return skill.type(); }};

// Also serves as `UpdateData`, so each record replaces these fields as a whole. `mAutoGain` and
// `mProduceCfg` keep their values.
void FarmPlantData::InitData(const NonNullPtr<msg::pFarm>& farm) {
    mIndex = farm->index();
    mUnlock = farm->unlock();
    mId = farm->id();
    mTime = farm->time();
    mAutoPlant = farm->autoplant();
    if (mId < 1) return;  // harvested: keeps the rows, because the screens still show them
    mCfg = SeedConfig::GetInstance().GetConfigItem(mId);
    mItemCfg = ItemConfig::GetInstance().GetConfigItem(mId);
}

bool FarmPlantData::IsHarvest() const {
    // The moment itself counts as ripe: with `mTime` 100 the plant is growing at 99 and ripe at
    // 100. `IsCanUpdate` uses the opposite comparison, so both are never true together.
    return mUnlock != 0 && mId != 0 && mTime <= LobbyMessageMgr::GetInstance().mTime;
}
bool FarmPlantData::IsCanUpdate() const {
    return mUnlock != 0 && mId > 0 && mTime > LobbyMessageMgr::GetInstance().mTime;
}

void FarmPlantMgr::InitData(const NonNullPtr<msg::sFarmInfo>& info) {
    // Must come before the merge, which works on existing plots. `try_emplace` leaves a plot alone
    // that is already there, so a second call keeps the objects that others hold.
    for (int32_t plot = 1; plot <= mFarmSize; ++plot) mFramDic.try_emplace(plot);
    plotMerger.merge(mFramDic, {info, msg::sFarmInfo::kFarmsFieldNumber}, MergeMode::UpdateExisting);
    skillMerger.merge(mFarmSkillDic, {info, msg::sFarmInfo::kFarmSkillsFieldNumber}, MergeMode::AddNew);
}

void FarmPlantMgr::Update(const NonNullPtr<msg::sFarmUpdate>& update) {
    plotMerger.merge(mFramDic, {update, msg::sFarmUpdate::kFarmsFieldNumber}, MergeMode::AddOrUpdate);
}

void FarmPlantMgr::UpdateFarmSkill(const NonNullPtr<msg::sFarmSkillUpdate>& update) {
    skillMerger.merge(mFarmSkillDic, {update, msg::sFarmSkillUpdate::kFarmSkillsFieldNumber}, MergeMode::AddOrUpdate);
}

// The strings are the names scripts use, so renaming a member in C++ must leave them as they are.
static ClassBinding<FarmPlantData> farmPlantData("FarmPlantData", {
    {"mIndex", &FarmPlantData::mIndex},
    {"mUnlock", &FarmPlantData::mUnlock},
    {"mId", &FarmPlantData::mId},
    {"mTime", &FarmPlantData::mTime},
    {"mAutoPlant", &FarmPlantData::mAutoPlant},
    {"mAutoGain", &FarmPlantData::mAutoGain},
    {"mCfg", &FarmPlantData::mCfg},
    {"mItemCfg", &FarmPlantData::mItemCfg},
    {"mProduceCfg", &FarmPlantData::mProduceCfg},
    {"InitData", &FarmPlantData::InitData},
    {"UpdateData", &FarmPlantData::UpdateData},
    {"IsHarvest", &FarmPlantData::IsHarvest},
    {"IsCanUpdate", &FarmPlantData::IsCanUpdate},
    {"IsHavePlant", &FarmPlantData::IsHavePlant},
});
static ClassBinding<FarmPlantMgr> farmPlantMgr("FarmPlantMgr", {
    {"GetInstance", property(&FarmPlantMgr::GetInstance)},
    {"mFarmSize", &FarmPlantMgr::mFarmSize},
    {"mFramDic", &FarmPlantMgr::mFramDic},
    {"mFarmSkillDic", &FarmPlantMgr::mFarmSkillDic},
    {"InitData", &FarmPlantMgr::InitData},
    {"Update", &FarmPlantMgr::Update},
    {"UpdateFarmSkill", &FarmPlantMgr::UpdateFarmSkill},
});
