// The thunder school: what strikes again and again.
#include "battle/bullets/area_bullets.h"
#include "battle/bullets/kinds.h"
#include "battle/bullets/repeated_strikes.h"
#include "battle/bullets/thunder_bullets.h"
#include "battle/map/map_mgr.h"
#include "battle/skills/kinds.h"
#include "battle/skills/slot.h"
#include "battle/skills/thunder_luck.h"
#include "battle/skills/volleys.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"

namespace {
using enum ESkillAttrType;

// ------------------------------------------------------------------ so many times

struct FeiHuoUps : SkillUps {
    int32_t mCount = 0;
    bool mZhuanShu = false, mBoom = false;
    float mScale = 1, mLeiLanTimeAdd = 0, mBoomValue = 0;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Balls that run about, one after the other, or all at once around the hero.
struct Skill_FeiHuoLeiLan : CountedVolleys<HeroThunderSkill, FeiHuoUps> {
    static constexpr Fired fires[]{EBulletType::FeiHooLeiLan, EBulletType::FeiHuoLeiLan_Rotate};
    Run onUpdate(float dt) override {
        if (!ups.mZhuanShu) return CountedVolleys::onUpdate(dt);
        playAudio(1);
        const Vec3 from = bulletPos(1);
        spread(angleOf(facing()), stepOf(ups.mCount), ups.mCount,
               [&](Vec3 way) { setUp(fire<Bullet_FeiHuoLeiLan_Rotate>(1, {.pos = from + way * mCfg->radius, .dir = way})); });
        return Run::Over;
    }
    void volley() override {
        playAudio();
        const auto& ways = HeroConst::sFeiHuoLeiLanPoints;
        if (auto* ball = setUp(fire<Bullet_FeiHuoLeiLan>(0, {.pos = bulletPos(0), .dir = facing()})); ball && !ways.empty())
            ball->SetPoints(*oneOf(ways));
    }
    template <class Ball>
    Ball* setUp(Ball* ball) const {
        if (ball) ball->SetExtraData(ups.mBoom, part(ups.mBoomValue, mAttack), ups.mLeiLanTimeAdd, ups.mScale);
        return ball;
    }
};
Slot<Skill_FeiHuoLeiLan> feiHuoLeiLan(EHeroSkillType::FeiHuoLeiLan, "Skill_FeiHuoLeiLan", {
    {"mCount", &FeiHuoUps::mCount, add(BulletCount)},
    {"mZhuanShu", &FeiHuoUps::mZhuanShu, on(ESkillAttrType::FeiHuoLeiLan)},
    {"mBoom", &FeiHuoUps::mBoom, on(Boom)},
    {"mScale", &FeiHuoUps::mScale, add(AreaBigger)},
    {"mLeiLanTimeAdd", &FeiHuoUps::mLeiLanTimeAdd, set(TimeAdding)},
    {"mBoomValue", &FeiHuoUps::mBoomValue, set(Boom)},
});

struct YunJiUps : SkillUps {
    int32_t mCount = 0;
    bool mLockEnemy = false;
    float mLeiLanTimeAdd = 0, mBiggerValue = 1;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Clouds drift off the way that the hero goes, or toward the nearest monster.
struct Skill_YunJiLeiLan : CountedVolleys<HeroThunderSkill, YunJiUps> {
    void begin() override {
        mInterval = mCfg->interval;
        playAudio();
    }
    void volley() override {
        const Vec3 way = ups.mLockEnemy ? toward(heroPos(), mUnit->GetNearestEnemyPos(0)) : mUnit->MoveDirect();
        IBulletBase* const cloud = fire(0, {.pos = bulletPos(0), .dir = way});
        if (!cloud) return;
        cloud->SetLeiLanAddedTime(ups.mLeiLanTimeAdd);
        cloud->SetScale(ups.mBiggerValue);
    }
};
Slot<Skill_YunJiLeiLan> yunJiLeiLan(EHeroSkillType::YunJiLeiLan, "Skill_YunJiLeiLan", {
    {"mCount", &YunJiUps::mCount, add(BulletCount)},
    {"mLockEnemy", &YunJiUps::mLockEnemy, on(LockMonster)},
    {"mLeiLanTimeAdd", &YunJiUps::mLeiLanTimeAdd, add(TimeAdding)},
    {"mBiggerValue", &YunJiUps::mBiggerValue, add(AreaBigger)},
});

struct JingShenUps : SkillUps {
    int32_t mCount = 0, mCrit = 0, mAddTimesRatio = 0;
    bool mBackAttack = false, mBindHeroDirect = false;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// A whip where the hero goes or looks, and perhaps one behind him.
struct Skill_JingShenLeiBian : CountedVolleys<HeroThunderSkill, JingShenUps> {
    void begin() override {
        if (ups.mCrit > 0) mCrit = ups.mCrit;
        ups.mCount += luckyTimes(ups.mAddTimesRatio);
    }
    void volley() override {
        playAudio();
        fire(0, {.pos = bulletPos(0), .dir = ups.mBindHeroDirect ? facing() : mUnit->MoveDirect()});
        if (ups.mBackAttack) fire(0, {.pos = bulletPos(0), .dir = facing() * -1});
    }
};
Slot<Skill_JingShenLeiBian> jingShenLeiBian(EHeroSkillType::JingShenLeiBian, "Skill_JingShenLeiBian", {
    {"mCount", &JingShenUps::mCount, add(BulletCount)},
    {"mCrit", &JingShenUps::mCrit, set(ESkillAttrType::Crit)},
    {"mAddTimesRatio", &JingShenUps::mAddTimesRatio, set(TimesAddingRatio)},
    {"mBackAttack", &JingShenUps::mBackAttack, on(BackAttack)},
    {"mBindHeroDirect", &JingShenUps::mBindHeroDirect, on(BindHeroDirect)},
});

struct DangMoUps : SkillUps {
    int32_t mCount = 0, mOtherCount = 0, mTimesAddRatio = 0, mAddCrit = 0;
    bool mZhuanShu1 = false, mZhuanShu2 = false;
    float mAreaValue = 1, mAnimSpeed = 1;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// A ring widens around the hero; others where monsters stood when the first of them came. Those come even without his own.
struct Skill_DangMoLeiHuan : CountedVolleys<HeroThunderSkill, DangMoUps> {
    static constexpr Fired fires[]{EBulletType::DangMoLeiHuan};
    ReusedList<Vec3> mOtherPoints;
    void begin() override {
        mCrit += ups.mAddCrit;
        ups.mOtherCount += luckyTimes(ups.mTimesAddRatio);
    }
    Run onUpdate(float dt) override {
        if (ups.mCount < 1) others();
        return CountedVolleys::onUpdate(dt);
    }
    void volley() override {
        playAudio(ups.mZhuanShu1 ? 1 : 0);
        ring(bulletPos(row()), mUnit->MoveDirect(), true);
        others();
    }
    int32_t row() const { return ups.mZhuanShu1 == ups.mZhuanShu2 ? 0 : ups.mZhuanShu1 ? 1 : 2; }
    void ring(Vec3 place, Vec3 way, bool bindMajor) const {
        if (auto* one = fire<Bullet_DangMoLeiHuan>(row(), {.pos = place, .dir = way}))
            one->SetAnimSpeedAndScale(ups.mAnimSpeed, ups.mAreaValue, bindMajor);
    }
    void others() {
        if (mOtherPoints.empty())
            inRound(heroPos(), mCfg->targetradius, GameConsts::monsterMask, static_cast<size_t>(std::clamp(ups.mOtherCount, 0, 100)),
                    [&](LogicUnit& unit) { mOtherPoints.push_back(unit.Pos()); });
        for (const Vec3 place : mOtherPoints) ring(place, facing(), false);
    }
};
Slot<Skill_DangMoLeiHuan> dangMoLeiHuan(EHeroSkillType::DangMoLeiHuan, "Skill_DangMoLeiHuan", {
    {"mCount", &DangMoUps::mCount, add(DangMoLeiHuan2)},
    {"mOtherCount", &DangMoUps::mOtherCount, add(Times)},
    {"mTimesAddRatio", &DangMoUps::mTimesAddRatio, set(TimesAddingRatio)},
    {"mAddCrit", &DangMoUps::mAddCrit, add(ESkillAttrType::Crit)},
    {"mZhuanShu1", &DangMoUps::mZhuanShu1, on(DangMoLeiHuan1)},
    {"mZhuanShu2", &DangMoUps::mZhuanShu2, on(DangMoLeiHuan2)},
    {"mAreaValue", &DangMoUps::mAreaValue, add(AreaBigger)},
    {"mAnimSpeed", &DangMoUps::mAnimSpeed, set(AnimSpeed)},
});

// ------------------------------------------------------------------ for so long

struct ZhuXieUps : PoolUps {
    int32_t mCount = 0;
    bool mArea = false;
    float mTime = 0, mAddTimeRatio = 0;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; mTime = row.time; }
};
/// Bolts on some who are near. Whom chance names twice at once is struck only once.
struct Skill_ZhuXieLeiFa : TimedVolleys<HeroThunderSkill> {
    static constexpr Fired fires[]{Aim::AtUnit};
    ZhuXieUps ups;
    void begin() override { mTime = ups.mTime + mCfg->interval * static_cast<float>(luckyTimes(ups.mAddTimeRatio)); }
    void volley() override {
        const Around found = around(heroPos(), mCfg->targetradius, GameConsts::monsterMask);
        std::array<bool, area::Most> isStruck{};
        for (int32_t i = 0; found.count > 0 && i < ups.mCount; ++i) {
            const auto one = static_cast<size_t>(Utils::Random(0, found.count - 1));
            if (!std::exchange(isStruck[one], true)) strike(*found.units[one]);
        }
    }
    void strike(LogicUnit& unit) const {
        const int32_t row = ups.mArea ? 1 : 0;
        const Vec3 place = unit.Pos();
        playAudio(0, place);
        effectOnMap(row, place);
        ::fire(shot(), ups.pool(), {.pos = place, .dir = Up});
        fire(row, {.pos = place, .target = &unit});
    }
};
Slot<Skill_ZhuXieLeiFa> zhuXieLeiFa(EHeroSkillType::ZhuXieLeiFa, "Skill_ZhuXieLeiFa", {
    {"mCount", &ZhuXieUps::mCount, add(BulletCount)},
    {"mArea", &ZhuXieUps::mArea, on(Area)},
    {"mTime", &ZhuXieUps::mTime, add(TimeAdding)},
    {"mAddTimeRatio", &ZhuXieUps::mAddTimeRatio, set(TimesAddingRatio)},
}, {}, PoolFields);

struct ShenHongUps : SkillUps {
    int32_t mCount = 1, mAddCrit = 0;
    bool mIncrease = false;
    float mTime = 0, mIncreaseSpeed = 0, mAddedLen = 0;
    void begin(const PositiveSkillCfgItem& row) { mTime = row.time; }
};
/// Beams go out from the hero and turn with him. They may grow stronger all the time, and glow then.
struct Skill_ShenHongLeiGuang : TimedVolleys<HeroThunderSkill> {
    static constexpr Fired fires[]{EBulletType::BoxRay};
    ShenHongUps ups;
    ReusedList<Lease<EffectItem>> mEffects;

    /// Calls `act` with the place and the direction of each.
    template <class Act>
    void each(Act act) const {
        const Vec3 from = bulletPos(0);
        spread(angleOf(facing()), stepOf(ups.mCount), ups.mCount, [&](Vec3 way) { act(from + way * mCfg->radius, way); });
    }
    void begin() override {
        mCrit += ups.mAddCrit;
        mTime = ups.mTime;
        mInterval = mCfg->interval;
        playAudio();
        const float length = mCfg->targetradius > 0 ? 1 + ups.mAddedLen / mCfg->targetradius : 1;
        each([&](Vec3 place, Vec3 way) {
            EffectItem* const beam = lasting(effectOnUnit(0));
            if (!beam) return;
            beam->SetChildActive(0, ups.mIncrease);
            beam->transform().setPosition(place);
            beam->transform().setRotation(Quat::along(way));
            beam->transform().setLocalScale({1, 1, length});
            mEffects.push_back(beam);
        });
    }
    void volley() override {
        const float grown = 1 + ups.mIncreaseSpeed * (ups.mTime - mTime);
        const int32_t attack = toInt(roundEven(grown * static_cast<float>(mAttack)));
        each([&](Vec3 place, Vec3 way) {
            if (auto* beam = fire<Bullet_BoxRay>(0, {.pos = place, .dir = way}, attack)) beam->AddRayLen(ups.mAddedLen);
        });
    }
    void end() override {
        for (const Lease<EffectItem>& beam : mEffects)
            if (beam) beam->Release();
    }
};
Slot<Skill_ShenHongLeiGuang> shenHongLeiGuang(EHeroSkillType::ShenHOngLeiGuang, "Skill_ShenHongLeiGuang", {
    {"mCount", &ShenHongUps::mCount, add(BulletCount)},
    {"mAddCrit", &ShenHongUps::mAddCrit, add(ESkillAttrType::Crit)},
    {"mIncrease", &ShenHongUps::mIncrease, on(AttackAdding)},
    {"mTime", &ShenHongUps::mTime, add(TimeAdding)},
    {"mIncreaseSpeed", &ShenHongUps::mIncreaseSpeed, set(AttackAdding)},
    {"mAddedLen", &ShenHongUps::mAddedLen, add(Len)},
});

struct QiuLingUps : SkillUps {
    int32_t mBulletIndex = 0, mLastIndex = 0, mBoomTimes = 0, mBoomAddRatio = 0;
    bool mBoom = false;
    float mInterval = 0, mTime = 0;
    void begin(const PositiveSkillCfgItem& row) {
        mInterval = row.interval;
        mTime = row.time;
        mLastIndex = std::max(sizeOf(row.bullets) - 2, 0);  // the last one is the explosion
    }
};
/// Thunder rains on a square where somebody stood. Its corners may explode in the end.
struct Skill_QiuLingLeiYu : TimedVolleys<HeroThunderSkill> {
    QiuLingUps ups;
    Vec3 mPos;
    Held<EffectItem> mEffect{*this};

    float interval() const override { return ups.mInterval; }
    void begin() override {
        mTime = ups.mTime;
        mInterval = ups.mInterval;
        ups.mBoomTimes += luckyTimes(ups.mBoomAddRatio);
        const LogicUnit* const target = around(heroPos(), mCfg->targetradius, GameConsts::monsterMask).any();
        mPos = target ? target->Pos() : heroPos() + somewhere() * mCfg->targetradius;
        showRain();
        playAudio(0, mPos);
    }
    /// It may bring something solid, which the crowd walks around as long as it is there.
    void showRain() {
        mEffect = effectOnMap(ups.mBulletIndex, mPos);
        MapMgr::GetInstance().resetObstacles();
        auto* const rain = dynamic_cast<EffectAnimatorItem*>(mEffect.get());
        if (!rain) return;
        rain->mReleaseCallBack = [] {
            const MapMgr* const map = MapMgr::TryGetInstance();
            if (map && UnitMgr::TryGetInstance()) map->resetObstacles();  // not while the battle is taken down
        };
    }
    void volley() override {
        playAudio(1, mPos);
        fire(ups.mBulletIndex, {.pos = mPos, .dir = Forward});
    }
    void applyBoomSkill() override {
        const auto rain = rowOf<BulletConfig>(idOf(ups.mBulletIndex));
        if (!ups.mBoom || !rain) return;
        for (const float x : {0.5f, -0.5f})
            for (const float z : {0.5f, -0.5f})
                if (auto* blast = fire<Bullet_LeiYu_Boom>(sizeOf(mCfg->bullets) - 1, {.pos = mPos + Vec3{x * rain->w, 0, z * rain->h}}))
                    blast->SetExtraData(ups.mBoomTimes, 1);
    }
};
Slot<Skill_QiuLingLeiYu> qiuLingLeiYu(EHeroSkillType::QiuLingLeiYu, "Skill_QiuLingLeiYu", {
    {"mBulletIndex", &QiuLingUps::mBulletIndex, own(Area, [](SkillUps& ups, float) {
        auto& rain = static_cast<QiuLingUps&>(ups);
        rain.mBulletIndex = std::min(rain.mBulletIndex + 1, rain.mLastIndex);
    })},
    {"mBoomTimes", &QiuLingUps::mBoomTimes, add(Boom)},
    {"mBoomAddRatio", &QiuLingUps::mBoomAddRatio, set(TimesAddingRatio)},
    {"mBoom", &QiuLingUps::mBoom, on(Boom)},
    {"mInterval", &QiuLingUps::mInterval, set(Interval)},
    {"mTime", &QiuLingUps::mTime, add(TimeAdding)},
}, {FIELDS(Skill_QiuLingLeiYu, mPos, mEffect)});

}  // namespace
