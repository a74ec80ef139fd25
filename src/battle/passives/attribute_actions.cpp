// Passive skills whose bonus depends on the hero's HP, qi, speed or pickup range.
#include "battle/passives/cooldown.h"
#include "battle/passives/types.h"
#include "battle/passives/passive.h"
#include "battle/units/area_query.h"
#include "battle/units/logic_hero.h"

namespace {
using enum EPassiveSkillType;

/// Gives a bonus of `value(1)` for each full `value(0)` of the attribute, in place of the previous bonus.
struct StepBonus : PassiveAction {
    float mBonus = 0;
    void updateBonus(float attribute) {
        const float stepSize = value(0);
        const float now = stepSize > 0 ? value(1) * std::trunc(attribute / stepSize) : 0;
        if (now != mBonus) applyBonus(std::exchange(mBonus, now), now);
    }
    virtual void applyBonus(float oldBonus, float newBonus) const = 0;
    static float ratio(float amount, int64_t max) { return max > 0 ? amount / static_cast<float>(max) : 0; }
};

struct LostHp : StepBonus {
    void onBegin() override { onHp(static_cast<float>(mUnit->mData->HP())); }
    void onHp(float hp) override {
        const int64_t max = mUnit->mData->mMaxHp;
        updateBonus(ratio(static_cast<float>(max) - hp, max));
    }
};
struct CurrentQi : StepBonus {
    void onBegin() override { onQi(static_cast<float>(mUnit->mHeroData->mQiHp)); }
    void onQi(float qi) override { updateBonus(ratio(qi, mUnit->mHeroData->mMaxQiHp)); }
};
struct LostQi : StepBonus {
    void onQi(float qi) override {
        const int64_t max = mUnit->mHeroData->mMaxQiHp;
        updateBonus(ratio(static_cast<float>(max) - qi, max));
    }
};
/// The movement speed in thousandths.
struct MoveSpeed : StepBonus {
    void onBegin() override { onSpeed(mUnit->mData->Speed()); }
    void onSpeed(float changeSpeed) override { updateBonus(std::trunc(changeSpeed * 1000)); }
};
struct PickupRange : StepBonus {
    void onBegin() override { onCollect(mUnit->mHeroData->mPickUpRangeMult); }
    void onCollect(float mult) override { updateBonus(mult - 1); }
};

void changeAttack(UnitHeroData& data, float before, float now) { data.mExtraAttack += now - before; }
template <EAttackType Type>
void changeTypeAttack(UnitHeroData& data, float before, float now) {
    data.ChangeAttackTypeMult(Type, now - before);
}
void changeSpeed(UnitHeroData& data, float, float now) { data.SetAddSpeed(std::max(now, 0.0f)); }

template <class Attribute, auto Apply>
struct BonusFrom : Attribute {
    void applyBonus(float before, float now) const override { Apply(*this->mUnit->mHeroData, before, now); }
};
/// For bonuses that only start with the next change of the attribute.
template <class Action>
struct FromNextChange : Action {
    void onBegin() override {}
};

PassiveBinding<BonusFrom<LostHp, changeAttack>> lossAttack(PassiveLossHpAddAttack, Upgrade::Replace);
PassiveBinding<BonusFrom<LostHp, changeTypeAttack<EAttackType::Ice>>> lossIce(PassiveLossHpAddIceAttack, Upgrade::Replace);
PassiveBinding<FromNextChange<BonusFrom<LostHp, changeAttack>>> equipLossAttack(PassiveEquipHpChangeAttack);
PassiveBinding<FromNextChange<BonusFrom<LostHp, changeSpeed>>> equipLossSpeed(PassiveEquipHpChangeSpeed);
PassiveBinding<BonusFrom<CurrentQi, changeAttack>> qiAttack(PassiveHaveQiAddAttack, Upgrade::Replace);
PassiveBinding<BonusFrom<CurrentQi, changeTypeAttack<EAttackType::Sword>>> qiSword(PassiveHaveQiAddSwordAttack, Upgrade::Replace);
PassiveBinding<BonusFrom<LostQi, changeAttack>> equipQiAttack(PassiveEquipQiChangeAttack);
PassiveBinding<BonusFrom<MoveSpeed, changeAttack>> speedAttack(PassiveSpeedChangeAttack, Upgrade::Replace);
PassiveBinding<BonusFrom<MoveSpeed, changeAttack>> equipSpeedAttack(PassiveEquipSpeedChangeAttack);
PassiveBinding<BonusFrom<MoveSpeed, changeTypeAttack<EAttackType::Thunder>>> speedThunder(PassiveSpeedChangeLeiXiuAttack, Upgrade::Replace);
PassiveBinding<BonusFrom<PickupRange, changeAttack>> rangeAttack(PassiveCollectChangeAttack, Upgrade::Replace);

// ------------------------------------------------------------------ actions when the qi is used up

/// Calls `Apply` when the hero's qi reaches 0. `value(CooldownIndex)` is the cooldown in seconds.
template <int32_t CooldownIndex, void (*Apply)(LogicHero& hero, const PassiveAction& row)>
struct OnQiEmpty : PassiveAction {
    Cooldown mCd;
    void onQi(float qi) override {
        if (qi <= 0 && mCd.tryStart(value(CooldownIndex))) Apply(*mUnit, *this);
    }
};
void fireBlast(LogicHero& hero, const PassiveAction& row) { fire(attackStatsOf(hero), row.count(0), {.pos = hero.Pos()}); }
/// The damage that the qi did not absorb does not reduce the HP.
void blockHpDamage(LogicHero& hero, const PassiveAction&) { hero.mHeroData->mNoHurt = true; }
/// Refills the qi without notifying other actions.
void refill(LogicHero& hero, const PassiveAction& row) {
    hero.mHeroData->mQiHp = scaled(row.value(0), hero.mHeroData->mMaxQiHp);
}
PassiveBinding<OnQiEmpty<1, fireBlast>> emptyBlast(PassiveQiHideAreaAttack, {bulletIdAt(0)});
PassiveBinding<OnQiEmpty<0, blockHpDamage>> emptyGuard(PassiveQiHideNoHpHurt);
PassiveBinding<OnQiEmpty<1, refill>> emptyRefill(PassiveQiHideRepaireQi);

/// Increases the speed while the hero has less than half of the qi.
struct QiFiftyPerCentSpeedUpAction : PassiveAction {
    int64_t mMaxQi = 0;
    float mCurValue = 0;
    bool mInChange = false;
    void onBegin() override {
        if (mInChange) speedUp(value(0) - mCurValue);
        mCurValue = value(0);
        mMaxQi = mUnit->mHeroData->mMaxQiHp;
    }
    void onQi(float qi) override {
        const bool isLow = static_cast<float>(mMaxQi) > 2 * qi;
        if (std::exchange(mInChange, isLow) != isLow) speedUp(isLow ? mCurValue : -mCurValue);
    }
    void speedUp(float more) const { mUnit->mData->SetMultSpeed(mUnit->mData->mMultSpeed + more); }
};
PassiveBinding<QiFiftyPerCentSpeedUpAction> lowSpeed(PassiveQiRatioSpeedUp, Upgrade::Replace);
}  // namespace
