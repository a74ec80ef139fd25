// Attacks on positions on the ground.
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
// ------------------------------------------------------------------ at the hero's position

/// Spikes where the hero was when the cast began, and a ring of splinters around them.
struct SkillDiCi : MonsterCast {
    Vec3 mPos;
    void onBegin() override {
        mPos = heroPos();
        showTelegraph(mTime);
    }
    UpdateResult onUpdate(float dt) override {
        if (!countDown(mTime, dt)) return UpdateResult::Continue;
        attack();
        return UpdateResult::Finished;
    }
    void showTelegraph(float seconds) {
        setDuration(showEffectOnMap(0, mPos), seconds);
        playAudio(0, mPos);
    }
    EffectItem* attack() {
        EffectItem* const burst = showEffectOnMap(1, mPos);
        fireFromRow(0, {.pos = mPos, .dir = mUnit->Direct()});
        fireRing(1, mPos, wholeDegreeStep(mCfg->times));
        return burst;
    }
};
/// Repeated spikes, each time at the hero's current position. The row may have a telegraph for the first ones.
struct Skill_DiCi_Strength : SkillDiCi {
    void onBegin() override {
        mPos = heroPos();
        setDuration(showEffectOnMap(2, mPos), mDelay);
    }
    UpdateResult onUpdate(float dt) override {
        if (mInterval > 0) {
            if (delayJustElapsed(mInterval, dt)) {
                windUp();
                mPos = heroPos();
                showTelegraph(mDelay);
            }
        } else if (countDown(mDelay, dt)) {  // without an interval it attacks in every update
            mInterval = mCfg->interval;
            const auto bullet = findRow<BulletConfig>(bulletId(0));
            if (EffectItem* burst = attack(); burst && bullet) burst->SetTime(bullet->time);
        }
        return finishIf(countDown(mTime, dt));
    }
};

/// A ring around the hero for the duration of the cast.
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
        mBullet = fireFromRow(0, {.pos = mPos, .dir = mUnit->Direct()});
        playOverAction();
    }
    void onEnd() override {
        if (mBullet) mBullet->SetBulletApplyed();
    }
};

/// A loose bandage that starts at the hero's position and moves around.
struct Skill_BengDaiLingYu : TimedAttack {
    static constexpr BulletRule bulletRules[]{EBulletType::Monster_BengDaiLingYu};
    Vec3 mTargetPos;
    void onBegin() override {
        mTargetPos = {heroPos().x, 0, heroPos().z};
        playAudio(0, mTargetPos);
    }
    void attack() override { fireBandage(mTargetPos); }
    void fireBandage(Vec3 pos) const {
        if (auto* band = fireFromRow<Bullet_BengDaiLingYu>(0, {.pos = pos, .dir = mUnit->Direct()})) band->SetUnit(*mUnit);
    }
    void onEnd() override { playOverAction(); }
};

// ------------------------------------------------------------------ around the monster

/// Several loose bandages, with a telegraph where each will appear.
struct Skill_BengDaiLingYuStrength : Skill_BengDaiLingYu {
    PooledVector<Vec3> mPositions;
    void onBegin() override {
        playAudio(0, heroPos());
        for (int32_t i = 0; i < mCfg->times; ++i) {
            mPositions.push_back(mUnit->Pos() + randomOffset(0.5f));
            setDuration(showEffectOnMap(0, mPositions.back()), mDelay);
        }
    }
    UpdateResult onUpdate(float dt) override {
        if (!windUpJustEnded(dt)) return UpdateResult::Continue;
        for (const Vec3 pos : mPositions) fireBandage(pos);
        return UpdateResult::Finished;
    }
    void onEnd() override {}
};

/// Stalagmites around the monster's position when the cast began.
struct Skill_ShiSun : Volleys {
    Vec3 mTargetPos;
    void onBegin() override {
        mTargetPos = mUnit->Pos();
        playAudio();
    }
    void volley() override { fireFromRow(0, {.pos = mTargetPos + randomOffset(0.25f)}); }
};

/// An attack in front of the monster.
struct Skill_XieXiangZhaDi : TimedAttack {
    void onBegin() override {
        mUnit->SetRotation(directionToHero());
        showTelegraphAtFeet();
        playAudio();
    }
    void attack() override { fireFromRow(0, {.pos = bulletPos(0), .dir = mUnit->Direct()}); }
};
/// Lets all stalagmites burst and then attacks repeatedly, each time with the next bullet of the row and finally with the last.
/// The row may have a telegraph for each attack.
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
            fireFromRow(bullet, {.pos = bulletPos(bullet), .dir = mUnit->Direct()});
            if (mAttackCount < mCfg->times) setDuration(showEffectAtFeet(mAttackCount), mCfg->interval);
        }
        return continueIf(mAttackCount < mCfg->times);
    }
};

/// A stomp, and a ring of bullets when the cast ends.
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
        fireFromRow(0, {.pos = mPos, .dir = mUnit->Direct()});
    }
    UpdateResult onUpdate(float dt) override {
        if (TimedAttack::onUpdate(dt) == UpdateResult::Continue) return UpdateResult::Continue;
        const float angleStep = wholeDegreeStep(mCfg->times);
        if (sizeOf(mCfg->bullet) < 2 || angleStep == 0) Log::e("重踏技能配置没有生效");
        fireRing(1, mPos, angleStep, turned(Right, angleStep));
        return UpdateResult::Finished;
    }
};

// ------------------------------------------------------------------ all over the map

/// Pillars all over the map.
struct Skill_ShiMingHongZhu : SingleAttack {
    PooledVector<Vec3> mTargetPosLst;
    void onBegin() override {
        const auto randomCoordinate = [this] { return Utils::Range(2 * mCfg->radius) - mCfg->radius; };
        for (int32_t i = 0; i < mCfg->times; ++i) {
            const float x = randomCoordinate();
            mTargetPosLst.push_back({x, 0, randomCoordinate()});
            setDuration(showEffectOnMap(0, mTargetPosLst.back(), mUnit->mEulerY), mDelay);
        }
        playAudio();
    }
    void attack() override {
        for (const Vec3 pos : mTargetPosLst) fireFromRow(0, {.pos = pos, .dir = Up});
    }
};

/// Bullets fly along random lanes of a grid around the hero. The lanes are `radius` metres apart and `triggerDis` metres long.
struct Skill_HenChongZhiZhuang : MonsterCast {
    static constexpr float MaxOffset = 10;  ///< largest distance of a lane from the hero, m

    void onBegin() override {
        mUnit->UseRotation(directionToHero());
        playAudio();
    }
    UpdateResult onUpdate(float dt) override {
        if (intervalElapsed(mInterval, dt, mCfg->interval)) run();
        return finishIf(countDown(mTime, dt));
    }
    void run() {
        playAudio();
        const float length = mCfg->triggerDis, spacing = mCfg->radius;
        std::vector<float> along;  // offsets of the remaining lanes from the hero
        for (int32_t i = 0; spacing > 0 && i <= toInt(length / spacing); ++i) {
            const float offset = spacing * static_cast<float>(i) - length / 2;
            if (offset > MaxOffset) break;
            if (offset >= -MaxOffset) along.push_back(offset);
        }
        std::vector<float> across = along;
        const Vec3 hero{heroPos().x, 0, heroPos().z};
        for (int32_t i = 0; i < mCfg->times; ++i) {
            const bool isAlong = Utils::Random(0, 100) > 50 || across.empty();
            std::vector<float>& lanes = isAlong ? along : across;
            if (lanes.empty()) continue;
            const Vec3 direction = (isAlong ? Forward : Vec3{1, 0, 0}) * (Utils::Random(0, 100) > 50 ? -1.0f : 1.0f);
            const auto lane = randomElement(lanes);
            const Vec3 center = hero + (isAlong ? Vec3{*lane, 0, 0} : Vec3{0, 0, *lane});
            lanes.erase(lane);
            fireFromRow(0, {.pos = center - direction * (length / 2), .dir = direction});
        }
    }
    void onEnd() override { playOverAction(); }
};

TypeBinding<SkillDiCi> diCi(EMonsterSkillType::SkillDiCi, "SkillDiCi", {FIELDS(SkillDiCi, mPos)});
TypeBinding<Skill_DiCi_Strength> diCiStrength(EMonsterSkillType::Skill_DiCi_Strength, "Skill_DiCi_Strength", {
    FIELDS(Skill_DiCi_Strength, mPos)});
TypeBinding<Skill_SealRing> sealRing(EMonsterSkillType::SkillSealRing, "Skill_SealRing", {FIELDS(Skill_SealRing, mPos, mBullet)});
TypeBinding<Skill_BengDaiLingYu> bengDai(EMonsterSkillType::SkillBengDaiLingYu, "Skill_BengDaiLingYu", {
    FIELDS(Skill_BengDaiLingYu, mTargetPos)});
TypeBinding<Skill_BengDaiLingYuStrength> bengDaiStrength(
    EMonsterSkillType::Skill_BengDaiLingYU_Strength, "Skill_BengDaiLingYuStrength");
TypeBinding<Skill_ShiSun> shiSun({EMonsterSkillType::Skill_ShiSunLuoDi, EMonsterSkillType::Skill_ShiSunZhaLie}, "Skill_ShiSun",
    {FIELDS(Skill_ShiSun, mTargetPos)});
/// Another type and name for `Skill_ShiSun`.
struct Skill_ShiSunDanMu : Skill_ShiSun {};
TypeBinding<Skill_ShiSunDanMu, Skill_ShiSun> shiSunDanMu(EMonsterSkillType::Skill_ShiSunDanMu, "Skill_ShiSunDanMu");
TypeBinding<Skill_XieXiangZhaDi> zhaDi(EMonsterSkillType::SkillXieXiangZhaDi, "Skill_XieXiangZhaDi");
TypeBinding<Skill_XieXiangZhaDi_Strength> zhaDiStrength(
    EMonsterSkillType::Skill_XieXiangZhaDi_Strength, "Skill_XieXiangZhaDi_Strength", {
    {"mIndex", &Skill_XieXiangZhaDi_Strength::mAttackCount}});
TypeBinding<Skill_ENiuZhongTa> eNiuZhongTa(EMonsterSkillType::Skill_ENiuZhongTa, "Skill_ENiuZhongTa", {
    FIELDS(Skill_ENiuZhongTa, mPos)});
TypeBinding<Skill_ShiMingHongZhu> hongZhu(EMonsterSkillType::SkillShiMingHongZhu, "Skill_ShiMingHongZhu", {
    readOnlyList<&Skill_ShiMingHongZhu::mTargetPosLst>("mTargetPosLst")});
TypeBinding<Skill_HenChongZhiZhuang> henChong(EMonsterSkillType::Skill_HenChongZhiZhuang, "Skill_HenChongZhiZhuang");
}  // namespace
