// Casts that sweep a beam, or leave something on the ground that hurts.
#include "battle/bullets/monster_bullets.h"
#include "battle/monster_skills/monster_skill.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"

namespace {
/// A laser that turns after the hero, no faster than it can, and hurts while it touches him.
struct SkillSheXian : MonsterSkillBase {
    Held<EffectItem> mEffect{*this};
    float mInterval = 0, mMinAngle = 0;
    bool rayTargeted = false;

    void begin() override {
        mMinAngle = mCfg->angle * Loop::get().time().dt / Radian;  // within one frame's turn it stands still
        mUnit->UseRotation(toHero());
        playAudio();
    }
    Run onUpdate(float dt) override {
        if ((mTime -= dt) <= 0) return Run::Over;
        if (mDelay >= 0) {
            if (!endsWindUp(dt)) return Run::On;
            mEffect = effectOnUnit(0);
        } else {
            turn(dt);
        }
        sweep();
        if ((mInterval -= dt) <= 0) hurt();
        return Run::On;
    }
    void turn(float dt) {
        const Vec3 facing = mUnit->Direct(), target = toward(mUnit->Pos(), UnitMgr::GetInstance().mMajor->Pos());
        const float side = target.x * facing.z - target.z * facing.x;
        if (std::abs(side) <= 0.001f || angleBetween(facing, target) <= mMinAngle) return;
        mUnit->UseRotation(directionAt(angleOf(facing) - std::copysign(dt * mCfg->angle, side)));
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
    void end() override { playOverAction(); }
};

/// Turns on, whoever is there, and fires along itself.
struct Skill_SuoHunMuGuang : MonsterSkillBase {
    Held<EffectItem> mEffect{*this};
    float mAngle = 0, mInterval = 0;

    void begin() override {
        mAngle = angleOf(toHero());
        mUnit->Rotation(toHero());
        playAudio();
    }
    Run onUpdate(float dt) override {
        if ((mTime -= dt) <= 0) return Run::Over;
        if (mDelay >= 0) {
            if (!endsWindUp(dt)) return Run::On;
            mEffect = effectOnUnit(0);
        } else {
            mAngle += mCfg->angle * Radian * dt;
            turn(directionAt(mAngle));
        }
        if (due(mInterval, dt, mCfg->interval)) affect();
        return Run::On;
    }
    virtual void turn(Vec3 way) { mUnit->Rotation(way); }
    virtual void affect() { fire(0, {.pos = bulletPos(0), .dir = directionAt(mAngle)}); }
    void end() override { playOverAction(); }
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
struct Skill_CrossLight : MonsterSkillBase {
    Roaming mWay;
    Vec3 mPos;
    std::vector<Lease<Bullet_CrossLight>> mBulletLst;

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

/// A ring around the place where the hero was when it began.
struct Skill_SealRing : MonsterSkillBase {
    Vec3 mPos;
    Lease<IBulletBase> mBullet;

    void begin() override {
        mPos = heroPos();
        mUnit->SetRotation(toHero());
        effectOnUnit(0);
        playAudio();
    }
    Run onUpdate(float dt) override {
        if (endsWindUp(dt)) {
            playAudio(1);
            mBullet = fire(0, {.pos = mPos, .dir = mUnit->Direct()});
            playOverAction();
        }
        return runs((mTime -= dt) > 0);
    }
    void end() override {
        if (mBullet) mBullet->SetBulletApplyed();
    }
};

Known<MonsterSkillBase, Skill_SuoHunMuGuang> suoHunMuGuang(EMonsterSkillType::SkillSuoHunMuGuang);
Known<MonsterSkillBase, Skill_RotateFire> rotateFire(EMonsterSkillType::SkillRotateFire);
Known<MonsterSkillBase, Skill_CrossLight> crossLight(EMonsterSkillType::Skill_CrossLight);
Known<MonsterSkillBase, Skill_SealRing> sealRing(EMonsterSkillType::SkillSealRing);
Known<MonsterSkillBase, SkillSheXian> sheXian(EMonsterSkillType::SkillSheXian);
}  // namespace
