// Casts that strike places on the ground.
#include "battle/bullets/kinds.h"
#include "battle/bullets/monster_bullets.h"
#include "battle/define.h"
#include "battle/monster_skills/kinds.h"
#include "battle/monster_skills/rhythms.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"

namespace {
// ------------------------------------------------------------------ where the hero was

/// Spikes break out there, with a ring of splinters.
struct SkillDiCi : MonsterCast {
    Vec3 mPos;
    void begin() override {
        mPos = heroPos();
        warn(mTime);
    }
    Run onUpdate(float dt) override {
        if ((mTime -= dt) > 0) return Run::On;
        strike();
        return Run::Over;
    }
    void warn(float seconds) {
        lasts(effectOnMap(0, mPos), seconds);
        playAudio(0, mPos);
    }
    EffectItem* strike() {
        EffectItem* const burst = effectOnMap(1, mPos);
        fire(0, {.pos = mPos, .dir = mUnit->Direct()});
        fireRing(1, mPos, wholeStepOf(mCfg->times));
        return burst;
    }
};
/// Again and again, each time where he is by then. The first have a warning of their own, if its row wants one.
struct Skill_DiCi_Strength : SkillDiCi {
    void begin() override {
        mPos = heroPos();
        lasts(effectOnMap(2, mPos), mDelay);
    }
    Run onUpdate(float dt) override {
        if (mInterval > 0) {
            if ((mInterval -= dt) <= 0) {
                windUp();
                mPos = heroPos();
                warn(mDelay);
            }
        } else if ((mDelay -= dt) <= 0) {
            mInterval = mCfg->interval;
            const auto bullet = rowOf<BulletConfig>(idOf(0));
            if (EffectItem* burst = strike(); burst && bullet) burst->SetTime(bullet->time);
        }
        return runs((mTime -= dt) > 0);
    }
};

/// A ring around him, as long as the cast lasts.
struct Skill_SealRing : OneBlow {
    Vec3 mPos;
    Lease<IBulletBase> mBullet;

    void begin() override {
        mPos = heroPos();
        mUnit->SetRotation(toHero());
        effectOnUnit(0);
        playAudio();
    }
    void strike() override {
        playAudio(1);
        mBullet = fire(0, {.pos = mPos, .dir = mUnit->Direct()});
        playOverAction();
    }
    void end() override {
        if (mBullet) mBullet->SetBulletApplyed();
    }
};

/// A loose band that goes about from there.
struct Skill_BengDaiLingYu : OneBlow {
    static constexpr Fired fires[]{EBulletType::Monster_BengDaiLingYu};
    Vec3 mTargetPos;
    void begin() override {
        mTargetPos = {heroPos().x, 0, heroPos().z};
        playAudio(0, mTargetPos);
    }
    void strike() override { drop(mTargetPos); }
    void drop(Vec3 pos) const {
        if (auto* band = fire<Bullet_BengDaiLingYu>(0, {.pos = pos, .dir = mUnit->Direct()})) band->SetUnit(*mUnit);
    }
    void end() override { playOverAction(); }
};

// ------------------------------------------------------------------ around itself

/// Several loose bands, each announced where it appears.
struct Skill_BengDaiLingYuStrength : Skill_BengDaiLingYu {
    ReusedList<Vec3> mPlaces;
    void begin() override {
        playAudio(0, heroPos());
        for (int32_t i = 0; i < mCfg->times; ++i) {
            mPlaces.push_back(mUnit->Pos() + scatter(0.5f));
            lasts(effectOnMap(0, mPlaces.back()), mDelay);
        }
    }
    Run onUpdate(float dt) override {
        if (!endsWindUp(dt)) return Run::On;
        for (const Vec3 place : mPlaces) drop(place);
        return Run::Over;
    }
    void end() override {}
};

/// Stones that come up around where it stood.
struct Skill_ShiSun : Volleys {
    Vec3 mTargetPos;
    void begin() override {
        mTargetPos = mUnit->Pos();
        playAudio();
    }
    void volley() override { fire(0, {.pos = mTargetPos + scatter(0.25f)}); }
};

/// A blow before it.
struct Skill_XieXiangZhaDi : OneBlow {
    void begin() override {
        mUnit->SetRotation(toHero());
        warnBelow();
        playAudio();
    }
    void strike() override { fire(0, {.pos = bulletPos(0), .dir = mUnit->Direct()}); }
};
/// First all stones burst, then it strikes again and again, each time with its next bullet and then with the last. Its row may have a
/// warning for each blow.
struct Skill_XieXiangZhaDi_Strength : MonsterCast {
    int32_t mBlows = 0;

    void begin() override {
        mUnit->SetRotation(toHero());
        warnBelow();
    }
    Run onUpdate(float dt) override {
        if (mDelay >= 0) {
            if (endsWindUp(dt)) endShiSuns(true);
        } else if (due(mInterval, dt, mCfg->interval)) {
            const int32_t bullet = std::min(mBlows++, sizeOf(mCfg->bullet) - 1);
            playAudio();
            fire(bullet, {.pos = bulletPos(bullet), .dir = mUnit->Direct()});
            if (mBlows < mCfg->times) lasts(effectBelow(mBlows), mCfg->interval);
        }
        return runs(mBlows < mCfg->times);
    }
};

/// A stomp, and a ring of shots out of it when the dust settles.
struct Skill_ENiuZhongTa : OneBlow {
    Vec3 mPos;
    void begin() override {
        mUnit->UseRotation(toHero());
        mPos = mUnit->Pos();
        warnBelow();
        playAudio();
    }
    void strike() override {
        mPos = bulletPos(0);
        fire(0, {.pos = mPos, .dir = mUnit->Direct()});
    }
    Run onUpdate(float dt) override {
        if (OneBlow::onUpdate(dt) == Run::On) return Run::On;
        const float step = wholeStepOf(mCfg->times);
        if (sizeOf(mCfg->bullet) < 2 || step == 0) Log::e("重踏技能配置没有生效");
        fireRing(1, mPos, step, step * Radian);
        return Run::Over;
    }
};

// ------------------------------------------------------------------ everywhere

/// Pillars all over the map.
struct Skill_ShiMingHongZhu : OneShot {
    ReusedList<Vec3> mTargetPosLst;
    void begin() override {
        const auto draw = [this] { return Utils::Range(2 * mCfg->radius) - mCfg->radius; };
        for (int32_t i = 0; i < mCfg->times; ++i) {
            const float x = draw();
            mTargetPosLst.push_back({x, 0, draw()});
            lasts(effectOnMap(0, mTargetPosLst.back(), mUnit->mEulerY), mDelay);
        }
        playAudio();
    }
    void strike() override {
        for (const Vec3 pos : mTargetPosLst) fire(0, {.pos = pos, .dir = Up});
    }
};

/// Somebody runs along some of the lanes that cross where the hero is, `radius` apart and `triggerDis` long.
struct Skill_HenChongZhiZhuang : MonsterCast {
    static constexpr float Reach = 10;  ///< to each side of him

    void begin() override {
        mUnit->UseRotation(toHero());
        playAudio();
    }
    Run onUpdate(float dt) override {
        mTime -= dt;
        if (due(mInterval, dt, mCfg->interval)) run();
        return runs(mTime > 0);
    }
    void run() {
        playAudio();
        constexpr float Longest = 200;
        const float length = std::min(mCfg->triggerDis, Longest), gap = std::max(mCfg->radius, 0.1f);
        std::vector<float> along;  // how far beside him they are
        for (int32_t i = 0; mCfg->radius > 0 && i <= toInt(length / gap); ++i) {
            const float at = gap * static_cast<float>(i) - length / 2;
            if (at > Reach) break;
            if (at >= -Reach) along.push_back(at);
        }
        std::vector<float> across = along;
        const Vec3 hero{heroPos().x, 0, heroPos().z};
        for (int32_t i = 0; i < mCfg->times; ++i) {
            const bool isAlong = Utils::Random(0, 100) > 50 || across.empty();
            std::vector<float>& lanes = isAlong ? along : across;
            if (lanes.empty()) continue;
            const Vec3 way = (isAlong ? Forward : Vec3{1, 0, 0}) * (Utils::Random(0, 100) > 50 ? -1.0f : 1.0f);
            const auto lane = oneOf(lanes);
            const Vec3 middle = hero + (isAlong ? Vec3{*lane, 0, 0} : Vec3{0, 0, *lane});
            lanes.erase(lane);
            fire(0, {.pos = middle - way * (length / 2), .dir = way});
        }
    }
    void end() override { playOverAction(); }
};

Kind<SkillDiCi> diCi(EMonsterSkillType::SkillDiCi, "SkillDiCi", {FIELDS(SkillDiCi, mPos)});
Kind<Skill_DiCi_Strength> diCiStrength(EMonsterSkillType::Skill_DiCi_Strength, "Skill_DiCi_Strength", {FIELDS(Skill_DiCi_Strength, mPos)});
Kind<Skill_SealRing> sealRing(EMonsterSkillType::SkillSealRing, "Skill_SealRing", {FIELDS(Skill_SealRing, mPos, mBullet)});
Kind<Skill_BengDaiLingYu> bengDai(EMonsterSkillType::SkillBengDaiLingYu, "Skill_BengDaiLingYu", {FIELDS(Skill_BengDaiLingYu, mTargetPos)});
Kind<Skill_BengDaiLingYuStrength> bengDaiStrength(EMonsterSkillType::Skill_BengDaiLingYU_Strength, "Skill_BengDaiLingYuStrength");
Kind<Skill_ShiSun> shiSun({EMonsterSkillType::Skill_ShiSunLuoDi, EMonsterSkillType::Skill_ShiSunZhaLie}, "Skill_ShiSun",
    {FIELDS(Skill_ShiSun, mTargetPos)});
struct Skill_ShiSunDanMu : Skill_ShiSun {};
Kind<Skill_ShiSunDanMu, Skill_ShiSun> shiSunDanMu(EMonsterSkillType::Skill_ShiSunDanMu, "Skill_ShiSunDanMu");
Kind<Skill_XieXiangZhaDi> zhaDi(EMonsterSkillType::SkillXieXiangZhaDi, "Skill_XieXiangZhaDi");
Kind<Skill_XieXiangZhaDi_Strength> zhaDiStrength(EMonsterSkillType::Skill_XieXiangZhaDi_Strength, "Skill_XieXiangZhaDi_Strength", {
    {"mIndex", &Skill_XieXiangZhaDi_Strength::mBlows}});
Kind<Skill_ENiuZhongTa> eNiuZhongTa(EMonsterSkillType::Skill_ENiuZhongTa, "Skill_ENiuZhongTa", {FIELDS(Skill_ENiuZhongTa, mPos)});
Kind<Skill_ShiMingHongZhu> hongZhu(EMonsterSkillType::SkillShiMingHongZhu, "Skill_ShiMingHongZhu");
Kind<Skill_HenChongZhiZhuang> henChong(EMonsterSkillType::Skill_HenChongZhiZhuang, "Skill_HenChongZhiZhuang");
}  // namespace
