// The thunder school: attacks that are repeated.
#include "battle/bullets/area_bullets.h"
#include "battle/bullets/repeated_area_hits.h"
#include "battle/bullets/thunder_bullets.h"
#include "battle/bullets/types.h"
#include "battle/core/saturating_math.h"
#include "battle/map/map_mgr.h"
#include "battle/skills/skill_binding.h"
#include "battle/skills/thunder_helpers.h"
#include "battle/skills/types.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"

namespace {
using enum ESkillAttrType;

// ------------------------------------------------------------------ fixed number of volleys

struct FeiHuoParams : CountParams {
    bool mZhuanShu = false, mBoom = false;  ///< spirals instead of random paths; explosions
    float mScale = 1, mLeiLanTimeAdd = 0, mBoomValue = 0;
};
/// Balls that fly along random paths, one after the other; or all at once, in spirals around the hero.
struct Skill_FeiHuoLeiLan : CountedVolleys<HeroThunderSkill, FeiHuoParams> {
    static constexpr BulletRule bulletRules[]{EBulletType::FeiHooLeiLan, EBulletType::FeiHuoLeiLan_Rotate};
    UpdateResult onUpdate(float dt) override {
        if (!params.mZhuanShu) return CountedVolleys::onUpdate(dt);
        playAudio(1);
        const Vec3 from = bulletPos(1);
        forEachDirection(facing(), fullCircleStep(params.mCount), params.mCount, [&](Vec3 direction) {
            setUp(fireFromRow<Bullet_FeiHuoLeiLan_Rotate>(1, {.pos = from + direction * mCfg->radius, .dir = direction}));
        });
        return UpdateResult::Finished;
    }
    void volley() override {
        playAudio();
        const auto& paths = HeroConst::sFeiHuoLeiLanPoints;
        auto* const ball = setUp(fireFromRow<Bullet_FeiHuoLeiLan>(0, {.pos = bulletPos(0), .dir = facing()}));
        if (ball && !paths.empty()) ball->SetPoints(*randomElement(paths));
    }
    template <class Ball>
    Ball* setUp(Ball* ball) const {
        if (ball) ball->SetExtraData(params.mBoom, scaled(params.mBoomValue, mAttack), params.mLeiLanTimeAdd, params.mScale);
        return ball;
    }
};
SkillBinding<Skill_FeiHuoLeiLan> feiHuoLeiLan(EHeroSkillType::FeiHuoLeiLan, "Skill_FeiHuoLeiLan", {
    {"mCount", &FeiHuoParams::mCount, add(BulletCount)},
    {"mZhuanShu", &FeiHuoParams::mZhuanShu, enable(ESkillAttrType::FeiHuoLeiLan)},
    {"mBoom", &FeiHuoParams::mBoom, enable(Boom)},
    {"mScale", &FeiHuoParams::mScale, add(AreaBigger)},
    {"mLeiLanTimeAdd", &FeiHuoParams::mLeiLanTimeAdd, set(TimeAdding)},
    {"mBoomValue", &FeiHuoParams::mBoomValue, set(Boom)},
}, {forwardMember<&Skill_FeiHuoLeiLan::params, &FeiHuoParams::mLeiLanTimeAdd>("mAddedTime")});

struct YunJiParams : CountParams {
    bool mLockEnemy = false;
    float mLeiLanTimeAdd = 0, mBiggerValue = 1;
};
/// Clouds that drift in the hero's walking direction, or toward the nearest monster.
struct Skill_YunJiLeiLan : CountedVolleys<HeroThunderSkill, YunJiParams> {
    void onBegin() override {
        mInterval = mCfg->interval;
        playAudio();
    }
    void volley() override {
        const Vec3 direction = params.mLockEnemy ? directionTo(heroPos(), mUnit->GetNearestEnemyPos(0)) : mUnit->MoveDirect();
        IBulletBase* const cloud = fireFromRow(0, {.pos = bulletPos(0), .dir = direction});
        if (!cloud) return;
        cloud->SetLeiLanAddedTime(params.mLeiLanTimeAdd);
        cloud->SetScale(params.mBiggerValue);
    }
};
SkillBinding<Skill_YunJiLeiLan> yunJiLeiLan(EHeroSkillType::YunJiLeiLan, "Skill_YunJiLeiLan", {
    {"mCount", &YunJiParams::mCount, add(BulletCount)},
    {"mLockEnemy", &YunJiParams::mLockEnemy, enable(LockMonster)},
    {"mLeiLanTimeAdd", &YunJiParams::mLeiLanTimeAdd, add(TimeAdding)},
    {"mBiggerValue", &YunJiParams::mBiggerValue, add(AreaBigger)},
}, {
    forwardMember<&Skill_YunJiLeiLan::params, &YunJiParams::mLockEnemy>("mLockMonster"),
    forwardMember<&Skill_YunJiLeiLan::params, &YunJiParams::mLeiLanTimeAdd>("mAddedTime")});

struct JingShenParams : CountParams {
    int32_t mCrit = 0, mAddTimesRatio = 0;
    bool mBackAttack = false, mBindHeroDirect = false;
};
/// A whip in the hero's walking or facing direction, and with an upgrade another one to the back.
struct Skill_JingShenLeiBian : CountedVolleys<HeroThunderSkill, JingShenParams> {
    void onBegin() override {
        if (params.mCrit > 0) mCrit = params.mCrit;
        params.mCount += rollExtraTimes(params.mAddTimesRatio);
    }
    void volley() override {
        playAudio();
        fireFromRow(0, {.pos = bulletPos(0), .dir = params.mBindHeroDirect ? facing() : mUnit->MoveDirect()});
        if (params.mBackAttack) fireFromRow(0, {.pos = bulletPos(0), .dir = facing() * -1});
    }
};
SkillBinding<Skill_JingShenLeiBian> jingShenLeiBian(EHeroSkillType::JingShenLeiBian, "Skill_JingShenLeiBian", {
    {"mCount", &JingShenParams::mCount, add(BulletCount)},
    {"mCrit", &JingShenParams::mCrit, set(ESkillAttrType::Crit)},
    {"mAddTimesRatio", &JingShenParams::mAddTimesRatio, set(TimesAddingRatio)},
    {"mBackAttack", &JingShenParams::mBackAttack, enable(BackAttack)},
    {"mBindHeroDirect", &JingShenParams::mBindHeroDirect, enable(BindHeroDirect)},
}, {forwardMember<&Skill_JingShenLeiBian::params, &JingShenParams::mBindHeroDirect>("mBindDirect")});

struct DangMoParams : CountParams {
    int32_t mOtherCount = 0, mTimesAddRatio = 0, mAddCrit = 0;
    bool mZhuanShu1 = false, mZhuanShu2 = false;
    float mAreaValue = 1, mAnimSpeed = 1;
};
/// A ring that widens around the hero, and others where monsters stood when the first of them came. The others come even if
/// `mCount` is 0.
struct Skill_DangMoLeiHuan : CountedVolleys<HeroThunderSkill, DangMoParams> {
    static constexpr BulletRule bulletRules[]{EBulletType::DangMoLeiHuan};
    PooledVector<Vec3> mOtherPoints;
    void onBegin() override {
        addTo(mCrit, params.mAddCrit);
        params.mOtherCount += rollExtraTimes(params.mTimesAddRatio);
    }
    UpdateResult onUpdate(float dt) override {
        if (params.mCount < 1) fireOtherRings();
        return CountedVolleys::onUpdate(dt);
    }
    void volley() override {
        playAudio(params.mZhuanShu1 ? 1 : 0);
        fireRing(bulletPos(bulletIndex()), mUnit->MoveDirect(), true);
        fireOtherRings();
    }
    /// Each of the two upgrades has a bullet of its own. With both, the ring has the plain one.
    int32_t bulletIndex() const { return params.mZhuanShu1 == params.mZhuanShu2 ? 0 : params.mZhuanShu1 ? 1 : 2; }
    void fireRing(Vec3 pos, Vec3 direction, bool bindMajor) const {
        if (auto* ring = fireFromRow<Bullet_DangMoLeiHuan>(bulletIndex(), {.pos = pos, .dir = direction}))
            ring->SetAnimSpeedAndScale(params.mAnimSpeed, params.mAreaValue, bindMajor);
    }
    void fireOtherRings() {
        const auto maxRings = static_cast<size_t>(std::clamp(params.mOtherCount, 0, 100));
        if (mOtherPoints.empty())
            forEachInCircle(heroPos(), mCfg->targetradius, GameConsts::monsterMask, maxRings,
                            [&](LogicUnit& unit) { mOtherPoints.push_back(unit.Pos()); });
        for (const Vec3 pos : mOtherPoints) fireRing(pos, facing(), false);
    }
};
SkillBinding<Skill_DangMoLeiHuan> dangMoLeiHuan(EHeroSkillType::DangMoLeiHuan, "Skill_DangMoLeiHuan", {
    {"mCount", &DangMoParams::mCount, add(DangMoLeiHuan2)},
    {"mOtherCount", &DangMoParams::mOtherCount, add(Times)},
    {"mTimesAddRatio", &DangMoParams::mTimesAddRatio, set(TimesAddingRatio)},
    {"mAddCrit", &DangMoParams::mAddCrit, add(ESkillAttrType::Crit)},
    {"mZhuanShu1", &DangMoParams::mZhuanShu1, enable(DangMoLeiHuan1)},
    {"mZhuanShu2", &DangMoParams::mZhuanShu2, enable(DangMoLeiHuan2)},
    {"mAreaValue", &DangMoParams::mAreaValue, add(AreaBigger)},
    {"mAnimSpeed", &DangMoParams::mAnimSpeed, set(AnimSpeed)},
}, {readOnlyList<&Skill_DangMoLeiHuan::mOtherPoints>("mOtherPoints")});

// ------------------------------------------------------------------ fixed duration

struct ZhuXieParams : LightningPoolParams {
    int32_t mCount = 0;
    bool mArea = false;
    float mTime = 0, mAddTimeRatio = 0;
    void initFrom(const PositiveSkillCfgItem& row) { mCount = row.times; mTime = row.time; }
};
/// Bolts on random monsters near the hero. A monster that is drawn twice in a volley is hit only once.
struct Skill_ZhuXieLeiFa : TimedVolleys<HeroThunderSkill> {
    static constexpr BulletRule bulletRules[]{Aim::AtUnit};
    ZhuXieParams params;
    void onBegin() override { mTime = params.mTime + mCfg->interval * static_cast<float>(rollExtraTimes(params.mAddTimeRatio)); }
    void volley() override {
        const UnitsInArea found = unitsInCircle(heroPos(), mCfg->targetradius, GameConsts::monsterMask);
        std::array<bool, area::MaxHits> isHit{};
        for (int32_t i = 0; found.count > 0 && i < params.mCount; ++i) {
            const auto index = static_cast<size_t>(Utils::Random(0, found.count - 1));
            if (!std::exchange(isHit[index], true)) fireBolt(*found.units[index]);
        }
    }
    void fireBolt(LogicUnit& unit) const {
        const int32_t index = params.mArea ? 1 : 0;
        const Vec3 pos = unit.Pos();
        playAudio(0, pos);
        showEffectOnMap(index, pos);
        fire(attackStats(), params.rollPoolBullet(), {.pos = pos, .dir = Up});
        fireFromRow(index, {.pos = pos, .target = &unit});
    }
};
SkillBinding<Skill_ZhuXieLeiFa> zhuXieLeiFa(EHeroSkillType::ZhuXieLeiFa, "Skill_ZhuXieLeiFa", {
    {"mCount", &ZhuXieParams::mCount, add(BulletCount)},
    {"mArea", &ZhuXieParams::mArea, enable(Area)},
    {"mTime", &ZhuXieParams::mTime, add(TimeAdding)},
    {"mAddTimeRatio", &ZhuXieParams::mAddTimeRatio, set(TimesAddingRatio)},
}, {}, LightningPoolFields);

struct ShenHongParams : SkillParams {
    int32_t mCount = 1, mAddCrit = 0;
    bool mIncrease = false;
    float mTime = 0, mIncreaseSpeed = 0, mAddedLen = 0;
    void initFrom(const PositiveSkillCfgItem& row) { mTime = row.time; }
};
/// Beams that start at the hero and turn with the hero. With an upgrade their attack grows all the time, and they glow.
struct Skill_ShenHongLeiGuang : TimedVolleys<HeroThunderSkill> {
    static constexpr BulletRule bulletRules[]{EBulletType::BoxRay};
    ShenHongParams params;
    PooledVector<PooledRef<EffectItem>> mEffects;

    /// Calls `callable` with the position and the direction of each beam.
    template <class Callable>
    void each(Callable callable) const {
        const Vec3 from = bulletPos(0);
        forEachDirection(facing(), fullCircleStep(params.mCount), params.mCount,
                         [&](Vec3 direction) { callable(from + direction * mCfg->radius, direction); });
    }
    void onBegin() override {
        addTo(mCrit, params.mAddCrit);
        mTime = params.mTime;
        mInterval = mCfg->interval;
        playAudio();
        PlayEffect();
    }
    void PlayEffect() override {
        const float length = mCfg->targetradius > 0 ? 1 + params.mAddedLen / mCfg->targetradius : 1;
        each([&](Vec3 pos, Vec3 direction) {
            EffectItem* const beam = withCastDuration(showEffectOnCaster(0));
            if (!beam) return;
            beam->SetChildActive(0, params.mIncrease);
            beam->transform().setPosition(pos);
            beam->transform().setRotation(Quat::lookRotation(direction));
            beam->transform().setLocalScale({1, 1, length});
            mEffects.push_back(beam);
        });
    }
    void volley() override {
        const float growth = 1 + params.mIncreaseSpeed * (params.mTime - mTime);
        const int32_t attack = toInt(roundEven(growth * static_cast<float>(mAttack)));
        each([&](Vec3 pos, Vec3 direction) {
            if (auto* beam = fireFromRow<Bullet_BoxRay>(0, {.pos = pos, .dir = direction}, attack))
                beam->AddRayLen(params.mAddedLen);
        });
    }
    void onEnd() override {
        for (const PooledRef<EffectItem>& beam : mEffects)
            if (beam) beam->Release();
    }
};
SkillBinding<Skill_ShenHongLeiGuang> shenHongLeiGuang(EHeroSkillType::ShenHOngLeiGuang, "Skill_ShenHongLeiGuang", {
    {"mCount", &ShenHongParams::mCount, add(BulletCount)},
    {"mAddCrit", &ShenHongParams::mAddCrit, add(ESkillAttrType::Crit)},
    {"mIncrease", &ShenHongParams::mIncrease, enable(AttackAdding)},
    {"mTime", &ShenHongParams::mTime, add(TimeAdding)},
    {"mIncreaseSpeed", &ShenHongParams::mIncreaseSpeed, set(AttackAdding)},
    {"mAddedLen", &ShenHongParams::mAddedLen, add(Len)},
}, {
    readOnlyList<&Skill_ShenHongLeiGuang::mEffects>("mEffectLst"),
    forwardMember<&Skill_ShenHongLeiGuang::params, &ShenHongParams::mIncrease>("mInCrease"),
    forwardMember<&Skill_ShenHongLeiGuang::params, &ShenHongParams::mIncreaseSpeed>("mInCreaseSpeed")});

struct QiuLingParams : SkillParams {
    int32_t mBulletIndex = 0, mLastIndex = 0, mBoomTimes = 0, mBoomAddRatio = 0;
    bool mBoom = false;
    float mInterval = 0, mTime = 0;
    void initFrom(const PositiveSkillCfgItem& row) {
        mInterval = row.interval;
        mTime = row.time;
        mLastIndex = std::max(sizeOf(row.bullets) - 2, 0);  // the last one is the explosion
    }
};
/// Thunder rains on a square where a random monster near the hero stood. With an upgrade its corners explode at the end.
struct Skill_QiuLingLeiYu : TimedVolleys<HeroThunderSkill> {
    QiuLingParams params;
    Vec3 mPos;
    OwningPooledRef<EffectItem> mEffect{*this};

    float interval() const override { return params.mInterval; }
    void onBegin() override {
        mTime = params.mTime;
        mInterval = params.mInterval;
        params.mBoomTimes += rollExtraTimes(params.mBoomAddRatio);
        const LogicUnit* const target = unitsInCircle(heroPos(), mCfg->targetradius, GameConsts::monsterMask).random();
        mPos = target ? target->Pos() : heroPos() + randomDirection() * mCfg->targetradius;
        PlayEffect();
        playAudio(0, mPos);
    }
    /// The effect may contain an obstacle, which the crowd avoids as long as it exists.
    void PlayEffect() override {
        mEffect = showEffectOnMap(params.mBulletIndex, mPos);
        MapMgr::GetInstance().resetObstacles();
        auto* const rain = dynamic_cast<EffectAnimatorItem*>(mEffect.get());
        if (!rain) return;
        rain->mReleaseCallBack = [] {
            const MapMgr* const map = MapMgr::TryGetInstance();
            if (map && UnitMgr::TryGetInstance()) map->resetObstacles();  // not while the battle is being destroyed
        };
    }
    void volley() override {
        playAudio(1, mPos);
        fireFromRow(params.mBulletIndex, {.pos = mPos, .dir = Forward});
    }
    void applyBoomSkill() override {
        const auto rain = findRow<BulletConfig>(bulletId(params.mBulletIndex));
        if (!params.mBoom || !rain) return;
        for (const float x : {0.5f, -0.5f})
            for (const float z : {0.5f, -0.5f}) {
                const Vec3 corner = mPos + Vec3{x * rain->w, 0, z * rain->h};
                if (auto* blast = fireFromRow<Bullet_LeiYu_Boom>(sizeOf(mCfg->bullets) - 1, {.pos = corner}))
                    blast->SetExtraData(params.mBoomTimes, 1);
            }
    }
};
SkillBinding<Skill_QiuLingLeiYu> qiuLingLeiYu(EHeroSkillType::QiuLingLeiYu, "Skill_QiuLingLeiYu", {
    {"mBulletIndex", &QiuLingParams::mBulletIndex, custom(Area, [](SkillParams& params, float) {
        auto& rain = static_cast<QiuLingParams&>(params);
        rain.mBulletIndex = std::min(rain.mBulletIndex + 1, rain.mLastIndex);
    })},
    {"mBoomTimes", &QiuLingParams::mBoomTimes, add(Boom)},
    {"mBoomAddRatio", &QiuLingParams::mBoomAddRatio, set(TimesAddingRatio)},
    {"mBoom", &QiuLingParams::mBoom, enable(Boom)},
    {"mInterval", &QiuLingParams::mInterval, set(Interval)},
    {"mTime", &QiuLingParams::mTime, add(TimeAdding)},
}, {FIELDS(Skill_QiuLingLeiYu, mPos, mEffect)});
}  // namespace
