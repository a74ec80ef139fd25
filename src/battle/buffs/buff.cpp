#include "battle/buffs/buff.h"

#include "battle/units/logic_unit.h"
#include "platform/class_table.h"

void BuffBase::initData(LogicUnit& unit, const std::shared_ptr<BuffCfgItem>& cfg) {
    mUnit = &unit;
    mCfg = cfg;
    mTime = cfg->time;
    mSkillId = cfg->skill;
    begin();
}

void TickingBuff::begin() {
    mPerTime = mCfg->interval;
    mUnit->AddBuffEffect(mCfg->effectId);
}
void TickingBuff::end() { mUnit->RemoveBuffEffect(mCfg->effectId); }

Run TickingBuff::onUpdate(float dt) {
    const Run answer = lasts(dt);
    if ((mPerTime -= dt) <= 0) {
        applyBuff();
        mPerTime = mCfg->interval;
    }
    return answer;
}

static Define<BuffBase> buffBase("BuffBase", {
    {"mTime", &BuffBase::mTime},
    {"mCfg", &BuffBase::mCfg},
    {"mSkillId", &BuffBase::mSkillId},
    {"mBuffType", getter(&BuffBase::Type)},
    {"SetTime", &BuffBase::SetTime},
});
