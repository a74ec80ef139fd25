// The dragons of the ice school.
#include "battle/bullets/ice_bullets.h"
#include "battle/skills/hero_skill.h"
#include "battle/strike.h"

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
}  // namespace
