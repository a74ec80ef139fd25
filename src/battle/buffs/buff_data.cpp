// A script's record of a buff. The battle itself does not use this class.
#include "battle/units/area_query.h"
#include "config/tables/buffs.h"
#include "platform/class_binding.h"

namespace {
struct BuffData : Object {
    int32_t mId = 0, mType = 0;
    float mTime = 0;  ///< seconds left
    RecordPtr<BuffCfgItem> mCfg;

    void initData(int32_t buffId, float time) {
        const auto row = findRow<BuffConfig>(buffId);
        if (!row) throw ArgumentError("there is no buff " + std::to_string(buffId));
        assign(row, time);
    }
    /// Replaces the buff if the new one is at least as strong.
    void updateData(const RecordPtr<BuffCfgItem>& cfg) {
        if (!mCfg || cfg->propertyvalue >= mCfg->propertyvalue) assign(cfg, cfg->time);
    }
    /// Returns false when the buff has ended.
    bool update(float deltaTime) { return mCfg->loop || !countDown(mTime, deltaTime); }

   private:
    void assign(const std::shared_ptr<BuffCfgItem>& row, float time) {
        mCfg = row;
        mId = row->id;
        mType = row->type;
        mTime = time;
    }
};

ClassBinding<BuffData> buffData("BuffData", {
    {"mId", &BuffData::mId},
    {"mTime", &BuffData::mTime},
    {"mType", &BuffData::mType},
    {"mCfg", &BuffData::mCfg},
    {"initData", &BuffData::initData},
    {"updateData", &BuffData::updateData},
    {"update", &BuffData::update},
});
}  // namespace
