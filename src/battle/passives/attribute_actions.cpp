// Passive skills whose bonus depends on the hero's HP, qi, speed or pickup range.
#include "battle/passives/cooldown.h"
#include "battle/passives/passive_binding.h"
#include "battle/units/logic_hero.h"

namespace {
using enum EPassiveSkillType;

/// Gives a bonus of `value(1)` for each full `value(0)` of the attribute, in place of the previous bonus.
struct StepBonus : PassiveAction {
    float mOldChange = 0;  ///< the current bonus
    void updateBonus(float attribute) {
        const float stepSize = value(0);
        const float now = stepSize > 0 ? value(1) * std::trunc(attribute / stepSize) : 0;
        if (now != mOldChange) applyBonus(std::exchange(mOldChange, now), now);
    }
    virtual void applyBonus(float oldBonus, float newBonus) const = 0;
    static float ratio(float amount, int64_t max) { return max > 0 ? amount / static_cast<float>(max) : 0; }
};

/// Bonuses of equipment only start with the next change.
struct LostHp : StepBonus {
    void onBegin() override {
        const bool isFromEquipment = mType == PassiveEquipHpChangeAttack || mType == PassiveEquipHpChangeSpeed;
        if (!isFromEquipment) onHp(static_cast<float>(mUnit->mData->HP()));
    }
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
    void onBegin() override { onPickupRange(mUnit->mHeroData->mPickUpRangeMult); }
    void onPickupRange(float mult) override { updateBonus(mult - 1); }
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

BattleClassBinding<StepBonus, PassiveAction> stepBonus("StepBonus", {FIELDS(StepBonus, mOldChange)});
template <class Attribute, auto Apply>
using BonusBinding = PassiveBinding<BonusFrom<Attribute, Apply>, StepBonus>;

BonusBinding<LostHp, changeAttack> lossAttack(
    PassiveLossHpAddAttack, LevelUp::Replace, "HpChangeAttackAction", {"mPerHpRatio", "mAddValue"});
BonusBinding<LostHp, changeAttack> equipLossAttack(PassiveEquipHpChangeAttack);
BonusBinding<LostHp, changeTypeAttack<EAttackType::Ice>> lossIce(
    PassiveLossHpAddIceAttack, LevelUp::Replace, "HpChangeIceAttackAction", {"mPerHpRatio", "mAddValue"});
BonusBinding<LostHp, changeSpeed> equipLossSpeed(PassiveEquipHpChangeSpeed, "HpChangeSpeedAction", {"mPerHpRatio", "mAddValue"});
BonusBinding<CurrentQi, changeAttack> qiAttack(
    PassiveHaveQiAddAttack, LevelUp::Replace, "QiChangeAttackAction", {"mPerQiRatio", "mAddValue"});
BonusBinding<CurrentQi, changeTypeAttack<EAttackType::Sword>> qiSword(
    PassiveHaveQiAddSwordAttack, LevelUp::Replace, "QiChangeSwordAttackAction", {"mPerQiRatio", "mAddValue"});
BonusBinding<LostQi, changeAttack> equipQiAttack(PassiveEquipQiChangeAttack, "QiLossAttackAction", {"mPerQiRatio", "mAddValue"});
BonusBinding<MoveSpeed, changeAttack> speedAttack(
    PassiveSpeedChangeAttack, LevelUp::Replace, "SpeedChangeAttackAction", {"mPerSpeed", "mAddValue"});
BonusBinding<MoveSpeed, changeAttack> equipSpeedAttack(PassiveEquipSpeedChangeAttack);
BonusBinding<MoveSpeed, changeTypeAttack<EAttackType::Thunder>> speedThunder(
    PassiveSpeedChangeLeiXiuAttack, LevelUp::Replace, "SpeedChangeThunderAttackAction", {"mPerSpeed", "mAddValue"});
BonusBinding<PickupRange, changeAttack> rangeAttack(
    PassiveCollectChangeAttack, LevelUp::Replace, "CollectChangeAttackAction", {"mPerValue", "mAddValue"});

// ------------------------------------------------------------------ actions when the qi is used up

/// Acts when the hero's qi reaches 0, with a cooldown.
struct QiEmptyAction : PassiveAction {
    double mNextTime = 0;  ///< the loop time at which the action is ready again
    void onQi(float qi) override {
        if (qi <= 0 && tryStartCooldown(mNextTime, cooldown())) act();
    }
    virtual float cooldown() const { return value(1); }
    virtual void act() = 0;
};
struct QiDisappearAreaAttack : QiEmptyAction {
    void act() override { fire(attackStatsOf(*mUnit), intValue(0), {.pos = mUnit->Pos()}); }
};
/// The damage that the qi did not absorb does not reduce the HP.
struct QiDisappearNoHurtAction : QiEmptyAction {
    float cooldown() const override { return value(0); }
    void act() override { mUnit->mHeroData->mNoHurt = true; }
};
/// Refills the qi without notifying other actions.
struct QiDisappearRepaireQiAction : QiEmptyAction {
    void act() override { mUnit->mHeroData->mQiHp = scaled(value(0), mUnit->mHeroData->mMaxQiHp); }
};
BattleClassBinding<QiEmptyAction, PassiveAction> qiEmpty("QiEmptyAction", {FIELDS(QiEmptyAction, mNextTime)});
PassiveBinding<QiDisappearAreaAttack, QiEmptyAction> emptyBlast(
    PassiveQiHideAreaAttack, "QiDisappearAreaAttack", {bulletId("mBulletId"), "mNextCd"});
PassiveBinding<QiDisappearNoHurtAction, QiEmptyAction> emptyGuard(PassiveQiHideNoHpHurt, "QiDisappearNoHurtAction", {"mNextCd"});
PassiveBinding<QiDisappearRepaireQiAction, QiEmptyAction> emptyRefill(
    PassiveQiHideRepaireQi, "QiDisappearRepaireQiAction", {"mQiRatio", "mNextCd"});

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
PassiveBinding<QiFiftyPerCentSpeedUpAction> lowSpeed(
    PassiveQiRatioSpeedUp, LevelUp::Replace, "QiFiftyPerCentSpeedUpAction", {"mSpeedUpValue"},
    {FIELDS(QiFiftyPerCentSpeedUpAction, mMaxQi, mInChange, mCurValue)});
}  // namespace
