#include "battle/buffs/buff.h"

#include "battle/buffs/types.h"
#include "battle/core/countdown.h"
#include "battle/core/type_binding.h"
#include "battle/units/logic_unit.h"
#include "config/tables/buffs.h"

int32_t BuffBase::rowId() const { return mCfg ? mCfg->id : 0; }
void BuffBase::initData(LogicUnit& unit, const std::shared_ptr<BuffCfgItem>& cfg) {
    mUnit = &unit;
    mCfg = cfg;
    mTime = cfg->time;
    mSkillId = cfg->skill;
    mBuffType = static_cast<EBuffType>(cfg->type);
    onBegin();
}

void BuffBase::onBegin() { mUnit->AddBuffEffect(mCfg->effectId); }
void BuffBase::onEnd() { mUnit->RemoveBuffEffect(mCfg->effectId); }

void BuffBase::ReFresh(const BuffCfgItem&) { mTime = mCfg->time; }
UpdateResult BuffBase::updateTime(float dt) { return continueIf(mCfg->loop || !countDown(mTime, dt)); }

void TickingBuff::onBegin() {
    BuffBase::onBegin();
    mPerTime = mCfg->interval;
}

UpdateResult TickingBuff::onUpdate(float dt) {
    const UpdateResult result = updateTime(dt);
    if (intervalElapsed(mPerTime, dt, mCfg->interval)) applyBuff();
    return result;
}

Color tintOf(const UpdateList<BuffBase>& buffs) {
    using enum EBuffType;
    constexpr Color Frozen{0.60f, 0.83f, 0.93f, 0.45f}, Numb{1, 0.95f, 0.63f, 0.35f}, Sick{0.86f, 0.42f, 0.74f, 0.45f},
        Bound{0.55f, 0.72f, 0.45f, 0.4f}, Golden{1, 0.80f, 0.30f, 0.5f}, Furious{0.91f, 0.16f, 0.24f, 0.4f},
        Hard{0.48f, 0.44f, 0.40f, 0.55f};
    // The first type in this list that is active determines the colour.
    constexpr std::pair<EBuffType, Color> tints[] = {
        {Buff_MaBi, Numb}, {BuffDizzy, Numb}, {BuffSlowSpeed, Frozen}, {BuffTwine, Bound}, {BuffHpHit, Sick},
        {BuffMonsterHpHit, Sick}, {BuffInvincible, Golden}, {BuffAttackMult, Furious}, {BuffWoundMult, Hard}, {BuffExtraHP, Hard},
    };
    for (const auto& [type, tint] : tints)
        if (buffs.find([type](const BuffBase& buff) { return buff.Type() == type; })) return tint;
    return {1, 1, 1, 0};
}

static BattleClassBinding<BuffBase> buffBase("BuffBase", {
    FIELDS(BuffBase, mTime, mCfg, mSkillId, mBuffType, SetTime, applyBuff, Release),
    {"Time", property(+[](BuffBase& self) { return self.mTime; })},
    {"Cfg", property(+[](BuffBase& self) { return self.mCfg; })},
    {"mUnit", property(+[](BuffBase& self) { return self.mUnit; })},
    {"Type", &BuffBase::mBuffType},
    {"ReFresh", method([](BuffBase& self, const RecordPtr<BuffCfgItem>& row) { self.ReFresh(*row); })},
});
static BattleClassBinding<TickingBuff, BuffBase> tickingBuff("TickingBuff", {FIELDS(TickingBuff, mPerTime)});
