// The dragons of the ice school.
#include "battle/bullets/dragon_bullets.h"
#include "battle/bullets/moving_bullets.h"
#include "battle/bullets/types.h"
#include "battle/skills/skill_binding.h"
#include "battle/skills/types.h"
#include "battle/units/area_query.h"
#include "battle/units/logic_hero.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"

namespace {
using enum ESkillAttrType;

struct ZhuaParams : SkillParams {
    bool mZhuaShu1 = false, mZhuaShu2 = false;  ///< an upgraded left claw; an upgraded right claw
    bool mZhuanShu3 = false;                    ///< further bullets
    bool mBackAttack = false, mRecoverQi = false;
    int32_t mBulletId = 0, mCount = 0;
    float mZhenQiCd = 0;
};
/// Claws, the left and the right one in turn. Upgrades add claws to the back and further bullets.
struct Skill_XuanLongZhua : HeroIceSkill {
    static constexpr BulletRule bulletRules[]{EBulletType::Bullet_XuanLongZhua};
    ZhuaParams params;
    int32_t mTimes = 0;
    bool mIsLeft = true;

    void onBegin() override { mTimes = mCfg->times; }
    UpdateResult onUpdate(float dt) override {
        if (intervalElapsed(mInterval, dt, mCfg->interval)) applySkill();
        return continueIf(mTimes > 0);
    }
    void applySkill() {
        --mTimes;
        playAudio();
        const int32_t index = mIsLeft ? (params.mZhuaShu1 ? 2 : 0) : params.mZhuaShu2 ? 3 : 1;
        claw(index, facing());
        if (params.mBackAttack) claw(index, facing() * -1);
        mIsLeft = !mIsLeft;
    }
    void claw(int32_t index, Vec3 direction) const {
        auto* const claw = fireFromRow<Bullet_XuanLongZhua>(index, {.pos = heroPos(), .dir = direction});
        if (!claw) return;
        if (params.mRecoverQi) claw->SetQi(params.mZhenQiCd);
        if (!params.mZhuanShu3) return;
        forEachInFan(direction, fanStep(mCfg->angle, params.mCount), params.mCount, [&](Vec3 outward) {
            fire(attackStats(), params.mBulletId, {.pos = heroPos() + outward * claw->mCfg->radius, .dir = outward});
        });
    }
};
SkillBinding<Skill_XuanLongZhua> xuanLongZhua(EHeroSkillType::XuanLongZhua, "Skill_XuanLongZhua", {
    {"mZhuaShu1", &ZhuaParams::mZhuaShu1, enable(AreaBigger)},
    {"mZhuaShu2", &ZhuaParams::mZhuaShu2, enable(SkillAttack)},
    {"mZhuanShu3", &ZhuaParams::mZhuanShu3, enable(BingZui)},
    {"mBackAttack", &ZhuaParams::mBackAttack, enable(BackAttack)},
    {"mRecoverQi", &ZhuaParams::mRecoverQi, enable(RecoverQi)},
    {"mBulletId", &ZhuaParams::mBulletId, bullet(BingZui)},
    {"mCount", &ZhuaParams::mCount, add(BulletCount)},
    {"mZhenQiCd", &ZhuaParams::mZhenQiCd, custom(RecoverQi, [](SkillParams& params, float value) {
        fieldOf(params, &ZhuaParams::mZhenQiCd) = std::trunc(value);
    })},
}, {
    FIELDS(Skill_XuanLongZhua, mTimes, mIsLeft),
    forwardMember<&Skill_XuanLongZhua::params, &ZhuaParams::mZhuanShu3>("mZhuaShu3"),
    forwardMember<&Skill_XuanLongZhua::params, &ZhuaParams::mBulletId>("mExtraBulletId")});

struct YaParams : CountParams {
    int32_t mDanMuCount = 0;
    bool mLockMajor = false, mHideByTime = false;
};
/// Teeth in a fan, all at once.
struct Skill_XuanLongYa : HeroIceSkill {
    static constexpr BulletRule toothRule{EBulletType::MoveXuanLongYa_Move, Aim::AtPosition};
    static constexpr BulletRule bulletRules[]{toothRule, toothRule, Aim::Ahead};
    YaParams params;
    Vec3 mFacing;

    void onBegin() override { mFacing = facing(); }
    UpdateResult onUpdate(float) override {
        const int32_t index = params.mLockMajor ? 1 : 0;
        forEachInFan(mFacing, fanStep(mCfg->angle, params.mCount), params.mCount, [&](Vec3 direction) {
            const BulletArgs args{.pos = bulletPos(index), .dir = direction, .targetPos = heroPos() + direction * mCfg->radius};
            auto* const tooth = fireFromRow<Bullet_XuanLongYa_Move>(index, args);
            // `mHideByTime` and `mDanMuCount` have no effect if the row has no third bullet.
            if (tooth && bulletId(2) > 0) tooth->SetExtraData(params.mHideByTime, params.mDanMuCount, bulletId(2));
        });
        return UpdateResult::Finished;
    }
};
SkillBinding<Skill_XuanLongYa> xuanLongYa(EHeroSkillType::XuanLongYa, "Skill_XuanLongYa", {
    {"mCount", &YaParams::mCount, add(BulletCount)},
    {"mDanMuCount", &YaParams::mDanMuCount, set(DanMu)},
    {"mLockMajor", &YaParams::mLockMajor, enable(LockMajor)},
    {"mHideByTime", &YaParams::mHideByTime, enable(HideByTime)},
});

struct XuParams : CountParams {
    int32_t mDanMuCount = 0;
    bool mLockMonster = false, mLongTime = false;
};
/// Holes in the ground, from which dragons bite.
struct Skill_XuanLongXu : HeroIceSkill {
    static constexpr BulletRule bulletRules[]{EBulletType::Bullet_XuanLongChi};
    XuParams params;
    UpdateResult onUpdate(float) override {
        const int32_t index = params.mLongTime ? 1 : 0;
        Vec3 pos;
        for (int32_t i = 0; i < params.mCount; ++i) {
            pos = choosePosition();
            if (auto* hole = fireFromRow<Bullet_XuanLongChi>(index, {.pos = pos})) hole->SetDanMu(params.mDanMuCount);
        }
        playAudio(index, pos);
        return UpdateResult::Finished;
    }
    Vec3 choosePosition() const {
        if (!params.mLockMonster) return heroPos() + randomDirection() * mCfg->radius;
        const LogicUnit* const monster = unitsInCircle(heroPos(), mCfg->targetradius, GameConsts::monsterMask).random();
        return monster ? monster->Pos() : heroPos() + randomDirection() * mCfg->targetradius;
    }
};
SkillBinding<Skill_XuanLongXu> xuanLongXu(EHeroSkillType::XuanLongXu, "Skill_XuanLongXu", {
    {"mCount", &XuParams::mCount, add(BulletCount)},
    {"mDanMuCount", &XuParams::mDanMuCount, set(DanMu)},
    {"mLockMonster", &XuParams::mLockMonster, enable(LockMonster)},
    {"mLongTime", &XuParams::mLongTime, enable(TimeAdding)},
});

struct TuXiParams : SkillParams {
    float mInterval = 0, mTotalAngle = 0, mAttackAddMult = 0;
    int32_t mPierceCount = 1;
    bool mBoom = false, mPenShe = false;  ///< `mPenShe`: two dragons
    void initFrom(const PositiveSkillCfgItem& row) { mInterval = row.interval; }
};
/// A dragon over the hero's shoulder that breathes where the hero faces. With an upgrade, two of them breathe to the left and
/// right.
struct Skill_XuanLongTuXi : TimedVolleys<HeroIceSkill> {
    static constexpr BulletRule bulletRules[]{EBulletType::MoveLineBoom};
    TuXiParams params;
    OwningPooledRef<EffectItem> mEffect{*this};

    float interval() const override { return params.mInterval; }
    void onBegin() override {
        mDelay = mCfg->delay;
        PlayEffect();
        playAudio();
    }
    void PlayEffect() override { mEffect = showEffectOnCaster(params.mPenShe && sizeOf(mCfg->effects) > 1 ? 1 : 0); }
    void volley() override {
        const float ahead = angleOf(facing()), width = mCfg->angle * RadiansPerDegree;
        const float side = params.mTotalAngle * RadiansPerDegree / 2;
        if (!params.mPenShe) return breathe(ahead - width / 2, width);
        // The first sector begins at one edge of `mTotalAngle`; the second is centred on the other edge.
        breathe(ahead - side, width);
        breathe(ahead + side - width / 2, width);
    }
    void breathe(float from, float width) const {
        const int32_t index = params.mBoom ? 1 : 0;
        for (int32_t i = 0; i < mCfg->times; ++i) {
            const Vec3 direction = directionFromAngle(from + Utils::Range(width));
            if (auto* breath = fireFromRow<Bullet_MoveLineBoom>(index, {.pos = bulletPos(index), .dir = direction}))
                breath->AddPierceAttackMult(params.mPierceCount, params.mAttackAddMult);
        }
    }
};
SkillBinding<Skill_XuanLongTuXi> xuanLongTuXi(EHeroSkillType::XuanLongTuXi, "Skill_XuanLongTuXi", {
    {"mInterval", &TuXiParams::mInterval, subtract(Interval, 0.04f)},
    {"mTotalAngle", &TuXiParams::mTotalAngle, set(TotalAngle)},
    {"mAttackAddMult", &TuXiParams::mAttackAddMult, set(AttackAdding)},
    {"mPierceCount", &TuXiParams::mPierceCount, add(PierceCount)},
    {"mBoom", &TuXiParams::mBoom, enable(Boom)},
    {"mPenShe", &TuXiParams::mPenShe, enable(TotalAngle)},
}, {FIELDS(Skill_XuanLongTuXi, mEffect)});

struct JiParams : CountParams {
    int32_t mTBuffId = 0;    ///< the buff of the waves
    bool mSanChaJi = false;  ///< a fan instead of all sides
    bool mBoom = false, mTBullet = false;
    float mPerAngle = 0;
};
/// Waves of frost to all sides, or in a fan.
struct Skill_XuanLongJi : HeroIceSkill {
    static constexpr BulletRule bulletRules[]{EBulletType::BulletAnimCollider};
    JiParams params;
    UpdateResult onUpdate(float) override {
        playAudio();
        const auto wave = [&](Vec3 direction) {
            const int32_t index = (params.mBoom ? 1 : 0) + (params.mTBullet ? 2 : 0);
            auto* const frost = fireFromRow<Bullet_Anim_Collider>(index, {.pos = bulletPos(index), .dir = direction});
            if (frost) frost->mHitBuffId = params.mTBuffId;
        };
        if (params.mSanChaJi)
            forEachInFan(facing(), params.mPerAngle, params.mCount, wave);
        else
            forEachDirection(facing(), fullCircleStep(params.mCount), params.mCount, wave);
        return UpdateResult::Finished;
    }
};
SkillBinding<Skill_XuanLongJi> xuanLongJi(EHeroSkillType::XuanLongJi, "Skill_XuanLongJi", {
    {"mCount", &JiParams::mCount, add(BulletCount)},
    {"mTBuffId", &JiParams::mTBuffId, buff(TBullet)},
    {"mBoom", &JiParams::mBoom, enable(Boom)},
    {"mSanChaJi", &JiParams::mSanChaJi, enable(TotalAngle)},
    {"mTBullet", &JiParams::mTBullet, enable(TBullet)},
    {"mPerAngle", &JiParams::mPerAngle, set(TotalAngle)},
});
}  // namespace
