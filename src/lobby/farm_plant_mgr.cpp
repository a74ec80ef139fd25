#include "lobby/farm_plant_mgr.h"

#include "config/tables/alchemy.h"
#include "config/tables/items.h"
#include "lobby/lobby_message_mgr.h"
#include "lobby/records.h"

static constexpr Records<FarmPlantData, msg::pFarm> plots{
    &FarmPlantData::InitData, &FarmPlantData::UpdateData, [](const msg::pFarm& farm) { return farm.index(); }};
static constexpr Records<msg::pFarmSkill> skills{
    nullptr, nullptr, [](const msg::pFarmSkill& skill) { return skill.type(); }};

void FarmPlantData::InitData(const Shared<msg::pFarm>& farm) {
    mIndex = farm->index();
    mUnlock = farm->unlock();
    mId = farm->id();
    mTime = farm->time();
    mAutoPlant = farm->autoplant();
    if (mId < 1) return;  // harvested: the screens still show what it was
    mCfg = SeedConfig::GetInstance().GetConfigItem(mId);
    mItemCfg = ItemConfig::GetInstance().GetConfigItem(mId);
}

bool FarmPlantData::IsHarvest() const {
    return mUnlock != 0 && mId != 0 && mTime <= LobbyMessageMgr::GetInstance().mTime;
}
bool FarmPlantData::IsCanUpdate() const {
    return mUnlock != 0 && mId > 0 && mTime > LobbyMessageMgr::GetInstance().mTime;
}

void FarmPlantMgr::InitData(const Shared<msg::sFarmInfo>& info) {
    for (int32_t plot = 1; plot <= mFarmSize; ++plot) mFramDic.try_emplace(plot);
    plots.take(mFramDic, {info, msg::sFarmInfo::kFarmsFieldNumber}, Take::Known);
    skills.take(mFarmSkillDic, {info, msg::sFarmInfo::kFarmSkillsFieldNumber}, Take::New);
}

void FarmPlantMgr::Update(const Shared<msg::sFarmUpdate>& update) {
    plots.take(mFramDic, {update, msg::sFarmUpdate::kFarmsFieldNumber}, Take::All);
}

void FarmPlantMgr::UpdateFarmSkill(const Shared<msg::sFarmSkillUpdate>& update) {
    skills.take(mFarmSkillDic, {update, msg::sFarmSkillUpdate::kFarmSkillsFieldNumber}, Take::All);
}

static Define<FarmPlantData> farmPlantData("FarmPlantData", {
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
static Define<FarmPlantMgr> farmPlantMgr("FarmPlantMgr", {
    {"GetInstance", getter(&FarmPlantMgr::GetInstance)},
    {"mFarmSize", &FarmPlantMgr::mFarmSize},
    {"mFramDic", &FarmPlantMgr::mFramDic},
    {"mFarmSkillDic", &FarmPlantMgr::mFarmSkillDic},
    {"InitData", &FarmPlantMgr::InitData},
    {"Update", &FarmPlantMgr::Update},
    {"UpdateFarmSkill", &FarmPlantMgr::UpdateFarmSkill},
});
