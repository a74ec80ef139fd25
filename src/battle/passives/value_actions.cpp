// Passive skills that follow a value of the hero: the more of it, or the less, the more they give.
#include "battle/passives/cooldown.h"
#include "battle/passives/kinds.h"
#include "battle/passives/passive.h"
#include "battle/strike.h"
#include "battle/units/logic_hero.h"

namespace {
using enum EPassiveSkillType;

/// Gives `value(1)` for each whole step of `value(0)`, and takes back what it gave before.
struct StepBonus : PassiveAction {
    float mGiven = 0;
    void follow(float amount) {
        const float step = value(0);
        const float now = step > 0 ? value(1) * std::trunc(amount / step) : 0;
        if (now != mGiven) give(std::exchange(mGiven, now), now);
    }
    virtual void give(float before, float now) const = 0;
    static float share(float of, int64_t whole) { return whole > 0 ? of / static_cast<float>(whole) : 0; }
};

struct LostHp : StepBonus {
    void begin() override { onHp(static_cast<float>(mUnit->mData->HP())); }
    void onHp(float hp) override {
        const int64_t all = mUnit->mData->mMaxHp;
        follow(share(static_cast<float>(all) - hp, all));
    }
};
struct HeldQi : StepBonus {
    void begin() override { onQi(static_cast<float>(mUnit->mHeroData->mQiHp)); }
    void onQi(float qi) override { follow(share(qi, mUnit->mHeroData->mMaxQiHp)); }
};
struct LostQi : StepBonus {
    void onQi(float qi) override {
        const int64_t all = mUnit->mHeroData->mMaxQiHp;
        follow(share(static_cast<float>(all) - qi, all));
    }
};
/// In thousandths.
struct Quickness : StepBonus {
    void begin() override { onSpeed(mUnit->mData->Speed()); }
    void onSpeed(float speed) override { follow(std::trunc(speed * 1000)); }
};
struct Reach : StepBonus {
    void begin() override { onCollect(mUnit->mHeroData->mPickUpRangeMult); }
    void onCollect(float mult) override { follow(mult - 1); }
};

void attack(UnitHeroData& data, float before, float now) { data.mExtraAttack += now - before; }
template <EAttackType School>
void school(UnitHeroData& data, float before, float now) {
    data.ChangeAttackTypeMult(School, now - before);
}
void speed(UnitHeroData& data, float, float now) { data.SetAddSpeed(std::max(now, 0.0f)); }

template <class Watched, auto Gift>
struct For : Watched {
    void give(float before, float now) const override { Gift(*this->mUnit->mHeroData, before, now); }
};
/// One that begins with the next change of what it watches.
template <class Action>
struct Later : Action {
    void begin() override {}
};

Passive<For<LostHp, attack>> lossAttack(PassiveLossHpAddAttack, Upgrade::InPlace);
Passive<For<LostHp, school<EAttackType::Ice>>> lossIce(PassiveLossHpAddIceAttack, Upgrade::InPlace);
Passive<Later<For<LostHp, attack>>> equipLossAttack(PassiveEquipHpChangeAttack);
Passive<Later<For<LostHp, speed>>> equipLossSpeed(PassiveEquipHpChangeSpeed);
Passive<For<HeldQi, attack>> qiAttack(PassiveHaveQiAddAttack, Upgrade::InPlace);
Passive<For<HeldQi, school<EAttackType::Sword>>> qiSword(PassiveHaveQiAddSwordAttack, Upgrade::InPlace);
Passive<For<LostQi, attack>> equipQiAttack(PassiveEquipQiChangeAttack);
Passive<For<Quickness, attack>> speedAttack(PassiveSpeedChangeAttack, Upgrade::InPlace);
Passive<For<Quickness, attack>> equipSpeedAttack(PassiveEquipSpeedChangeAttack);
Passive<For<Quickness, school<EAttackType::Thunder>>> speedThunder(PassiveSpeedChangeLeiXiuAttack, Upgrade::InPlace);
Passive<For<Reach, attack>> reachAttack(PassiveCollectChangeAttack, Upgrade::InPlace);

// ------------------------------------------------------------------ an empty bar of qi

/// Not too often; a number of the row says how long it waits.
template <int32_t Wait, void (*Act)(LogicHero& hero, const PassiveAction& row)>
struct QiIsGone : PassiveAction {
    Cooldown mCd;
    void onQi(float qi) override {
        if (qi <= 0 && mCd.begins(value(Wait))) Act(*mUnit, *this);
    }
};
void blast(LogicHero& hero, const PassiveAction& row) { fire(shotOf(hero), row.count(0), {.pos = hero.Pos()}); }
/// What went through the bar does no harm.
void noHurt(LogicHero& hero, const PassiveAction&) { hero.mHeroData->mNoHurt = true; }
/// Fills it again, and nobody who watches it hears of that.
void refill(LogicHero& hero, const PassiveAction& row) {
    hero.mHeroData->mQiHp = part(row.value(0), hero.mHeroData->mMaxQiHp);
}
Passive<QiIsGone<1, blast>> emptyBlast(PassiveQiHideAreaAttack, {bulletAt(0)});
Passive<QiIsGone<0, noHurt>> emptyGuard(PassiveQiHideNoHpHurt);
Passive<QiIsGone<1, refill>> emptyRefill(PassiveQiHideRepaireQi);

/// Quicker with less than half of it.
struct QiFiftyPerCentSpeedUpAction : PassiveAction {
    int64_t mMaxQi = 0;
    float mCurValue = 0;
    bool mInChange = false;
    void begin() override {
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
Passive<QiFiftyPerCentSpeedUpAction> lowSpeed(PassiveQiRatioSpeedUp, Upgrade::InPlace);
}  // namespace
