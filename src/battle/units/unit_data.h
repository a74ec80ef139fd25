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

/// What a unit is worth: its attack, its hit points, its speed. Buffs and passive skills change the fields that have no
/// setter directly; setters keep bounds and tell others.
class UnitData : public IPoolData {
   public:
    bool mDie = false;
    int32_t mLv = 1, mBaseAttack = 0, mAttack = 0;
    float mCrit = 0, mCritHarm = 1, mBlood = 0;  ///< the chance in percent
    float mSpeed = 4, mBaseSpeed = 4;
    int64_t mMaxHp = 0, mHp = 0, mExtraHp = 0, mMaxExtraHP = 0;
    float mMaxExtraHpMult = 1;
    float mMultBlood = 0, mMultHit = 1, mMultCrit = 0, mMultSpeed = 1, mMultAttack = 1, mMultCritHarm = 0;
    float mWoundMult = 0;  ///< how much less a hit does
    bool mIsMajor = false;
    float mWarnDis = 5;
    int64_t mPower = 0;  ///< kept for the scripts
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
    void SetMaxExtraHPMult(float mult) {  ///< of his hit points: so much a shield may have
        mMaxExtraHpMult = mult;
        mMaxExtraHP = toInt(mult * static_cast<float>(mMaxHp));
    }
    void initAttr(eAttr kind, int32_t value);  ///< a value of the lobby; what a battle has no use for is left out
    void AddAttack(float mult) { mAttack = toInt(mAttack + roundEven(static_cast<float>(mBaseAttack) * mult)); }

    virtual float GetAttackTypeMult(EAttackType) const { return 1; }
    virtual void ChangeAttackTypeMult(EAttackType, float) {}  ///< of what the hero deals
    virtual void ChangeHurtTypeMult(EAttackType, float) {}    ///< of what a monster takes
    /// Takes a hit; `hurt` becomes what is left of it.
    virtual void HandleHurt(int32_t& hurt, EAttackType attackType);
    virtual void RecoverHp(int32_t& hp) { SetHP(addSaturated(mHp, hp)); }
    void RecoverHp() {
        SetHP(mMaxHp);
        mDie = false;
    }
    void Release() override {}

   protected:
    void applyDamageMultipliers(int32_t& hurt) const;
    void applyDamageReduction(int32_t& hurt) const;
};

class UnitMonsterData : public UnitData {
   public:
    int32_t mUid = 0, mResId = 0;
    Ref<LogicMonster> mUnit;  ///< whose values these are; he goes without them when they end before him
    RecordPtr<MonsterCfgItem> mCfg;
    Vec3 mInitPos;
    bool mInShow = false;

    ~UnitMonsterData() override;
    void initData(Vec3 pos, int32_t id, int32_t uid);
    void Hide();  ///< ready for a later life
    void ChangeHurtTypeMult(EAttackType type, float delta) override { mHurtTypeMults.at(size_t(type)) += delta; }
    void HandleHurt(int32_t& hurt, EAttackType attackType) override;
    void onCreate(PoolEnum key) override { mPoolName = key; }
    void Release() override;

   private:
    PoolEnum mPoolName = PoolEnum::MonsterData;
    std::array<float, size_t(EAttackType::End)> mHurtTypeMults{};
};

/// The hero also has a second bar before his hit points, the qi, and passive skills that watch his values.
class UnitHeroData : public UnitData {
   public:
    float mMaxHpMult = 1, mExtraAttack = 0, mRecoverMult = 1, mPickUpRangeMult = 1, mSkillCdMult = 0;
    int64_t mCurMaxHp = 0, mBaseQiHp = 1, mMaxQiHp = 1, mQiHp = 1;
    int32_t mDashTimes = 1;
    float mQiCd = 0, mMaxQiCd = 10, mQiInterval = 0, mBaseQiSpeed = 0, mQiSpeed = 0;
    bool mRecoverQiNoHurt = false, mNoHurt = false;
    int64_t mQiDamageNum = 0, mHpDamageNum = 0, mQiRecoverNum = 0, mHpRecoverNum = 0;

    // By the first number of a skill, for scripts alone.
    OrderedMap<int32_t, int32_t> mSkillMultProbDict;
    OrderedMap<int32_t, float> mSkillMultAttackDict, mSkillMultCritDict;

    int32_t mExp = 0, mNextExp = 1, mReviveTimes = 0;
    float mExpCollectMult = 1, mReviveInvincibleTime = 0, mQiSpeedMult = 1;

    UnitHeroData() { mIsMajor = true; }
    void initHeroData(const HeroData& hero);  ///< what the hero is worth in the lobby
    void initData(Vec3 pos);
    void CollectExp(int32_t exp);             ///< at most one level at a time
    void SetHP(int64_t hp) override;
    int64_t CurMaxHp() const override { return mCurMaxHp; }
    void SetExtraHP(int64_t hp) override;
    void SetMaxHp(float mult);  ///< so much more than before
    void SetQiHp(int64_t qi);
    void SetQiSpeedMult(float mult);
    void SetMultSpeed(float mult) override;
    void SetAddSpeed(float mult) override;
    void SetSkillCdMult(float mult) { mSkillCdMult = std::min(mult, 0.5f); }
    int32_t Attack() const override;
    float GetAttackTypeMult(EAttackType type) const override { return mAttackTypeMults.at(size_t(type)); }
    void ChangeAttackTypeMult(EAttackType type, float delta) override { mAttackTypeMults.at(size_t(type)) += delta; }
    void HandleHurt(int32_t& hurt, EAttackType attackType) override;
    void RecoverHp(int32_t& hp) override;
    using UnitData::RecoverHp;
    void RecoverQiValue(float ratio);
    void HandleApplyAttrSkill(ESkillAttrType type, float value);  ///< a passive skill that raises one value for good

    void HandleAttrChange(EAttrType attribute, float value);  ///< tells those who watch it

    PassiveActions* mActions = nullptr;  ///< none for values that a script made

   private:
    void handleHurtByQi(int32_t hurt);
    std::array<float, size_t(EAttackType::End)> mAttackTypeMults{};
};
