// Buffs that damage, heal or shield their unit.
#include "battle/buffs/hurt_buffs.h"

#include "battle/buffs/types.h"
#include "battle/bullets/area_bullets.h"
#include "battle/core/type_binding.h"
#include "battle/passives/types.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/buffs.h"

bool isStunned(const LogicUnit& unit) { return unit.GetBuff(EBuffType::BuffDizzy) || unit.GetBuff(EBuffType::Buff_MaBi); }

void Buff_MaBi::onBegin() {
    BuffBase::onBegin();
    if (mUnit->CanDizzy()) mUnit->SetCanLogic(false);
    mUnit->SetMaBi(true);
}
void Buff_MaBi::onEnd() {
    if (!isStunned(*mUnit)) mUnit->SetCanLogic(true);
    if (!mUnit->GetBuff(Type())) mUnit->SetMaBi(false);
    BuffBase::onEnd();
    if (mOverBuffId > 0 && !mUnit->Die()) mUnit->AddBuff(mOverBuffId);
}

namespace {
using enum EPassiveSkillType;

struct BuffHpHit : TickingBuff {
    int32_t mHurtNum = 0;
    void onBegin() override {
        TickingBuff::onBegin();
        mHurtNum = toInt(mCfg->propertyvalue);
    }
    void applyBuff() override {
        int32_t damage = mHurtNum;
        mUnit->HandleHited(damage, mSkillId, EAttackType::Common, DamageNumber::OverTime);
    }
};

/// Plays the hit reaction without damage.
struct BuffChopHp : TickingBuff {
    int32_t hurtNum = 0;
    void applyBuff() override { mUnit->HandleHited(hurtNum, mSkillId, EAttackType::Common, DamageNumber::OverTime); }
};

/// Damage over time that grows with each refresh, up to `times` levels. The last level also slows
/// the unit, unless that is a boss.
struct BuffMonsterHpHit : BuffHpHit {
    int32_t mPerAttack = 0, mLevel = 1;
    bool mSpeedLow = false;
    void onBegin() override {
        TickingBuff::onBegin();
        mPerAttack = mHurtNum = scaled(mCfg->propertyvalue, UnitMgr::GetInstance().mMajor->mData->Attack());
    }
    void ReFresh(const BuffCfgItem& cfg) override {
        BuffHpHit::ReFresh(cfg);
        if (mLevel >= mCfg->times) return;
        mHurtNum = toInt(int64_t{mPerAttack} * ++mLevel);
        if (mLevel == mCfg->times && !mUnit->IsBoss()) slow(true);
    }
    void slow(bool on) {
        mSpeedLow = on;
        mUnit->mData->SetMultSpeed(mUnit->mData->mMultSpeed + (on ? mCfg->propertyvalue2 : -mCfg->propertyvalue2));
    }
    void onEnd() override {
        if (mSpeedLow && !mUnit->Die()) slow(false);
        TickingBuff::onEnd();
    }
};

/// Counts how often it is added to the unit. The `times`-th time, but never the first, deals the damage and ends the buff.
struct BuffAccumuLateDamage : BuffBase {
    int32_t mTimes = 1;
    bool mAffected = false;
    void ReFresh(const BuffCfgItem& cfg) override {
        if (mAffected) return;
        BuffBase::ReFresh(cfg);
        if (++mTimes >= mCfg->times) applyBuff();
    }
    void applyBuff() override {
        mAffected = true;
        int32_t damage = toInt(mCfg->propertyvalue);
        mUnit->HandleHited(damage, mSkillId, EAttackType::Common, DamageNumber::Hit);
    }
    UpdateResult onUpdate(float dt) override { return mAffected ? UpdateResult::Finished : updateTime(dt); }
};

struct BuffAddHp : TickingBuff {
    float mProperty = 0;
    void onBegin() override {
        TickingBuff::onBegin();
        mProperty = mCfg->propertyvalue;
    }
    void applyBuff() override {
        mUnit->AddHp(amount());
        mUnit->PlayRecoverHpEffect(HealEffect::Small);
    }
    virtual int32_t amount() const { return toInt(mProperty); }
};
struct BuffAddRatioHp : BuffAddHp {
    int32_t amount() const override { return scaled(mProperty, mUnit->mData->mMaxHp); }
};

/// Gives the hero life steal. When it ends, an explosion uses the HP healed meanwhile as its attack.
struct BuffBlood : BuffBase {
    float mProperty = 0;
    LogicHero* mMajor = nullptr;
    void onBegin() override {
        BuffBase::onBegin();
        mMajor = dynamic_cast<LogicHero*>(mUnit);
        if (!mMajor) return;
        mProperty = mCfg->propertyvalue;
        mMajor->mData->SetBloodMult(mMajor->mData->mMultBlood + mProperty);
        mMajor->mBloodTotalHp = 0;
    }
    void onEnd() override {
        BuffBase::onEnd();
        if (!mMajor) return;
        mMajor->mData->SetBloodMult(mMajor->mData->mMultBlood - mProperty);
        if (mMajor->Die()) return;
        const AttackStats stats{.attack = toInt(mMajor->mBloodTotalHp)};
        fire<Bullet_BloodBomb>(stats, toInt(mCfg->propertyvalue2), {.pos = mMajor->Pos(), .dir = Up});
    }
};

/// A shield that takes damage before the HP. Gives the hero the bonuses of the passive skills about shields while it lasts.
struct BuffAddExtraHp : BuffBase {
    float mAttackUpValue = 0, mSpeedUpValue = 0, mCritHarmValue = 0, mCritValue = 0;
    float mStandValue = 0;      ///< the crit bonus ends when the shield falls to this fraction of the max HP
    int32_t mAreaBulletId = 0;  ///< the explosion when the shield ends; 0: none

    float shieldRatio() const { return static_cast<float>(mUnit->mData->ExtraHP()) / static_cast<float>(mUnit->mData->mMaxHp); }
    void addShield() { mUnit->mData->SetExtraHP(mUnit->mData->ExtraHP() + scaled(mCfg->propertyvalue, mUnit->mData->mMaxHp)); }
    void applyBonuses(float sign) const {
        const auto& data = mUnit->mData;
        data->mMultAttack += sign * mAttackUpValue;
        if (mSpeedUpValue != 0) data->SetMultSpeed(data->mMultSpeed + sign * mSpeedUpValue);
        data->SetMultCritHarm(data->mMultCritHarm + sign * mCritHarmValue);
        data->SetMultCrit(data->mMultCrit + sign * mCritValue);
    }

    void onBegin() override {
        BuffBase::onBegin();
        addShield();
        auto* const hero = dynamic_cast<LogicHero*>(mUnit);
        const auto passiveValue = [hero](EPassiveSkillType type, int32_t i = 0) {
            const PassiveAction* const passive = hero ? hero->mActions.find(type) : nullptr;
            return passive ? passive->value(i) : 0;
        };
        mAttackUpValue = passiveValue(PassiveHuDunAttackUp);
        mSpeedUpValue = passiveValue(PassiveHuDunSpeedUp);
        mCritHarmValue = passiveValue(PassiveHuDunCritHarmUp);
        mStandValue = passiveValue(PassiveHuDunCritMultUp);
        mCritValue = mStandValue <= shieldRatio() ? passiveValue(PassiveHuDunCritMultUp, 1) : 0;
        mAreaBulletId = toInt(passiveValue(PassiveHuDunHideAreaHarm));
        applyBonuses(1);
    }
    void ReFresh(const BuffCfgItem& cfg) override {
        mTime = std::max(mTime, cfg.time);
        addShield();
    }
    UpdateResult onUpdate(float dt) override {
        const UpdateResult result = updateTime(dt);
        if (mCritValue != 0 && mStandValue >= shieldRatio())
            mUnit->mData->SetMultCrit(mUnit->mData->mMultCrit - std::exchange(mCritValue, 0));
        return mUnit->mData->ExtraHP() > 0 ? result : UpdateResult::Finished;
    }
    void onEnd() override {
        BuffBase::onEnd();
        mUnit->mData->SetExtraHP(0);
        applyBonuses(-1);  // also for a dead hero, who may revive
        if (mUnit->Die()) return;
        if (mCfg->propertyvalue2 > 0) {
            mUnit->RecoverRatioHp(mCfg->propertyvalue2);
            mUnit->PlayRecoverHpEffect(HealEffect::Big);
        }
        fire(attackStatsOf(*mUnit), mAreaBulletId, {.pos = mUnit->Pos()});
    }
};

TypeBinding<BuffAddHp, TickingBuff> addHp(EBuffType::BuffHpAdd, "BuffAddHp", {FIELDS(BuffAddHp, mProperty)});
TypeBinding<BuffBlood> blood(EBuffType::BuffBlood, "BuffBlood", {FIELDS(BuffBlood, mProperty)});
TypeBinding<BuffAddRatioHp, BuffAddHp> addRatioHp(EBuffType::BuffHpRatioAdd, "BuffAddRatioHp");
TypeBinding<BuffAddExtraHp> addExtraHp(EBuffType::BuffExtraHP, "BuffAddExtraHp", {
    FIELDS(BuffAddExtraHp, mAttackUpValue, mSpeedUpValue, mCritHarmValue, mCritValue, mStandValue, mAreaBulletId)});

TypeBinding<Buff_MaBi> maBi(EBuffType::Buff_MaBi, "Buff_MaBi", {
    FIELDS(Buff_MaBi, mOverBuffId),
    {"SetOverBuff", method([](Buff_MaBi& self, int32_t buffId) { self.mOverBuffId = buffId; })}});
TypeBinding<BuffHpHit, TickingBuff> hpHit(EBuffType::BuffHpHit, "BuffHpHit", {FIELDS(BuffHpHit, mHurtNum)});
TypeBinding<BuffMonsterHpHit, BuffHpHit> monsterHpHit(EBuffType::BuffMonsterHpHit, "BuffMonsterHpHit", {
    FIELDS(BuffMonsterHpHit, mPerAttack, mLevel, mSpeedLow)});
TypeBinding<BuffChopHp, TickingBuff> chopHp(EBuffType::BuffChopHp, "BuffChopHp", {FIELDS(BuffChopHp, hurtNum)});
TypeBinding<BuffAccumuLateDamage> accumulateDamage(EBuffType::BuffAccumulateDamage, "BuffAccumuLateDamage", {
    FIELDS(BuffAccumuLateDamage, mTimes, mAffected)});
}  // namespace
