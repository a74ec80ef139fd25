// Shots in fans and rings.
#include "battle/monster_skills/monster_skill.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "foundation/log.h"

namespace {
/// One volley after the other, as long as it lasts.
struct Volleys : MonsterSkillBase {
    float mInterval = 0;

    void begin() override {
        mInterval = 0;
        mUnit->UseRotation(toHero());
    }
    Run onUpdate(float dt) override {
        mTime -= dt;
        if (mDelay > 0) {
            mDelay -= dt;
        } else {
            aim(dt);
            if (due(mInterval, dt, mCfg->interval)) shoot();
        }
        return runs(mTime > 0);
    }
    void end() override { playOverAction(); }

   protected:
    virtual void aim(float) {}
    virtual void shoot() = 0;
    /// From half its width on one side; the last shot is a step short of the other.
    void fan(float heading) const {
        const Vec3 from = bulletPos(0);
        const float step = mCfg->times > 0 ? mCfg->angle / static_cast<float>(mCfg->times) : 0;
        spread(heading - mCfg->angle / 2 * Radian, step, mCfg->times,
               [&](Vec3 way) { fire(0, {.pos = from + way * mCfg->radius, .dir = way}); });
    }
};

/// All at where the hero was when it began.
struct Skill_AngleDanMu : Volleys {
    float mAngle = 0;
    void begin() override {
        Volleys::begin();
        mAngle = angleOf(mUnit->Direct());
    }
    void shoot() override {
        playAudio();
        fan(mAngle);
    }
};

/// It turns after the hero, no faster than it can.
struct Skill_ZhuiZhongDanMu : Volleys {
    float mMinAngle = 0;
    void begin() override {
        Volleys::begin();
        mMinAngle = mCfg->moveSpeed * Loop::get().time().dt / Radian;
    }
    void aim(float dt) override {
        const Vec3 facing = mUnit->Direct(), target = toward(mUnit->Pos(), UnitMgr::GetInstance().mMajor->Pos());
        const float side = target.x * facing.z - target.z * facing.x;
        const bool isOff = std::abs(side) > 0.001f && angleBetween(facing, target) > mMinAngle;
        mUnit->UseRotation(isOff ? directionAt(angleOf(facing) - std::copysign(dt * mCfg->moveSpeed, side)) : facing);
    }
    void shoot() override {
        playAudio();
        fan(angleOf(mUnit->Direct()));
    }
};

/// A blow on the ground, and a ring of shots out of it when the dust settles.
struct Skill_ENiuZhongTa : MonsterSkillBase {
    Vec3 mPos;
    void begin() override {
        mUnit->UseRotation(toHero());
        mPos = mUnit->Pos();
        if (EffectItem* warning = effectBelow(0)) warning->SetTime(mDelay);
        playAudio();
    }
    Run onUpdate(float dt) override {
        if (mDelay > 0 && (mDelay -= dt) <= 0) {
            mPos = bulletPos(0);
            fire(0, {.pos = mPos, .dir = mUnit->Direct()});
        }
        if ((mTime -= dt) > 0) return Run::On;
        if (sizeOf(mCfg->bullet) < 2 || mCfg->times < 1)
            Log::e("重踏技能配置没有生效");
        else
            spread(stepOf(mCfg->times) * Radian, stepOf(mCfg->times), mCfg->times,
                   [this](Vec3 way) { fire(1, {.pos = mPos + way * mCfg->radius, .dir = way}); });
        return Run::Over;
    }
};

Known<MonsterSkillBase, Skill_AngleDanMu> angleDanMu(EMonsterSkillType::Skill_AngledDanMu);
Known<MonsterSkillBase, Skill_ZhuiZhongDanMu> zhuiZhongDanMu(EMonsterSkillType::Skill_ZhuiZhongDanMu);
Known<MonsterSkillBase, Skill_ENiuZhongTa> eNiuZhongTa(EMonsterSkillType::Skill_ENiuZhongTa);
}  // namespace
