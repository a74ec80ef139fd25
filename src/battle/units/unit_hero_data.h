#pragma once
#include "battle/units/unit_data.h"

class HeroData;
class PassiveActions;

/// Attributes of the hero. Adds qi, which takes damage before the HP do, and notifies passive skills of changed values.
class UnitHeroData : public UnitData {
   public:
    float mMaxHpMult = 1, mExtraAttack = 0, mRecoverMult = 1, mPickUpRangeMult = 1;
    float mSkillCdMult = 0;  ///< fraction by which cooldowns are shorter
    int64_t mCurMaxHp = 0;   ///< max HP in this run: `mMaxHp`, which comes from the lobby, times `mMaxHpMult`
    int64_t mBaseQiHp = 1, mMaxQiHp = 1, mQiHp = 1;
    int32_t mDashTimes = 1;                ///< number of charges of the dash
    float mQiCd = 0, mMaxQiCd = 10;        ///< seconds until qi recovers; the value after a hit
    float mQiInterval = 0;                 ///< seconds until the next recovery of qi, once a second
    float mBaseQiSpeed = 0, mQiSpeed = 0;  ///< fraction of the max qi that recovers each time
    bool mRecoverQiNoHurt = false;         ///< hits do not delay the recovery of qi
    bool mNoHurt = false;                  ///< the hit that uses up the qi does not cost HP
    /// Totals of the run. `mQiDamageNum` is the damage of hits on the shield, `mHpDamageNum` that of hits while the qi was empty.
    int64_t mQiDamageNum = 0, mHpDamageNum = 0, mQiRecoverNum = 0, mHpRecoverNum = 0;

    // By skill id, only for scripts.
    OrderedMap<int32_t, int32_t> mSkillMultProbDict;
    OrderedMap<int32_t, float> mSkillMultAttackDict, mSkillMultCritDict;

    int32_t mExp = 0, mNextExp = 1, mReviveTimes = 0;
    float mExpCollectMult = 1, mReviveInvincibleTime = 0, mQiSpeedMult = 1;

    explicit UnitHeroData(PassiveActions* actions = nullptr) : mActions(actions) {
        mIsMajor = true;
        mAttackTypeMults.fill(1);
    }
    void initHeroData(const HeroData& hero);  ///< copies the attributes from the lobby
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

    PassiveActions* mActions;  ///< null for data created by a script

   private:
    void handleHurtByQi(int32_t damage);
    std::array<float, size_t(EAttackType::End)> mAttackTypeMults{};
};
