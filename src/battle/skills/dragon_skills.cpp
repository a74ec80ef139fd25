// The dragons of the ice school.
#include "battle/bullets/dragon_bullets.h"
#include "battle/bullets/kinds.h"
#include "battle/bullets/moving_bullets.h"
#include "battle/skills/kinds.h"
#include "battle/skills/slot.h"
#include "battle/strike.h"
#include "battle/units/logic_hero.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"

namespace {
using enum ESkillAttrType;

struct ZhuaUps : SkillUps {
    bool mZhuaShu1 = false, mZhuaShu2 = false, mZhuanShu3 = false, mBackAttack = false, mRecoverQi = false;
    int32_t mBulletId = 0, mCount = 0;
    float mZhenQiCd = 0;
};
/// Claws, the left one and the right one in turn, with what else they throw.
struct Skill_XuanLongZhua : HeroIceSkill {
    static constexpr Fired fires[]{EBulletType::Bullet_XuanLongZhua};
    ZhuaUps ups;
    int32_t mTimes = 0;
    bool mIsLeft = true;

    void begin() override { mTimes = mCfg->times; }
    Run onUpdate(float dt) override {
        if (due(mInterval, dt, mCfg->interval)) applySkill();
        return runs(mTimes > 0);
    }
    void applySkill() {
        --mTimes;
        playAudio();
        const int32_t row = mIsLeft ? (ups.mZhuaShu1 ? 2 : 0) : ups.mZhuaShu2 ? 3 : 1;
        claw(row, facing());
        if (ups.mBackAttack) claw(row, facing() * -1);
        mIsLeft = !mIsLeft;
    }
    void claw(int32_t row, Vec3 way) const {
        auto* const claw = fire<Bullet_XuanLongZhua>(row, {.pos = heroPos(), .dir = way});
        if (!claw) return;
        if (ups.mRecoverQi) claw->SetQi(ups.mZhenQiCd);
        if (!ups.mZhuanShu3) return;
        fan(way, gapOf(mCfg->angle, ups.mCount), ups.mCount,
            [&](Vec3 out) { ::fire(shot(), ups.mBulletId, {.pos = heroPos() + out * claw->mCfg->radius, .dir = out}); });
    }
};
Slot<Skill_XuanLongZhua> xuanLongZhua(EHeroSkillType::XuanLongZhua, "Skill_XuanLongZhua", {
    {"mZhuaShu1", &ZhuaUps::mZhuaShu1, on(AreaBigger)},
    {"mZhuaShu2", &ZhuaUps::mZhuaShu2, on(SkillAttack)},
    {"mZhuanShu3", &ZhuaUps::mZhuanShu3, on(BingZui)},
    {"mBackAttack", &ZhuaUps::mBackAttack, on(BackAttack)},
    {"mRecoverQi", &ZhuaUps::mRecoverQi, on(RecoverQi)},
    {"mBulletId", &ZhuaUps::mBulletId, bullet(BingZui)},
    {"mCount", &ZhuaUps::mCount, add(BulletCount)},
    {"mZhenQiCd", &ZhuaUps::mZhenQiCd, own(RecoverQi, [](SkillUps& ups, float value) { fieldOf(ups, &ZhuaUps::mZhenQiCd) = std::trunc(value); })},
}, {FIELDS(Skill_XuanLongZhua, mTimes, mIsLeft)});

struct YaUps : SkillUps {
    int32_t mCount = 0, mDanMuCount = 0;
    bool mLockMajor = false, mHideByTime = false;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Teeth in a fan, all at once.
struct Skill_XuanLongYa : HeroIceSkill {
    static constexpr Fired aTooth{EBulletType::MoveXuanLongYa_Move, Aim::AtPlace}, fires[]{aTooth, aTooth, Aim::Ahead};
    YaUps ups;
    Vec3 mFacing;

    void begin() override { mFacing = facing(); }
    Run onUpdate(float) override {
        const int32_t row = ups.mLockMajor ? 1 : 0;
        fan(mFacing, gapOf(mCfg->angle, ups.mCount), ups.mCount, [&](Vec3 way) {
            const BulletArgs args{.pos = bulletPos(row), .dir = way, .targetPos = heroPos() + way * mCfg->radius};
            auto* const tooth = fire<Bullet_XuanLongYa_Move>(row, args);
            if (tooth && idOf(2) > 0) tooth->SetExtraData(ups.mHideByTime, ups.mDanMuCount, idOf(2));
        });
        return Run::Over;
    }
};
Slot<Skill_XuanLongYa> xuanLongYa(EHeroSkillType::XuanLongYa, "Skill_XuanLongYa", {
    {"mCount", &YaUps::mCount, add(BulletCount)},
    {"mDanMuCount", &YaUps::mDanMuCount, set(DanMu)},
    {"mLockMajor", &YaUps::mLockMajor, on(LockMajor)},
    {"mHideByTime", &YaUps::mHideByTime, on(HideByTime)},
});

struct XuUps : SkillUps {
    int32_t mCount = 0, mDanMuCount = 0;
    bool mLockMonster = false, mLongTime = false;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Holes in the ground, from which something looks out.
struct Skill_XuanLongXu : HeroIceSkill {
    static constexpr Fired fires[]{EBulletType::Bullet_XuanLongChi};
    XuUps ups;
    Run onUpdate(float) override {
        const int32_t row = ups.mLongTime ? 1 : 0;
        Vec3 place;
        for (int32_t i = 0; i < ups.mCount; ++i) {
            place = choosePlace();
            if (auto* hole = fire<Bullet_XuanLongChi>(row, {.pos = place})) hole->SetDanMu(ups.mDanMuCount);
        }
        playAudio(row, place);
        return Run::Over;
    }
    Vec3 choosePlace() const {
        if (!ups.mLockMonster) return heroPos() + somewhere() * mCfg->radius;
        const LogicUnit* const monster = around(heroPos(), mCfg->targetradius, GameConsts::monsterMask).any();
        return monster ? monster->Pos() : heroPos() + somewhere() * mCfg->targetradius;
    }
};
Slot<Skill_XuanLongXu> xuanLongXu(EHeroSkillType::XuanLongXu, "Skill_XuanLongXu", {
    {"mCount", &XuUps::mCount, add(BulletCount)},
    {"mDanMuCount", &XuUps::mDanMuCount, set(DanMu)},
    {"mLockMonster", &XuUps::mLockMonster, on(LockMonster)},
    {"mLongTime", &XuUps::mLongTime, on(TimeAdding)},
});

struct TuXiUps : SkillUps {
    float mInterval = 0, mTotalAngle = 0, mAttackAddMult = 0;
    int32_t mPierceCount = 1;
    bool mBoom = false, mPenShe = false;
    void begin(const PositiveSkillCfgItem& row) { mInterval = row.interval; }
};
/// A dragon over the hero's shoulder breathes where he looks; two of them breathe to the left and to the right.
struct Skill_XuanLongTuXi : TimedVolleys<HeroIceSkill> {
    static constexpr Fired fires[]{EBulletType::MoveLineBoom};
    TuXiUps ups;
    Held<EffectItem> mEffect{*this};

    float interval() const override { return ups.mInterval; }
    void begin() override {
        mDelay = mCfg->delay;
        mEffect = effectOnUnit(ups.mPenShe && sizeOf(mCfg->effects) > 1 ? 1 : 0);
        playAudio();
    }
    void volley() override {
        const float ahead = angleOf(facing()), width = mCfg->angle * Radian, side = ups.mTotalAngle * Radian / 2;
        if (!ups.mPenShe) return breathe(ahead - width / 2, width);
        breathe(ahead - side, width);
        breathe(ahead + side - width / 2, width);
    }
    void breathe(float from, float width) const {
        const int32_t row = ups.mBoom ? 1 : 0;
        for (int32_t i = 0; i < mCfg->times; ++i) {
            const Vec3 way = directionAt(from + Utils::Range(width));
            if (auto* breath = fire<Bullet_MoveLineBoom>(row, {.pos = bulletPos(row), .dir = way}))
                breath->AddPierceAttackMult(ups.mPierceCount, ups.mAttackAddMult);
        }
    }
};
Slot<Skill_XuanLongTuXi> xuanLongTuXi(EHeroSkillType::XuanLongTuXi, "Skill_XuanLongTuXi", {
    {"mInterval", &TuXiUps::mInterval, less(Interval, 0.04f)},
    {"mTotalAngle", &TuXiUps::mTotalAngle, set(TotalAngle)},
    {"mAttackAddMult", &TuXiUps::mAttackAddMult, set(AttackAdding)},
    {"mPierceCount", &TuXiUps::mPierceCount, add(PierceCount)},
    {"mBoom", &TuXiUps::mBoom, on(Boom)},
    {"mPenShe", &TuXiUps::mPenShe, on(TotalAngle)},
}, {FIELDS(Skill_XuanLongTuXi, mEffect)});

struct JiUps : SkillUps {
    int32_t mCount = 0, mTBuffId = 0;
    bool mBoom = false, mSanChaJi = false, mTBullet = false;
    float mPerAngle = 0;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Waves of frost to all sides, or in a fan.
struct Skill_XuanLongJi : HeroIceSkill {
    static constexpr Fired fires[]{EBulletType::BulletAnimCollider};
    JiUps ups;
    Run onUpdate(float) override {
        playAudio();
        const auto wave = [&](Vec3 way) {
            const int32_t row = (ups.mBoom ? 1 : 0) + (ups.mTBullet ? 2 : 0);
            if (auto* frost = fire<Bullet_Anim_Collider>(row, {.pos = bulletPos(row), .dir = way})) frost->mHitBuffId = ups.mTBuffId;
        };
        ups.mSanChaJi ? fan(facing(), ups.mPerAngle, ups.mCount, wave) : spread(angleOf(facing()), stepOf(ups.mCount), ups.mCount, wave);
        return Run::Over;
    }
};
Slot<Skill_XuanLongJi> xuanLongJi(EHeroSkillType::XuanLongJi, "Skill_XuanLongJi", {
    {"mCount", &JiUps::mCount, add(BulletCount)},
    {"mTBuffId", &JiUps::mTBuffId, buff(TBullet)},
    {"mBoom", &JiUps::mBoom, on(Boom)},
    {"mSanChaJi", &JiUps::mSanChaJi, on(TotalAngle)},
    {"mTBullet", &JiUps::mTBullet, on(TBullet)},
    {"mPerAngle", &JiUps::mPerAngle, set(TotalAngle)},
});

}  // namespace
