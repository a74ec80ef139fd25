#pragma once
#include "foundation/singleton.h"
#include "lobby/record_pointers.h"
#include "platform/value.h"

struct AttrColourCfgItem;
struct RelicCfgItem;
struct RelicLvCfgItem;
namespace msg {
class pRelic;
}

/// A relic and its level.
struct RelicData : Object {
    int32_t mId = 0;
    int32_t mType = 0;  // used by scripts only
    NullableRecordPtr<RelicCfgItem> mCfg;
    NullableRecordPtr<RelicLvCfgItem> mLvCfg;                ///< see GetRelicLvCfg
    NullableRecordPtr<AttrColourCfgItem> mAttrColourConfig;  ///< of the first level
    int32_t mHugeLevel = 0;                                  // used by scripts only
    int32_t mLv = 0;                                         ///< 0 for a locked relic

    void InitData(int32_t id);
    void Update(const NonNullPtr<msg::pRelic>& relic);
    /// Returns the only level row of a relic of the first four steps; for later ones, the row of the next level.
    std::shared_ptr<RelicLvCfgItem> GetRelicLvCfg() const;
    int32_t GetPos() const;
    bool CheckShow() const;
    bool CheckLock() const { return mLv < 1; }
    bool CanUnlcok() const;
    bool CheckSpecial() const { return false; }
};

/// The relics: defined in tables, with their levels from the server. The number of unlocked ones sets the current step.
class RelicMgr : public SingletonBase<RelicMgr> {
   public:
    using Relics = std::vector<NonNullPtr<RelicData>>;

    NonNullPtr<std::vector<int32_t>> mRelicProperties;  ///< active for every hero in a battle
    int32_t mCurStep = 0;
    int32_t mCurUnlockCount = 0;

    void Update(const MessageList& relics, const NonNullPtr<std::vector<int32_t>>& properties);
    int32_t GetUnlockCount() const;
    int32_t CountCurStep() const;
    int32_t GetCurStep() const { return mCurStep; }
    // Always empty: the screens use `GetRelic`.
    Relics GetAttacks() const { return {}; }
    Relics GetDefends() const { return {}; }
    Relics GetMystics() const { return {}; }
    std::shared_ptr<RelicData> GetRelic(int32_t id) const;
    std::shared_ptr<RelicData> GetRelic(int32_t step, int32_t local, int32_t type) const;
    bool CheckUnlock(int32_t id) const;

   protected:
    void onCreate() override;

   private:
    void updateCounts();
    OrderedMap<int32_t, NonNullPtr<RelicData>> mRelicDic;
};
