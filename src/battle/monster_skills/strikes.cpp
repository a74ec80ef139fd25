// What monsters do with their own body: strike, leap, breathe, blow themselves up.
#include "battle/bullets/kinds.h"
#include "battle/bullets/monster_bullets.h"
#include "battle/define.h"
#include "battle/monster_skills/kinds.h"
#include "battle/monster_skills/rhythms.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/effects.h"
#include "config/tables/skills.h"

namespace {
/// Fires its bullet some times, one every `interval`.
struct SkillNormal : MonsterCast {
    int32_t mAffectTimes = 0;
    void begin() override {
        const auto effect = rowOf<EffectConfig>(idAt(mCfg->effects, 0));
        effect && effect->mountType ? effectOnUnit(0) : effectBelow(0);
    }
    Run onUpdate(float dt) override {
        if (!waited(mDelay, dt) || (mTime += dt) < mCfg->interval) return Run::On;
        mTime = 0;
        playAudio();
        fire(0, {.pos = bulletPos(0), .dir = mUnit->Direct(), .angle = mUnit->mEulerY});
        return runs(++mAffectTimes < mCfg->times);
    }
};

/// A leap toward the hero, as far as it goes; a wall ends it.
struct SkillTiaoDao : MonsterCast {
    void begin() override {
        effectBelow(0);
        const Vec3 to{heroPos().x, 0, heroPos().z};
        const Vec3 way = normalise(to - mUnit->Pos());
        const auto wall = inWay(mUnit->Pos(), way, mCfg->attackDis + mUnit->mRadius, GameConsts::bossDashMoveMask);
        mUnit->SetPos(mUnit->Pos() + way * (wall ? std::max(wall->distance - mUnit->mRadius, 0.0f) : mCfg->attackDis));
        effectBelow(0);
        playAudio();
    }
    Run onUpdate(float) override { return Run::Over; }
};

/// Runs on until the hero is near or its time is over, and explodes.
struct SkillZiBao : MonsterCast {
    void begin() override {
        mCanLogic = true;
        mUnit->SetTrigger(EAnimParametor::Warning);
        mUnit->SetForwardMove();
        playAudio();
    }
    Run onUpdate(float dt) override {
        const Vec3 way = heroPos() - mUnit->Pos();
        if ((mTime -= dt) > 0 && way.x * way.x + way.z * way.z > mCfg->triggerDis * mCfg->triggerDis) return Run::On;
        effectBelow(0);
        mUnit->SetTrigger(EAnimParametor::Attack);
        fire(0, {.pos = mUnit->Pos(), .dir = mUnit->Direct()});
        UnitMgr::GetInstance().RemoveMonsterBoom(*mUnit);
        return Run::Over;
    }
};

/// Its whole body hurts while it runs on.
struct Skill_BodyAttack : MonsterCast {
    static constexpr Fired fires[]{{EBulletType::Monster_BodyAttack, Aim::AtUnit}};
    Lease<IBulletBase> mBullet;
    Held<EffectItem> mEffect{*this};
    void begin() override {
        playAudio();
        mBullet = fire<Bullet_BodyAttack>(0, {.pos = mUnit->Pos(), .target = mUnit});
        playAudio(1, mTime);
        mEffect = effectOnUnit(0);
        mUnit->mInMove = true;
    }
    Run onUpdate(float dt) override { return runs((mTime -= dt) > 0); }
    void end() override {
        if (mBullet) mBullet->SetBulletApplyed();
    }
};

// ------------------------------------------------------------------ breath

/// Breathes at where the hero was.
struct Skill_GuiQiPenTu : OneShot {
    Vec3 mDirect;
    void begin() override {
        mDirect = toHero();
        mUnit->SetRotation(mDirect);
        warnBelow();
    }
    void strike() override {
        playAudio();
        fire(0, {.pos = bulletPos(0), .dir = mDirect});
    }
};
/// Again and again. After each breath and a pause it turns a quarter aside, either way, to where a sign lies by then.
struct Skill_LianXuGuiQiPenTu : Skill_GuiQiPenTu {
    Vec3 mNext;
    float mRotationTime = 0;

    void begin() override {
        Skill_GuiQiPenTu::begin();
        mNext = mDirect;
    }
    Run onUpdate(float dt) override {
        if (mRotationTime > 0) {
            mRotationTime -= dt;
        } else if (mDelay >= 0) {
            if (endsWindUp(dt)) strike();
        } else {
            mDirect = slerp(mDirect, mNext, mCfg->moveSpeed);
            mUnit->Rotation(mDirect);
            if ((mInterval -= dt) <= 0) strike();
        }
        return runs((mTime -= dt) > 0);
    }
    void strike() override {
        Skill_GuiQiPenTu::strike();
        mInterval = mCfg->interval;
        mRotationTime = mCfg->moveTime;
        mNext = Vec3{-mNext.z, 0, mNext.x} * (Utils::Range(100) >= 50 ? 1.0f : -1.0f);
        const float wait = mCfg->moveTime + mCfg->interval;
        if (mTime > wait) lasts(effectAlong(0, mUnit->Pos(), mNext), wait);
    }
};

Kind<SkillNormal> normal(
    {EMonsterSkillType::SkillNormal, EMonsterSkillType::SkillBoom, EMonsterSkillType::SkillYunShi}, "SkillNormal",
    {FIELDS(SkillNormal, mAffectTimes)});
Kind<SkillTiaoDao> tiaoDao(EMonsterSkillType::SkillShanXian, "SkillTiaoDao");
Kind<SkillZiBao> ziBao(EMonsterSkillType::SkillZiBao, "SkillZiBao");
Kind<Skill_BodyAttack> bodyAttack(EMonsterSkillType::Skill_BodyAttack, "Skill_BodyAttack", {FIELDS(Skill_BodyAttack, mBullet, mEffect)});
Kind<Skill_GuiQiPenTu> guiQi(EMonsterSkillType::SkillGuiQiPenTu, "Skill_GuiQiPenTu", {FIELDS(Skill_GuiQiPenTu, mDirect)});
Kind<Skill_LianXuGuiQiPenTu> lianXuGuiQi(EMonsterSkillType::Skill_LianXuGuiQiPenTu, "Skill_LianXuGuiQiPenTu", {
    {"mCurDirect", &Skill_GuiQiPenTu::mDirect}, {"mDirect", &Skill_LianXuGuiQiPenTu::mNext}, FIELDS(Skill_LianXuGuiQiPenTu, mRotationTime)});
}  // namespace
