#pragma once
#include <array>

#include "assets/pool_data_mgr.h"
#include "battle/core/types.h"
#include "battle/core/saturating_math.h"

class LogicMonster;
enum class eAttr : int32_t;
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
    /// Changes by buffs and passive skills. `mMultSpeed` and `mMultAttack` are factors, `mMultHit` is one on damage taken; the
    /// others are added to the attribute.
    float mMultBlood = 0, mMultHit = 1, mMultCrit = 0, mMultSpeed = 1, mMultAttack = 1, mMultCritHarm = 0;
    float mWoundMult = 0;  ///< fraction by which damage is reduced
    bool mIsMajor = false;
    float mWarnDis = 5;  ///< used by scripts only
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
    void applyDamageReduction(int32_t& damage) const;
};

class UnitMonsterData : public UnitData {
   public:
    int32_t mUid = 0, mResId = 0;
    Ref<LogicMonster> mUnit;  ///< the monster that uses the data
    RecordPtr<MonsterCfgItem> mCfg;
    Vec3 mInitPos;
    bool mInShow = false;  ///< a monster uses the data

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
