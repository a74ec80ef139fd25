// Passive skills that answer to the fighting: kills, hits, and what the hero has to take.
#include "battle/buffs/hurt_buffs.h"
#include "battle/passives/cooldown.h"
#include "battle/passives/types.h"
#include "battle/passives/passive.h"
#include "battle/skills/triggered_skills.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"

namespace {
using enum EPassiveSkillType;
bool rollProbability(int32_t percent) { return Utils::Range(100) < static_cast<float>(percent); }

// ------------------------------------------------------------------ kills

void addAttack(LogicHero& hero, float mult) { hero.mData->AddAttack(mult); }
void heal(LogicHero& hero, float ratio) { hero.RecoverRatioHp(ratio); }
void recoverQi(LogicHero& hero, float ratio) { hero.mHeroData->RecoverQiValue(ratio); }

/// For every so many pots.
template <auto Reward>
struct KillPotAction : PassiveAction {
    int32_t mCount = 0;
    void onKill(EAttackType, Vec3, LogicMonster& monster) override {
        if (!monster.mCfg->pot || ++mCount < count(0) || count(0) < 1) return;
        mCount = 0;
        if (!mUnit->Die()) Reward(*mUnit, value(1));
    }
};
PassiveBinding<KillPotAction<addAttack>> killPot(PassiveKillPotAddAttack, Upgrade::InPlace);
PassiveBinding<KillPotAction<heal>> killPotHp(PassiveKillPotRecoverHp);

template <auto Reward>
struct KillEliteAction : PassiveAction {
    void onKill(EAttackType, Vec3, LogicMonster& monster) override {
        if (monster.mCfg->elite && !mUnit->Die()) Reward(*mUnit, value(0));
    }
};
PassiveBinding<KillEliteAction<addAttack>> killElite(PassiveKillEliteAddAttack, Upgrade::InPlace);
PassiveBinding<KillEliteAction<heal>> killEliteHp(PassiveKillEliteRestoreHp, Upgrade::InPlace);
PassiveBinding<KillEliteAction<recoverQi>> killEliteQi(PassiveKillEliteRestoreQi, Upgrade::InPlace);

/// For so many kills. What he would get while he is dead waits until he lives again.
template <auto Reward>
struct KillMonstersAction : PassiveAction {
    int32_t mCount = 0;
    void onKill(EAttackType, Vec3, LogicMonster&) override {
        if (++mCount < count(0) || mUnit->Die()) return;
        mCount = 0;
        Reward(*mUnit, value(1));
    }
};
PassiveBinding<KillMonstersAction<heal>> killHp(PassiveKillMonsterRestoreHp, Upgrade::InPlace);
PassiveBinding<KillMonstersAction<recoverQi>> killQi(PassiveKillMonsterRestoreQi, Upgrade::InPlace);

/// Something for every so many of what it counts. What comes meanwhile counts for the next time.
struct CountingAction : PassiveAction {
    int32_t mTimes = 0;
    void countOne(bool isReady = true) {
        if (++mTimes < count(0) || !isReady) return;
        mTimes -= std::max(count(0), 0);
        reward();
    }
    virtual void reward() { giveBuff(count(1)); }
    void giveBuff(int32_t buff) const {
        if (!mUnit->Die()) mUnit->AddBuff(buff);
    }
};
struct KillBuffAction : CountingAction {
    void onKill(EAttackType, Vec3, LogicMonster&) override { countOne(); }
};
PassiveBinding<KillBuffAction> killBuff(PassiveEquipKillBuff, {buffIdAt(1)});
PassiveBinding<KillBuffAction> pursuit(PassiveJishuZhuiSha, {buffIdAt(1)});

struct KillEliteBuffAction : CountingAction {
    void onKill(EAttackType, Vec3, LogicMonster& monster) override {
        if (monster.mCfg->elite) countOne();
    }
};
PassiveBinding<KillEliteBuffAction> killEliteBuff(PassiveEquipKillEliteBuff, {buffIdAt(1)});

/// Every so many kills make the swords stronger, up to a point.
struct JianYiTongXuanAction : CountingAction {
    float mValue = 0;
    void onKill(EAttackType, Vec3, LogicMonster&) override { countOne(mValue < value(2)); }
    void reward() override {
        mValue += value(1);
        mUnit->mData->ChangeAttackTypeMult(EAttackType::Sword, value(1));
    }
};
PassiveBinding<JianYiTongXuanAction> jianYi(PassiveJianYiTongXuan);

/// One thunder skill is ready earlier, and with luck several.
struct YuHuMingAction : PassiveAction {
    void onKill(EAttackType, Vec3, LogicMonster&) override {
        if (!rollProbability(count(0))) return;
        const bool isLucky = count(2) >= 2 && rollProbability(count(3));
        mUnit->LessSkillCd(value(1), isLucky ? count(2) : 1, EAttackType::Thunder);
    }
};
PassiveBinding<YuHuMingAction> yuHuMing(PassiveYuHuMing);

/// Thunder strikes again where it killed.
struct ChuMoShenLeiAction : PassiveAction {
    void onKill(EAttackType school, Vec3 pos, LogicMonster&) override {
        if (school != EAttackType::Thunder || !rollProbability(count(0)) || mUnit->Die()) return;
        fire(attackStatsOf(*mUnit), count(1), {.pos = pos, .dir = Up});
    }
};
PassiveBinding<ChuMoShenLeiAction> chuMo(PassiveChuMoShenLei, {bulletIdAt(1)});

// ------------------------------------------------------------------ hits

struct HurtEliteBuffAction : CountingAction {
    void onEliteHit(EAttackType, LogicMonster&, int32_t, int32_t) override { countOne(); }
};
PassiveBinding<HurtEliteBuffAction> hurtEliteBuff(PassiveEquipBaoShang, {buffIdAt(1)});

/// For so many hits on elites and bosses, though not too often.
struct EquipHurtEliteBossBuffAction : CountingAction {
    float mTime = 0;
    Vec3 mPos;  // of who was hit
    void onUpdate(float dt) override { mTime -= dt; }
    void onHit(EAttackType, LogicMonster& monster, int32_t, int32_t) override {
        if (!monster.mCfg->boss && !monster.mCfg->elite) return;
        mPos = monster.Pos();
        countOne(mTime <= 0);
    }
    void reward() override {
        mTime = value(1);
        giveBuff(count(2));
    }
};
PassiveBinding<EquipHurtEliteBossBuffAction> eliteBuff(PassiveEquipHurtEliteBossBuff, {buffIdAt(2)});

struct EquipHurtEliteBossSkillAction : EquipHurtEliteBossBuffAction {
    void onBegin() override { mTime = value(1); }
    void reward() override {
        mTime = value(1);
        auto* const fire = mUnit->CreateSkill<Skill_TianHuoYin>(count(2));
        if (!fire) return;
        fire->SetTargetPos(mPos);
        if (count(3) > 0) fire->mCrit = count(3);
    }
};
PassiveBinding<EquipHurtEliteBossSkillAction> eliteSkill(PassiveEquipHurtEliteBossSkill);

/// The first hit on an elite or a boss takes a share of all its health.
struct EquipHurtEliteBossExtraHurtAction : PassiveAction {
    void onEliteHit(EAttackType, LogicMonster& monster, int32_t, int32_t) override {
        const float left = (1 - value(0)) * static_cast<float>(monster.mData->mMaxHp);
        const auto hp = static_cast<float>(monster.mData->HP());
        if (left >= hp) return;
        monster.ShowHitNum(toInt(hp - left), DamageNumber::Critical);
        monster.mData->SetHP(toInt(left));
    }
};
PassiveBinding<EquipHurtEliteBossExtraHurtAction> eliteHurt(PassiveEquipHurtEliteBossExtraHurt);

/// May end an elite with any hit.
struct RatioKillEliteAction : PassiveAction {
    void onHit(EAttackType, LogicMonster& monster, int32_t, int32_t) override {
        if (monster.mCfg->elite && Utils::Range(100) <= static_cast<float>(count(0))) monster.SetDie(true);
    }
};
PassiveBinding<RatioKillEliteAction> endElite(PassiveRatioKillElite);

/// Ends a boss who has no more than a share of its health.
struct MonsterFiverPercentDieAction : PassiveAction {
    void onHit(EAttackType, LogicMonster& monster, int32_t, int32_t) override {
        UnitData& data = *monster.mData;
        if (monster.IsBoss() && value(0) * static_cast<float>(data.mMaxHp) >= static_cast<float>(data.HP())) data.SetHP(0);
    }
};
PassiveBinding<MonsterFiverPercentDieAction> endBoss(PassiveFivePercentKillBoss);

/// May give a buff to whoever is hit.
struct HitBuffAction : PassiveAction {
    void onHit(EAttackType school, LogicMonster& monster, int32_t, int32_t skillId) override {
        if (!appliesTo(school) || !rollProbability(count(0))) return;
        if (BuffBase* const buff = monster.AddBuff(count(1))) onBuffAdded(*buff, skillId);
    }
    virtual bool appliesTo(EAttackType) const { return true; }
    virtual void onBuffAdded(BuffBase&, int32_t) const {}
};
PassiveBinding<HitBuffAction> dianXia(PassiveDianXiaLeiJing, {buffIdAt(1)});

/// Its frost counts for the skill that brought it.
struct ChiGuShuangHanAction : HitBuffAction {
    bool appliesTo(EAttackType school) const override { return school == EAttackType::Ice; }
    void onBuffAdded(BuffBase& buff, int32_t skillId) const override { buff.mSkillId = skillId; }
};
PassiveBinding<ChiGuShuangHanAction> chiGu(PassiveChiGuShuangHan, {buffIdAt(1)});

/// Paralyses, with something to follow.
struct TianShengPoDanAction : HitBuffAction {
    void onBuffAdded(BuffBase& buff, int32_t) const override {
        if (auto* const paralysis = dynamic_cast<Buff_MaBi*>(&buff)) paralysis->mOverBuffId = count(2);
    }
};
PassiveBinding<TianShengPoDanAction> poDan(PassiveTianShengPoDan, {buffIdAt(1), buffIdAt(2)});

// ------------------------------------------------------------------ what the hero takes

/// A buff before the blow falls, though not too often.
struct HeroHurtHuDunAction : PassiveAction {
    Cooldown mCd;
    void onHurt(int32_t&) override {
        if (mCd.tryStart(value(1))) mUnit->AddBuff(count(0));
    }
};
PassiveBinding<HeroHurtHuDunAction> hurtShield(PassiveHurtHuDunAction, {buffIdAt(0)});

/// One heavy hit of a battle does nothing.
struct HeroTenPercentHurtHuDunAction : PassiveAction {
    bool mOnce = true;
    void onHurt(int32_t& hurt) override {
        if (!mOnce || static_cast<float>(mUnit->mHeroData->mCurMaxHp) > static_cast<float>(hurt) / value(0)) return;
        mOnce = false;
        hurt = 0;
        mUnit->AddBuff(count(1));
    }
};
PassiveBinding<HeroTenPercentHurtHuDunAction> noHurt(PassiveTenPercentNoHurt, {buffIdAt(1)});
}  // namespace
