// Attacks with the monster's own body: melee, leap, breath, self-destruction.
#include "battle/bullets/monster_bullets.h"
#include "battle/bullets/types.h"
#include "battle/core/type_binding.h"
#include "battle/monster_skills/monster_cast.h"
#include "battle/monster_skills/types.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/effects.h"
#include "config/tables/skills.h"

namespace {
/// Fires its bullet `times` times, once every `interval` seconds. Here, `mTime` counts up to the next bullet. It starts with the
/// `time` of the row, which shortens the first wait.
struct SkillNormal : MonsterCast {
    int32_t mAffectTimes = 0;
    bool mAffected = false;  ///< has fired all its bullets
    void onBegin() override { BeginAffect(); }
    void BeginAffect() const {
        const auto effect = findRow<EffectConfig>(idAt(mCfg->effects, 0));
        effect && effect->mountType ? showEffectOnCaster(0) : showEffectAtFeet(0);
    }
    UpdateResult onUpdate(float dt) override {
        if (!mAffected && delayElapsed(mDelay, dt) && (mTime += dt) >= mCfg->interval - Time::Tolerance) {
            mTime = 0;
            Affect(0);
        }
        return finishIf(mAffected);
    }
    /// Fires a bullet of the row. Returns false if the cast has fired all its bullets already.
    bool Affect(int32_t bulletIndex) {
        if (mAffected) return false;
        mAffected = ++mAffectTimes >= mCfg->times;
        playAudio();
        fireFromRow(bulletIndex, {.pos = bulletPos(bulletIndex), .dir = mUnit->Direct()});
        return true;
    }
};

/// A leap of full length toward the hero, which ends at walls.
struct SkillTiaoDao : MonsterCast {
    void onBegin() override {
        showEffectAtFeet(0);
        const Vec3 to{heroPos().x, 0, heroPos().z};
        const Vec3 direction = normalise(to - mUnit->Pos());
        const auto wall = rayCastGround(mUnit->Pos(), direction, mCfg->attackDis + mUnit->mRadius, GameConsts::bossDashMoveMask);
        mUnit->SetPos(mUnit->Pos() + direction * (wall ? std::max(wall->distance - mUnit->mRadius, 0.0f) : mCfg->attackDis));
        showEffectAtFeet(0);
        playAudio();
    }
    UpdateResult onUpdate(float) override { return UpdateResult::Finished; }
};

/// Runs on until the hero is near or its time is over, then explodes.
struct SkillZiBao : MonsterCast {
    void onBegin() override {
        mCanLogic = true;
        mUnit->SetTrigger(EAnimParametor::Warning);
        mUnit->SetForwardMove();
        playAudio();
    }
    UpdateResult onUpdate(float dt) override {
        const Vec3 offset = heroPos() - mUnit->Pos();
        const bool isNear = offset.x * offset.x + offset.z * offset.z <= mCfg->triggerDis * mCfg->triggerDis;
        if (!countDown(mTime, dt) && !isNear) return UpdateResult::Continue;
        showEffectAtFeet(0);
        mUnit->SetTrigger(EAnimParametor::Attack);
        fireFromRow(0, {.pos = mUnit->Pos(), .dir = mUnit->Direct()});
        UnitMgr::GetInstance().RemoveMonsterBoom(*mUnit);
        return UpdateResult::Finished;
    }
};

/// Runs on, while its body hits by touch.
struct Skill_BodyAttack : MonsterCast {
    static constexpr BulletRule bulletRules[]{{EBulletType::Monster_BodyAttack, Aim::AtUnit}};
    PooledRef<IBulletBase> mBullet;
    OwningPooledRef<EffectItem> mEffect{*this};
    void onBegin() override {
        playAudio();
        mBullet = fireFromRow<Bullet_BodyAttack>(0, {.pos = mUnit->Pos(), .target = mUnit});
        playAudio(1, mTime);
        mEffect = showEffectOnCaster(0);
        mUnit->mInMove = true;
    }
    UpdateResult onUpdate(float dt) override { return finishIf(countDown(mTime, dt)); }
    void onEnd() override {
        if (mBullet) mBullet->SetBulletApplyed();
    }
};

// ------------------------------------------------------------------ breath

/// Breathes toward where the hero was when the cast began.
struct Skill_GuiQiPenTu : SingleAttack {
    Vec3 mDirect;
    void onBegin() override {
        mDirect = directionToHero();
        mUnit->SetRotation(mDirect);
        showTelegraphAtFeet();
    }
    void attack() override {
        playAudio();
        fireFromRow(0, {.pos = bulletPos(0), .dir = mDirect});
    }
};
/// Breathes repeatedly. After each breath, a telegraph shows the next direction: 90 degrees to a random side. The monster pauses
/// and then turns there.
struct Skill_LianXuGuiQiPenTu : Skill_GuiQiPenTu {
    Vec3 mNext;
    float mRotationTime = 0;

    void onBegin() override {
        Skill_GuiQiPenTu::onBegin();
        mNext = mDirect;
    }
    UpdateResult onUpdate(float dt) override {
        if (mRotationTime > 0) {
            countDown(mRotationTime, dt);
        } else if (mDelay >= 0) {
            if (windUpJustEnded(dt)) attack();
        } else {
            mDirect = slerp(mDirect, mNext, mCfg->moveSpeed);
            mUnit->Rotation(mDirect);
            if (intervalElapsed(mInterval, dt, mCfg->interval)) attack();
        }
        return finishIf(countDown(mTime, dt));
    }
    void attack() override {
        Skill_GuiQiPenTu::attack();
        mInterval = mCfg->interval;
        mRotationTime = mCfg->moveTime;
        mNext = Vec3{-mNext.z, 0, mNext.x} * (Utils::Range(100) >= 50 ? 1.0f : -1.0f);
        const float wait = mCfg->moveTime + mCfg->interval;
        if (mTime > wait) setDuration(showEffectFacing(0, mUnit->Pos(), mNext), wait);
    }
};

TypeBinding<SkillNormal> normal(
    {EMonsterSkillType::SkillNormal, EMonsterSkillType::SkillBoom, EMonsterSkillType::SkillYunShi}, "SkillNormal",
    {FIELDS(SkillNormal, mAffectTimes, mAffected, BeginAffect, Affect)});
TypeBinding<SkillTiaoDao> tiaoDao(EMonsterSkillType::SkillShanXian, "SkillTiaoDao");
TypeBinding<SkillZiBao> ziBao(EMonsterSkillType::SkillZiBao, "SkillZiBao");
TypeBinding<Skill_BodyAttack> bodyAttack(EMonsterSkillType::Skill_BodyAttack, "Skill_BodyAttack", {
    FIELDS(Skill_BodyAttack, mBullet, mEffect)});
TypeBinding<Skill_GuiQiPenTu> guiQi(EMonsterSkillType::SkillGuiQiPenTu, "Skill_GuiQiPenTu", {FIELDS(Skill_GuiQiPenTu, mDirect)});
TypeBinding<Skill_LianXuGuiQiPenTu> lianXuGuiQi(EMonsterSkillType::Skill_LianXuGuiQiPenTu, "Skill_LianXuGuiQiPenTu", {
    {"mCurDirect", &Skill_GuiQiPenTu::mDirect}, {"mDirect", &Skill_LianXuGuiQiPenTu::mNext},
    FIELDS(Skill_LianXuGuiQiPenTu, mRotationTime)});
}  // namespace
