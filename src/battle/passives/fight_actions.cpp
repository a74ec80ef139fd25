// Passive skills that answer to the fighting: kills, hits, and what the hero has to take.
#include "battle/buffs/hurt_buffs.h"
#include "battle/passives/passive.h"
#include "battle/skills/extra_skills.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"

namespace {
using enum EPassiveSkillType;
bool comes(int32_t percent) { return Utils::Range(100) < static_cast<float>(percent); }

/// Something for every so many pots.
struct KillPotAttackAction : PassiveAction {
    int32_t mCount = 0;
    void onKill(EAttackType, Vec3, LogicMonster& monster) override {
        if (!monster.mCfg->pot || ++mCount != count(0)) return;
        mCount = 0;
        if (!mUnit->Die()) reward();
    }
    virtual void reward() { mUnit->mData->AddAttack(value(1)); }
};
struct KillPotRecoverHpAction : KillPotAttackAction {
    void reward() override { mUnit->RecoverRatioHp(value(1)); }
};

/// Something for every so many of what it counts. What comes meanwhile counts for the next time.
struct CountingAction : PassiveAction {
    int32_t mTimes = 0;
    void countOne(bool isReady = true) {
        if (++mTimes < count(0) || !isReady) return;
        mTimes -= count(0);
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
struct KillEliteBuffAction : CountingAction {
    void onKill(EAttackType, Vec3, LogicMonster& monster) override {
        if (monster.mCfg->elite) countOne();
    }
};
struct HurtEliteBuffAction : CountingAction {
    void onEliteHit(EAttackType, LogicMonster&, int32_t, int32_t) override { countOne(); }
};

/// Every so many kills make the swords stronger, up to a point.
struct JianYiTongXuanAction : CountingAction {
    float mValue = 0;
    void onKill(EAttackType, Vec3, LogicMonster&) override { countOne(mValue < value(2)); }
    void reward() override {
        mValue += value(1);
        mUnit->mData->ChangeAttackTypeMult(EAttackType::Sword, value(1));
    }
};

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

/// May paralyse whoever is hit, with something to follow.
struct TianShengPoDanAction : PassiveAction {
    void onHit(EAttackType, LogicMonster& monster, int32_t, int32_t) override {
        if (!comes(count(0))) return;
        if (auto* paralysis = dynamic_cast<Buff_MaBi*>(monster.AddBuff(count(1)))) paralysis->SetOverBuff(count(2));
    }
};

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

/// Its second number is a buff that comes with learning it.
struct ShieldAction : PassiveAction {
    void begin() override { mUnit->AddBuff(count(1)); }
};

Passive<KillPotAttackAction> killPot(PassiveKillPotAddAttack, Upgrade::InPlace);
Passive<KillPotRecoverHpAction> killPotHp(PassiveKillPotRecoverHp);
Passive<JianYiTongXuanAction> jianYi(PassiveJianYiTongXuan);
Passive<TianShengPoDanAction> poDan(PassiveTianShengPoDan);
Passive<KillBuffAction> killBuff(PassiveEquipKillBuff);
Passive<KillBuffAction> pursuit(PassiveJishuZhuiSha);
Passive<KillEliteBuffAction> killEliteBuff(PassiveEquipKillEliteBuff);
Passive<HurtEliteBuffAction> hurtEliteBuff(PassiveEquipBaoShang);
Passive<EquipHurtEliteBossBuffAction> eliteBuff(PassiveEquipHurtEliteBossBuff);
Passive<EquipHurtEliteBossSkillAction> eliteSkill(PassiveEquipHurtEliteBossSkill);
Passive<HeroTenPercentHurtHuDunAction> noHurt(PassiveTenPercentNoHurt);

// What the hero learns about shields has no moment of its own: the next shield asks for it.
Passive<ShieldAction> shieldAttack(PassiveHuDunAttackUp, Upgrade::InPlace);
Passive<ShieldAction> shieldSpeed(PassiveHuDunSpeedUp, Upgrade::InPlace);
Passive<ShieldAction> shieldCritHarm(PassiveHuDunCritHarmUp, Upgrade::InPlace);
Passive<PassiveAction> shieldCrit(PassiveHuDunCritMultUp, Upgrade::InPlace);
Passive<PassiveAction> shieldBlast(PassiveHuDunHideAreaHarm, Upgrade::InPlace);

// Done at once.
Passive<> recoverMult(PassiveRecoverMult, [](LogicHero& hero, const PassiveAction& row) { hero.mHeroData->mRecoverMult += row.value(0); });
Passive<> restoreHp(PassiveRestoreHp, [](LogicHero& hero, const PassiveAction& row) { hero.RecoverRatioHp(row.value(0)); });
}  // namespace
