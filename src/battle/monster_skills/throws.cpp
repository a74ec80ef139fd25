// Casts that throw something.
#include "battle/bullets/monster_bullets.h"
#include "battle/bullets/kinds.h"
#include "battle/define.h"
#include "battle/monster_skills/kinds.h"
#include "battle/monster_skills/rhythms.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"

namespace {
/// At where the hero was when it began.
struct SkillDuYe : OneShot {
    static constexpr Fired fires[]{Aim::AtPlace};
    Vec3 mTargetPos;
    void begin() override {
        mTargetPos = {heroPos().x, 0, heroPos().z};
        playAudio();
    }
    void strike() override { fire(0, {.pos = bulletPos(0), .dir = mUnit->Direct(), .targetPos = mTargetPos}); }
};

/// One after the other, all around itself; the first with the last step of the wind-up.
struct Skill_DuNangLuanSa : Volleys {
    static constexpr Fired fires[]{Aim::AtPlace};
    void begin() override { playAudio(); }
    Run onUpdate(float dt) override {
        if (mDelay <= dt) mDelay = 0;
        return Volleys::onUpdate(dt);
    }
    void volley() override {
        const Vec3 way = scatter(0.5f);
        fire(0, {.pos = bulletPos(0), .dir = normalise(way), .targetPos = mUnit->Pos() + way});
    }
};

/// Bombs around the hero, each announced where it lands.
struct Skill_BaoZhaDan : Volleys {
    static constexpr Fired fires[]{Aim::AtPlace};
    void begin() override { playAudio(); }
    void volley() override {
        const Vec3 target = Vec3{heroPos().x, 0, heroPos().z} + scatter(0);
        const auto* const bomb = dynamic_cast<Bullet_BaoZhaDan*>(
            fire(0, {.pos = bulletPos(0), .dir = mUnit->Direct(), .targetPos = target}));
        if (bomb) lasts(effectOnMap(0, target, mUnit->mEulerY), bomb->landsAfter());
    }
    void end() override {}
};

/// What leaves it away from the hero, and comes after him then.
struct Skill_GenZhongDan : Volleys {
    static constexpr Fired fires[]{Aim::AtPlace};
    void begin() override { playAudio(); }
    void volley() override { fire(0, {.pos = bulletPos(0), .dir = toHero() * -1, .targetPos = heroPos()}); }
    void end() override {}
};

// ------------------------------------------------------------------ weapons

/// Each of its weapons to another side, the first at the hero; which goes where is drawn.
struct Skill_WuQiTouZhi : OneBlow {
    static constexpr Fired fires[]{Aim::AtPlace};
    struct Weapon {
        int32_t index;
        Vec3 way, pos;
        bool isThrown;  ///< in a bow, and lands at its place
    };
    ReusedList<Weapon> mWeapons;

    void begin() override {
        Vec3 way = toHero();
        mUnit->SetRotation(way);
        std::array<int32_t, 4> order{0, 1, 2, 3};
        for (size_t i = 0; i < order.size(); ++i) {
            std::swap(order[i], order[size_t(Utils::Random(int32_t(i), 3))]);
            const auto bullet = rowOf<BulletConfig>(idOf(order[i]));
            const bool isThrown = bullet && bullet->type == int32_t(EBulletType::Monster_WuQiTouZhi_Round);
            const Vec3 pos = mUnit->Pos() + way * (isThrown ? bullet->h : 0);
            mWeapons.push_back({order[i], way, pos, isThrown});
            lasts(effectAlong(order[i], pos, way), mDelay);
            way = {-way.z, 0, way.x};
        }
        playAudio();
    }
    void strike() override {
        for (const Weapon& one : mWeapons)
            fire(one.index, {.pos = one.isThrown ? mUnit->Pos() : one.pos, .dir = one.way, .targetPos = one.pos});
    }
    void end() override { playOverAction(); }
};

/// One that it whirls around itself.
struct Skill_WuQiHuiXuan : OneBlow {
    static constexpr Fired fires[]{EBulletType::Monster_WuQiHuiXuan};
    Lease<Bullet_WuQiHuiXuan> mBullet;
    void begin() override { playAudio(); }
    void strike() override { mBullet = fire<Bullet_WuQiHuiXuan>(0, {.pos = bulletPos(0)}); }
    Run onUpdate(float dt) override {
        const Run answer = OneBlow::onUpdate(dt);
        if (mBullet) mBullet->UpdatePos(mUnit->Pos());
        return answer;
    }
    void end() override {
        if (mBullet) mBullet->SetApply();
        mUnit->StopMove();
        playOverAction();
    }
};

/// Some that it drops in a circle, and that go wild.
struct Skill_WuQiLuanWu : OneShot {
    static constexpr Fired fires[]{EBulletType::Monster_WuQiLuanWu};
    ReusedList<Vec3> mPosLst;
    void begin() override {
        spread(Utils::Range(360) * Radian, stepOf(mCfg->count), mCfg->count, [&](Vec3 way) {
            mPosLst.push_back(mUnit->Pos() + way * mCfg->radius);
            lasts(effectOnMap(0, mPosLst.back()), mDelay);
        });
    }
    void strike() override {
        playAudio();
        for (const Vec3 pos : mPosLst)
            if (auto* weapon = fire<Bullet_WuQiLuanWu>(0, {.pos = pos})) weapon->SetTriggerBullet(mCfg->interval, mCfg->times);
    }
    void end() override { playOverAction(); }
};

Kind<SkillDuYe> duYe(EMonsterSkillType::SkillDuYe, "SkillDuYe", {FIELDS(SkillDuYe, mTargetPos)});
Kind<Skill_DuNangLuanSa> duNang(EMonsterSkillType::Skill_DuNangLuanSa, "Skill_DuNangLuanSa", {{"mIntrval", &Cast::mInterval}});
Kind<Skill_BaoZhaDan> baoZhaDan(EMonsterSkillType::Skill_BaoZhaDan, "Skill_BaoZhaDan");
Kind<Skill_GenZhongDan> genZhongDan(EMonsterSkillType::Skill_GenZhongDan, "Skill_GenZhongDan");
Kind<Skill_WuQiTouZhi> wuQiTouZhi(EMonsterSkillType::SkillWuQiTouZhi, "Skill_WuQiTouZhi");
Kind<Skill_WuQiHuiXuan> wuQiHuiXuan(EMonsterSkillType::Skill_WuQiHuiXuan, "Skill_WuQiHuiXuan", {FIELDS(Skill_WuQiHuiXuan, mBullet)});
Kind<Skill_WuQiLuanWu> wuQiLuanWu(EMonsterSkillType::Skill_WuQiLuanWu, "Skill_WuQiLuanWu");
}  // namespace
