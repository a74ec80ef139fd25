#include "lobby/alchemy_mgr.h"

#include "config/tables/alchemy.h"
#include "config/tables/items.h"
#include "lobby/player_data_mgr.h"
#include "lobby/record_merger.h"
#include "platform/stable_sort.h"

void AlchemyData::InitData(int32_t id) {
    mId = id;
    mCfg = AlchemyConfig::GetInstance().GetConfigItem(id);
    mItemCfg = mCfg ? ItemConfig::GetInstance().GetConfigItem(mCfg->produceMinID) : RowRef<ItemCfgItem>(nullptr);
}

void AlchemyFurnace::InitData(int32_t id) {
    mId = id;
    mCfg = FurnaceConfig::GetInstance().GetConfigItem(id);
    mFurnaceLvCfg = GetFurnaceLvCfg(mLv);
}

void AlchemyFurnace::Updata(int32_t lv) {
    mLv = std::min(lv, MaxLevel);
    mFurnaceLvCfg = GetFurnaceLvCfg(mLv);
}

void AlchemyFurnace::UpLv() {
    Log::d("UpLv=", mLv + 1);
    Updata(mLv + 1);
}

std::shared_ptr<FurnaceLvCfgItem> AlchemyFurnace::GetFurnaceLvCfg(int32_t lv) const {
    for (const auto& [id, row] : FurnaceLvConfig::GetInstance().mCfgDict) {
        const auto level = std::static_pointer_cast<FurnaceLvCfgItem>(row);
        if (level->type == mId && level->level == lv) return level;
    }
    return nullptr;
}

/// Returns whether the player has cleared the dungeon that a recipe or furnace requires, if any.
static bool isDungeonCleared(int32_t dungeon) {
    return dungeon <= 0 || PlayerDataMgr::GetInstance().CheckDungeonUnlock(dungeon);
}
bool AlchemyFurnace::CheckUnlock() const { return mCfg && isDungeonCleared(mCfg->dungeon); }

void AlchemyMgr::onCreate() {
    for (const auto& [id, row] : AlchemyConfig::GetInstance().mCfgDict) mAlchemys[id]->InitData(id);
    for (const auto& [id, row] : FurnaceConfig::GetInstance().mCfgDict)
        if (static_cast<const FurnaceCfgItem&>(*row).dungeon > 0) mAlchemyFurnaces[id - 1]->InitData(id);
}

void AlchemyMgr::InitData(const NonNullPtr<msg::sAlchemyInfo>& info) {
    for (const auto& furnace : info->furnaces()) UpdateFurnace(furnace.id(), furnace.lv());
}

void AlchemyMgr::UpdateFurnace(int32_t id, int32_t lv) {
    if (const auto furnace = id > 0 ? GetFurnace(id - 1) : nullptr) furnace->Updata(lv);
}

std::shared_ptr<AlchemyFurnace> AlchemyMgr::GetFurnace(int32_t key) const { return find(mAlchemyFurnaces, key); }

AlchemyMgr::Alchemys AlchemyMgr::GetAlchemys() const {
    return filterRecords(
        mAlchemys, [](const AlchemyData& recipe) { return recipe.mCfg && isDungeonCleared(recipe.mCfg->dungeon); });
}

AlchemyMgr::Alchemys AlchemyMgr::GetAlchemysByType(int32_t type) const {
    return filterRecords(
        GetAlchemys(), [&](const AlchemyData& recipe) { return recipe.mItemCfg && recipe.mItemCfg->type == type; });
}

NonNullPtr<AlchemyMgr::Alchemys> AlchemyMgr::SortAlchmey(const NonNullPtr<Alchemys>& list, bool isReverse) const {
    stableSort(*list, [&](const auto& a, const auto& b) { return isReverse ? a->mId > b->mId : a->mId < b->mId; });
    return list;
}

std::vector<int32_t> AlchemyMgr::GetUnlockFurnacesWeight() const {
    std::vector<int32_t> weights(5);
    for (const auto& [key, furnace] : mAlchemyFurnaces) {
        const auto level = unlockedLevelRow(key);
        if (!level || !level->percent) continue;
        for (size_t i = 0; i < std::min(weights.size(), level->percent->size()); ++i) weights[i] += (*level->percent)[i];
    }
    return weights;
}

/// Returns the level row of a furnace, or null if the furnace is locked.
std::shared_ptr<FurnaceLvCfgItem> AlchemyMgr::unlockedLevelRow(int32_t key) const {
    const auto furnace = GetFurnace(key);
    return furnace && furnace->CheckUnlock() ? furnace->mFurnaceLvCfg : nullptr;
}

int32_t AlchemyMgr::GetDoublePercent() const {
    const auto basis = FurnaceLvConfig::GetInstance().GetConfigItem(1);  // also applies without a furnace
    const auto fourth = unlockedLevelRow(3);  // furnace 4 doubles products
    return (basis ? basis->doublePercet : 0) + (fourth ? fourth->doublePercet : 0);
}

float AlchemyMgr::GetManaCostPercet() const {
    const auto second = unlockedLevelRow(1);  // furnace 2 reduces the price
    return second ? static_cast<float>(second->manaCostDown) : 0;
}

int32_t AlchemyMgr::GetCostDown() const {
    int32_t sum = 0;
    for (const auto& [key, furnace] : mAlchemyFurnaces)
        if (furnace->mFurnaceLvCfg) sum += std::max(furnace->mFurnaceLvCfg->manaCostDown, 0);
    return sum;
}

static ClassBinding<AlchemyData> alchemyData("AlchemyData", {
    {"mId", &AlchemyData::mId},
    {"mType", &AlchemyData::mType},
    {"mCfg", &AlchemyData::mCfg},
    {"mItemCfg", &AlchemyData::mItemCfg},
    {"mNum", &AlchemyData::mNum},
    {"InitData", &AlchemyData::InitData},
    {"Update", &AlchemyData::Update},
});
static ClassBinding<AlchemyFurnace> alchemyFurnace("AlchemyFurnace", {
    {"mId", &AlchemyFurnace::mId},
    {"mType", &AlchemyFurnace::mType},
    {"mCfg", &AlchemyFurnace::mCfg},
    {"mFurnaceLvCfg", &AlchemyFurnace::mFurnaceLvCfg},
    {"mLv", &AlchemyFurnace::mLv},
    {"InitData", &AlchemyFurnace::InitData},
    {"Updata", &AlchemyFurnace::Updata},
    {"UpLv", &AlchemyFurnace::UpLv},
    {"GetFurnaceLvCfg", &AlchemyFurnace::GetFurnaceLvCfg},
    {"CheckUnlock", &AlchemyFurnace::CheckUnlock},
});
static ClassBinding<AlchemyMgr> alchemyMgr("AlchemyMgr", {
    {"GetInstance", property(&AlchemyMgr::GetInstance)},
    {"FurnaceMaxNum", property(&AlchemyMgr::FurnaceMaxNum)},
    {"InitData", &AlchemyMgr::InitData},
    {"UpdateFurnace", &AlchemyMgr::UpdateFurnace},
    {"GetFurnace", &AlchemyMgr::GetFurnace},
    {"GetAlchemys", &AlchemyMgr::GetAlchemys},
    {"GetAlchemysByType", &AlchemyMgr::GetAlchemysByType},
    {"SortAlchmey", &AlchemyMgr::SortAlchmey},
    {"GetUnlockFurnacesWeight", &AlchemyMgr::GetUnlockFurnacesWeight},
    {"GetDoublePercent", &AlchemyMgr::GetDoublePercent},
    {"GetManaCostPercet", &AlchemyMgr::GetManaCostPercet},
    {"GetCostDown", &AlchemyMgr::GetCostDown},
});
