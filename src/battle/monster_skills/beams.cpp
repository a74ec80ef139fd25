// Attacks with beams.
#include "battle/bullets/area_bullets.h"
#include "battle/bullets/monster_bullets.h"
#include "battle/bullets/types.h"
#include "battle/core/type_binding.h"
#include "battle/monster_skills/monster_cast.h"
#include "battle/monster_skills/types.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"

namespace {
/// Base of beams that start after the wind-up and turn. The row's second effect is the telegraph.
struct TurningBeam : MonsterCast {
    OwningPooledRef<EffectItem> mEffect{*this};

    UpdateResult onUpdate(float dt) override {
        if (countDown(mTime, dt)) return UpdateResult::Finished;
        if (mDelay >= 0) {
            if (!windUpJustEnded(dt)) return UpdateResult::Continue;
            mEffect = showEffectOnCaster(0);
        } else {
            updateDirection(dt);
        }
        updateBeam(dt);
        return UpdateResult::Continue;
    }
    void showTelegraph() const { setDuration(showEffectFacing(1, mUnit->Pos(), directionToHero()), mDelay); }
    virtual void updateDirection(float dt) = 0;
    virtual void updateBeam(float dt) = 0;
    void onEnd() override { playOverAction(); }
};

/// A beam that follows the hero at a limited speed, and hits while it touches the hero.
struct SkillSheXian : TurningBeam {
    static constexpr BulletRule bulletRules[]{Aim::AtUnit};
    bool rayTargeted = false;

    void onBegin() override {
        mUnit->UseRotation(directionToHero());
        showTelegraph();
        playAudio();
    }
    void updateDirection(float dt) override { turnToHero(mCfg->angle, dt); }  // in radians per second, unlike other beams
    void updateBeam(float dt) override {
        sweep();
        if (countDown(mInterval, dt)) hitHero();
    }
    void sweep() {
        const Vec3 from = mEffect ? mEffect->transform().position() : mUnit->GetEffectPoint(1)->position();
        const auto hit = rayCastGround(from, mUnit->Direct(), mCfg->attackDis, GameConsts::heroMask);
        rayTargeted = hit.has_value();
        if (mEffect) mEffect->transform().setLocalScale({1, 1, hit ? hit->distance : mCfg->attackDis - 0.5f});
    }
    void hitHero() {
        if (!rayTargeted) return;
        mInterval = mCfg->interval;
        fireFromRow(0, {.pos = heroPos(), .dir = mUnit->Direct(), .target = UnitMgr::GetInstance().mMajor.get()});
    }
};

/// A beam that turns at a constant speed and fires bullets along itself.
struct Skill_SuoHunMuGuang : TurningBeam {
    float mAngle = 0;

    void onBegin() override {
        mAngle = angleOf(directionToHero());
        mUnit->Rotation(directionToHero());
        showTelegraph();
        playAudio();
    }
    void updateDirection(float dt) override {
        mAngle += mCfg->angle * RadiansPerDegree * dt;
        turn(directionFromAngle(mAngle));
    }
    void updateBeam(float dt) override {
        if (intervalElapsed(mInterval, dt, mCfg->interval)) fireBeam();
    }
    virtual void turn(Vec3 direction) { mUnit->Rotation(direction); }
    virtual void fireBeam() { fireFromRow(0, {.pos = bulletPos(0), .dir = directionFromAngle(mAngle)}); }
};
/// The beam of a totem, which starts in its facing direction. When the totem's HP are used up, the beam hits monsters instead.
struct Skill_RotateFire : Skill_SuoHunMuGuang {
    void onBegin() override {
        mAngle = angleOf(mUnit->Direct());
        playAudio();
    }
    void turn(Vec3 direction) override { mUnit->UseRotation(direction); }
    void fireBeam() override {
        AttackStats stats = attackStats();
        const auto* const totem = dynamic_cast<LogicTuTengMonster*>(mUnit);
        if (totem && !totem->mEffectMonster) stats.camp = EUnitType::Hero;
        fire(stats, bulletId(0), {.pos = mUnit->Pos(), .dir = mUnit->Direct()});
    }
};

/// Two crossed beams, which the cast moves over the ground. After the cast they move on their own.
struct Skill_CrossLight : MonsterCast {
    static constexpr BulletRule bulletRules[]{EBulletType::Bullet_CrossLight};
    RoamingPath mPath;
    Vec3 mPos;
    PooledVector<PooledRef<Bullet_CrossLight>> mBulletLst;

    void onBegin() override {
        mPath = {randomDirection(), mCfg->interval};
        mPos = mUnit->Pos() + mPath.direction * mCfg->radius;
        playAudio(0, mPos);
    }
    UpdateResult onUpdate(float dt) override {
        if (mDelay < 0)
            moveBeams(dt);
        else if (windUpJustEnded(dt))
            forEachDirection(randomDirection(), 90, 2, [&](Vec3 direction) {
                auto* const beam = fireFromRow<Bullet_CrossLight>(0, {.pos = mPos, .dir = direction});
                if (!beam) return;
                beam->SetUnit(*mUnit);
                mBulletLst.push_back(beam);
            });
        return finishIf(countDown(mTime, dt));
    }
    void moveBeams(float dt) {
        mPos = mPath.advance(mPos, mCfg->moveSpeed, mCfg->radius, dt);
        for (const auto& beam : mBulletLst)
            if (beam) beam->SetPos(mPos);
    }
    void onEnd() override {
        for (const auto& beam : mBulletLst)
            if (beam) beam->SetAutoMove();
    }
};

/// A ring of beams that turn around the monster and move with it. The row's second effect is the telegraph.
struct Skill_LightDanMu : MonsterCast {
    static constexpr BulletRule bulletRules[]{EBulletType::Bullet_Light};
    PooledVector<PooledRef<Bullet_LightDanMu>> mBullets;
    bool mApplyed = false;

    void onBegin() override {
        each([this](int32_t, Vec3 pos, Vec3 direction) { setDuration(showEffectFacing(1, pos, direction), mDelay); });
    }
    UpdateResult onUpdate(float dt) override {
        if (delayElapsed(mDelay, dt)) std::exchange(mApplyed, true) ? turn(dt) : fireBeams();
        return finishIf(countDown(mTime, dt));
    }
    /// Calls `callable` with the bullet's index, the position and the direction of each beam.
    template <class Callable>
    void each(Callable callable) const {
        int32_t next = 0;
        forEachDirection(Right, wholeDegreeStep(mCfg->times), mCfg->times, [&](Vec3 direction) {
            callable(next, bulletPos(next) + direction * mCfg->radius, direction);
            if (++next >= sizeOf(mCfg->bullet)) next = 0;
        });
    }
    void fireBeams() {
        playAudio();
        each([this](int32_t bullet, Vec3 pos, Vec3 direction) {
            showEffectFacing(0, pos, direction);
            if (auto* beam = fireFromRow<Bullet_LightDanMu>(bullet, {.pos = pos, .dir = direction})) mBullets.push_back(beam);
        });
    }
    virtual void turn(float dt) { turnBy(mCfg->angle * dt); }
    void turnBy(float degrees) const {
        for (const auto& beam : mBullets)
            if (beam) beam->CalacePos(mUnit->Pos(), mCfg->radius, degrees);
    }
    void onEnd() override {
        for (const auto& beam : mBullets)
            if (beam) beam->SetApply();
        playOverAction();
    }
};
/// The beams change their turning direction every `moveTime` seconds.
struct Skill_LightDanMu_Strength : Skill_LightDanMu {
    float mMoveTime = 0, mAngleSpeed = 0;
    void onBegin() override {
        Skill_LightDanMu::onBegin();
        mMoveTime = mCfg->moveTime;
        mAngleSpeed = mCfg->angle;
    }
    void turn(float dt) override {
        if (intervalElapsed(mMoveTime, dt, mCfg->moveTime)) {
            mAngleSpeed = -mAngleSpeed;
            for (const auto& beam : mBullets)
                if (beam) beam->SetTrigger("state");
        }
        turnBy(mAngleSpeed * dt);
    }
};

/// A beam in the monster's facing direction, as long as the monster lives.
struct Skill_JingQueSheXian : MonsterCast {
    OwningPooledRef<EffectItem> mEffect{*this};
    void onBegin() override {
        mEffect = showEffectOnCaster(0);
        if (mEffect) mEffect->transform().setLocalScale({1, 1, mCfg->radius});
        playAudio();
        mInterval = mCfg->interval;
        fireBeam();
    }
    UpdateResult onUpdate(float dt) override {
        if (intervalElapsed(mInterval, dt, mCfg->interval)) fireBeam();
        return UpdateResult::Continue;
    }
    void fireBeam() { fireFromRow<Bullet_BoxRay>(0, {.pos = mUnit->Pos(), .dir = mUnit->Direct()}); }
    void onEnd() override { playOverAction(); }
};

TypeBinding<Skill_SuoHunMuGuang> suoHunMuGuang(EMonsterSkillType::SkillSuoHunMuGuang, "Skill_SuoHunMuGuang", {
    FIELDS(Skill_SuoHunMuGuang, mAngle, mEffect)});
TypeBinding<Skill_RotateFire> rotateFire(EMonsterSkillType::SkillRotateFire, "Skill_RotateFire", {
    FIELDS(Skill_RotateFire, mAngle, mEffect)});
TypeBinding<Skill_CrossLight> crossLight(EMonsterSkillType::Skill_CrossLight, "Skill_CrossLight", {
    FIELDS(Skill_CrossLight, mPos), readOnlyList<&Skill_CrossLight::mBulletLst>("mBulletLst")});
TypeBinding<Skill_LightDanMu> lightDanMu(EMonsterSkillType::Skill_LightDanMu, "Skill_LightDanMu", {
    FIELDS(Skill_LightDanMu, mApplyed), readOnlyList<&Skill_LightDanMu::mBullets>("mBullets")});
TypeBinding<Skill_LightDanMu_Strength, Skill_LightDanMu> lightDanMuStrength(
    EMonsterSkillType::Skill_LightDanMu_Strength, "Skill_LightDanMu_Strength", {
    FIELDS(Skill_LightDanMu_Strength, mMoveTime, mAngleSpeed)});
TypeBinding<Skill_JingQueSheXian> jingQue(EMonsterSkillType::SkillJingQueSheXian, "Skill_JingQueSheXian", {
    FIELDS(Skill_JingQueSheXian, mEffect)});
TypeBinding<SkillSheXian> sheXian(EMonsterSkillType::SkillSheXian, "SkillSheXian", {FIELDS(SkillSheXian, rayTargeted, mEffect)});
}  // namespace
