// The dragons of the ice school.
#include "battle/bullets/dragon_bullets.h"
#include "battle/bullets/moving_bullets.h"
#include "battle/skills/slot_table.h"
#include "battle/strike.h"
#include "battle/units/logic_hero.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"

namespace {
using enum ESkillAttrType;

struct ZhuaUps : SkillUps {
    bool mZhuaShu1 = false, mZhuaShu2 = false, mZhuanShu3 = false, mBackAttack = false;
    int32_t mBulletId = 0, mCount = 0;
    float mZhenQiCd = -1;
};
/// Claws, the left one and the right one in turn, with what else they throw.
struct Skill_XuanLongZhua : HeroIceSkill {
    ZhuaUps ups;
    int32_t mTimes = 0;
    float mInterval = 0;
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
        claw->SetQi(ups.mZhenQiCd);
        if (!ups.mZhuanShu3) return;
        fan(way, gapOf(mCfg->angle, ups.mCount), ups.mCount,
            [&](Vec3 out) { ::fire(shot(), ups.mBulletId, {.pos = heroPos() + out * claw->mCfg->radius, .dir = out}); });
    }
};
Slot<Skill_XuanLongZhua> xuanLongZhua(EHeroSkillType::XuanLongZhua, {
    {BulletCount, {add<&ZhuaUps::mCount>}},
    {BackAttack, {on<&ZhuaUps::mBackAttack>}},
    {SkillAttack, {on<&ZhuaUps::mZhuaShu2>}},
    {AreaBigger, {on<&ZhuaUps::mZhuaShu1>}},
    {RecoverQi, {[](SkillUps& ups, float value) { fieldOf(ups, &ZhuaUps::mZhenQiCd) = std::trunc(value); }}},
    {BingZui, {set<&ZhuaUps::mBulletId>, on<&ZhuaUps::mZhuanShu3>}},
});

struct YaUps : SkillUps {
    int32_t mCount = 0, mDanMuCount = 0;
    bool mLockMajor = false, mHideByTime = false;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Teeth in a fan, all at once.
struct Skill_XuanLongYa : HeroIceSkill {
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
Slot<Skill_XuanLongYa> xuanLongYa(EHeroSkillType::XuanLongYa, {
    {BulletCount, {add<&YaUps::mCount>}},
    {LockMajor, {on<&YaUps::mLockMajor>}},
    {DanMu, {set<&YaUps::mDanMuCount>}},
    {HideByTime, {on<&YaUps::mHideByTime>}},
});

struct XuUps : SkillUps {
    int32_t mCount = 0, mDanMuCount = 0;
    bool mLockMonster = false, mLongTime = false;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Holes in the ground, from which something looks out.
struct Skill_XuanLongXu : HeroIceSkill {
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
Slot<Skill_XuanLongXu> xuanLongXu(EHeroSkillType::XuanLongXu, {
    {BulletCount, {add<&XuUps::mCount>}},
    {LockMonster, {on<&XuUps::mLockMonster>}},
    {TimeAdding, {on<&XuUps::mLongTime>}},
    {DanMu, {set<&XuUps::mDanMuCount>}},
});

struct TuXiUps : SkillUps {
    float mInterval = 0, mTotalAngle = 0, mAttackAddMult = 0;
    int32_t mPierceCount = 1;
    bool mBoom = false, mPenShe = false;
    void begin(const PositiveSkillCfgItem& row) { mInterval = row.interval; }
};
/// A dragon over the hero's shoulder breathes where he looks; two of them breathe to the left and to the right.
struct Skill_XuanLongTuXi : HeroIceSkill {
    TuXiUps ups;
    float mTime = 0, mDelay = 0, mInterval = 0;
    Held<EffectItem> mEffect{*this};

    void begin() override {
        mTime = mCfg->time;
        mDelay = mCfg->delay;
        mEffect = effectOnUnit(ups.mPenShe && sizeOf(mCfg->effects) > 1 ? 1 : 0);
        playAudio();
    }
    Run onUpdate(float dt) override {
        if (waited(mDelay, dt) && due(mInterval, dt, ups.mInterval)) breathe();
        return runs((mTime -= dt) > 0);
    }
    void breathe() const {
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
Slot<Skill_XuanLongTuXi> xuanLongTuXi(EHeroSkillType::XuanLongTuXi, {
    {PierceCount, {add<&TuXiUps::mPierceCount>}},
    {Interval, {less<&TuXiUps::mInterval, 0.04f>}},
    {Boom, {on<&TuXiUps::mBoom>}},
    {AttackAdding, {set<&TuXiUps::mAttackAddMult>}},
    {TotalAngle, {on<&TuXiUps::mPenShe>, set<&TuXiUps::mTotalAngle>}},
});

struct JiUps : SkillUps {
    int32_t mCount = 0, mTBuffId = 0;
    bool mBoom = false, mSanChaJi = false, mTBullet = false;
    float mPerAngle = 0;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Waves of frost to all sides, or in a fan.
struct Skill_XuanLongJi : HeroIceSkill {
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
Slot<Skill_XuanLongJi> xuanLongJi(EHeroSkillType::XuanLongJi, {
    {BulletCount, {add<&JiUps::mCount>}},
    {Boom, {on<&JiUps::mBoom>}},
    {TotalAngle, {on<&JiUps::mSanChaJi>, set<&JiUps::mPerAngle>}},
    {TBullet, {on<&JiUps::mTBullet>, set<&JiUps::mTBuffId>}},
});

// What their upgrades change, for scripts.
DefineSlot<SlotData<Skill_XuanLongZhua>> xuanLongZhuaData("Skill_XuanLongZhua_Data", {
    {"mZhuaShu1", &ZhuaUps::mZhuaShu1}, {"mZhuaShu2", &ZhuaUps::mZhuaShu2}, {"mZhuanShu3", &ZhuaUps::mZhuanShu3},
    {"mBackAttack", &ZhuaUps::mBackAttack}, {"mBulletId", &ZhuaUps::mBulletId}, {"mCount", &ZhuaUps::mCount},
    {"mZhenQiCd", &ZhuaUps::mZhenQiCd}});
DefineSlot<SlotData<Skill_XuanLongYa>> xuanLongYaData("Skill_XuanLongYa_Data", {
    {"mCount", &YaUps::mCount}, {"mDanMuCount", &YaUps::mDanMuCount}, {"mLockMajor", &YaUps::mLockMajor},
    {"mHideByTime", &YaUps::mHideByTime}});
DefineSlot<SlotData<Skill_XuanLongXu>> xuanLongXuData("Skill_XuanLongXu_Data", {
    {"mCount", &XuUps::mCount}, {"mDanMuCount", &XuUps::mDanMuCount}, {"mLockMonster", &XuUps::mLockMonster},
    {"mLongTime", &XuUps::mLongTime}});
DefineSlot<SlotData<Skill_XuanLongTuXi>> xuanLongTuXiData("Skill_XuanLongTuXi_Data", {
    {"mInterval", &TuXiUps::mInterval}, {"mTotalAngle", &TuXiUps::mTotalAngle}, {"mAttackAddMult", &TuXiUps::mAttackAddMult},
    {"mPierceCount", &TuXiUps::mPierceCount}, {"mBoom", &TuXiUps::mBoom}, {"mPenShe", &TuXiUps::mPenShe}});
DefineSlot<SlotData<Skill_XuanLongJi>> xuanLongJiData("Skill_XuanLongJi_Data", {
    {"mCount", &JiUps::mCount}, {"mTBuffId", &JiUps::mTBuffId}, {"mBoom", &JiUps::mBoom}, {"mSanChaJi", &JiUps::mSanChaJi},
    {"mTBullet", &JiUps::mTBullet}, {"mPerAngle", &JiUps::mPerAngle}});
}  // namespace
