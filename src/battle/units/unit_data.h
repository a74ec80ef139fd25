#pragma once
#include <array>
#include <unordered_map>
#include <vector>

#include "assets/pool_data_mgr.h"
#include "battle/core/types.h"
#include "battle/core/saturating_math.h"
#include "platform/value.h"

class LogicMonster;
class HeroData;
enum class eAttr : int32_t;
class PassiveActions;
struct MonsterCfgItem;

/// Attributes of a unit: attack, HP, speed. Buffs and passive skills write the fields without a setter directly; setters keep
/// values in range and notify listeners.
class UnitData : public IPoolData {
   public:
    bool mDie = false;
    int32_t mLv = 1, mBaseAttack = 0, mAttack = 0;
    /// Probability of a critical hit, in percent; damage factor of a critical hit; life steal as a fraction of the damage.
    float mCrit = 0, mCritHarm = 1, mBlood = 0;
    float mSpeed = 4, mBaseSpeed = 4;
    int64_t mMaxHp = 0, mHp = 0;
    int64_t mExtraHp = 0, mMaxExtraHP = 0;  ///< the shield
    float mMaxExtraHpMult = 1;
    float mMultBlood = 0, mMultHit = 1, mMultCrit = 0, mMultSpeed = 1, mMultAttack = 1, mMultCritHarm = 0;
    float mWoundMult = 0;  ///< fraction by which damage is reduced
    bool mIsMajor = false;
    float mWarnDis = 5;
    int64_t mPower = 0;  ///< used by scripts only
    EUnitType mUnitType = EUnitType::Hero;
    Vec3 mPos;

    int64_t HP() const { return mHp; }
    virtual void SetHP(int64_t hp);
    virtual int64_t CurMaxHp() const { return mMaxHp; }
    virtual int64_t ExtraHP() const { return mExtraHp; }
    virtual void SetExtraHP(int64_t hp) { mExtraHp = hp; }
    float Speed() const { return mSpeed * mMultSpeed; }
    virtual void SetMultSpeed(float mult) { mMultSpeed = std::max(mult, 0.0f); }
    virtual void SetAddSpeed(float mult) { mSpeed = (1 + mult) * mBaseSpeed; }
    void SetMultCrit(float mult) { mMultCrit = std::max(mult, 0.0f); }
    void SetMultCritHarm(float mult) { mMultCritHarm = std::max(mult, 0.0f); }
    void SetBloodMult(float mult) { mMultBlood = std::min(mult, 1.0f); }
    void SetWoundMult(float mult) { mWoundMult = std::clamp(mult, 0.15f, 0.85f); }
    virtual int32_t Attack() const;
    float Crit() const { return mCrit + mMultCrit; }
    float CritHarm() const { return mCritHarm + mMultCritHarm; }
    float Blood() const { return mBlood + mMultBlood; }
    void SetMaxExtraHPMult(float mult) {  ///< max shield as a fraction of the max HP
        mMaxExtraHpMult = mult;
        mMaxExtraHP = toInt(mult * static_cast<float>(mMaxHp));
    }
    void initAttr(eAttr kind, int32_t value);  ///< sets an attribute from the lobby; ignores those that a battle does not use
    void AddAttack(float mult) { mAttack = toInt(mAttack + roundEven(static_cast<float>(mBaseAttack) * mult)); }

    virtual float GetAttackTypeMult(EAttackType) const { return 1; }
    virtual void ChangeAttackTypeMult(EAttackType, float) {}  ///< damage dealt by the hero, by attack type
    virtual void ChangeHurtTypeMult(EAttackType, float) {}    ///< damage taken by a monster, by attack type
    /// Applies a hit. Sets `damage` to the damage that remains after all reductions.
    virtual void HandleHurt(int32_t& damage, EAttackType attackType);
    virtual void RecoverHp(int32_t& hp) { SetHP(addSaturated(mHp, hp)); }
    void RecoverHp() {
        SetHP(mMaxHp);
        mDie = false;
    }
    void Release() override {}

   protected:
    void applyDamageMultipliers(int32_t& damage) const;
    void applyDamageReduction(int32_t& damage) const;
};

class UnitMonsterData : public UnitData {
   public:
    int32_t mUid = 0, mResId = 0;
    Ref<LogicMonster> mUnit;  ///< the monster that uses the data; told when the data is destroyed first
    RecordPtr<MonsterCfgItem> mCfg;
    Vec3 mInitPos;
    bool mInShow = false;

    ~UnitMonsterData() override;
    void initData(Vec3 pos, int32_t id, int32_t uid);
    void Hide();  ///< resets the data for the next spawn
    void ChangeHurtTypeMult(EAttackType type, float delta) override { mHurtTypeMults.at(size_t(type)) += delta; }
    void HandleHurt(int32_t& damage, EAttackType attackType) override;
    void onCreate(PoolEnum key) override { mPoolName = key; }
    void Release() override;

   private:
    PoolEnum mPoolName = PoolEnum::MonsterData;
    std::array<float, size_t(EAttackType::End)> mHurtTypeMults{};
};

/// Attributes of the hero. Adds qi, which takes damage before the HP do, and notifies passive skills of changed values.
class UnitHeroData : public UnitData {
   public:
    float mMaxHpMult = 1, mExtraAttack = 0, mRecoverMult = 1, mPickUpRangeMult = 1, mSkillCdMult = 0;
    int64_t mCurMaxHp = 0, mBaseQiHp = 1, mMaxQiHp = 1, mQiHp = 1;
    int32_t mDashTimes = 1;                ///< number of charges of the dash
    float mQiCd = 0, mMaxQiCd = 10;        ///< seconds until qi recovers; the value after a hit
    float mQiInterval = 0;                 ///< seconds until the next recovery of qi, once a second
    float mBaseQiSpeed = 0, mQiSpeed = 0;  ///< fraction of the max qi that recovers each time
    bool mRecoverQiNoHurt = false;         ///< hits do not delay the recovery of qi
    bool mNoHurt = false;                  ///< the hit that uses up the qi does not cost HP
    /// Totals of the run.
    int64_t mQiDamageNum = 0, mHpDamageNum = 0, mQiRecoverNum = 0, mHpRecoverNum = 0;

    // By skill id, only for scripts.
    OrderedMap<int32_t, int32_t> mSkillMultProbDict;
    OrderedMap<int32_t, float> mSkillMultAttackDict, mSkillMultCritDict;

    int32_t mExp = 0, mNextExp = 1, mReviveTimes = 0;
    float mExpCollectMult = 1, mReviveInvincibleTime = 0, mQiSpeedMult = 1;

    UnitHeroData() { mIsMajor = true; }
    void initHeroData(const HeroData& hero);  ///< copies the attributes from the lobby
    void initData(Vec3 pos);
    void CollectExp(int32_t exp);  ///< raises the level by at most 1 per call
    void SetHP(int64_t hp) override;
    int64_t CurMaxHp() const override { return mCurMaxHp; }
    void SetExtraHP(int64_t hp) override;
    void SetMaxHp(float mult);  ///< adds `mult` to the factor on the max HP
    void SetQiHp(int64_t qi);
    void SetQiSpeedMult(float mult);
    void SetMultSpeed(float mult) override;
    void SetAddSpeed(float mult) override;
    void SetSkillCdMult(float mult) { mSkillCdMult = std::min(mult, 0.5f); }
    int32_t Attack() const override;
    float GetAttackTypeMult(EAttackType type) const override { return mAttackTypeMults.at(size_t(type)); }
    void ChangeAttackTypeMult(EAttackType type, float delta) override { mAttackTypeMults.at(size_t(type)) += delta; }
    void HandleHurt(int32_t& damage, EAttackType attackType) override;
    void RecoverHp(int32_t& hp) override;
    using UnitData::RecoverHp;
    void RecoverQiValue(float ratio);
    void HandleApplyAttrSkill(ESkillAttrType type, float value);  ///< permanently raises an attribute, for passive skills

    void HandleAttrChange(EAttrType attribute, float value);  ///< notifies passive skills that listen to the attribute

    PassiveActions* mActions = nullptr;  ///< null for data created by a script

   private:
    void handleHurtByQi(int32_t damage);
    std::array<float, size_t(EAttackType::End)> mAttackTypeMults{};
};
