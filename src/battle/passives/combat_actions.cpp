// Passive skills that react to kills, hits and damage taken.
#include "battle/buffs/hurt_buffs.h"
#include "battle/passives/cooldown.h"
#include "battle/passives/passive_binding.h"
#include "battle/skills/triggered_skills.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"

namespace {
using enum EPassiveSkillType;
/// Returns true with a probability of `percent`. Unlike with `rollPercent`, 0 never succeeds.
bool rollProbability(int32_t percent) { return Utils::Range(100) < static_cast<float>(percent); }

// ------------------------------------------------------------------ after kills

void addAttack(LogicHero& hero, float mult) { hero.mData->AddAttack(mult); }
void heal(LogicHero& hero, float ratio) { hero.RecoverRatioHp(ratio); }
void recoverQi(LogicHero& hero, float ratio) { hero.mHeroData->RecoverQiValue(ratio); }

/// Gives a reward for every N destroyed pots.
template <auto Reward>
struct KillPotAction : PassiveAction {
    int32_t mCount = 0;
    void onKill(EAttackType, Vec3, LogicMonster& monster) override {
        if (!monster.mCfg->pot || ++mCount < intValue(0) || intValue(0) < 1) return;
        mCount = 0;
        if (!mUnit->Die()) Reward(*mUnit, value(1));
    }
};
PassiveBinding<KillPotAction<addAttack>> killPot(PassiveKillPotAddAttack, LevelUp::Replace, "KillPotAttackAction",
                                                 {"mPerCount", "mRatio"}, {FIELDS(KillPotAction<addAttack>, mCount)});
PassiveBinding<KillPotAction<heal>> killPotHp(PassiveKillPotRecoverHp, "KillPotRecoverHpAction", {"mPerCount", "mRatio"},
                                              {FIELDS(KillPotAction<heal>, mCount)});

template <auto Reward>
struct KillEliteAction : PassiveAction {
    void onKill(EAttackType, Vec3, LogicMonster& monster) override {
        if (monster.mCfg->elite && !mUnit->Die()) Reward(*mUnit, value(0));
    }
};
PassiveBinding<KillEliteAction<addAttack>> killElite(
    PassiveKillEliteAddAttack, LevelUp::Replace, "KillEliteAddAttackAction", {"mAddValue"});
PassiveBinding<KillEliteAction<heal>> killEliteHp(
    PassiveKillEliteRestoreHp, LevelUp::Replace, "KillEliteRestoreHp", {"mAddValue"});
PassiveBinding<KillEliteAction<recoverQi>> killEliteQi(
    PassiveKillEliteRestoreQi, LevelUp::Replace, "KillEliteRestoreQi", {"mAddValue"});

/// Gives a reward for every N kills. If the hero is dead, the reward follows with the first kill after the revival.
template <auto Reward>
struct KillMonstersAction : PassiveAction {
    int32_t mCount = 0;
    void onKill(EAttackType, Vec3, LogicMonster&) override {
        if (++mCount < intValue(0) || mUnit->Die()) return;
        mCount = 0;
        Reward(*mUnit, value(1));
    }
};
PassiveBinding<KillMonstersAction<heal>> killHp(PassiveKillMonsterRestoreHp, LevelUp::Replace, "KillMonstersRestoreHp",
                                                {"mPerValue", "mAddValue"}, {FIELDS(KillMonstersAction<heal>, mCount)});
PassiveBinding<KillMonstersAction<recoverQi>> killQi(PassiveKillMonsterRestoreQi, LevelUp::Replace, "KillMonsterRestoreQi",
                                                     {"mPerValue", "mAddValue"}, {FIELDS(KillMonstersAction<recoverQi>, mCount)});

/// Gives a reward for every N counted events. Events beyond N count for the next reward.
struct CountingAction : PassiveAction {
    int32_t mTimes = 0;
    void countOne(bool canReward = true) {
        if (++mTimes < intValue(0) || !canReward) return;
        mTimes -= std::max(intValue(0), 0);
        reward();
    }
    virtual void reward() { giveBuff(intValue(1)); }
    void giveBuff(int32_t buff) const {
        if (!mUnit->Die()) mUnit->AddBuff(buff);
    }
};
BattleClassBinding<CountingAction, PassiveAction> counting("CountingAction", {FIELDS(CountingAction, mTimes)});

struct KillBuffAction : CountingAction {
    void onKill(EAttackType, Vec3, LogicMonster&) override { countOne(); }
};
PassiveBinding<KillBuffAction, CountingAction> killBuff(
    PassiveEquipKillBuff, "EquipKillBuffAction", {"mMaxTimes", buffId("mBuffId")});
struct JiShuZhuiShaAction : KillBuffAction {};
PassiveBinding<JiShuZhuiShaAction, CountingAction> pursuit(
    PassiveJishuZhuiSha, "JiShuZhuiShaAction", {"mPerMaxCount", buffId("mBuffId")}, {{"mPerCount", &JiShuZhuiShaAction::mTimes}});

struct KillEliteBuffAction : CountingAction {
    void onKill(EAttackType, Vec3, LogicMonster& monster) override {
        if (monster.mCfg->elite) countOne();
    }
};
PassiveBinding<KillEliteBuffAction, CountingAction> killEliteBuff(
    PassiveEquipKillEliteBuff, "EquipKillEliteBuffAction", {"mMaxTimes", buffId("mBuffId")});

/// Increases the damage of swords for every N kills, up to a maximum.
struct JianYiTongXuanAction : CountingAction {
    float mValue = 0;
    void onKill(EAttackType, Vec3, LogicMonster&) override { countOne(mValue < value(2)); }
    void reward() override {
        mValue += value(1);
        mUnit->mData->ChangeAttackTypeMult(EAttackType::Sword, value(1));
    }
};
PassiveBinding<JianYiTongXuanAction, CountingAction> jianYi(
    PassiveJianYiTongXuan, "JianYiTongXuanAction", {"mPerMaxCount", "mMultAttackValue", "mMaxValue"},
    {{"mPerCount", &JianYiTongXuanAction::mTimes}, FIELDS(JianYiTongXuanAction, mValue)});

/// May shorten the cooldown of a thunder skill, or of several.
struct YuHuMingAction : PassiveAction {
    void onKill(EAttackType, Vec3, LogicMonster&) override {
        if (!rollProbability(intValue(0))) return;
        const bool isLucky = intValue(2) >= 2 && rollProbability(intValue(3));
        mUnit->LessSkillCd(value(1), isLucky ? intValue(2) : 1, EAttackType::Thunder);
    }
};
PassiveBinding<YuHuMingAction> yuHuMing(PassiveYuHuMing, "YuHuMingAction", {"mRatio", "mLessCd", "mMultCount", "mMultRatio"});

/// May fire a bullet where thunder killed a monster.
struct ChuMoShenLeiAction : PassiveAction {
    void onKill(EAttackType attackType, Vec3 pos, LogicMonster&) override {
        if (attackType != EAttackType::Thunder || !rollProbability(intValue(0)) || mUnit->Die()) return;
        fire(attackStatsOf(*mUnit), intValue(1), {.pos = pos, .dir = Up});
    }
};
PassiveBinding<ChuMoShenLeiAction> chuMo(
    PassiveChuMoShenLei, "ChuMoShenLeiAction", {"mRatio", bulletId(nullptr)},
    {{"mBulletCfg", property(+[](PassiveAction& self) { return bulletRow(self.intValue(1)); })}});

// ------------------------------------------------------------------ after hits

struct HurtEliteBuffAction : CountingAction {
    void onEliteHit(EAttackType, LogicMonster&, int32_t, int32_t) override { countOne(); }
};
PassiveBinding<HurtEliteBuffAction, CountingAction> hurtEliteBuff(
    PassiveEquipBaoShang, "EquipBaoShangAction", {"mMaxTimes", buffId("mBuffId")});

/// Adds a buff after N hits on elites and bosses, with a cooldown.
struct EquipHurtEliteBossBuffAction : CountingAction {
    float mTime = 0;
    Vec3 mPos;  ///< position of the last monster that was hit
    void onUpdate(float dt) override { countDown(mTime, dt); }
    void onHit(EAttackType, LogicMonster& monster, int32_t, int32_t) override {
        if (!monster.mCfg->boss && !monster.mCfg->elite) return;
        mPos = monster.Pos();
        countOne(mTime <= 0);
    }
    void reward() override {
        mTime = value(1);
        giveBuff(intValue(2));
    }
};
PassiveBinding<EquipHurtEliteBossBuffAction, CountingAction> eliteBuff(
    PassiveEquipHurtEliteBossBuff, "EquipHurtEliteBossBuffAction", {"mMaxTimes", "mCdTime", buffId("mBuffId")},
    {FIELDS(EquipHurtEliteBossBuffAction, mTime)});

/// Casts a skill at the monster instead of adding a buff.
struct EquipHurtEliteBossSkillAction : EquipHurtEliteBossBuffAction {
    void onBegin() override { mTime = value(1); }
    void reward() override {
        mTime = value(1);
        auto* const cast = mUnit->CreateSkill<Skill_TianHuoYin>(intValue(2));
        if (!cast) return;
        cast->SetTargetPos(mPos);
        if (intValue(3) > 0) cast->mCrit = intValue(3);
    }
};
PassiveBinding<EquipHurtEliteBossSkillAction, CountingAction> eliteSkill(
    PassiveEquipHurtEliteBossSkill, "EquipHurtEliteBossSkillAction", {"mMaxTimes", "mCdTime", "mSkillId", "mCrit"},
    {FIELDS(EquipHurtEliteBossSkillAction, mTime)});

/// Before a hit, reduces the HP of an elite or a boss to `1 - value(0)` of the maximum, if they are higher.
struct EquipHurtEliteBossExtraHurtAction : PassiveAction {
    void onEliteHit(EAttackType, LogicMonster& monster, int32_t, int32_t) override {
        const float left = (1 - value(0)) * static_cast<float>(monster.mData->mMaxHp);
        const auto hp = static_cast<float>(monster.mData->HP());
        if (left >= hp) return;
        monster.ShowHitNum(toInt(hp - left), DamageNumber::Critical);
        monster.mData->SetHP(toInt(left));
    }
};
PassiveBinding<EquipHurtEliteBossExtraHurtAction> eliteHurt(
    PassiveEquipHurtEliteBossExtraHurt, "EquipHurtEliteBossExtraHurtAction", {nullptr},
    {{"mRemineRatio", property(+[](PassiveAction& self) { return 1 - self.value(0); },
                               +[](PassiveAction& self, float ratio) { self.setValue(0, 1 - ratio); })}});

/// May kill an elite with any hit.
struct RatioKillEliteAction : PassiveAction {
    void onHit(EAttackType, LogicMonster& monster, int32_t, int32_t) override {
        if (monster.mCfg->elite && Utils::Range(100) <= static_cast<float>(intValue(0))) monster.SetDie(true);
    }
};
PassiveBinding<RatioKillEliteAction> endElite(PassiveRatioKillElite, "RatioKillEliteAction", {"mRatio"});

/// Kills a boss whose HP are at most the fraction `value(0)` of the maximum.
struct MonsterFiverPercentDieAction : PassiveAction {
    void onHit(EAttackType, LogicMonster& monster, int32_t, int32_t) override {
        const auto& data = monster.mData;
        if (monster.IsBoss() && value(0) * static_cast<float>(data->mMaxHp) >= static_cast<float>(data->HP())) data->SetHP(0);
    }
};
PassiveBinding<MonsterFiverPercentDieAction> endBoss(PassiveFivePercentKillBoss, "MonsterFiverPercentDieAction", {"mRatio"});

/// May add a buff to a monster that is hit.
struct HitBuffAction : PassiveAction {
    void onHit(EAttackType attackType, LogicMonster& monster, int32_t, int32_t skillId) override {
        if (!appliesTo(attackType) || !rollProbability(intValue(0))) return;
        if (BuffBase* const buff = monster.AddBuff(intValue(1))) onBuffAdded(*buff, skillId);
    }
    virtual bool appliesTo(EAttackType) const { return true; }
    virtual void onBuffAdded(BuffBase&, int32_t) const {}
};
PassiveBinding<HitBuffAction> dianXia(PassiveDianXiaLeiJing, "DianXiaLeiJingAction", {"mRatio", buffId("mBuffId")});

/// Adds a buff to monsters hit by ice. The skill that hit is credited with the damage of the buff.
struct ChiGuShuangHanAction : HitBuffAction {
    bool appliesTo(EAttackType attackType) const override { return attackType == EAttackType::Ice; }
    void onBuffAdded(BuffBase& buff, int32_t skillId) const override { buff.mSkillId = skillId; }
};
PassiveBinding<ChiGuShuangHanAction> chiGu(PassiveChiGuShuangHan, "ChiGuShuangHanAction", {"mRatio", buffId("mBuffId")});

/// Paralyses the monster, with another buff to follow.
struct TianShengPoDanAction : HitBuffAction {
    void onBuffAdded(BuffBase& buff, int32_t) const override {
        if (auto* const paralysis = dynamic_cast<Buff_MaBi*>(&buff)) paralysis->mOverBuffId = intValue(2);
    }
};
PassiveBinding<TianShengPoDanAction> poDan(
    PassiveTianShengPoDan, "TianShengPoDanAction", {"mRatio", buffId("mBuffId"), buffId("mOverBuffId")});

// ------------------------------------------------------------------ before the hero takes damage

/// Adds a buff before the damage, with a cooldown.
struct HeroHurtHuDunAction : PassiveAction {
    double mTime = 0;  ///< the loop time at which the action is ready again
    void onHurt(int32_t&) override {
        if (tryStartCooldown(mTime, value(1))) mUnit->AddBuff(intValue(0));
    }
};
PassiveBinding<HeroHurtHuDunAction> hurtShield(
    PassiveHurtHuDunAction, "HeroHurtHuDunAction", {buffId("mBuffId"), "mCd"}, {FIELDS(HeroHurtHuDunAction, mTime)});

/// Blocks the first hit that takes at least the fraction `value(0)` of the max HP, once per battle.
struct HeroTenPercentHurtHuDunAction : PassiveAction {
    bool mOnce = true;
    void onHurt(int32_t& damage) override {
        if (!mOnce || static_cast<float>(mUnit->mHeroData->mCurMaxHp) > static_cast<float>(damage) / value(0)) return;
        mOnce = false;
        damage = 0;
        mUnit->AddBuff(intValue(1));
    }
};
PassiveBinding<HeroTenPercentHurtHuDunAction> noHurt(
    PassiveTenPercentNoHurt, "HeroTenPercentHurtHuDunAction", {nullptr, buffId("mBuffId")},
    {FIELDS(HeroTenPercentHurtHuDunAction, mOnce),
     {"mRatio", property(+[](PassiveAction& self) { return 1 / self.value(0); },
                         +[](PassiveAction& self, float ratio) { self.setValue(0, 1 / ratio); })}});
}  // namespace
