// Sword arrays: they stand somewhere for a while, and strengthen who stands in them.
#include <numeric>

#include "battle/bullets/types.h"
#include "battle/bullets/sword_bullets.h"
#include "battle/skills/types.h"
#include "battle/skills/skill_binding.h"
#include "battle/skills/volleys.h"
#include "battle/units/area_query.h"
#include "battle/units/logic_hero.h"
#include "battle/units/logic_monster.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"

namespace {
using enum ESkillAttrType;

/// Where a formation stands, and whether it follows somebody.
enum FormationLock { Anywhere, AtMonster, AtHero, FollowMonster, FollowHero };

struct LockParams : SkillParams {
    int32_t mLockState = Anywhere;
};
const UpgradableFields LockFields{{"mLockState", &LockParams::mLockState, set(LockTarget), set(LockMajor)}};

template <class Ups>
struct Formation : TimedVolleys<HeroSwordSkill> {
    Ups params;
    Vec3 mTargetPos;
    PooledRef<LogicMonster> mMonster;
    OwningPooledRef<EffectItem> mEffect{*this};

    UpdateResult onUpdate(float dt) override {
        const UpdateResult run = TimedVolleys::onUpdate(dt);
        follow();
        return run;
    }

    /// Monsters are sought around the place where the last one of its kind stood, for the first one around the hero.
    void choosePosition() {
        const int32_t lock = params.mLockState;
        mTargetPos = lastPosition();
        if (lock == Anywhere) mTargetPos = heroPos() + randomDirection() * Utils::Range(mCfg->targetradius);
        if (lock == AtHero || lock == FollowHero) mTargetPos = heroPos();
        if (lock == AtMonster || lock == FollowMonster) {
            mMonster = static_cast<LogicMonster*>(unitsInCircle(mTargetPos, mCfg->targetradius, GameConsts::monsterMask).random());
            mTargetPos = mMonster ? mMonster->Pos() : mUnit->RandomEnemyPos();
        }
        lastPosition() = mTargetPos;
        playAudio(0, mTargetPos);
    }
    void onEnd() override { lastPosition() = mTargetPos; }
    Vec3& lastPosition() const {
        static PerBattle<std::unordered_map<int32_t, Vec3>> places;
        return places->try_emplace(mCfg->type, heroPos()).first->second;
    }
    void follow() {
        if (params.mLockState == FollowHero && !mUnit->Die()) mTargetPos = heroPos();
        if (params.mLockState == FollowMonster && mMonster) {
            mTargetPos = mMonster->Pos();
            if (mMonster->Die()) mMonster = {};
        }
        if (mEffect && params.mLockState >= FollowMonster) mEffect->transform().setPosition(mTargetPos);
    }
    void buffUnitsInside(float radius) const {
        const auto give = [](LogicUnit& unit, int32_t buff, int32_t extra) {
            unit.AddBuff(buff);
            if (extra > 0) unit.AddBuff(extra);
        };
        if (mUnit->mWenQuZhenYan && length(heroPos() - mTargetPos) <= radius)
            give(*mUnit, mUnit->mWenQuZhenYanBuffId, mUnit->mWenQuExtraBuffId);
        if (mUnit->mWuQuZhenYan)
            forEachInCircle(mTargetPos, radius, GameConsts::monsterMask, 100, [&](LogicUnit& unit) {
                if (!unit.Die()) give(unit, mUnit->mWuQuZhenYanBuffId, mUnit->mWuQuExtraBuffId);
            });
    }
};

// ------------------------------------------------------------------ a circle of blades

struct QianHuanParams : LockParams {
    bool mFocus = false, mBoom = false;
    float mMinRadius = 0, mMaxAttackMult = 1, mTime = 0, mRadiusMult = 1, mBoomAttackAddMult = 0;
    int32_t mBigRatio = 0;
    void initFrom(const PositiveSkillCfgItem& row) { mTime = row.time; }
};
/// Focused, it shrinks and grows stronger; sometimes a heavy blade falls, and it may end with a blast.
struct Skill_QianHuanJianZhen : Formation<QianHuanParams> {
    static constexpr BulletRule circle{EBulletType::QianHuanJianZhen}, fires[]{circle, Aim::Ahead, circle};
    float mCurRadius = 0, mMaxRadius = 0;
    int32_t mCurAttack = 0;

    void onBegin() override {
        const auto row = findRow<BulletConfig>(bulletId(0));
        mMaxRadius = mCurRadius = (row ? row->radius : 0) * params.mRadiusMult;
        mCurAttack = mHeroAttack;
        mTime = params.mTime;
        choosePosition();
        mEffect = withCastDuration(showEffectOnMap(params.mFocus && sizeOf(mCfg->effects) > 1 ? 1 : 0, mTargetPos));
        if (mEffect) mEffect->transform().setLocalScale(Vec3{1, 1, 1} * params.mRadiusMult);
    }
    UpdateResult onUpdate(float dt) override {
        const UpdateResult run = Formation::onUpdate(dt);
        if (params.mFocus) {
            const float done = 1 - mTime / mCfg->time;
            mCurRadius = mMaxRadius - done * (mMaxRadius - params.mMinRadius);
            mCurAttack = scaled(1 + done * (params.mMaxAttackMult - 1), mUnit->mData->Attack());
        }
        return run;
    }
    void volley() override {
        if (!params.mFocus) mCurAttack = mUnit->mData->Attack();
        buffUnitsInside(mCurRadius);
        strike(0, mCurAttack);
        if (params.mBigRatio < 1 || !rollPercent(params.mBigRatio)) return;
        const Vec3 at = mTargetPos + randomDirection() * (mCurRadius * static_cast<float>(Utils::Random(1, 100)) * 0.01f);
        playAudio(1, at);
        fire(1, {.pos = at, .dir = facing()}, mCurAttack);
    }
    void strike(int32_t row, int32_t attack) const {
        if (auto* field = fire<Bullet_QianHuanJianZhen>(row, {.pos = mTargetPos, .dir = facing()}, attack)) field->mRadius = mCurRadius;
    }
    void applyBoomSkill() override {
        if (!params.mBoom) return;
        follow();  // the blast comes where it would go in this step
        strike(2, increasedBy(mCurAttack, params.mBoomAttackAddMult));
        showEffectOnMap(2, mTargetPos);
    }
};
SkillBinding<Skill_QianHuanJianZhen> qianHuanJianZhen(EHeroSkillType::QianHuanJianZheng, "Skill_QianHuanJianZhen", {
    {"mFocus", &QianHuanParams::mFocus, enable(FocusMinRadius)},
    {"mBoom", &QianHuanParams::mBoom, enable(Boom)},
    {"mMinRadius", &QianHuanParams::mMinRadius, set(FocusMinRadius)},
    {"mMaxAttackMult", &QianHuanParams::mMaxAttackMult, set(FocusMaxAttackMult)},
    {"mTime", &QianHuanParams::mTime, add(TimeAdding)},
    {"mRadiusMult", &QianHuanParams::mRadiusMult, add(AreaBigger)},
    {"mBoomAttackAddMult", &QianHuanParams::mBoomAttackAddMult, add(Boom)},
    {"mBigRatio", &QianHuanParams::mBigRatio, set(Epee)},
}, {FIELDS(Skill_QianHuanJianZhen, mTargetPos, mMonster, mEffect, mCurRadius, mMaxRadius, mCurAttack)}, LockFields);

// ------------------------------------------------------------------ so many strikes at a time

struct StrikeParams : LockParams {
    float mIntervalMult = 1;
    int32_t mPerCount = 1;
};
template <class Ups>
struct StrikingFormation : Formation<Ups> {
    void onBegin() override {
        this->mDelay = this->mCfg->delay;
        this->choosePosition();
        this->mEffect = this->withCastDuration(this->showEffectOnMap(0, this->mTargetPos));
    }
    float interval() const override { return this->mCfg->interval / this->params.mIntervalMult; }
};

struct XuanLingParams : StrikeParams {
    bool mArea = false;
    float mAttackAddMult = 0;
    void initFrom(const PositiveSkillCfgItem& row) { mPerCount = row.times; }
};
/// Strikes one after the other of those who stand in it, and all over again when there are fewer of them.
struct Skill_XuanLingJianZhen : StrikingFormation<XuanLingParams> {
    static constexpr BulletRule fires[]{Aim::AtUnit, Aim::Ahead};
    void onBegin() override {
        StrikingFormation::onBegin();
        if (params.mArea) mAttack = increasedBy(mAttack, params.mAttackAddMult);
    }
    void volley() override {
        buffUnitsInside(mCfg->radius);
        UnitsInArea found = unitsInCircle(mTargetPos, mCfg->radius, GameConsts::monsterMask);
        if (found.count > 0) playAudio(rollPercent(50) ? 1 : 2, mTargetPos);
        found.filter([](const LogicUnit& unit) { return !unit.Die(); });
        for (int32_t i = 0; found.count > 0 && i < params.mPerCount; ++i) {
            LogicUnit* const target = found.units[size_t(i % found.count)];
            params.mArea ? fire(1, {.pos = target->Pos(), .dir = Up}) : fire(0, {.pos = target->Pos(), .dir = {}, .target = target});
        }
    }
};
SkillBinding<Skill_XuanLingJianZhen> xuanLingJianZhen(EHeroSkillType::XuanLingJianZhen, "Skill_XuanLingJianZhen", {
    {"mIntervalMult", &XuanLingParams::mIntervalMult, add(Interval)},
    {"mPerCount", &XuanLingParams::mPerCount, add(PerCount)},
    {"mArea", &XuanLingParams::mArea, enable(Area)},
    {"mAttackAddMult", &XuanLingParams::mAttackAddMult, set(Area)},
}, {FIELDS(Skill_XuanLingJianZhen, mTargetPos, mMonster, mEffect)}, LockFields);

struct ZhuMoParams : StrikeParams {
    float mBoomAttackAddMult = 0;
    bool mBoom = false;
};
/// A star of nine lines, struck in an order that each star has for itself. It may end with a blast at its six points.
struct Skill_ZhuMoJianZhen : StrikingFormation<ZhuMoParams> {
    static constexpr BulletRule fires[]{Aim::AtPosition, Aim::Ahead};
    static constexpr std::array<std::pair<int, int>, 9> Lines{{{0, 2}, {1, 3}, {2, 4}, {3, 5}, {4, 0}, {5, 1}, {0, 3}, {2, 5}, {1, 4}}};
    PooledVector<Vec3> mPoints;
    std::array<int32_t, Lines.size()> mOrder{};
    size_t mNext = 0;

    void onBegin() override {
        std::iota(mOrder.begin(), mOrder.end(), 0);
        for (int32_t i = 0; i < 9; ++i) std::swap(mOrder[size_t(i)], mOrder[size_t(Utils::Random(i, 8))]);
        StrikingFormation::onBegin();
        draw();
    }
    void draw() {
        mPoints.clear();
        forEachDirection(0, 60, 6, [&](Vec3 way) { mPoints.push_back(mTargetPos + way * mCfg->radius); });
    }
    void volley() override {
        draw();
        buffUnitsInside(mCfg->radius);
        playAudio(1, mTargetPos);
        for (int32_t i = 0; i < params.mPerCount; ++i) {
            const int32_t line = mOrder[mNext++ % mOrder.size()];
            const auto [from, to] = Lines[size_t(line)];
            fire(0, {.pos = mPoints[size_t(from)], .dir = facing(), .targetPos = mPoints[size_t(to)]});
            for (const bool shown : {false, true})  // one that is there already flashes again
                if (mEffect) mEffect->SetChildActive(line, shown);
        }
    }
    void applyBoomSkill() override {
        if (!params.mBoom) return;
        for (const Vec3 point : mPoints) fire(1, {.pos = point, .dir = Up}, increasedBy(mAttack, params.mBoomAttackAddMult));
    }
    void onEnd() override {
        Formation::onEnd();
        for (int32_t line = 0; mEffect && line < 9; ++line) mEffect->SetChildActive(line, false);
    }
};
SkillBinding<Skill_ZhuMoJianZhen> zhuMoJianZhen(EHeroSkillType::ZhuMoJianZhen, "Skill_ZhuMoJianZhen", {
    {"mIntervalMult", &ZhuMoParams::mIntervalMult, add(Interval)},
    {"mPerCount", &ZhuMoParams::mPerCount, add(PerCount)},
    {"mBoomAttackAddMult", &ZhuMoParams::mBoomAttackAddMult, add(Boom)},
    {"mBoom", &ZhuMoParams::mBoom, enable(Boom)},
}, {FIELDS(Skill_ZhuMoJianZhen, mTargetPos, mMonster, mEffect)}, LockFields);

}  // namespace
