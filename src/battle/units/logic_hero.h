#pragma once
#include "battle/passives/passive.h"
#include "battle/skills/hero_skill.h"
#include "battle/units/logic_unit.h"
#include "battle/units/unit_hero_data.h"
#include "platform/coroutine.h"

struct HeroCfgItem;
struct SkillCfgItem;

/// An effect that several buffs show together. Released when the last of them ends.
struct BuffEffectData : Object {
    int32_t mId = 0, mReferCount = 0;  ///< id in `EffectConfig`; number of buffs
    PooledRef<EffectItem> mEffect;
};

/// The player's hero. The player controls the movement; skills start automatically when their cooldown is over.
class LogicHero : public LogicUnit {
   public:
    Ref<UnitRender> mRender;
    std::unique_ptr<UnitHeroData> mHeroData = std::make_unique<UnitHeroData>(&mActions);
    RecordPtr<HeroCfgItem> mCfg;
    PassiveActions mActions;
    std::vector<BattleObjectPtr<PassiveSkillData>> mPassiveSkillLst;  ///< learned passive skills
    /// Rows of learned passive skills, for scripts: those with `issect`; those of the hero's school.
    std::vector<std::shared_ptr<SkillCfgItem>> mSectPassiveSkillLst, mSectSkillLst;
    std::vector<BattleObjectPtr<PositiveSkillData>> mSkillDataLst;  ///< the slots: learned active skills, without the dash
    BattleObjectPtr<PositiveSkillData> mDashSkill;                  ///< started by the player
    UpdateList<HeroSkillBase> mSkillLst;            ///< running casts
    float mSkillCdTime = 0;                         ///< seconds until the next skill may start
    float mChumoAttackMult = 0;                     ///< attack bonus of the next cast
    int64_t mBloodTotalHp = 0;                      ///< HP gained by life steal; the buff that reads it also resets it
    int32_t mDefaultSkillId = 0;                    ///< the skill that the hero has from the start
    bool mCanRecoverQi = true;
    bool mInDash = false;        ///< a dash moves the hero
    float mDashHurtRadio = 1;    ///< factor on damage taken during a dash
    bool mIsFrozen = false;      ///< while a boss dies, the hero neither acts nor takes damage
    int32_t mLastHurtSkill = 0;  ///< id of the skill that hit the hero last; 0 for the poison zone
    std::vector<BuffEffectData> mBuffEffects;
    // Written by passive skills.
    int32_t mResistDeathTimes = 0, mResistEffect = 0;  ///< number of deaths that the hero survives; the effect shown then
    float mResistRecoverHp = 0;                        ///< fraction of the max HP that the hero has then
    // Written by passive skills, read by sword skills.
    bool mNingJian = false, mWenQuZhenYan = false, mWuQuZhenYan = false;
    int32_t mNingJianProb = 0, mNingJianBulletId = 0;
    int32_t mWenQuZhenYanBuffId = 0, mWenQuExtraBuffId = 0, mWuQuZhenYanBuffId = 0, mWuQuExtraBuffId = 0;

    // Life in a battle. `UnitMgr::AddMajor` calls the first four functions in this order.
    void initHeroData(const HeroData& hero);  ///< copies the attributes from the lobby
    void initData(int32_t uid, int32_t resid, Vec3 pos, int32_t op) override;
    void initEquipSkills(const HeroData& hero);  ///< learns the passive skills of equipment, acupoints and relics
    void initInitSkills(const std::vector<int32_t>& skills);  ///< the skills with which the run starts
    void Show() override;
    UpdateResult onUpdate(float dt) override;
    void HandleCollectExp(int32_t exp);
    void HandleDie() override;  ///< plays the death animation, and reports the death to `GameMgr` two seconds later
    void HanleMajorRevive();
    void Release() override;
    void Dispose() override;

    // Input and movement.
    void OpMove(float dx, float dy);
    void OpRotation(float dx, float dy);
    void OpStopRotation();
    void OpStop();
    void StopDash();
    void SetMoveDirect(Vec3 direct) { mMoveDirect = normalise(direct); }
    void Rotation(Vec3 direct) override;
    Vec3 MoveDirect() const { return mMoveDirect; }
    void Move(float length) override;
    void MoveOffset(Vec3 direction, float len, bool checkCollider) override;
    void SetPos(Vec3 pos) override;
    void DragToPos(Vec3 pos);  ///< also moves the camera at once

    // Hits and healing.
    void HandleHited(int32_t& damage, int32_t skillId, EAttackType attackType, DamageNumber number) override;
    void HandleRadioHurt(float ratio, EAttackType attackType, DamageNumber number);  ///< damage as a fraction of the max HP
    void HandleHpLow(int32_t hp);  ///< costs HP as the price of a passive skill, but leaves at least 1
    void AddHp(int32_t hp) override;
    void RecoverHp(int32_t hp) override;
    void AddBloodHp(int32_t hp);
    void AddRadioHp(float ratio) { AddHp(toInt(ratio * static_cast<float>(mData->mMaxHp))); }
    void RecoverRatioHp(float ratio) override { AddRadioHp(ratio); }
    void PlayRecoverHpEffect(HealEffect effect) override;
    void AddBuffEffect(int32_t id) override;
    void RemoveBuffEffect(int32_t id) override;
    bool IsHpLow() const { return !Die() && static_cast<float>(mData->HP()) <= 0.2f * static_cast<float>(mData->mMaxHp); }

    // Skills.
    void AddSkill(int32_t id);                    ///< throws if a row is missing
    bool SwitchSkill(int32_t id, int32_t oldId);  ///< replaces a skill; returns false if the new one was not learned
    void RemoveSkill(int32_t id);
    void ClearSkills();                           ///< keeps the dash
    /// Null if there is no class for its type.
    PositiveSkillData* createPositiveSkillData(const std::shared_ptr<PositiveSkillCfgItem>& cfg);
    PassiveSkillData* createPassiveSkillData(const std::shared_ptr<PassiveSkillCfgItem>& cfg);
    PositiveSkillData* GetSkill(int32_t id) const;
    PositiveSkillData* findSlot(int32_t id) const;            ///< like `GetSkill`, but also finds the dash
    PositiveSkillData* GetSkillByIndex(int32_t index) const;  ///< null if the index is out of range
    PassiveSkillData* GetPassiveData(int32_t id) const;
    int32_t GetPassiveLv(int32_t id) const;  ///< how often the hero has learned it
    bool CheckCanUseSkillByIndex(int32_t index, bool checkCurSkill) const;  ///< with `checkCurSkill`, false during a cast
    bool CheckInUseSkillByIndex(int32_t index) const;
    void UseSkill(int32_t index);  ///< ignores the cooldown
    void UseDashSkill();
    void ChangeCdMult(EAttackType attackType, float mult);  ///< speed of the cooldowns; `Common` changes all skills
    /// Shortens the cooldowns of up to `count` skills by `cd` seconds.
    void LessSkillCd(float cd, int32_t count, EAttackType attackType);
    /// Starts a cast that belongs to no slot, for passive skills, dashes and pickups. The caller configures the cast afterwards.
    /// Null if the row is missing.
    template <std::derived_from<HeroSkillBase> T>
    T* CreateSkill(int32_t id) {
        return static_cast<T*>(startCast(BattleObjectPtr<HeroSkillBase>(new T), id));
    }
    HeroSkillBase* CreateSkill(int32_t id);  ///< chooses the class by the type in the row

    // Targets of skills: a boss during a boss fight, otherwise monsters near the hero, otherwise any. `index` 0 is the nearest.
    LogicMonster* GetRandomEnemey() const;
    LogicMonster* GetNearestEnemy(int32_t index) const;
    Vec3 RandomEnemyPos() const { return aimPos(GetRandomEnemey()); }
    Vec3 GetNearestEnemyPos(int32_t index) const { return aimPos(GetNearestEnemy(index)); }

    bool CanLogic() const override { return mCanLogic && !mIsFrozen; }
    bool Invincilbe() const override { return mInvincible || mIsFrozen; }
    UnitRender* Render() const override;
    EMapType MapType() const override { return EMapType::Hero; }
    void onAwake() override;

   protected:
    void handleDash() override {}  // the dash skill moves the hero, the animation does not
    void onBuffsChanged() override;

   private:
    HeroSkillBase* startCast(BattleObjectPtr<HeroSkillBase> cast, int32_t id);
    void initSkills();
    void removeAllSkills();
    std::shared_ptr<SkillCfgItem> learnSkill(int32_t id);
    bool tryLearnSkill(int32_t id);
    void updateSkill(float dt);
    void startUse(PositiveSkillData& slot);
    Coroutine castAfterDelay(Ref<PositiveSkillData> slot);
    void applyDamage(int32_t& damage, int32_t skillId, EAttackType attackType, DamageNumber number);
    void resistDeath();
    void calacDir();
    Coroutine reportDeathLater();
    void endDeath();
    void updateTurn(float dt);
    template <class Choose>
    LogicMonster* chooseEnemy(Choose choose) const;
    Vec3 aimPos(const LogicMonster* monster) const;
    Ref<Object> mDeathReport;  ///< the coroutine that reports the death to `GameMgr`
    Vec3 mMoveDirect, mOpDirect;              ///< where the hero walks; where the player wants the hero to look
    float mOpRotateTime = 0.3f;               ///< seconds for which the hero still turns there
    float mAddHpTime = 0;                     ///< seconds until the small healing effect may appear again
    bool mInOp = false, mInOpDirect = false;  ///< whether the player moves the hero; turns the hero
    bool mSendDied = false;                   ///< the death was handled
};
