/*
 * Mirrors the player's profile, heroes and dungeons as the server reports them, and answers
 * questions about them. Profiles go through `applyProfile`, heroes and dungeons through a merger
 * each. The current hero depends on two messages: the profile brings `mCurRoleId`, the role list
 * brings the hero itself. At the first sign-in `initData` has to run before `initHeroData`,
 * because an empty hero map is what tells it from a reconnection. Apart from the messages,
 * `PlayerDataScript` counts `mLimitTime` down frame by frame.
 */
#include "lobby/player_data_mgr.h"

#include "config/tables/maps.h"
#include "foundation/notify_mgr.h"
#include "lobby/good_data_mgr.h"
#include "lobby/record_merger.h"
#include "platform/stable_sort.h"
#include "platform/text.h"

static constexpr RecordMerger<DungeonData, msg::pDungeon> dungeonMerger{&DungeonData::initData, &DungeonData::updateData};
static constexpr RecordMerger<HeroData, msg::pRole> heroMerger{&HeroData::initData, &HeroData::UpdateData};

// Overwrites every field, which lets `updateData` reuse it.
void DungeonData::initData(const NonNullPtr<msg::pDungeon>& data) {
    mCfg = MapConfig::GetInstance().GetConfigItem(data->id());
    mId = data->id();
    mStatus = data->status();
    mRewardStatuses.assign(data->rewards().begin(), data->rewards().end());
}

bool DungeonData::CheckHaveReward() const {
    return std::find(mRewardStatuses.begin(), mRewardStatuses.end(), 2) != mRewardStatuses.end();
}

std::string DungeonData::ToString() const {
    return fmt::format("DungeonData   id={} status={} reward=[{}]", mId, mStatus, fmt::join(mRewardStatuses, ","));
}

// ------------------------------------------------------------------ updates from the server

template <class Profile>
void PlayerDataMgr::applyProfile(const Profile& data) {
    // `sPlayer` and `sPlayerUpdate` are separate types with the same getters, hence the template.
    // The name, `mFisrtLv` and the current hero are left to the callers, which treat them
    // differently. Each value is replaced without a test, so both messages have to carry the
    // complete profile.
    mHeadId = data.headid();
    mFrameId = data.frameid();
    mFortLv = data.lv();
    mFortExp = data.exp();
    mMapId = data.mapid();
    mManaAir = data.manaair();
    mManaStone = data.manastone();
    mCurRoleId = data.roleid();
    mPowerNum = data.power();
    mWater = data.water();
    mChangNameCount = data.changenamecount();
    mSmallMonthCard = data.smallmonthcard();
    mBigMonthCard = data.bigmonthcard();
    mSignCard = data.signcard();
    mLuck = data.luck();
    mRelic = data.relic();
    mNoAds = data.noads();
    // Only exactly 1 counts as a free reroll; any other number gives false.
    mTianGuanChiFu = data.freereroll() == 1;
    mPowerTime = copyNumbers(data.powertime());
    mWarterTime = copyNumbers(data.watertime());
}

void PlayerDataMgr::initData(const NonNullPtr<msg::sPlayer>& data) {
    applyProfile(*data);
    // `updateData` does not touch this, so it keeps the level of the sign-in while `mFortLv` moves
    // on.
    mFisrtLv = data->lv();
    // Not after a reconnection: a name that a script has set may not have reached the server yet.
    if (mHeroDict.empty()) mName = toValidUtf8(data->nickname());
}

void PlayerDataMgr::updateData(const NonNullPtr<msg::sPlayerUpdate>& data) {
    applyProfile(*data);
    // Needs the `mCurRoleId` that `applyProfile` has just stored.
    selectCurHero();
    mName = toValidUtf8(data->nickname());
}

// An id without a hero keeps the previous `mCurHero`, for example if a profile names a hero who
// has not arrived yet.
void PlayerDataMgr::selectCurHero() {
    if (auto hero = GetHero(mCurRoleId)) mCurHero = hero;
}

void PlayerDataMgr::initHeroData(const NonNullPtr<msg::sRoleList>& roleList) {
    heroMerger.merge(mHeroDict, {roleList, msg::sRoleList::kRolesFieldNumber}, MergeMode::AddNew);
    // The profile may have set `mCurRoleId` while the map was still empty, so the selection is
    // made up for here.
    selectCurHero();
}

void PlayerDataMgr::UpdateRole(const NonNullPtr<msg::sRoleUpdate>& data) {
    const MessageList roles{data, msg::sRoleUpdate::kRolesFieldNumber};
    // Unequips everything first, because one push can move an item between two heroes, in any order.
    for (const auto& role : recordsOf<msg::pRole>(roles))
        if (const auto hero = GetHero(role->id())) hero->unequipItems(role);
    // Heroes who are not held yet were skipped by the loop above and are added only here.
    heroMerger.merge(mHeroDict, roles, MergeMode::AddOrUpdate);
}

// The numbers are identified by their position, and a short message leaves the rest as it was:
// with a single number, only `mPowerShopAdTimes` changes.
void PlayerDataMgr::UpdatePowerShopInfo(const NonNullPtr<msg::sPowerShopInfo>& data) {
    if (data->num_size() > 0) mPowerShopAdTimes = data->num(0);
    if (data->num_size() > 1) mPowerShopBuyTimes = data->num(1);
}

// The position in the message becomes the position in `mDungeonLst`, on which the queries by index
// rely.
void PlayerDataMgr::InitDungeonData(const NonNullPtr<msg::sDungeonList>& data) {
    size_t index = 0;
    for (const auto& dungeon : recordsOf<msg::pDungeon>({data, msg::sDungeonList::kDungeonsFieldNumber}))
        dungeonMerger.merge(mDungeonLst, index++, dungeon);
}

void PlayerDataMgr::UpdateDungeonData(const NonNullPtr<msg::sDungeonUpdate>& data) {
    for (const auto& dungeon : recordsOf<msg::pDungeon>({data, msg::sDungeonUpdate::kDungeonsFieldNumber})) {
        const auto matches = [&](const DungeonData& held) { return held.mId == dungeon->id(); };
        // `findIndex` gives the size of the list if no dungeon matches. That is the same position
        // that `InitDungeonData` passes while it fills an empty list, so an unknown dungeon is
        // appended.
        dungeonMerger.merge(mDungeonLst, findIndex(mDungeonLst, matches), dungeon);
    }
}

// ------------------------------------------------------------------ queries

std::vector<NonNullPtr<HeroData>> PlayerDataMgr::GetHeros() const {
    auto all = valuesOf(mHeroDict);
    stableSort(all, [](const auto& a, const auto& b) { return a->mId < b->mId; });
    return all;
}

std::shared_ptr<HeroData> PlayerDataMgr::GetHero(int32_t id) const { return find(mHeroDict, id); }

// Statuses 2, 2, 1, 0 give 2. The result 0 has two meanings: the first dungeon is open, or none
// is.
int32_t PlayerDataMgr::GetDungeonMapIndex() const {
    const size_t index = findIndex(mDungeonLst, [](const DungeonData& dungeon) { return dungeon.mStatus == 1; });
    return index < mDungeonLst.size() ? static_cast<int32_t>(index) : 0;
}

// Checks the dungeons from `first` up to but not including `end`. Both are clamped to the list:
// with five dungeons, -3 and 9 become 0 and 5. A range that is empty after this gives false.
bool PlayerDataMgr::hasReward(int64_t first, int64_t end) const {
    end = std::min(end, static_cast<int64_t>(mDungeonLst.size()));
    for (int64_t i = std::max<int64_t>(first, 0); i < end; ++i)
        if (mDungeonLst[static_cast<size_t>(i)]->CheckHaveReward()) return true;
    return false;
}
bool PlayerDataMgr::CheckLeftGungeonRed(int32_t index) const { return hasReward(0, index); }
bool PlayerDataMgr::CheckRightGungeonRed(int32_t index) const {
    // Widened before the addition, because the largest int32_t plus 1 would overflow. The index of
    // the last dungeon gives an empty range and so false.
    return hasReward(int64_t{index} + 1, static_cast<int64_t>(mDungeonLst.size()));
}

// Id and status are tested together, so a dungeon that is merely open gives false, just like an
// unknown id.
bool PlayerDataMgr::CheckDungeonUnlock(int32_t mapId) const {
    const auto isCleared = [&](const DungeonData& dungeon) { return dungeon.mId == mapId && dungeon.mStatus == 2; };
    return findIndex(mDungeonLst, isCleared) < mDungeonLst.size();
}

// Each comparison adds 0 or 1, so card values of 30, 7 and 0 give 2 and not 37.
int32_t PlayerDataMgr::GetCardUnlockCount() const {
    return int32_t{mSignCard > 0} + int32_t{mBigMonthCard > 0} + int32_t{mSmallMonthCard > 0};
}

// Goes through the slots 1 to 6 and stops at the first that is empty and has an item in the bag.
// An unknown hero gives false, so the overload without a parameter can try ids that are not held.
bool PlayerDataMgr::CheckCanEquip(int32_t roleID) const {
    const auto hero = GetHero(roleID);
    if (!hero) return false;
    for (int32_t slot = 1; slot <= 6; ++slot)
        if (!hero->CheckInEquipBySlot(slot) && GoodDataMgr::GetInstance().CheckExistEquipByIndex(slot, roleID))
            return true;
    return false;
}

bool PlayerDataMgr::CheckCanEquip() const {
    for (int32_t id = 1; id <= static_cast<int32_t>(mHeroDict.size()); ++id)
        if (CheckCanEquip(id)) return true;
    return false;
}

void PlayerDataScript::update() {
    PlayerDataMgr* player = PlayerDataMgr::TryGetInstance();
    // Skips a negative time, which means no limit, and also 0, which means that the countdown has
    // ended. Without the second case the event would be sent again in every frame.
    if (!player || player->mLimitTime <= 0) return;
    player->mLimitTime = std::max(player->mLimitTime - loop().time().dt, 0.0f);  // a negative value would mean no limit
    // The clamp makes the comparison with 0 exact: with 0.01 seconds left and a frame of 0.016,
    // the difference of -0.006 becomes 0 and the event is sent.
    if (player->mLimitTime == 0) NotifyMgr::GetInstance().SendMsg(GameEvent::PlayTimeLimit);
}

static ClassBinding<PlayerDataScript, Component> playerDataScript("PlayerDataScript", {});
static ClassBinding<DungeonData> dungeonData("DungeonData", {
    {"mId", &DungeonData::mId},
    {"mStatus", &DungeonData::mStatus},
    {"mRewardStatuses", &DungeonData::mRewardStatuses},
    {"mCfg", &DungeonData::mCfg},
    {"initData", &DungeonData::initData},
    {"updateData", &DungeonData::updateData},
    {"CheckHaveReward", &DungeonData::CheckHaveReward},
    {"ToString", &DungeonData::ToString},
});
// `CheckCanEquip` has two signatures, so a plain pointer to it would be ambiguous; `overload`
// picks each by its parameters.
static ClassBinding<PlayerDataMgr> playerDataMgr("PlayerDataMgr", {
    {"GetInstance", property(&PlayerDataMgr::GetInstance)},
    {"mLimitTime", &PlayerDataMgr::mLimitTime},
    {"mName", &PlayerDataMgr::mName},
    {"mUid", &PlayerDataMgr::mUid},
    {"mMapId", &PlayerDataMgr::mMapId},
    {"mMapPosIndex", &PlayerDataMgr::mMapPosIndex},
    {"mLv", &PlayerDataMgr::mLv},
    {"mMaxLv", &PlayerDataMgr::mMaxLv},
    {"mExp", &PlayerDataMgr::mExp},
    {"mManaStone", &PlayerDataMgr::mManaStone},
    {"mManaAir", &PlayerDataMgr::mManaAir},
    {"mWater", &PlayerDataMgr::mWater},
    {"mLuck", &PlayerDataMgr::mLuck},
    {"mRelic", &PlayerDataMgr::mRelic},
    {"mCurRoleId", &PlayerDataMgr::mCurRoleId},
    {"mFortLv", &PlayerDataMgr::mFortLv},
    {"mFisrtLv", &PlayerDataMgr::mFisrtLv},
    {"mOldFortLv", &PlayerDataMgr::mOldFortLv},
    {"mFortExp", &PlayerDataMgr::mFortExp},
    {"mHeadId", &PlayerDataMgr::mHeadId},
    {"mFrameId", &PlayerDataMgr::mFrameId},
    {"mChangNameCount", &PlayerDataMgr::mChangNameCount},
    {"mPowerNum", &PlayerDataMgr::mPowerNum},
    {"mSmallMonthCard", &PlayerDataMgr::mSmallMonthCard},
    {"mBigMonthCard", &PlayerDataMgr::mBigMonthCard},
    {"mSignCard", &PlayerDataMgr::mSignCard},
    {"mNoAds", &PlayerDataMgr::mNoAds},
    {"mPowerTime", &PlayerDataMgr::mPowerTime},
    {"mWarterTime", &PlayerDataMgr::mWarterTime},
    {"mCurHero", &PlayerDataMgr::mCurHero},
    {"mHeroDict", &PlayerDataMgr::mHeroDict},
    {"mTianGuanChiFu", &PlayerDataMgr::mTianGuanChiFu},
    {"mFuXingGaoZhao", &PlayerDataMgr::mFuXingGaoZhao},
    {"mPowerShopAdTimes", &PlayerDataMgr::mPowerShopAdTimes},
    {"mPowerShopBuyTimes", &PlayerDataMgr::mPowerShopBuyTimes},
    {"mDungeonLst", &PlayerDataMgr::mDungeonLst},
    {"initData", &PlayerDataMgr::initData},
    {"updateData", &PlayerDataMgr::updateData},
    {"initHeroData", &PlayerDataMgr::initHeroData},
    {"UpdateRole", &PlayerDataMgr::UpdateRole},
    {"UpdatePowerShopInfo", &PlayerDataMgr::UpdatePowerShopInfo},
    {"InitDungeonData", &PlayerDataMgr::InitDungeonData},
    {"UpdateDungeonData", &PlayerDataMgr::UpdateDungeonData},
    {"GetHeros", &PlayerDataMgr::GetHeros},
    {"GetHero", &PlayerDataMgr::GetHero},
    {"GetDungeonMapIndex", &PlayerDataMgr::GetDungeonMapIndex},
    {"CheckLeftGungeonRed", &PlayerDataMgr::CheckLeftGungeonRed},
    {"CheckRightGungeonRed", &PlayerDataMgr::CheckRightGungeonRed},
    {"CheckDungeonUnlock", &PlayerDataMgr::CheckDungeonUnlock},
    {"CheckHaveGuide", &PlayerDataMgr::CheckHaveGuide},
    {"GetCardUnlockCount", &PlayerDataMgr::GetCardUnlockCount},
    {"CheckUnLockFunc", &PlayerDataMgr::CheckUnLockFunc},
    {"CheckCanEquip", overload<int32_t>(&PlayerDataMgr::CheckCanEquip)},
    {"CheckCanEquip", overload<>(&PlayerDataMgr::CheckCanEquip)},
});
