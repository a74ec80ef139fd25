// Casts that strike places on the ground.
#include "battle/bullets/types.h"
#include "battle/bullets/monster_bullets.h"
#include "battle/core/type_binding.h"
#include "battle/monster_skills/types.h"
#include "battle/monster_skills/monster_cast.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"

namespace {
// ------------------------------------------------------------------ where the hero was

/// Spikes break out there, with a ring of splinters.
struct SkillDiCi : MonsterCast {
    Vec3 mPos;
    void onBegin() override {
        mPos = heroPos();
        showTelegraph(mTime);
    }
    UpdateResult onUpdate(float dt) override {
        if ((mTime -= dt) > 0) return UpdateResult::On;
        strike();
        return UpdateResult::Over;
    }
    void showTelegraph(float seconds) {
        setDuration(showEffectOnMap(0, mPos), seconds);
        playAudio(0, mPos);
    }
    EffectItem* strike() {
        EffectItem* const burst = showEffectOnMap(1, mPos);
        fire(0, {.pos = mPos, .dir = mUnit->Direct()});
        fireRing(1, mPos, wholeDegreeStep(mCfg->times));
        return burst;
    }
};
/// Again and again, each time where he is by then. The first have a warning of their own, if its row wants one.
struct Skill_DiCi_Strength : SkillDiCi {
    void onBegin() override {
        mPos = heroPos();
        setDuration(showEffectOnMap(2, mPos), mDelay);
    }
    UpdateResult onUpdate(float dt) override {
        if (mInterval > 0) {
            if ((mInterval -= dt) <= 0) {
                windUp();
                mPos = heroPos();
                showTelegraph(mDelay);
            }
        } else if ((mDelay -= dt) <= 0) {
            mInterval = mCfg->interval;
            const auto bullet = findRow<BulletConfig>(bulletId(0));
            if (EffectItem* burst = strike(); burst && bullet) burst->SetTime(bullet->time);
        }
        return continueIf((mTime -= dt) > 0);
    }
};

/// A ring around him, as long as the cast lasts.
struct Skill_SealRing : TimedAttack {
    Vec3 mPos;
    PooledRef<IBulletBase> mBullet;

    void onBegin() override {
        mPos = heroPos();
        mUnit->SetRotation(directionToHero());
        showEffectOnCaster(0);
        playAudio();
    }
    void attack() override {
        playAudio(1);
        mBullet = fire(0, {.pos = mPos, .dir = mUnit->Direct()});
        playOverAction();
    }
    void onEnd() override {
        if (mBullet) mBullet->SetBulletApplyed();
    }
};

/// A loose band that goes about from there.
struct Skill_BengDaiLingYu : TimedAttack {
    static constexpr BulletRule fires[]{EBulletType::Monster_BengDaiLingYu};
    Vec3 mTargetPos;
    void onBegin() override {
        mTargetPos = {heroPos().x, 0, heroPos().z};
        playAudio(0, mTargetPos);
    }
    void attack() override { fireBandage(mTargetPos); }
    void fireBandage(Vec3 pos) const {
        if (auto* band = fire<Bullet_BengDaiLingYu>(0, {.pos = pos, .dir = mUnit->Direct()})) band->SetUnit(*mUnit);
    }
    void onEnd() override { playOverAction(); }
};

// ------------------------------------------------------------------ around itself

/// Several loose bands, each announced where it appears.
struct Skill_BengDaiLingYuStrength : Skill_BengDaiLingYu {
    PooledVector<Vec3> mPlaces;
    void onBegin() override {
        playAudio(0, heroPos());
        for (int32_t i = 0; i < mCfg->times; ++i) {
            mPlaces.push_back(mUnit->Pos() + randomOffset(0.5f));
            setDuration(showEffectOnMap(0, mPlaces.back()), mDelay);
        }
    }
    UpdateResult onUpdate(float dt) override {
        if (!windUpJustEnded(dt)) return UpdateResult::On;
        for (const Vec3 place : mPlaces) fireBandage(place);
        return UpdateResult::Over;
    }
    void onEnd() override {}
};

/// Stones that come up around where it stood.
struct Skill_ShiSun : Volleys {
    Vec3 mTargetPos;
    void onBegin() override {
        mTargetPos = mUnit->Pos();
        playAudio();
    }
    void volley() override { fire(0, {.pos = mTargetPos + randomOffset(0.25f)}); }
};

/// A blow before it.
struct Skill_XieXiangZhaDi : TimedAttack {
    void onBegin() override {
        mUnit->SetRotation(directionToHero());
        showTelegraphAtFeet();
        playAudio();
    }
    void attack() override { fire(0, {.pos = bulletPos(0), .dir = mUnit->Direct()}); }
};
/// First all stones burst, then it strikes again and again, each time with its next bullet and then with the last. Its row may have a
/// warning for each blow.
struct Skill_XieXiangZhaDi_Strength : MonsterCast {
    int32_t mAttackCount = 0;

    void onBegin() override {
        mUnit->SetRotation(directionToHero());
        showTelegraphAtFeet();
    }
    UpdateResult onUpdate(float dt) override {
        if (mDelay >= 0) {
            if (windUpJustEnded(dt)) endShiSuns(true);
        } else if (intervalElapsed(mInterval, dt, mCfg->interval)) {
            const int32_t bullet = std::min(mAttackCount++, sizeOf(mCfg->bullet) - 1);
            playAudio();
            fire(bullet, {.pos = bulletPos(bullet), .dir = mUnit->Direct()});
            if (mAttackCount < mCfg->times) setDuration(showEffectAtFeet(mAttackCount), mCfg->interval);
        }
        return continueIf(mAttackCount < mCfg->times);
    }
};

/// A stomp, and a ring of shots out of it when the dust settles.
struct Skill_ENiuZhongTa : TimedAttack {
    Vec3 mPos;
    void onBegin() override {
        mUnit->UseRotation(directionToHero());
        mPos = mUnit->Pos();
        showTelegraphAtFeet();
        playAudio();
    }
    void attack() override {
        mPos = bulletPos(0);
        fire(0, {.pos = mPos, .dir = mUnit->Direct()});
    }
    UpdateResult onUpdate(float dt) override {
        if (TimedAttack::onUpdate(dt) == UpdateResult::On) return UpdateResult::On;
        const float step = wholeDegreeStep(mCfg->times);
        if (sizeOf(mCfg->bullet) < 2 || step == 0) Log::e("重踏技能配置没有生效");
        fireRing(1, mPos, step, step * RadiansPerDegree);
        return UpdateResult::Over;
    }
};

// ------------------------------------------------------------------ everywhere

/// Pillars all over the map.
struct Skill_ShiMingHongZhu : SingleAttack {
    PooledVector<Vec3> mTargetPosLst;
    void onBegin() override {
        const auto draw = [this] { return Utils::Range(2 * mCfg->radius) - mCfg->radius; };
        for (int32_t i = 0; i < mCfg->times; ++i) {
            const float x = draw();
            mTargetPosLst.push_back({x, 0, draw()});
            setDuration(showEffectOnMap(0, mTargetPosLst.back(), mUnit->mEulerY), mDelay);
        }
        playAudio();
    }
    void attack() override {
        for (const Vec3 pos : mTargetPosLst) fire(0, {.pos = pos, .dir = Up});
    }
};

/// Somebody runs along some of the lanes that cross where the hero is, `radius` apart and `triggerDis` long.
struct Skill_HenChongZhiZhuang : MonsterCast {
    static constexpr float Reach = 10;  ///< to each side of him

    void onBegin() override {
        mUnit->UseRotation(directionToHero());
        playAudio();
    }
    UpdateResult onUpdate(float dt) override {
        mTime -= dt;
        if (intervalElapsed(mInterval, dt, mCfg->interval)) run();
        return continueIf(mTime > 0);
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
            const auto lane = randomElement(lanes);
            const Vec3 middle = hero + (isAlong ? Vec3{*lane, 0, 0} : Vec3{0, 0, *lane});
            lanes.erase(lane);
            fire(0, {.pos = middle - way * (length / 2), .dir = way});
        }
    }
    void onEnd() override { playOverAction(); }
};

TypeBinding<SkillDiCi> diCi(EMonsterSkillType::SkillDiCi, "SkillDiCi", {FIELDS(SkillDiCi, mPos)});
TypeBinding<Skill_DiCi_Strength> diCiStrength(EMonsterSkillType::Skill_DiCi_Strength, "Skill_DiCi_Strength", {FIELDS(Skill_DiCi_Strength, mPos)});
TypeBinding<Skill_SealRing> sealRing(EMonsterSkillType::SkillSealRing, "Skill_SealRing", {FIELDS(Skill_SealRing, mPos, mBullet)});
TypeBinding<Skill_BengDaiLingYu> bengDai(EMonsterSkillType::SkillBengDaiLingYu, "Skill_BengDaiLingYu", {FIELDS(Skill_BengDaiLingYu, mTargetPos)});
TypeBinding<Skill_BengDaiLingYuStrength> bengDaiStrength(EMonsterSkillType::Skill_BengDaiLingYU_Strength, "Skill_BengDaiLingYuStrength");
TypeBinding<Skill_ShiSun> shiSun({EMonsterSkillType::Skill_ShiSunLuoDi, EMonsterSkillType::Skill_ShiSunZhaLie}, "Skill_ShiSun",
    {FIELDS(Skill_ShiSun, mTargetPos)});
struct Skill_ShiSunDanMu : Skill_ShiSun {};
TypeBinding<Skill_ShiSunDanMu, Skill_ShiSun> shiSunDanMu(EMonsterSkillType::Skill_ShiSunDanMu, "Skill_ShiSunDanMu");
TypeBinding<Skill_XieXiangZhaDi> zhaDi(EMonsterSkillType::SkillXieXiangZhaDi, "Skill_XieXiangZhaDi");
TypeBinding<Skill_XieXiangZhaDi_Strength> zhaDiStrength(EMonsterSkillType::Skill_XieXiangZhaDi_Strength, "Skill_XieXiangZhaDi_Strength", {
    {"mIndex", &Skill_XieXiangZhaDi_Strength::mAttackCount}});
TypeBinding<Skill_ENiuZhongTa> eNiuZhongTa(EMonsterSkillType::Skill_ENiuZhongTa, "Skill_ENiuZhongTa", {FIELDS(Skill_ENiuZhongTa, mPos)});
TypeBinding<Skill_ShiMingHongZhu> hongZhu(EMonsterSkillType::SkillShiMingHongZhu, "Skill_ShiMingHongZhu");
TypeBinding<Skill_HenChongZhiZhuang> henChong(EMonsterSkillType::Skill_HenChongZhiZhuang, "Skill_HenChongZhiZhuang");
}  // namespace
