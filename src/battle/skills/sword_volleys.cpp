// The sword school: one sword after the other.
#include "battle/bullets/sword_bullets.h"
#include "battle/bullets/types.h"
#include "battle/skills/skill_binding.h"
#include "battle/skills/types.h"
#include "battle/units/area_query.h"
#include "battle/units/logic_hero.h"
#include "config/tables/skills.h"

namespace {
using enum ESkillAttrType;

// ------------------------------------------------------------------ fixed number of volleys

struct FeiJianParams : CountParams {
    int32_t mPierceCount = 2;
    bool mBoom = false;
    float mBoomAttackAddMult = 0;
};
/// Homing swords, one after the other, each at a random monster near the hero.
struct Skill_FeiJian : CountedVolleys<HeroSwordSkill, FeiJianParams> {
    static constexpr BulletRule bulletRules[]{{EBulletType::BulletFeiJian, Aim::AtPosition}};
    void onBegin() override { mInterval = mCfg->interval; }
    void volley() override {
        playAudio();
        LogicUnit* const target = randomNearbyTarget();
        if (!target) return;
        const int32_t index = params.mBoom && sizeOf(mCfg->bullets) > 1 ? 1 : 0;
        const Vec3 from = bulletPos(index), at = target->Pos();
        if (auto* sword = fireSword<BulletFeiJian>(index, {.pos = from, .dir = directionTo(from, at), .targetPos = at}))
            sword->SetExtraData(target, params.mPierceCount, params.mBoom, params.mBoomAttackAddMult);
    }
    /// Tries three times to find a living monster.
    LogicUnit* randomNearbyTarget() const {
        const UnitsInArea near = unitsInCircle(heroPos(), mCfg->radius, GameConsts::monsterMask);
        for (int i = 0; i < 3; ++i)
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

struct LingYunParams : CountParams {
    bool mXuanTing = false, mJianFan = false, mLockMonster = false;
    bool mJianFeng = false;  ///< wider swords
};
/// Swords that fly in a random direction, or at the nearest monster. With upgrades they stop and burst, or come back.
struct Skill_LingYunJianJue : CountedVolleys<HeroSwordSkill, LingYunParams> {
    static constexpr BulletRule bulletRules[]{EBulletType::MoveLine, Aim::Ahead, Aim::Ahead, EBulletType::MoveLine, Aim::Ahead};
    void volley() override {
        playAudio();
        const int32_t index = (params.mJianFan ? 2 : params.mXuanTing ? 1 : 0) + (params.mJianFeng ? 3 : 0);
        const Vec3 direction = params.mLockMonster ? directionTo(heroPos(), mUnit->GetNearestEnemyPos(0)) : randomDirection();
        const BulletArgs args{.pos = bulletPos(index), .dir = direction};
        if (params.mJianFan || params.mXuanTing)
            fireSword(index, args);
        else if (auto* sword = fireSword<BulletMoveLine>(index, args))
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

// ------------------------------------------------------------------ fixed duration

struct ZiWeiParams : SkillParams {
    int32_t mPierceCount = 1, mZhongJianRatio = 0;
    float mTime = 0, mMaxAttackMult = 1, mZhongJianAttackAddMult = 0;
    void initFrom(const PositiveSkillCfgItem& row) { mTime = row.time; }
};
/// Swords that appear around the hero and fly straight ahead. With upgrades their attack grows during the cast, and some are
/// heavy.
struct Skill_ZiWeiJianJue : TimedVolleys<HeroSwordSkill> {
    static constexpr BulletRule bulletRules[]{EBulletType::ZiWeiJianJUe};
    ZiWeiParams params;
    OwningPooledRef<EffectItem> mEffect{*this};

    void onBegin() override {
        mTime = params.mTime;
        mInterval = mCfg->interval;
        PlayEffect();
        playAudio();
    }
    void PlayEffect() override { mEffect = withCastDuration(showEffectOnCaster(0)); }
    void volley() override {
        const float growth = 1 + (params.mMaxAttackMult - 1) * std::min((params.mTime - mTime) / mCfg->time, 1.0f);
        int32_t attack = toInt(roundEven(static_cast<double>(growth) * mAttack));
        const bool isHeavy = params.mZhongJianRatio >= 1 && rollPercent(params.mZhongJianRatio);
        if (isHeavy) attack = increasedBy(attack, params.mZhongJianAttackAddMult);
        const float distance = mCfg->radius * (0.3f + Utils::Range(0.7f));
        const Vec3 offset = Quat::fromAxisAngle(facing(), Utils::Range(360) * RadiansPerDegree) * Up * distance;
        const int32_t index = isHeavy ? 1 : 0;
        if (auto* sword = fireSword<Bullet_ZiWeiJianJue>(index, {.pos = bulletPos(index) + offset, .dir = facing()}, attack))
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
    bool mBoom = false;
    bool mFuXia = false;    ///< the hero carries the box
    bool mPenYong = false;  ///< swords also fall on the opposite side
    int32_t mBuffId = 0;
    void initFrom(const PositiveSkillCfgItem& row) { mInterval = row.interval; }
};
/// Swords that rain out of a box. They fall around a point that moves once around a centre near the hero. With an upgrade the
/// hero carries the box and is the centre.
struct Skill_DaQianJianXia : TimedVolleys<HeroSwordSkill> {
    static constexpr BulletRule bulletRules[]{Aim::AtPosition};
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
            calacAttack();  // includes the new buff and the bonus for the next cast, but not the factor of the slot
        }
        PlayEffect();
    }
    void PlayEffect() override {
        mEffect = withCastDuration(params.mFuXia ? showEffectOnCaster(1) : showEffectOnMap(0, mTargetPos));
    }
    void volley() override {
        if (params.mFuXia) mTargetPos = heroPos();
        const float duration = mCfg->time - mCfg->delay;
        const float angle = duration > 0 ? 360 * RadiansPerDegree * params.mAngleSpeedMult * (1 - mTime / duration) : 0;
        rain(directionFromAngle(angle));
        if (params.mPenYong) rain(directionFromAngle(angle) * -1);
    }
    void rain(Vec3 direction) const {
        for (int32_t i = 0; i < mCfg->times; ++i) {
            const Vec3 pos = mTargetPos + direction * mCfg->radius + randomDirection() * Utils::Range(mCfg->targetradius);
            fireSword(params.mBoom ? 1 : 0, {.pos = muzzlePos(), .dir = facing(), .targetPos = pos});
        }
    }
    /// Returns the position where the swords leave the box.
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
}, {
    FIELDS(Skill_DaQianJianXia, mTargetPos, mEffect),
    forwardMember<&Skill_DaQianJianXia::params, &DaQianParams::mFuXia>("mBindMajor")});
}  // namespace
