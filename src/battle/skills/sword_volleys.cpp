// The sword school: one sword after the other.
#include "battle/bullets/types.h"
#include "battle/bullets/sword_bullets.h"
#include "battle/skills/types.h"
#include "battle/skills/skill_binding.h"
#include "battle/skills/volleys.h"
#include "battle/units/area_query.h"
#include "battle/units/logic_hero.h"
#include "config/tables/skills.h"

namespace {
using enum ESkillAttrType;

// ------------------------------------------------------------------ in so many strokes

struct FeiJianParams : SkillParams {
    int32_t mCount = 0, mPierceCount = 2;
    bool mBoom = false;
    float mBoomAttackAddMult = 0;
    void initFrom(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// One homing sword after the other, each at somebody nearby.
struct Skill_FeiJian : CountedVolleys<HeroSwordSkill, FeiJianParams> {
    static constexpr BulletRule fires[]{{EBulletType::BulletFeiJian, Aim::AtPosition}};
    void onBegin() override { mInterval = mCfg->interval; }
    void volley() override {
        playAudio();
        LogicUnit* const target = randomNearbyTarget();
        if (!target) return;
        const int32_t row = params.mBoom && sizeOf(mCfg->bullets) > 1 ? 1 : 0;
        const Vec3 from = bulletPos(row), at = target->Pos();
        if (auto* sword = fireSword<BulletFeiJian>(row, {.pos = from, .dir = directionTo(from, at), .targetPos = at}))
            sword->SetExtraData(target, params.mPierceCount, params.mBoom, params.mBoomAttackAddMult);
    }
    /// Three tries to find one who lives.
    LogicUnit* randomNearbyTarget() const {
        const UnitsInArea near = unitsInCircle(heroPos(), mCfg->radius, GameConsts::monsterMask);
        for (int tries = 0; tries < 3; ++tries)
            if (LogicUnit* unit = near.random(); unit && !unit->Die()) return unit;
        return nullptr;
    }
};
SkillBinding<Skill_FeiJian> feiJian(EHeroSkillType::FeiJianShu, "Skill_FeiJian", {
    {"mCount", &FeiJianParams::mCount, add(BulletCount)},
    {"mPierceCount", &FeiJianParams::mPierceCount, add(PierceCount)},
    {"mBoom", &FeiJianParams::mBoom, enable(Boom)},
    {"mBoomAttackAddMult", &FeiJianParams::mBoomAttackAddMult, add(Boom)},
});

struct LingYunParams : SkillParams {
    int32_t mCount = 0;
    bool mXuanTing = false, mJianFan = false, mLockMonster = false, mJianFeng = false;
    void initFrom(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Swords fly off in any direction, or at the nearest. They may stay out there for a moment, or come back.
struct Skill_LingYunJianJue : CountedVolleys<HeroSwordSkill, LingYunParams> {
    static constexpr BulletRule fires[]{EBulletType::MoveLine, Aim::Ahead, Aim::Ahead, EBulletType::MoveLine, Aim::Ahead};
    void volley() override {
        playAudio();
        const int32_t row = (params.mJianFan ? 2 : params.mXuanTing ? 1 : 0) + (params.mJianFeng ? 3 : 0);
        const Vec3 way = params.mLockMonster ? directionTo(heroPos(), mUnit->GetNearestEnemyPos(0)) : randomDirection();
        const BulletArgs args{.pos = bulletPos(row), .dir = way};
        if (params.mJianFan || params.mXuanTing)
            fireSword(row, args);
        else if (auto* sword = fireSword<BulletMoveLine>(row, args))
            sword->mPierceCount = 200;
    }
};
SkillBinding<Skill_LingYunJianJue> lingYunJianJue(EHeroSkillType::LingYunJianJue, "Skill_LingYunJianJue", {
    {"mCount", &LingYunParams::mCount, add(BulletCount)},
    {"mXuanTing", &LingYunParams::mXuanTing, enable(XuanTing)},
    {"mJianFan", &LingYunParams::mJianFan, enable(JianFan)},
    {"mLockMonster", &LingYunParams::mLockMonster, enable(LockMonster)},
    {"mJianFeng", &LingYunParams::mJianFeng, enable(AreaBigger)},
});

// ------------------------------------------------------------------ for so long

struct ZiWeiParams : SkillParams {
    int32_t mPierceCount = 1, mZhongJianRatio = 0;
    float mTime = 0, mMaxAttackMult = 1, mZhongJianAttackAddMult = 0;
    void initFrom(const PositiveSkillCfgItem& row) { mTime = row.time; }
};
/// Swords come out of the air around the hero and fly ahead. They may grow stronger to the end, and some are heavy.
struct Skill_ZiWeiJianJue : TimedVolleys<HeroSwordSkill> {
    static constexpr BulletRule fires[]{EBulletType::ZiWeiJianJUe};
    ZiWeiParams params;
    OwningPooledRef<EffectItem> mEffect{*this};

    void onBegin() override {
        mTime = params.mTime;
        mInterval = mCfg->interval;
        mEffect = withCastDuration(showEffectOnCaster(0));
        playAudio();
    }
    void volley() override {
        const float grown = 1 + (params.mMaxAttackMult - 1) * std::min((params.mTime - mTime) / mCfg->time, 1.0f);
        int32_t attack = toInt(roundEven(static_cast<double>(grown) * mAttack));
        const bool isHeavy = params.mZhongJianRatio >= 1 && rollPercent(params.mZhongJianRatio);
        if (isHeavy) attack = increasedBy(attack, params.mZhongJianAttackAddMult);
        const float far = mCfg->radius * (0.3f + Utils::Range(0.7f));
        const Vec3 beside = Quat::fromAxisAngle(facing(), Utils::Range(360) * RadiansPerDegree) * Up * far;
        const int32_t row = isHeavy ? 1 : 0;
        if (auto* sword = fireSword<Bullet_ZiWeiJianJue>(row, {.pos = bulletPos(row) + beside, .dir = facing()}, attack))
            sword->mPierceCount = params.mPierceCount;
    }
};
SkillBinding<Skill_ZiWeiJianJue> ziWeiJianJue(EHeroSkillType::ZiWeiJianJue, "Skill_ZiWeiJianJue", {
    {"mPierceCount", &ZiWeiParams::mPierceCount, add(PierceCount)},
    {"mZhongJianRatio", &ZiWeiParams::mZhongJianRatio, set(ZhongJian)},
    {"mTime", &ZiWeiParams::mTime, add(TimeAdding)},
    {"mMaxAttackMult", &ZiWeiParams::mMaxAttackMult, add(AttackNum)},
    {"mZhongJianAttackAddMult", &ZiWeiParams::mZhongJianAttackAddMult, add(ZhongJianAttack)},
}, {FIELDS(Skill_ZiWeiJianJue, mEffect)});

struct DaQianParams : SkillParams {
    float mInterval = 0, mAngleSpeedMult = 1;
    bool mBoom = false, mFuXia = false, mPenYong = false;
    int32_t mBuffId = 0;
    void initFrom(const PositiveSkillCfgItem& row) { mInterval = row.interval; }
};
/// Swords rain out of a box, around a place that goes once about a middle near the hero; or about himself, with the box on his back.
struct Skill_DaQianJianXia : TimedVolleys<HeroSwordSkill> {
    static constexpr BulletRule fires[]{Aim::AtPosition};
    DaQianParams params;
    Vec3 mTargetPos;
    OwningPooledRef<EffectItem> mEffect{*this};

    float interval() const override { return params.mInterval; }
    void onBegin() override {
        mDelay = mCfg->delay;
        mTargetPos = heroPos() + randomDirection() * Utils::Range(mCfg->targetradius);
        playAudio(params.mFuXia ? 1 : 0);
        if (params.mBuffId > 0) {
            mUnit->AddBuff(params.mBuffId);
            calacAttack();  // the buff counts at once
        }
        mEffect = withCastDuration(params.mFuXia ? showEffectOnCaster(1) : showEffectOnMap(0, mTargetPos));
    }
    void volley() override {
        if (params.mFuXia) mTargetPos = heroPos();
        const float rains = mCfg->time - mCfg->delay;
        const float turn = rains > 0 ? 360 * RadiansPerDegree * params.mAngleSpeedMult * (1 - mTime / rains) : 0;
        rain(directionFromAngle(turn));
        if (params.mPenYong) rain(directionFromAngle(turn) * -1);
    }
    void rain(Vec3 way) const {
        for (int32_t i = 0; i < mCfg->times; ++i) {
            const Vec3 place = mTargetPos + way * mCfg->radius + randomDirection() * Utils::Range(mCfg->targetradius);
            fireSword(params.mBoom ? 1 : 0, {.pos = muzzlePos(), .dir = facing(), .targetPos = place});
        }
    }
    /// Where they come out.
    Vec3 muzzlePos() const {
        const bool isOpen = mEffect && !mEffect->transform().children().empty();
        return isOpen ? mEffect->transform().children()[0]->position() : heroPos();
    }
};
SkillBinding<Skill_DaQianJianXia> daQianJianXia(EHeroSkillType::DaQianJianXia, "Skill_DaQianJianXia", {
    {"mInterval", &DaQianParams::mInterval, subtract(Interval, 0.04f)},
    {"mAngleSpeedMult", &DaQianParams::mAngleSpeedMult, add(AngleSpeed)},
    {"mBoom", &DaQianParams::mBoom, enable(Boom)},
    {"mFuXia", &DaQianParams::mFuXia, enable(BindMajor)},
    {"mPenYong", &DaQianParams::mPenYong, enable(PenYong)},
    {"mBuffId", &DaQianParams::mBuffId, buff(PenYong)},
}, {FIELDS(Skill_DaQianJianXia, mTargetPos, mEffect)});

}  // namespace
