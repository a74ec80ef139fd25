// Passive skills that follow a value of the hero: the more of it, or the less, the more they give.
#include "battle/passives/passive.h"
#include "battle/strike.h"
#include "battle/units/logic_hero.h"

namespace {
using enum EPassiveSkillType;

/// Gives `value(1)` for each step of `value(0)`, and only ever the difference to what it gave before.
struct StepBonus : PassiveAction {
    int32_t mSteps = 0;
    float mGiven = 0;
    bool mForceChange = false;

    void begin() override { mForceChange = true; }
    void apply(float part) {
        const int32_t steps = toInt(part / value(0));
        if (steps == mSteps && !std::exchange(mForceChange, false)) return;
        mSteps = steps;
        const float now = value(1) * static_cast<float>(steps);
        give(now - std::exchange(mGiven, now));
    }
    virtual void give(float more) { mUnit->mHeroData->mExtraAttack += more; }
    float lost(float hp) const { return 1 - hp / static_cast<float>(mUnit->mData->mMaxHp); }
    float qi(float held) const { return held / static_cast<float>(mUnit->mHeroData->mMaxQiHp); }
};
struct HpChangeAttackAction : StepBonus {
    void begin() override {
        StepBonus::begin();
        onHp(static_cast<float>(mUnit->mData->HP()));
    }
    void onHp(float hp) override { apply(lost(hp)); }
};
struct HpChangeIceAttackAction : HpChangeAttackAction {
    void give(float more) override { mUnit->mData->ChangeAttackTypeMult(EAttackType::Ice, more); }
};
struct QiChangeAttackAction : StepBonus {
    void begin() override {
        StepBonus::begin();
        onQi(static_cast<float>(mUnit->mHeroData->mQiHp));
    }
    void onQi(float held) override { apply(qi(held)); }
};

Passive<HpChangeAttackAction> lossAttack(PassiveLossHpAddAttack, Upgrade::InPlace);
Passive<HpChangeAttackAction> equipLossAttack(PassiveEquipHpChangeAttack);
Passive<HpChangeIceAttackAction> lossIce(PassiveLossHpAddIceAttack, Upgrade::InPlace);
Passive<QiChangeAttackAction> qiAttack(PassiveHaveQiAddAttack, Upgrade::InPlace);
}  // namespace
