// Attacks with thrown objects.
#include "battle/bullets/monster_bullets.h"
#include "battle/bullets/types.h"
#include "battle/core/type_binding.h"
#include "battle/monster_skills/monster_cast.h"
#include "battle/monster_skills/types.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"

namespace {
/// Throws at the position where the hero was when the cast began.
struct SkillDuYe : SingleAttack {
    static constexpr BulletRule bulletRules[]{Aim::AtPosition};
    Vec3 mTargetPos;
    void onBegin() override {
        mTargetPos = {heroPos().x, 0, heroPos().z};
        playAudio();
    }
    void attack() override { fireFromRow(0, {.pos = bulletPos(0), .dir = mUnit->Direct(), .targetPos = mTargetPos}); }
};

/// Throws in random directions, one object after the other. The first comes with the last update of the wind-up.
struct Skill_DuNangLuanSa : Volleys {
    static constexpr BulletRule bulletRules[]{Aim::AtPosition};
    void onBegin() override { playAudio(); }
    UpdateResult onUpdate(float dt) override {
        if (mDelay <= dt) mDelay = 0;
        return Volleys::onUpdate(dt);
    }
    void volley() override {
        const Vec3 offset = randomOffset(0.5f);
        fireFromRow(0, {.pos = bulletPos(0), .dir = normalise(offset), .targetPos = mUnit->Pos() + offset});
    }
};

/// Bombs around the hero, with a telegraph where each will land.
struct Skill_BaoZhaDan : Volleys {
    static constexpr BulletRule bulletRules[]{Aim::AtPosition};
    void onBegin() override { playAudio(); }
    void volley() override {
        const Vec3 target = Vec3{heroPos().x, 0, heroPos().z} + randomOffset(0);
        const auto* const bomb = dynamic_cast<Bullet_BaoZhaDan*>(
            fireFromRow(0, {.pos = bulletPos(0), .dir = mUnit->Direct(), .targetPos = target}));
        if (bomb) setDuration(showEffectOnMap(0, target, mUnit->mEulerY), bomb->mTime);
    }
    void onEnd() override {}
};

/// Fires bullets away from the hero, which then follow the hero.
struct Skill_GenZhongDan : Volleys {
    static constexpr BulletRule bulletRules[]{Aim::AtPosition};
    void onBegin() override { playAudio(); }
    void volley() override { fireFromRow(0, {.pos = bulletPos(0), .dir = directionToHero() * -1, .targetPos = heroPos()}); }
    void onEnd() override {}
};

// ------------------------------------------------------------------ weapons

/// Throws its four weapons in four directions, one of them at the hero. Which weapon goes where is random.
struct Skill_WuQiTouZhi : TimedAttack {
    static constexpr BulletRule bulletRules[]{Aim::AtPosition};
    struct Weapon {
        int32_t index;
        Vec3 direction, pos;
        bool isThrown;  ///< flies in an arc and lands at `pos`
    };
    PooledVector<Weapon> mWeapons;

    void onBegin() override {
        Vec3 direction = directionToHero();
        mUnit->SetRotation(direction);
        std::array<int32_t, 4> order{0, 1, 2, 3};
        for (size_t i = 0; i < order.size(); ++i) {
            std::swap(order[i], order[size_t(Utils::Random(int32_t(i), 3))]);
            const auto bullet = findRow<BulletConfig>(bulletId(order[i]));
            const bool isThrown = bullet && bullet->type == int32_t(EBulletType::Monster_WuQiTouZhi_Round);
            const Vec3 pos = mUnit->Pos() + direction * (isThrown ? bullet->h : 0);
            mWeapons.push_back({order[i], direction, pos, isThrown});
            setDuration(showEffectFacing(order[i], pos, direction), mDelay);
            direction = {-direction.z, 0, direction.x};
        }
        playAudio();
    }
    void attack() override {
        for (const Weapon& weapon : mWeapons) {
            const Vec3 from = weapon.isThrown ? mUnit->Pos() : weapon.pos;
            fireFromRow(weapon.index, {.pos = from, .dir = weapon.direction, .targetPos = weapon.pos});
        }
    }
    void onEnd() override { playOverAction(); }
};

/// Whirls a weapon around itself.
struct Skill_WuQiHuiXuan : TimedAttack {
    static constexpr BulletRule bulletRules[]{EBulletType::Monster_WuQiHuiXuan};
    PooledRef<Bullet_WuQiHuiXuan> mBullet;
    void onBegin() override { playAudio(); }
    void attack() override { mBullet = fireFromRow<Bullet_WuQiHuiXuan>(0, {.pos = bulletPos(0)}); }
    UpdateResult onUpdate(float dt) override {
        const UpdateResult result = TimedAttack::onUpdate(dt);
        if (mBullet) mBullet->UpdatePos(mUnit->Pos());
        return result;
    }
    void onEnd() override {
        if (mBullet) mBullet->SetApply();
        mUnit->StopMove();
        playOverAction();
    }
};

/// Drops weapons in a circle, which then get out of control.
struct Skill_WuQiLuanWu : SingleAttack {
    static constexpr BulletRule bulletRules[]{EBulletType::Monster_WuQiLuanWu};
    PooledVector<Vec3> mPosLst;
    void onBegin() override {
        forEachDirection(randomDirection(), fullCircleStep(mCfg->count), mCfg->count, [&](Vec3 direction) {
            mPosLst.push_back(mUnit->Pos() + direction * mCfg->radius);
            setDuration(showEffectOnMap(0, mPosLst.back()), mDelay);
        });
    }
    void attack() override {
        playAudio();
        for (const Vec3 pos : mPosLst)
            if (auto* weapon = fireFromRow<Bullet_WuQiLuanWu>(0, {.pos = pos}))
                weapon->SetTriggerBullet(mCfg->interval, mCfg->times);
    }
    void onEnd() override { playOverAction(); }
};

TypeBinding<SkillDuYe> duYe(EMonsterSkillType::SkillDuYe, "SkillDuYe", {FIELDS(SkillDuYe, mTargetPos)});
TypeBinding<Skill_DuNangLuanSa> duNang(EMonsterSkillType::Skill_DuNangLuanSa, "Skill_DuNangLuanSa");
TypeBinding<Skill_BaoZhaDan> baoZhaDan(EMonsterSkillType::Skill_BaoZhaDan, "Skill_BaoZhaDan");
TypeBinding<Skill_GenZhongDan> genZhongDan(EMonsterSkillType::Skill_GenZhongDan, "Skill_GenZhongDan");
TypeBinding<Skill_WuQiTouZhi> wuQiTouZhi(EMonsterSkillType::SkillWuQiTouZhi, "Skill_WuQiTouZhi");
TypeBinding<Skill_WuQiHuiXuan> wuQiHuiXuan(EMonsterSkillType::Skill_WuQiHuiXuan, "Skill_WuQiHuiXuan", {
    FIELDS(Skill_WuQiHuiXuan, mBullet)});
TypeBinding<Skill_WuQiLuanWu> wuQiLuanWu(EMonsterSkillType::Skill_WuQiLuanWu, "Skill_WuQiLuanWu", {
    readOnlyList<&Skill_WuQiLuanWu::mPosLst>("mPosLst")});
}  // namespace
