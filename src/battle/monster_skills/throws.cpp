// Casts that throw something.
#include "battle/bullets/monster_bullets.h"
#include "battle/bullets/types.h"
#include "battle/core/type_binding.h"
#include "battle/monster_skills/types.h"
#include "battle/monster_skills/monster_cast.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"

namespace {
/// At where the hero was when it began.
struct SkillDuYe : SingleAttack {
    static constexpr BulletRule fires[]{Aim::AtPosition};
    Vec3 mTargetPos;
    void onBegin() override {
        mTargetPos = {heroPos().x, 0, heroPos().z};
        playAudio();
    }
    void attack() override { fire(0, {.pos = bulletPos(0), .dir = mUnit->Direct(), .targetPos = mTargetPos}); }
};

/// One after the other, all around itself; the first with the last step of the wind-up.
struct Skill_DuNangLuanSa : Volleys {
    static constexpr BulletRule fires[]{Aim::AtPosition};
    void onBegin() override { playAudio(); }
    UpdateResult onUpdate(float dt) override {
        if (mDelay <= dt) mDelay = 0;
        return Volleys::onUpdate(dt);
    }
    void volley() override {
        const Vec3 way = randomOffset(0.5f);
        fire(0, {.pos = bulletPos(0), .dir = normalise(way), .targetPos = mUnit->Pos() + way});
    }
};

/// Bombs around the hero, each announced where it lands.
struct Skill_BaoZhaDan : Volleys {
    static constexpr BulletRule fires[]{Aim::AtPosition};
    void onBegin() override { playAudio(); }
    void volley() override {
        const Vec3 target = Vec3{heroPos().x, 0, heroPos().z} + randomOffset(0);
        const auto* const bomb = dynamic_cast<Bullet_BaoZhaDan*>(
            fire(0, {.pos = bulletPos(0), .dir = mUnit->Direct(), .targetPos = target}));
        if (bomb) setDuration(showEffectOnMap(0, target, mUnit->mEulerY), bomb->landingDelay());
    }
    void onEnd() override {}
};

/// What leaves it away from the hero, and comes after him then.
struct Skill_GenZhongDan : Volleys {
    static constexpr BulletRule fires[]{Aim::AtPosition};
    void onBegin() override { playAudio(); }
    void volley() override { fire(0, {.pos = bulletPos(0), .dir = directionToHero() * -1, .targetPos = heroPos()}); }
    void onEnd() override {}
};

// ------------------------------------------------------------------ weapons

/// Each of its weapons to another side, the first at the hero; which goes where is drawn.
struct Skill_WuQiTouZhi : TimedAttack {
    static constexpr BulletRule fires[]{Aim::AtPosition};
    struct Weapon {
        int32_t index;
        Vec3 way, pos;
        bool isThrown;  ///< in a bow, and lands at its place
    };
    PooledVector<Weapon> mWeapons;

    void onBegin() override {
        Vec3 way = directionToHero();
        mUnit->SetRotation(way);
        std::array<int32_t, 4> order{0, 1, 2, 3};
        for (size_t i = 0; i < order.size(); ++i) {
            std::swap(order[i], order[size_t(Utils::Random(int32_t(i), 3))]);
            const auto bullet = findRow<BulletConfig>(bulletId(order[i]));
            const bool isThrown = bullet && bullet->type == int32_t(EBulletType::Monster_WuQiTouZhi_Round);
            const Vec3 pos = mUnit->Pos() + way * (isThrown ? bullet->h : 0);
            mWeapons.push_back({order[i], way, pos, isThrown});
            setDuration(showEffectFacing(order[i], pos, way), mDelay);
            way = {-way.z, 0, way.x};
        }
        playAudio();
    }
    void attack() override {
        for (const Weapon& one : mWeapons)
            fire(one.index, {.pos = one.isThrown ? mUnit->Pos() : one.pos, .dir = one.way, .targetPos = one.pos});
    }
    void onEnd() override { playOverAction(); }
};

/// One that it whirls around itself.
struct Skill_WuQiHuiXuan : TimedAttack {
    static constexpr BulletRule fires[]{EBulletType::Monster_WuQiHuiXuan};
    PooledRef<Bullet_WuQiHuiXuan> mBullet;
    void onBegin() override { playAudio(); }
    void attack() override { mBullet = fire<Bullet_WuQiHuiXuan>(0, {.pos = bulletPos(0)}); }
    UpdateResult onUpdate(float dt) override {
        const UpdateResult answer = TimedAttack::onUpdate(dt);
        if (mBullet) mBullet->UpdatePos(mUnit->Pos());
        return answer;
    }
    void onEnd() override {
        if (mBullet) mBullet->SetApply();
        mUnit->StopMove();
        playOverAction();
    }
};

/// Some that it drops in a circle, and that go wild.
struct Skill_WuQiLuanWu : SingleAttack {
    static constexpr BulletRule fires[]{EBulletType::Monster_WuQiLuanWu};
    PooledVector<Vec3> mPosLst;
    void onBegin() override {
        forEachDirection(Utils::Range(360) * RadiansPerDegree, fullCircleStep(mCfg->count), mCfg->count, [&](Vec3 way) {
            mPosLst.push_back(mUnit->Pos() + way * mCfg->radius);
            setDuration(showEffectOnMap(0, mPosLst.back()), mDelay);
        });
    }
    void attack() override {
        playAudio();
        for (const Vec3 pos : mPosLst)
            if (auto* weapon = fire<Bullet_WuQiLuanWu>(0, {.pos = pos})) weapon->SetTriggerBullet(mCfg->interval, mCfg->times);
    }
    void onEnd() override { playOverAction(); }
};

TypeBinding<SkillDuYe> duYe(EMonsterSkillType::SkillDuYe, "SkillDuYe", {FIELDS(SkillDuYe, mTargetPos)});
TypeBinding<Skill_DuNangLuanSa> duNang(EMonsterSkillType::Skill_DuNangLuanSa, "Skill_DuNangLuanSa", {{"mIntrval", &Cast::mInterval}});
TypeBinding<Skill_BaoZhaDan> baoZhaDan(EMonsterSkillType::Skill_BaoZhaDan, "Skill_BaoZhaDan");
TypeBinding<Skill_GenZhongDan> genZhongDan(EMonsterSkillType::Skill_GenZhongDan, "Skill_GenZhongDan");
TypeBinding<Skill_WuQiTouZhi> wuQiTouZhi(EMonsterSkillType::SkillWuQiTouZhi, "Skill_WuQiTouZhi");
TypeBinding<Skill_WuQiHuiXuan> wuQiHuiXuan(EMonsterSkillType::Skill_WuQiHuiXuan, "Skill_WuQiHuiXuan", {FIELDS(Skill_WuQiHuiXuan, mBullet)});
TypeBinding<Skill_WuQiLuanWu> wuQiLuanWu(EMonsterSkillType::Skill_WuQiLuanWu, "Skill_WuQiLuanWu");
}  // namespace
