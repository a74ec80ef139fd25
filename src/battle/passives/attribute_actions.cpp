// Passive skills that follow a value of the hero: the more of it, or the less, the more they give.
#include "battle/passives/cooldown.h"
#include "battle/passives/types.h"
#include "battle/passives/passive.h"
#include "battle/units/area_query.h"
#include "battle/units/logic_hero.h"

namespace {
using enum EPassiveSkillType;

/// Gives `value(1)` for each whole step of `value(0)`, and takes back what it gave before.
struct StepBonus : PassiveAction {
    float mGiven = 0;
    void updateBonus(float amount) {
        const float step = value(0);
        const float now = step > 0 ? value(1) * std::trunc(amount / step) : 0;
        if (now != mGiven) applyBonus(std::exchange(mGiven, now), now);
    }
    virtual void applyBonus(float before, float now) const = 0;
    static float share(float of, int64_t whole) { return whole > 0 ? of / static_cast<float>(whole) : 0; }
};

struct LostHp : StepBonus {
    void onBegin() override { onHp(static_cast<float>(mUnit->mData->HP())); }
    void onHp(float hp) override {
        const int64_t all = mUnit->mData->mMaxHp;
        updateBonus(share(static_cast<float>(all) - hp, all));
    }
};
struct CurrentQi : StepBonus {
    void onBegin() override { onQi(static_cast<float>(mUnit->mHeroData->mQiHp)); }
    void onQi(float qi) override { updateBonus(share(qi, mUnit->mHeroData->mMaxQiHp)); }
};
struct LostQi : StepBonus {
    void onQi(float qi) override {
        const int64_t all = mUnit->mHeroData->mMaxQiHp;
        updateBonus(share(static_cast<float>(all) - qi, all));
    }
};
/// In thousandths.
struct MoveSpeed : StepBonus {
    void onBegin() override { onSpeed(mUnit->mData->Speed()); }
    void onSpeed(float changeSpeed) override { updateBonus(std::trunc(changeSpeed * 1000)); }
};
struct PickupRange : StepBonus {
    void onBegin() override { onCollect(mUnit->mHeroData->mPickUpRangeMult); }
    void onCollect(float mult) override { updateBonus(mult - 1); }
};

void changeAttack(UnitHeroData& data, float before, float now) { data.mExtraAttack += now - before; }
template <EAttackType School>
void changeTypeAttack(UnitHeroData& data, float before, float now) {
    data.ChangeAttackTypeMult(School, now - before);
}
void changeSpeed(UnitHeroData& data, float, float now) { data.SetAddSpeed(std::max(now, 0.0f)); }

template <class Watched, auto Gift>
struct BonusFrom : Watched {
    void applyBonus(float before, float now) const override { Gift(*this->mUnit->mHeroData, before, now); }
};
/// One that begins with the next change of what it watches.
template <class Action>
struct FromNextChange : Action {
    void onBegin() override {}
};

PassiveBinding<BonusFrom<LostHp, changeAttack>> lossAttack(PassiveLossHpAddAttack, Upgrade::InPlace);
PassiveBinding<BonusFrom<LostHp, changeTypeAttack<EAttackType::Ice>>> lossIce(PassiveLossHpAddIceAttack, Upgrade::InPlace);
PassiveBinding<FromNextChange<BonusFrom<LostHp, changeAttack>>> equipLossAttack(PassiveEquipHpChangeAttack);
PassiveBinding<FromNextChange<BonusFrom<LostHp, changeSpeed>>> equipLossSpeed(PassiveEquipHpChangeSpeed);
PassiveBinding<BonusFrom<CurrentQi, changeAttack>> qiAttack(PassiveHaveQiAddAttack, Upgrade::InPlace);
PassiveBinding<BonusFrom<CurrentQi, changeTypeAttack<EAttackType::Sword>>> qiSword(PassiveHaveQiAddSwordAttack, Upgrade::InPlace);
PassiveBinding<BonusFrom<LostQi, changeAttack>> equipQiAttack(PassiveEquipQiChangeAttack);
PassiveBinding<BonusFrom<MoveSpeed, changeAttack>> speedAttack(PassiveSpeedChangeAttack, Upgrade::InPlace);
PassiveBinding<BonusFrom<MoveSpeed, changeAttack>> equipSpeedAttack(PassiveEquipSpeedChangeAttack);
PassiveBinding<BonusFrom<MoveSpeed, changeTypeAttack<EAttackType::Thunder>>> speedThunder(PassiveSpeedChangeLeiXiuAttack, Upgrade::InPlace);
PassiveBinding<BonusFrom<PickupRange, changeAttack>> reachAttack(PassiveCollectChangeAttack, Upgrade::InPlace);

// ------------------------------------------------------------------ an empty bar of qi

/// Not too often; a number of the row says how long it waits.
template <int32_t Wait, void (*Act)(LogicHero& hero, const PassiveAction& row)>
struct OnQiEmpty : PassiveAction {
    Cooldown mCd;
    void onQi(float qi) override {
        if (qi <= 0 && mCd.tryStart(value(Wait))) Act(*mUnit, *this);
    }
};
void fireBlast(LogicHero& hero, const PassiveAction& row) { fire(attackStatsOf(hero), row.count(0), {.pos = hero.Pos()}); }
/// What went through the bar does no harm.
void blockHpDamage(LogicHero& hero, const PassiveAction&) { hero.mHeroData->mNoHurt = true; }
/// Fills it again, and nobody who watches it hears of that.
void refill(LogicHero& hero, const PassiveAction& row) {
    hero.mHeroData->mQiHp = scaled(row.value(0), hero.mHeroData->mMaxQiHp);
}
PassiveBinding<OnQiEmpty<1, fireBlast>> emptyBlast(PassiveQiHideAreaAttack, {bulletIdAt(0)});
PassiveBinding<OnQiEmpty<0, blockHpDamage>> emptyGuard(PassiveQiHideNoHpHurt);
PassiveBinding<OnQiEmpty<1, refill>> emptyRefill(PassiveQiHideRepaireQi);

/// Quicker with less than half of it.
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
PassiveBinding<QiFiftyPerCentSpeedUpAction> lowSpeed(PassiveQiRatioSpeedUp, Upgrade::InPlace);
}  // namespace
