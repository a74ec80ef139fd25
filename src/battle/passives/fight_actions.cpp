// Passive skills that answer to the fighting: kills, hits, and what the hero has to take.
#include "battle/buffs/hurt_buffs.h"
#include "battle/passives/cooldown.h"
#include "battle/passives/kinds.h"
#include "battle/passives/passive.h"
#include "battle/skills/extra_skills.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"

namespace {
using enum EPassiveSkillType;
bool comes(int32_t percent) { return Utils::Range(100) < static_cast<float>(percent); }

// ------------------------------------------------------------------ kills

void attack(LogicHero& hero, float mult) { hero.mData->AddAttack(mult); }
void heal(LogicHero& hero, float ratio) { hero.RecoverRatioHp(ratio); }
void qi(LogicHero& hero, float ratio) { hero.mHeroData->RecoverQiValue(ratio); }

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
Passive<KillPotAction<attack>> killPot(PassiveKillPotAddAttack, Upgrade::InPlace);
Passive<KillPotAction<heal>> killPotHp(PassiveKillPotRecoverHp);

template <auto Reward>
struct KillEliteAction : PassiveAction {
    void onKill(EAttackType, Vec3, LogicMonster& monster) override {
        if (monster.mCfg->elite && !mUnit->Die()) Reward(*mUnit, value(0));
    }
};
Passive<KillEliteAction<attack>> killElite(PassiveKillEliteAddAttack, Upgrade::InPlace);
Passive<KillEliteAction<heal>> killEliteHp(PassiveKillEliteRestoreHp, Upgrade::InPlace);
Passive<KillEliteAction<qi>> killEliteQi(PassiveKillEliteRestoreQi, Upgrade::InPlace);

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
Passive<KillMonstersAction<heal>> killHp(PassiveKillMonsterRestoreHp, Upgrade::InPlace);
Passive<KillMonstersAction<qi>> killQi(PassiveKillMonsterRestoreQi, Upgrade::InPlace);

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
Passive<KillBuffAction> killBuff(PassiveEquipKillBuff, {buffAt(1)});
Passive<KillBuffAction> pursuit(PassiveJishuZhuiSha, {buffAt(1)});

struct KillEliteBuffAction : CountingAction {
    void onKill(EAttackType, Vec3, LogicMonster& monster) override {
        if (monster.mCfg->elite) countOne();
    }
};
Passive<KillEliteBuffAction> killEliteBuff(PassiveEquipKillEliteBuff, {buffAt(1)});

/// Every so many kills make the swords stronger, up to a point.
struct JianYiTongXuanAction : CountingAction {
    float mValue = 0;
    void onKill(EAttackType, Vec3, LogicMonster&) override { countOne(mValue < value(2)); }
    void reward() override {
        mValue += value(1);
        mUnit->mData->ChangeAttackTypeMult(EAttackType::Sword, value(1));
    }
};
Passive<JianYiTongXuanAction> jianYi(PassiveJianYiTongXuan);

/// One thunder skill is ready earlier, and with luck several.
struct YuHuMingAction : PassiveAction {
    void onKill(EAttackType, Vec3, LogicMonster&) override {
        if (!comes(count(0))) return;
        const bool isLucky = count(2) >= 2 && comes(count(3));
        mUnit->LessSkillCd(value(1), isLucky ? count(2) : 1, EAttackType::Thunder);
    }
};
Passive<YuHuMingAction> yuHuMing(PassiveYuHuMing);

/// Thunder strikes again where it killed.
struct ChuMoShenLeiAction : PassiveAction {
    void onKill(EAttackType school, Vec3 pos, LogicMonster&) override {
        if (school != EAttackType::Thunder || !comes(count(0)) || mUnit->Die()) return;
        fire(shotOf(*mUnit), count(1), {.pos = pos, .dir = Up});
    }
};
Passive<ChuMoShenLeiAction> chuMo(PassiveChuMoShenLei, {bulletAt(1)});

// ------------------------------------------------------------------ hits

struct HurtEliteBuffAction : CountingAction {
    void onEliteHit(EAttackType, LogicMonster&, int32_t, int32_t) override { countOne(); }
};
Passive<HurtEliteBuffAction> hurtEliteBuff(PassiveEquipBaoShang, {buffAt(1)});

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
Passive<EquipHurtEliteBossBuffAction> eliteBuff(PassiveEquipHurtEliteBossBuff, {buffAt(2)});

struct EquipHurtEliteBossSkillAction : EquipHurtEliteBossBuffAction {
    void begin() override { mTime = value(1); }
    void reward() override {
        mTime = value(1);
        auto* const fire = mUnit->CreateSkill<Skill_TianHuoYin>(count(2));
        if (!fire) return;
        fire->SetTargetPos(mPos);
        if (count(3) > 0) fire->mCrit = count(3);
    }
};
Passive<EquipHurtEliteBossSkillAction> eliteSkill(PassiveEquipHurtEliteBossSkill);

/// The first hit on an elite or a boss takes a share of all its health.
struct EquipHurtEliteBossExtraHurtAction : PassiveAction {
    void onEliteHit(EAttackType, LogicMonster& monster, int32_t, int32_t) override {
        const float left = (1 - value(0)) * static_cast<float>(monster.mData->mMaxHp);
        const auto hp = static_cast<float>(monster.mData->HP());
        if (left >= hp) return;
        monster.ShowHitNum(toInt(hp - left), HurtNumber::Critical);
        monster.mData->SetHP(toInt(left));
    }
};
Passive<EquipHurtEliteBossExtraHurtAction> eliteHurt(PassiveEquipHurtEliteBossExtraHurt);

/// May end an elite with any hit.
struct RatioKillEliteAction : PassiveAction {
    void onHit(EAttackType, LogicMonster& monster, int32_t, int32_t) override {
        if (monster.mCfg->elite && Utils::Range(100) <= static_cast<float>(count(0))) monster.SetDie(true);
    }
};
Passive<RatioKillEliteAction> endElite(PassiveRatioKillElite);

/// Ends a boss who has no more than a share of its health.
struct MonsterFiverPercentDieAction : PassiveAction {
    void onHit(EAttackType, LogicMonster& monster, int32_t, int32_t) override {
        UnitData& data = *monster.mData;
        if (monster.IsBoss() && value(0) * static_cast<float>(data.mMaxHp) >= static_cast<float>(data.HP())) data.SetHP(0);
    }
};
Passive<MonsterFiverPercentDieAction> endBoss(PassiveFivePercentKillBoss);

/// May give a buff to whoever is hit.
struct HitBuffAction : PassiveAction {
    void onHit(EAttackType school, LogicMonster& monster, int32_t, int32_t skillId) override {
        if (!answers(school) || !comes(count(0))) return;
        if (BuffBase* const buff = monster.AddBuff(count(1))) added(*buff, skillId);
    }
    virtual bool answers(EAttackType) const { return true; }
    virtual void added(BuffBase&, int32_t) const {}
};
Passive<HitBuffAction> dianXia(PassiveDianXiaLeiJing, {buffAt(1)});

/// Its frost counts for the skill that brought it.
struct ChiGuShuangHanAction : HitBuffAction {
    bool answers(EAttackType school) const override { return school == EAttackType::Ice; }
    void added(BuffBase& buff, int32_t skillId) const override { buff.mSkillId = skillId; }
};
Passive<ChiGuShuangHanAction> chiGu(PassiveChiGuShuangHan, {buffAt(1)});

/// Paralyses, with something to follow.
struct TianShengPoDanAction : HitBuffAction {
    void added(BuffBase& buff, int32_t) const override {
        if (auto* const paralysis = dynamic_cast<Buff_MaBi*>(&buff)) paralysis->mOverBuffId = count(2);
    }
};
Passive<TianShengPoDanAction> poDan(PassiveTianShengPoDan, {buffAt(1), buffAt(2)});

// ------------------------------------------------------------------ what the hero takes

/// A buff before the blow falls, though not too often.
struct HeroHurtHuDunAction : PassiveAction {
    Cooldown mCd;
    void onHurt(int32_t&) override {
        if (mCd.begins(value(1))) mUnit->AddBuff(count(0));
    }
};
Passive<HeroHurtHuDunAction> hurtShield(PassiveHurtHuDunAction, {buffAt(0)});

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
Passive<HeroTenPercentHurtHuDunAction> noHurt(PassiveTenPercentNoHurt, {buffAt(1)});
}  // namespace
