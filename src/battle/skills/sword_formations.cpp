// Sword formations: they hit an area for a while and buff the units in it.
#include <numeric>

#include "battle/bullets/sword_bullets.h"
#include "battle/bullets/types.h"
#include "battle/skills/skill_binding.h"
#include "battle/skills/types.h"
#include "battle/units/area_query.h"
#include "battle/units/logic_hero.h"
#include "battle/units/logic_monster.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"

namespace {
using enum ESkillAttrType;

/// Where a formation is placed, and whether it follows a unit.
enum FormationLock { Anywhere, AtMonster, AtHero, FollowMonster, FollowHero };

struct LockParams : SkillParams {
    int32_t mLockState = Anywhere;
};
const UpgradableFields LockFields{{"mLockState", &LockParams::mLockState, set(LockTarget), set(LockMajor)}};

template <class Params>
struct Formation : TimedVolleys<HeroSwordSkill> {
    Params params;
    Vec3 mTargetPos;
    PooledRef<LogicMonster> mMonster;
    OwningPooledRef<EffectItem> mEffect{*this};

    UpdateResult onUpdate(float dt) override {
        const UpdateResult result = TimedVolleys::onUpdate(dt);
        follow();
        return result;
    }

    /// Looks for monsters around the position of the last formation of this type; the first one looks around the hero.
    void choosePosition() {
        const int32_t lock = params.mLockState;
        mTargetPos = lastPosition();
        if (lock == Anywhere) mTargetPos = heroPos() + randomDirection() * Utils::Range(mCfg->targetradius);
        if (lock == AtHero || lock == FollowHero) mTargetPos = heroPos();
        if (lock == AtMonster || lock == FollowMonster) {
            const UnitsInArea monsters = unitsInCircle(mTargetPos, mCfg->targetradius, GameConsts::monsterMask);
            mMonster = static_cast<LogicMonster*>(monsters.random());
            mTargetPos = mMonster ? mMonster->Pos() : mUnit->RandomEnemyPos();
        }
        lastPosition() = mTargetPos;
        playAudio(0, mTargetPos);
    }
    void onEnd() override { lastPosition() = mTargetPos; }
    Vec3& lastPosition() const {
        static PerBattle<std::unordered_map<int32_t, Vec3>> positions;
        return positions->try_emplace(mCfg->type, heroPos()).first->second;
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
        const auto addBuffs = [](LogicUnit& unit, int32_t buff, int32_t extra) {
            unit.AddBuff(buff);
            if (extra > 0) unit.AddBuff(extra);
        };
        if (mUnit->mWenQuZhenYan && length(heroPos() - mTargetPos) <= radius)
            addBuffs(*mUnit, mUnit->mWenQuZhenYanBuffId, mUnit->mWenQuExtraBuffId);
        if (mUnit->mWuQuZhenYan)
            forEachInCircle(mTargetPos, radius, GameConsts::monsterMask, 100, [&](LogicUnit& unit) {
                if (!unit.Die()) addBuffs(unit, mUnit->mWuQuZhenYanBuffId, mUnit->mWuQuExtraBuffId);
            });
    }
};

// ------------------------------------------------------------------ sword array

struct QianHuanParams : LockParams {
    bool mFocus = false, mBoom = false;
    float mMinRadius = 0, mMaxAttackMult = 1, mTime = 0, mRadiusMult = 1, mBoomAttackAddMult = 0;
    int32_t mBigRatio = 0;
    void initFrom(const PositiveSkillCfgItem& row) { mTime = row.time; }
};
/// A circle of swords. With upgrades it shrinks while its attack grows, heavy swords fall in it, and it ends with an explosion.
struct Skill_QianHuanJianZhen : Formation<QianHuanParams> {
    static constexpr BulletRule circleRule{EBulletType::QianHuanJianZhen}, bulletRules[]{circleRule, Aim::Ahead, circleRule};
    float mCurRadius = 0, mMaxRadius = 0;
    /// The hero's attack without the factors of the slot and the school. Only the first hit of a shrinking circle has the latter.
    int32_t mCurAttack = 0;

    void onBegin() override {
        const auto row = findRow<BulletConfig>(bulletId(0));
        mMaxRadius = mCurRadius = (row ? row->radius : 0) * params.mRadiusMult;
        mCurAttack = mHeroAttack;
        mTime = params.mTime;
        choosePosition();
        PlayEffect();
    }
    void PlayEffect() override {
        mEffect = withCastDuration(showEffectOnMap(params.mFocus && sizeOf(mCfg->effects) > 1 ? 1 : 0, mTargetPos));
        if (mEffect) mEffect->transform().setLocalScale(Vec3{1, 1, 1} * params.mRadiusMult);
    }
    UpdateResult onUpdate(float dt) override {
        const UpdateResult result = Formation::onUpdate(dt);
        if (params.mFocus) {
            const float progress = 1 - mTime / mCfg->time;  // begins below 0 if an upgrade prolongs the cast
            mCurRadius = mMaxRadius - progress * (mMaxRadius - params.mMinRadius);
            mCurAttack = scaled(1 + progress * (params.mMaxAttackMult - 1), mUnit->mData->Attack());
        }
        return result;
    }
    void volley() override {
        if (!params.mFocus) mCurAttack = mUnit->mData->Attack();
        buffUnitsInside(mCurRadius);
        hitArea(0, mCurAttack);
        if (params.mBigRatio < 1 || !rollPercent(params.mBigRatio)) return;
        const Vec3 pos = mTargetPos + randomDirection() * (mCurRadius * static_cast<float>(Utils::Random(1, 100)) * 0.01f);
        playAudio(1, pos);
        fireFromRow(1, {.pos = pos, .dir = facing()}, mCurAttack);
    }
    void hitArea(int32_t index, int32_t attack) const {
        auto* const area = fireFromRow<Bullet_QianHuanJianZhen>(index, {.pos = mTargetPos, .dir = facing()}, attack);
        if (area) area->mRadius = mCurRadius;
    }
    void applyBoomSkill() override {
        if (!params.mBoom) return;
        follow();  // the explosion comes at the position of this update
        hitArea(2, increasedBy(mCurAttack, params.mBoomAttackAddMult));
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

// ------------------------------------------------------------------ several hits in each volley

struct HitParams : LockParams {
    float mIntervalMult = 1;
    int32_t mPerCount = 1;
};
template <class Params>
struct HittingFormation : Formation<Params> {
    void onBegin() override {
        this->mDelay = this->mCfg->delay;
        this->choosePosition();
        PlayEffect();
    }
    void PlayEffect() override { this->mEffect = this->withCastDuration(this->showEffectOnMap(0, this->mTargetPos)); }
    float interval() const override { return this->mCfg->interval / this->params.mIntervalMult; }
};

struct XuanLingParams : HitParams {
    bool mArea = false;
    float mAttackAddMult = 0;
    void initFrom(const PositiveSkillCfgItem& row) { mPerCount = row.times; }
};
/// Hits the monsters in it one after the other, and starts over if there are fewer monsters than hits.
struct Skill_XuanLingJianZhen : HittingFormation<XuanLingParams> {
    static constexpr BulletRule bulletRules[]{Aim::AtUnit, Aim::Ahead};
    void onBegin() override {
        HittingFormation::onBegin();
        if (params.mArea) mAttack = increasedBy(mAttack, params.mAttackAddMult);
    }
    void volley() override {
        buffUnitsInside(mCfg->radius);
        UnitsInArea found = unitsInCircle(mTargetPos, mCfg->radius, GameConsts::monsterMask);
        if (found.count > 0) playAudio(rollPercent(50) ? 1 : 2, mTargetPos);
        found.filter([](const LogicUnit& unit) { return !unit.Die(); });
        for (int32_t i = 0; found.count > 0 && i < params.mPerCount; ++i) {
            LogicUnit* const target = found.units[size_t(i % found.count)];
            if (params.mArea)
                fireFromRow(1, {.pos = target->Pos(), .dir = Up});
            else
                fireFromRow(0, {.pos = target->Pos(), .dir = {}, .target = target});
        }
    }
};
SkillBinding<Skill_XuanLingJianZhen> xuanLingJianZhen(EHeroSkillType::XuanLingJianZhen, "Skill_XuanLingJianZhen", {
    {"mIntervalMult", &XuanLingParams::mIntervalMult, add(Interval)},
    {"mPerCount", &XuanLingParams::mPerCount, add(PerCount)},
    {"mArea", &XuanLingParams::mArea, enable(Area)},
    {"mAttackAddMult", &XuanLingParams::mAttackAddMult, set(Area)},
}, {FIELDS(Skill_XuanLingJianZhen, mTargetPos, mMonster, mEffect)}, LockFields);

struct ZhuMoParams : HitParams {
    float mBoomAttackAddMult = 0;
    bool mBoom = false;
};
/// A star of nine lines, which hit in a random order. It may end with an explosion at each of its six points.
struct Skill_ZhuMoJianZhen : HittingFormation<ZhuMoParams> {
    static constexpr BulletRule bulletRules[]{Aim::AtPosition, Aim::Ahead};
    static constexpr std::array<std::pair<int, int>, 9> Lines{
        {{0, 2}, {1, 3}, {2, 4}, {3, 5}, {4, 0}, {5, 1}, {0, 3}, {2, 5}, {1, 4}}};  ///< indices of the points that they connect
    PooledVector<Vec3> mPoints;
    std::array<int32_t, Lines.size()> mOrder{};
    size_t mNext = 0;

    void onBegin() override {
        std::iota(mOrder.begin(), mOrder.end(), 0);
        for (int32_t i = 0; i < 9; ++i) std::swap(mOrder[size_t(i)], mOrder[size_t(Utils::Random(i, 8))]);
        HittingFormation::onBegin();
        updatePoints();
    }
    void updatePoints() {
        mPoints.clear();
        forEachDirection(Right, 60, 6, [&](Vec3 direction) { mPoints.push_back(mTargetPos + direction * mCfg->radius); });
    }
    void volley() override {
        updatePoints();
        buffUnitsInside(mCfg->radius);
        playAudio(1, mTargetPos);
        for (int32_t i = 0; i < params.mPerCount; ++i) {
            const int32_t line = mOrder[mNext++ % mOrder.size()];
            const auto [from, to] = Lines[size_t(line)];
            fireFromRow(0, {.pos = mPoints[size_t(from)], .dir = facing(), .targetPos = mPoints[size_t(to)]});
            for (const bool isActive : {false, true})  // restarts the effect of a line that is still visible
                if (mEffect) mEffect->SetChildActive(line, isActive);
        }
    }
    void applyBoomSkill() override {
        if (!params.mBoom) return;
        const int32_t attack = increasedBy(mAttack, params.mBoomAttackAddMult);
        for (const Vec3 point : mPoints) fireFromRow(1, {.pos = point, .dir = Up}, attack);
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
}, {
    FIELDS(Skill_ZhuMoJianZhen, mTargetPos, mMonster, mEffect),
    readOnlyList<&Skill_ZhuMoJianZhen::mPoints>("mPoints")}, LockFields);
}  // namespace
