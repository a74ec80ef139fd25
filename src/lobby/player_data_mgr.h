#pragma once
#include "foundation/singleton.h"
#include "lobby/hero_data.h"

struct MapCfgItem;
namespace msg {
class pDungeon;
class sDungeonList;
class sDungeonUpdate;
class sPlayer;
class sPlayerUpdate;
class sPowerShopInfo;
class sRoleList;
class sRoleUpdate;
}  // namespace msg

/// A dungeon, and what the player has reached in it.
struct DungeonData : Object {
    int32_t mId = 0;
    int32_t mStatus = 0;                   ///< 0: locked, 1: open, 2: cleared
    std::vector<int32_t> mRewardStatuses;  ///< 2: ready to claim
    NullableRecordPtr<MapCfgItem> mCfg;

    void initData(const NonNullPtr<msg::pDungeon>& data);
    void updateData(const NonNullPtr<msg::pDungeon>& data) { initData(data); }
    bool CheckHaveReward() const;
    std::string ToString() const;
};

/// The player's profile, heroes and dungeons.
class PlayerDataMgr : public SingletonBase<PlayerDataMgr> {
   public:
    float mLimitTime = -1;  ///< remaining play time of today in seconds; negative: unlimited
    std::string mName;
    int64_t mUid = 0;
    int32_t mMapId = 0;
    int32_t mMapPosIndex = 0;               // used by scripts only
    int32_t mLv = 1, mMaxLv = 1, mExp = 0;  // used by scripts; a battle starts at `mLv`
    int32_t mManaStone = 0, mManaAir = 0, mWater = 0, mLuck = 0, mRelic = 0;  ///< spirit stones, coins, dew, luck, relic shards
    int32_t mCurRoleId = 0;
    int32_t mFortLv = 1;     ///< the player's level
    int32_t mFisrtLv = 1;    ///< `mFortLv` at the last sign-in
    int32_t mOldFortLv = 0;  // used by scripts only
    int32_t mFortExp = 0;
    int32_t mHeadId = 0, mFrameId = 0;  ///< the pet, and the frame around its icon
    int32_t mChangNameCount = 0;
    int32_t mPowerNum = 0;  ///< stamina, the price of a battle
    int32_t mSmallMonthCard = 0, mBigMonthCard = 0, mSignCard = 0, mNoAds = 0;
    NonNullPtr<std::vector<int64_t>> mPowerTime, mWarterTime;  ///< when the next and the last point of stamina and dew recover
    RecordPtr<HeroData> mCurHero;
    OrderedMap<int32_t, NonNullPtr<HeroData>> mHeroDict;
    bool mTianGuanChiFu = false;   ///< a free reroll is available
    bool mFuXingGaoZhao = false;   // used by scripts only
    int32_t mPowerShopAdTimes = 0, mPowerShopBuyTimes = 0;
    std::vector<NonNullPtr<DungeonData>> mDungeonLst;

    void initData(const NonNullPtr<msg::sPlayer>& data);
    void updateData(const NonNullPtr<msg::sPlayerUpdate>& data);
    void initHeroData(const NonNullPtr<msg::sRoleList>& roleList);
    void UpdateRole(const NonNullPtr<msg::sRoleUpdate>& data);
    void UpdatePowerShopInfo(const NonNullPtr<msg::sPowerShopInfo>& data);
    void InitDungeonData(const NonNullPtr<msg::sDungeonList>& data);
    void UpdateDungeonData(const NonNullPtr<msg::sDungeonUpdate>& data);

    std::vector<NonNullPtr<HeroData>> GetHeros() const;
    std::shared_ptr<HeroData> GetHero(int32_t id) const;
    int32_t GetDungeonMapIndex() const;             ///< index of the first dungeon that is open and not cleared, or 0
    bool CheckLeftGungeonRed(int32_t index) const;  ///< whether a dungeon before `index` has a reward to claim
    bool CheckRightGungeonRed(int32_t index) const;
    bool CheckDungeonUnlock(int32_t mapId) const;  ///< whether the dungeon is cleared, which unlocks recipes and furnaces
    int32_t GetCardUnlockCount() const;            ///< how many of the two month cards and the sign-in card are active
    /// Returns whether the bag contains an item for an empty equipment slot of this hero.
    bool CheckCanEquip(int32_t roleID) const;
    bool CheckCanEquip() const;  ///< for any hero; assumes that the ids of the heroes are 1, 2, 3...
    // Always false, because no message of the server unlocks a guide or a function.
    bool CheckHaveGuide(int32_t /*id*/) const { return false; }
    bool CheckUnLockFunc(int32_t /*funcId*/) const { return false; }

   private:
    template <class Profile>
    void applyProfile(const Profile& data);
    void selectCurHero();
    bool hasReward(int64_t first, int64_t end) const;
};

/// Counts down the remaining play time and raises `GameEvent::PlayTimeLimit` at its end.
class PlayerDataScript : public ScriptBehaviour {
   public:
    void update() override;
};
