#include "lobby/drug_role_mgr.h"

#include "config/tables/alchemy.h"
#include "config/tables/items.h"
#include "foundation/notify_mgr.h"
#include "lobby/good_data_mgr.h"
#include "lobby/lobby_message_mgr.h"
#include "lobby/player_data_mgr.h"
#include "lobby/record_merger.h"

static constexpr RecordMerger<DrugBuff, msg::pDrugBuff> buffMerger{&DrugBuff::InitData, &DrugBuff::Update};
static constexpr RecordMerger<DrugRole, msg::pDrugRole> roleMerger{&DrugRole::InitData, &DrugRole::Update};

void DrugBuff::InitData(const NonNullPtr<msg::pDrugBuff>& data) {
    Update(data);
    mDrugCfgItem = DrugBuffConfig::GetInstance().GetConfigItem(mId);
}

void DrugBuff::Update(const NonNullPtr<msg::pDrugBuff>& data) {
    mDrugData = data;
    mId = data->id();
    mTime = data->time();
    mRemoved = false;
}

int64_t DrugBuff::GetRemainTime() const {
    return std::max<int64_t>(LobbyMessageMgr::GetInstance().secondsUntil(mTime), 0);
}

int32_t DrugBuff::Buff() const { return mDrugCfgItem ? mDrugCfgItem->effect : 0; }

int32_t DrugBuff::GetBuffNum() const {
    const int64_t remaining = GetRemainTime();
    if (!mDrugCfgItem || mDrugCfgItem->time <= 0) return remaining > 0;  // no period: a single one
    return toInt(std::ceil(static_cast<float>(remaining) / static_cast<float>(mDrugCfgItem->time)));
}

int64_t DrugBuff::GetOneBuffTime() const {
    const int64_t remaining = GetRemainTime(), count = GetBuffNum();
    return count < 2 ? remaining : remaining - (count - 1) * mDrugCfgItem->time;
}

/// A new hero's record can have the level 0.
static int32_t atLeastOne(int32_t level) { return level == 0 ? 1 : level; }

void DrugRole::applyState(const msg::pDrugRole& data) {
    mId = data.id();
    mExpPool = data.exppool();
    mBaseExpPool = data.baseexppool();
    mHoleCountLv = atLeastOne(data.holecountlv());
    mHoleEffectLv = atLeastOne(data.holeeffectlv());
    mDrugTime = data.drugtime();
    mDrugHoles = copyNumbers(data.drugholes());
    // Sorted, because scripts iterate over the counts and the map of a message has no defined order.
    const std::map<int32_t, int32_t> counts(data.drugcount().begin(), data.drugcount().end());
    mDrugCount.clear();
    for (const auto& [drug, count] : counts) mDrugCount[drug] = count;
}

void DrugRole::InitData(const NonNullPtr<msg::pDrugRole>& data) {
    mDrugBuffs->clear();
    Update(data);
}

void DrugRole::Update(const NonNullPtr<msg::pDrugRole>& data) {
    applyState(*data);
    for (const auto& buff : *mDrugBuffs) buff->SetState();
    for (const auto& buff : recordsOf<msg::pDrugBuff>({data, msg::pDrugRole::kDrugBuffsFieldNumber})) {
        const auto matches = [&](const DrugBuff& held) { return held.mId == buff->id(); };
        buffMerger.merge(*mDrugBuffs, findIndex(*mDrugBuffs, matches), buff);
    }
    std::erase_if(*mDrugBuffs, [](const NonNullPtr<DrugBuff>& buff) { return buff->mRemoved; });
}

int32_t DrugRole::HoleMaxCountLv() const {
    return static_cast<int32_t>(DrugHoleCountConfig::GetInstance().mCfgDict.size());
}
int32_t DrugRole::HoleMaxEffecttLv() const {
    return static_cast<int32_t>(DrugHoleEffectConfig::GetInstance().mCfgDict.size());
}
std::shared_ptr<DrugHoleCountCfgItem> DrugRole::GetCountLvCfg(int32_t lv) const {
    return DrugHoleCountConfig::GetInstance().GetConfigItem(lv);
}
std::shared_ptr<DrugHoleEffectCfgItem> DrugRole::GetEffectLvCfg(int32_t lv) const {
    return DrugHoleEffectConfig::GetInstance().GetConfigItem(lv);
}
int64_t DrugRole::DrugTime() const { return LobbyMessageMgr::GetInstance().secondsUntil(mDrugTime); }

std::shared_ptr<DrugBuff> DrugRole::GetBuff(int32_t id) const {
    const size_t index = findIndex(*mDrugBuffs, [&](const DrugBuff& buff) { return buff.mId == id; });
    return index < mDrugBuffs->size() ? (*mDrugBuffs)[index].get() : nullptr;
}

int32_t DrugRole::effectSum() const {
    int64_t sum = 0;
    for (const auto& buff : *mDrugBuffs) sum += buff->Buff();
    return static_cast<int32_t>(sum);
}

float DrugRole::GetBuff() const { return static_cast<float>(effectSum()) * 0.001f; }

int32_t DrugRole::GetTotalBuff() const {
    int32_t total = toInt(static_cast<float>(effectSum()) * 0.1f);
    if (const auto level = GetEffectLvCfg(mHoleEffectLv)) total += level->expBuff;
    if (PlayerDataMgr::GetInstance().GetCardUnlockCount() > 1) total += 10;
    return total;
}

bool DrugRole::CheckPropertyDrugs() const {
    const auto hero = PlayerDataMgr::GetInstance().GetHero(mId);
    if (!hero) return false;
    constexpr float LevelsPerTier = 36;
    const int32_t tier = toInt(std::floor(static_cast<float>(int64_t{hero->mLv} - 1) / LevelsPerTier));
    for (const auto& [id, row] : DrugConfig::GetInstance().mCfgDict) {
        const auto& drug = static_cast<const DrugCfgItem&>(*row);
        if (drug.costState > tier || drug.type != 1) continue;  // type 1: a permanent effect
        const auto taken = mDrugCount.find(id);
        if (taken != mDrugCount.end() && taken->second >= drug.useMax) continue;
        if (GoodDataMgr::GetInstance().GetGoodNum(id) > 0) return true;
    }
    return false;
}

void DrugRoleMgr::UpdateData(const MessageList& roles) {
    roleMerger.merge(mDrugRoleDic, roles, MergeMode::AddOrUpdate);
    NotifyMgr::GetInstance().SendMsg(GameEvent::UpdateHoleUpdate);
}

std::shared_ptr<DrugRole> DrugRoleMgr::GetDrugRoleById(int32_t id) const { return find(mDrugRoleDic, id); }

bool DrugRoleMgr::CheckPropertyDrugs() const {
    return std::any_of(mDrugRoleDic.begin(), mDrugRoleDic.end(),
                       [](const auto& entry) { return entry.second->CheckPropertyDrugs(); });
}
bool DrugRoleMgr::CheckAntoDrugs() const {
    return std::any_of(mDrugRoleDic.begin(), mDrugRoleDic.end(),
                       [](const auto& entry) { return entry.second->CheckAutoPutDrug(); });
}

static ClassBinding<DrugBuff> drugBuff("DrugBuff", {
    {"mId", &DrugBuff::mId},
    {"mDrugData", &DrugBuff::mDrugData},
    {"mRemoved", &DrugBuff::mRemoved},
    {"Time", property(&DrugBuff::GetRemainTime)},
    {"Buff", property(&DrugBuff::Buff)},
    {"BuffCfg", property(+[](DrugBuff& self) { return self.mDrugCfgItem; })},
    {"InitData", &DrugBuff::InitData},
    {"Update", &DrugBuff::Update},
    {"SetState", &DrugBuff::SetState},
    {"GetRemainTime", &DrugBuff::GetRemainTime},
    {"GetBuffNum", &DrugBuff::GetBuffNum},
    {"GetOneBuffTime", &DrugBuff::GetOneBuffTime},
});
static ClassBinding<DrugRole> drugRole("DrugRole", {
    {"mId", &DrugRole::mId},
    {"mExpPool", &DrugRole::mExpPool},
    {"mBaseExpPool", &DrugRole::mBaseExpPool},
    {"mNum", &DrugRole::mNum},
    {"mCfg", &DrugRole::mCfg},
    {"mItemCfg", &DrugRole::mItemCfg},
    {"mDrugCount", &DrugRole::mDrugCount},
    {"mDrugHoles", &DrugRole::mDrugHoles},
    {"ExpPool", &DrugRole::mExpPool},
    {"BasePool", &DrugRole::mBaseExpPool},
    {"DrugHoles", &DrugRole::mDrugHoles},
    {"HoleMaxCountLv", property(&DrugRole::HoleMaxCountLv)},
    {"HoleMaxEffecttLv", property(&DrugRole::HoleMaxEffecttLv)},
    {"HoleCountLv", property(&DrugRole::HoleCountLv)},
    {"HoleEffectLv", property(&DrugRole::HoleEffectLv)},
    {"DrugTime", property(&DrugRole::DrugTime)},
    {"UseDrugHoleCount", property(&DrugRole::UseDrugHoleCount)},
    {"InitData", &DrugRole::InitData},
    {"Update", &DrugRole::Update},
    {"GetBuff", overload<int32_t>(&DrugRole::GetBuff)},
    {"GetBuff", overload<>(&DrugRole::GetBuff)},
    {"GetBuffs", &DrugRole::GetBuffs},
    {"GetTotalBuff", &DrugRole::GetTotalBuff},
    {"CurCultDrug", &DrugRole::CurCultDrug},
    {"GetCountLvCfg", &DrugRole::GetCountLvCfg},
    {"GetEffectLvCfg", &DrugRole::GetEffectLvCfg},
    {"CheckPropertyDrugs", &DrugRole::CheckPropertyDrugs},
    {"CheckAutoPutDrug", &DrugRole::CheckAutoPutDrug},
});
static ClassBinding<DrugRoleMgr> drugRoleMgr("DrugRoleMgr", {
    {"GetInstance", property(&DrugRoleMgr::GetInstance)},
    {"DrugRoleDic", &DrugRoleMgr::mDrugRoleDic},
    {"AutoPutDrugNotice", &DrugRoleMgr::AutoPutDrugNotice},
    {"UpdateData", &DrugRoleMgr::UpdateData},
    {"GetDrugRoleById", &DrugRoleMgr::GetDrugRoleById},
    {"CheckPropertyDrugs", &DrugRoleMgr::CheckPropertyDrugs},
    {"CheckAntoDrugs", &DrugRoleMgr::CheckAntoDrugs},
});
static ClassBinding<CultValue> cultValue("CultValue", {
    {"type", &CultValue::type},
    {"value", &CultValue::value},
    {"Init", &CultValue::Init},
    {"Update", &CultValue::Update},
    {"Clear", &CultValue::Clear},
});
