// Casts that sweep a beam, or leave something on the ground that hurts.
#include "battle/bullets/kinds.h"
#include "battle/bullets/monster_bullets.h"
#include "battle/define.h"
#include "battle/monster_skills/kinds.h"
#include "battle/monster_skills/rhythms.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"

namespace {
/// A beam that shines from the end of the wind-up on, and turns meanwhile. Its row's second effect shows before where it will.
struct TurningBeam : MonsterCast {
    Held<EffectItem> mEffect{*this};

    Run onUpdate(float dt) override {
        if ((mTime -= dt) <= 0) return Run::Over;
        if (mDelay >= 0) {
            if (!endsWindUp(dt)) return Run::On;
            mEffect = effectOnUnit(0);
        } else {
            follow(dt);
        }
        shine(dt);
        return Run::On;
    }
    void warn() const { lasts(effectAlong(1, mUnit->Pos(), toHero()), mDelay); }
    virtual void follow(float dt) = 0;
    virtual void shine(float dt) = 0;
    void end() override { playOverAction(); }
};

/// A laser that turns after the hero, no faster than it can, and hurts while it touches him.
struct SkillSheXian : TurningBeam {
    static constexpr Fired fires[]{Aim::AtUnit};
    bool rayTargeted = false;

    void begin() override {
        mUnit->UseRotation(toHero());
        warn();
        playAudio();
    }
    void follow(float dt) override { turnToHero(mCfg->angle, dt); }
    void shine(float dt) override {
        sweep();
        if ((mInterval -= dt) <= 0) hurt();
    }
    void sweep() {
        const Vec3 from = mEffect ? mEffect->transform().position() : mUnit->GetEffectPoint(1)->position();
        const auto hit = inWay(from, mUnit->Direct(), mCfg->attackDis, GameConsts::heroMask);
        rayTargeted = hit.has_value();
        if (mEffect) mEffect->transform().setLocalScale({1, 1, hit ? hit->distance : mCfg->attackDis - 0.5f});
    }
    void hurt() {
        if (!rayTargeted) return;
        mInterval = mCfg->interval;
        fire(0, {.pos = heroPos(), .dir = mUnit->Direct(), .target = UnitMgr::GetInstance().mMajor.get()});
    }
};

/// Turns on, whoever is there, and fires along itself.
struct Skill_SuoHunMuGuang : TurningBeam {
    float mAngle = 0;

    void begin() override {
        mAngle = angleOf(toHero());
        mUnit->Rotation(toHero());
        warn();
        playAudio();
    }
    void follow(float dt) override {
        mAngle += mCfg->angle * Radian * dt;
        turn(directionAt(mAngle));
    }
    void shine(float dt) override {
        if (due(mInterval, dt, mCfg->interval)) affect();
    }
    virtual void turn(Vec3 way) { mUnit->Rotation(way); }
    virtual void affect() { fire(0, {.pos = bulletPos(0), .dir = directionAt(mAngle)}); }
};
/// A totem does the same, from where it faces. Once it was beaten its fire is for the monsters.
struct Skill_RotateFire : Skill_SuoHunMuGuang {
    void begin() override {
        mAngle = angleOf(mUnit->Direct());
        playAudio();
    }
    void turn(Vec3 way) override { mUnit->UseRotation(way); }
    void affect() override {
        Shot own = shot();
        const auto* const totem = dynamic_cast<LogicTuTengMonster*>(mUnit);
        if (totem && !totem->mEffectMonster) own.camp = EUnitType::Hero;
        ::fire(own, idOf(0), {.pos = mUnit->Pos(), .dir = mUnit->Direct()});
    }
};

/// Two crossed beams that it drives over the ground, until they go on alone.
struct Skill_CrossLight : MonsterCast {
    static constexpr Fired fires[]{EBulletType::Bullet_CrossLight};
    Roaming mWay;
    Vec3 mPos;
    ReusedList<Lease<Bullet_CrossLight>> mBulletLst;

    void begin() override {
        mWay = {somewhere(), mCfg->interval};
        mPos = mUnit->Pos() + mWay.direct * mCfg->radius;
        playAudio(0, mPos);
    }
    Run onUpdate(float dt) override {
        if (mDelay < 0)
            drive(dt);
        else if (endsWindUp(dt))
            spread(Utils::Range(360) * Radian, 90, 2, [&](Vec3 way) {
                auto* const beam = fire<Bullet_CrossLight>(0, {.pos = mPos, .dir = way});
                if (!beam) return;
                beam->SetUnit(*mUnit);
                mBulletLst.push_back(beam);
            });
        return runs((mTime -= dt) > 0);
    }
    void drive(float dt) {
        mPos = mWay.step(mPos, mCfg->moveSpeed, mCfg->radius, dt);
        for (const auto& beam : mBulletLst)
            if (beam) beam->SetPos(mPos);
    }
    void end() override {
        for (const auto& beam : mBulletLst)
            if (beam) beam->SetAutoMove();
    }
};

/// A ring of beams that turn around it and go with it.
struct Skill_LightDanMu : MonsterCast {
    static constexpr Fired fires[]{EBulletType::Bullet_Light};
    ReusedList<Lease<Bullet_LightDanMu>> mBullets;
    bool mApplyed = false;

    void begin() override {
        each([this](int32_t, Vec3 pos, Vec3 way) { lasts(effectAlong(0, pos, way), mDelay); });
    }
    Run onUpdate(float dt) override {
        if (waited(mDelay, dt)) std::exchange(mApplyed, true) ? turn(dt) : shine();
        return runs((mTime -= dt) > 0);
    }
    /// Calls `act` with the place and the direction of each, and which of its bullets that is.
    template <class Act>
    void each(Act act) const {
        int32_t next = 0;
        spread(0, wholeStepOf(mCfg->times), mCfg->times, [&](Vec3 way) {
            act(next, bulletPos(next) + way * mCfg->radius, way);
            if (++next >= sizeOf(mCfg->bullet)) next = 0;
        });
    }
    void shine() {
        playAudio();
        each([this](int32_t bullet, Vec3 pos, Vec3 way) {
            if (auto* beam = fire<Bullet_LightDanMu>(bullet, {.pos = pos, .dir = way})) mBullets.push_back(beam);
        });
    }
    virtual void turn(float dt) { turnBy(mCfg->angle * dt); }
    void turnBy(float degrees) const {
        for (const auto& beam : mBullets)
            if (beam) beam->CalacePos(mUnit->Pos(), mCfg->radius, degrees);
    }
    void end() override {
        for (const auto& beam : mBullets)
            if (beam) beam->SetApply();
        playOverAction();
    }
};
/// They turn back every `moveTime`.
struct Skill_LightDanMu_Strength : Skill_LightDanMu {
    float mMoveTime = 0, mAngleSpeed = 0;
    void begin() override {
        Skill_LightDanMu::begin();
        mMoveTime = mCfg->moveTime;
        mAngleSpeed = mCfg->angle;
    }
    void turn(float dt) override {
        if (due(mMoveTime, dt, mCfg->moveTime)) {
            mAngleSpeed = -mAngleSpeed;
            for (const auto& beam : mBullets)
                if (beam) beam->SetTrigger("state");
        }
        turnBy(mAngleSpeed * dt);
    }
};

/// A ray along itself, as long as it lives.
struct Skill_JingQueSheXian : MonsterCast {
    Held<EffectItem> mEffect{*this};
    void begin() override {
        mEffect = effectOnUnit(0);
        if (mEffect) mEffect->transform().setLocalScale({1, 1, mCfg->radius});
        playAudio();
        affect();
    }
    Run onUpdate(float dt) override {
        if ((mInterval -= dt) <= 0) affect();
        return Run::On;
    }
    void affect() {
        mInterval = mCfg->interval;
        fire(0, {.pos = mUnit->Pos(), .dir = mUnit->Direct()});
    }
    void end() override { playOverAction(); }
};

Kind<Skill_SuoHunMuGuang> suoHunMuGuang(EMonsterSkillType::SkillSuoHunMuGuang, "Skill_SuoHunMuGuang", {FIELDS(Skill_SuoHunMuGuang, mAngle, mEffect)});
Kind<Skill_RotateFire> rotateFire(EMonsterSkillType::SkillRotateFire, "Skill_RotateFire", {FIELDS(Skill_RotateFire, mAngle, mEffect)});
Kind<Skill_CrossLight> crossLight(EMonsterSkillType::Skill_CrossLight, "Skill_CrossLight", {FIELDS(Skill_CrossLight, mPos)});
Kind<Skill_LightDanMu> lightDanMu(EMonsterSkillType::Skill_LightDanMu, "Skill_LightDanMu", {FIELDS(Skill_LightDanMu, mApplyed)});
Kind<Skill_LightDanMu_Strength> lightDanMuStrength(EMonsterSkillType::Skill_LightDanMu_Strength, "Skill_LightDanMu_Strength", {
    FIELDS(Skill_LightDanMu_Strength, mApplyed, mMoveTime, mAngleSpeed)});
Kind<Skill_JingQueSheXian> jingQue(EMonsterSkillType::SkillJingQueSheXian, "Skill_JingQueSheXian", {FIELDS(Skill_JingQueSheXian, mEffect)});
Kind<SkillSheXian> sheXian(EMonsterSkillType::SkillSheXian, "SkillSheXian", {FIELDS(SkillSheXian, rayTargeted, mEffect)});
}  // namespace
