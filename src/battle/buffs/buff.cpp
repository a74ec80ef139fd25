#include "battle/buffs/buff.h"

#include "battle/buffs/kinds.h"
#include "battle/define.h"
#include "battle/units/logic_unit.h"
#include "config/tables/buffs.h"

void BuffBase::initData(LogicUnit& unit, const std::shared_ptr<BuffCfgItem>& cfg) {
    mUnit = &unit;
    mCfg = cfg;
    mTime = cfg->time;
    mSkillId = cfg->skill;
    mBuffType = static_cast<EBuffType>(cfg->type);
    begin();
}

void BuffBase::begin() { mUnit->AddBuffEffect(mCfg->effectId); }
void BuffBase::end() { mUnit->RemoveBuffEffect(mCfg->effectId); }

void BuffBase::ReFresh(const BuffCfgItem&) { mTime = mCfg->time; }
Run BuffBase::lasts(float dt) { return runs(mCfg->loop || (mTime -= dt) > 0); }

void TickingBuff::begin() {
    BuffBase::begin();
    mPerTime = mCfg->interval;
}

Run TickingBuff::onUpdate(float dt) {
    const Run answer = lasts(dt);
    if ((mPerTime -= dt) <= 0) {
        applyBuff();
        mPerTime = mCfg->interval;
    }
    return answer;
}

Color toneOf(const Running<BuffBase>& buffs) {
    using enum EBuffType;
    constexpr Color Frozen{0.60f, 0.83f, 0.93f, 0.45f}, Numb{1, 0.95f, 0.63f, 0.35f}, Sick{0.86f, 0.42f, 0.74f, 0.45f},
        Bound{0.55f, 0.72f, 0.45f, 0.4f}, Golden{1, 0.80f, 0.30f, 0.5f}, Furious{0.91f, 0.16f, 0.24f, 0.4f}, Hard{0.48f, 0.44f, 0.40f, 0.55f};
    // Several at once show the first of these.
    constexpr std::pair<EBuffType, Color> tones[] = {
        {Buff_MaBi, Numb}, {BuffDizzy, Numb}, {BuffSlowSpeed, Frozen}, {BuffTwine, Bound}, {BuffHpHit, Sick}, {BuffMonsterHpHit, Sick},
        {BuffInvincible, Golden}, {BuffAttackMult, Furious}, {BuffWoundMult, Hard}, {BuffExtraHP, Hard},
    };
    for (const auto& [type, tone] : tones)
        if (buffs.find([type](const BuffBase& buff) { return buff.Type() == type; })) return tone;
    return {1, 1, 1, 0};
}

static DefineOfBattle<BuffBase> buffBase("BuffBase", {
    FIELDS(BuffBase, mTime, mCfg, mSkillId, mBuffType, SetTime, Release),
    {"Time", getter(+[](BuffBase& self) { return self.mTime; })},
    {"Cfg", getter(+[](BuffBase& self) { return self.mCfg; })},
    {"mUnit", getter(+[](BuffBase& self) { return self.mUnit; })},
    {"Type", &BuffBase::mBuffType},
    {"ReFresh", method([](BuffBase& self, const Kept<BuffCfgItem>& row) { self.ReFresh(*row); })},
});
static DefineOfBattle<TickingBuff, BuffBase> tickingBuff("TickingBuff", {FIELDS(TickingBuff, mPerTime)});
