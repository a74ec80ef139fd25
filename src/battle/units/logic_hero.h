#pragma once
#include "battle/passives/passive.h"
#include "battle/skills/hero_skill.h"
#include "battle/units/logic_unit.h"
#include "platform/coroutine.h"

struct HeroCfgItem;
struct SkillCfgItem;

/// The player's hero: he walks where the player wants, and his skills fire by themselves as soon as they are ready.
class LogicHero : public LogicUnit {
   public:
    Ref<UnitRender> mRender;
    std::unique_ptr<UnitHeroData> mHeroData = std::make_unique<UnitHeroData>();
    RecordPtr<HeroCfgItem> mCfg;
    PassiveActions mActions;
    std::vector<BattleObjectPtr<PassiveSkillData>> mPassiveSkillLst;
    std::vector<std::shared_ptr<SkillCfgItem>> mSectPassiveSkillLst, mSectSkillLst;  ///< those shown in the school's list; those of his own school
    std::vector<BattleObjectPtr<PositiveSkillData>> mSkillDataLst;
    BattleObjectPtr<PositiveSkillData> mDashSkill;  ///< fires when the player wants
    UpdateList<HeroSkillBase> mSkillLst;
    float mSkillCdTime = 0;      ///< no skill fires before this is over
    float mChumoAttackMult = 0;  ///< for the next cast alone
    int64_t mBloodTotalHp = 0;   ///< healed by what he struck, since somebody began to count
    int32_t mDefaultSkillId = 0;
    bool mCanRecoverQi = true;
    bool mInDash = false;      ///< a dash moves him
    float mDashHurtRadio = 1;  ///< how much of a hit he takes meanwhile
    int32_t mLastHurtSkill = 0;  ///< what wounded him last; 0 for the poisoned ground
    // Written by passive skills.
    int32_t mResistDeathTimes = 0, mResistEffect = 0;  ///< so often he rises at once instead of dying
    float mResistRecoverHp = 0;                        ///< with this share of his hit points
    // The same, read by the swords.
    bool mNingJian = false, mWenQuZhenYan = false, mWuQuZhenYan = false;
    int32_t mNingJianProb = 0, mNingJianBulletId = 0;
    int32_t mWenQuZhenYanBuffId = 0, mWenQuExtraBuffId = 0, mWuQuZhenYanBuffId = 0, mWuQuExtraBuffId = 0;

    void initData(int32_t uid, int32_t resid, Vec3 pos, int32_t op) override;
    UpdateResult onUpdate(float dt) override;
    void Release() override;
    void Dispose() override;

    // A life from the lobby's hero to his end, and beyond it.
    void initHeroData(const HeroData& hero);
    void initEquipSkills(const HeroData& hero);
    void initInitSkills(const std::vector<int32_t>& skills);  ///< what the run begins with
    void Show() override;
    void HandleCollectExp(int32_t exp);
    void HandleDie() override;
    void HanleMajorRevive();

    void OpMove(float dx, float dy);
    void OpRotation(float dx, float dy);
    void OpStopRotation();
    void OpStop();
    void StopDash();
    void SetMoveDirect(Vec3 direct) { mMoveDirect = normalise(direct); }
    void Rotation(Vec3 direct) override;
    Vec3 MoveDirect() const { return mMoveDirect; }
    void Move(float length) override;
    void MoveOffset(Vec3 offset, float len, bool checkCollider) override;
    void SetPos(Vec3 pos) override;
    void DragToPos(Vec3 pos);  ///< with the camera

    void HandleHited(int32_t& hurt, int32_t skillId, EAttackType attackType, DamageNumber number) override;
    void HandleRadioHurt(float ratio, EAttackType attackType, DamageNumber number);  ///< a share of his hit points
    void HandleHpLow(int32_t hp);  ///< the price of some passive skills; it leaves him at least 1
    void AddHp(int32_t hp) override;
    void RecoverHp(int32_t hp) override;
    void AddBloodHp(int32_t hp);
    void AddRadioHp(float ratio) { AddHp(toInt(ratio * static_cast<float>(mData->mMaxHp))); }
    void RecoverRatioHp(float ratio) override { AddRadioHp(ratio); }
    void PlayRecoverHpEffect(HealEffect kind) override;
    void AddBuffEffect(int32_t id) override;
    void RemoveBuffEffect(int32_t id) override;
    bool IsHpLow() const { return !Die() && static_cast<float>(mData->HP()) <= 0.2f * static_cast<float>(mData->mMaxHp); }

    // Skills.
    void AddSkill(int32_t id);  ///< a missing row is an error
    bool SwitchSkill(int32_t id, int32_t oldId);  ///< gives up the old one; says whether he got the new one
    void RemoveSkill(int32_t id);
    void ClearSkills();
    PositiveSkillData* createPositiveSkillData(const std::shared_ptr<PositiveSkillCfgItem>& cfg);  ///< null for a kind without a class
    PassiveSkillData* createPassiveSkillData(const std::shared_ptr<PassiveSkillCfgItem>& cfg);
    PositiveSkillData* GetSkill(int32_t id) const;
    PositiveSkillData* findSlot(int32_t id) const;              ///< the same, or the dash
    PositiveSkillData* GetSkillByIndex(int32_t index) const;  ///< by its place, null beyond the last
    PassiveSkillData* GetPassiveData(int32_t id) const;
    int32_t GetPassiveLv(int32_t id) const;  ///< how often he holds it
    bool CheckCanUseSkillByIndex(int32_t index, bool checkCurSkill) const;
    bool CheckInUseSkillByIndex(int32_t index) const;
    void UseSkill(int32_t index);  ///< fires it at once, ready or not
    void UseDashSkill();
    void ChangeCdMult(EAttackType school, float mult);                 ///< how fast cooldowns run; `Common` means all schools
    void LessSkillCd(float cd, int32_t count, EAttackType school);     ///< shortens those of some skills of a school
    /// A cast beside his own: skills that come from passive skills, from a dash and from what lies on the map. It is under way
    /// when its maker sets it up further; null without such a row.
    template <std::derived_from<HeroSkillBase> T>
    T* CreateSkill(int32_t id) {
        return static_cast<T*>(startCast(BattleObjectPtr<HeroSkillBase>(new T), id));
    }

    HeroSkillBase* CreateSkill(int32_t id);  ///< of the row's kind, which has no slot

    // Whom his skills aim at.
    LogicMonster* GetRandomEnemey() const;
    LogicMonster* GetNearestEnemy(int32_t index) const;
    Vec3 RandomEnemyPos() const { return aimPos(GetRandomEnemey()); }
    Vec3 GetNearestEnemyPos(int32_t index) const { return aimPos(GetNearestEnemy(index)); }

    UnitRender* Render() const override;
    EMapType MapType() const override { return EMapType::Hero; }
    void onAwake() override;

   protected:
    void handleDash() override {}  // his dash moves him, the motion only shows it
    void onBuffsChanged() override;

   private:
    HeroSkillBase* startCast(BattleObjectPtr<HeroSkillBase> cast, int32_t id);
    void initSkills();
    std::shared_ptr<SkillCfgItem> learnSkill(int32_t id);
    bool tryLearnSkill(int32_t id);
    void updateSkill(float dt);
    void startUse(PositiveSkillData& slot);
    Coroutine castAfterDelay(Ref<PositiveSkillData> slot);
    void applyDamage(int32_t& hurt, int32_t skillId, EAttackType attackType, DamageNumber number);
    void resistDeath();
    void calacDir();
    Coroutine reportDeathLater();
    void updateTurn(float dt);
    template <class Choose>
    LogicMonster* chooseEnemy(Choose choose) const;
    Vec3 aimPos(const LogicMonster* monster) const;
    /// Buffs with the same effect share it; it goes with the last of them.
    struct BuffEffectData {
        int32_t mId = 0, mReferCount = 0;
        PooledRef<EffectItem> mEffect;
    };
    std::vector<BuffEffectData> mBuffEffects;
    Vec3 mMoveDirect, mOpDirect;
    float mOpRotateTime = 0.3f, mAddHpTime = 0;
    bool mInOp = false, mInOpDirect = false, mSendDied = false;
};
