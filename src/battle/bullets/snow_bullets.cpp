// Snowballs and other bullets of snow.
#include "battle/bullets/snow_bullets.h"

#include "battle/bullets/moving_bullets.h"
#include "battle/bullets/types.h"
#include "battle/core/type_binding.h"
#include "battle/map/map_mgr.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/bullets.h"

namespace {
/// An area that buffs the hero while they are in it.
struct Bullet_MajorBuff : LastingArea {
    int32_t mBuffId = 0;
    void onBegin(const BulletArgs& args) override {
        LastingArea::onBegin(args);
        mBuffId = mCfg->ownerbuff;
    }
    UpdateResult onUpdate(float dt) override {
        LogicHero* const hero = UnitMgr::GetInstance().mMajor.get();
        if (hero && length(hero->Pos() - pos) <= mRadius) hero->AddBuff(mBuffId);
        return finishIf(countDown(mTime, dt));
    }
};

/// A snowman that turns to the hero and throws ice, which pierces all units.
struct Bullet_XueRen : IBulletBase {
    static constexpr BulletRule bulletRules[]{EBulletType::MoveLine};
    OwningPooledRef<EffectItem> mEffect{*this};
    float mDelay = 0, mInterval = 0;

    void onBegin(const BulletArgs&) override {
        mDirect = {-mDirect.x, 0, -mDirect.z};
        mDelay = mCfg->delay;
        mInterval = mCfg->interval;
        playAudio(0, pos);
        mEffect = spawnEffect(mCfg->effectId, pos, mDirect);
    }
    UpdateResult onUpdate(float dt) override {
        if (countDown(mTime, dt)) return UpdateResult::Finished;
        if (!delayElapsed(mDelay, dt)) return UpdateResult::Continue;
        mDirect = normalise(MapMgr::GetInstance().mCenterPos - pos);
        if (mEffect) mEffect->transform().setRotation(Quat::lookRotation(slerp(mEffect->transform().forward(), mDirect, 0.7f)));
        if (!intervalElapsed(mInterval, dt, mCfg->interval)) return UpdateResult::Continue;
        if (auto* shard = fire<BulletMoveLine>(mCfg->triggerbullet, {.pos = pos, .dir = mDirect})) shard->mPierceCount = 200;
        return UpdateResult::Continue;
    }
};
}  // namespace

// ------------------------------------------------------------------ snowballs

void Bullet_RoundMove::onBegin(const BulletArgs& args) {
    mCenterPos = args.targetPos.value_or(pos);
    mRadius = mCfg->radius;
    mAngle = angleOf(mDirect);
    mInterval = mCfg->interval;
    mTime = mRoundTime = mCfg->speed > 0 ? mRadius * 360 * RadiansPerDegree / mCfg->speed : 0;
    show();
    playAudio(0, pos);
}
void Bullet_JiSuXueTuan_ZhuanShu::onBegin(const BulletArgs& args) {
    Bullet_RoundMove::onBegin(args);
    mTime += mCfg->time;
}

UpdateResult Bullet_RoundMove::onUpdate(float dt) {
    if (mRoundTime > 0) {
        roll(dt);
        if (countDown(mRoundTime, dt)) mDirect = normalise(mDirect);
    } else if (mMoveLv > 1) {
        mRadius += mCfg->radius2 * dt;
        roll(dt);
    } else {
        fly(dt, mCfg->speed);
    }
    if (mIceCount > 0 && intervalElapsed(mInterval, dt, mCfg->interval))
        if (const auto ice = findRow<BulletConfig>(mCfg->triggerbullet)) fireRing(ice->id, mIceCount, ice->radius);
    if (mBuffBulletId > 0 && intervalElapsed(mBuffInterval, dt, mCfg->time2)) fire<Bullet_MajorBuff>(mBuffBulletId, {.pos = pos});
    return finishIf(countDown(mTime, dt));
}
/// The speed is the same on any radius.
void Bullet_RoundMove::roll(float dt) {
    if (mRadius > 0) mAngle += mCfg->speed * dt / mRadius;
    const Vec3 next = Vec3{mCenterPos.x, 0, mCenterPos.z} + directionFromAngle(mAngle) * mRadius;
    turnTo(next - pos);
    pos = next;
    updateModelPos();
}

// ------------------------------------------------------------------ landing snow

void Bullet_XueLongYueYuan::hitArea() {
    placeArea(Forward);
    resize(mRadius * mRadiusMult, mRadiusMult);
    hitCircle(mRadius, MaxHits, {Damage, HitEffect});
    fireRing(mCfg->triggerbullet, toInt(mCfg->time2), mRadius);  // in this row, `time2` is the number of bullets
}

UpdateResult Bullet_RoundBuff::onUpdate(float) {
    forEachInCircle(pos, mRadius, targetMask(mCampType), MaxHits, [&](LogicUnit& unit) {
        unit.IsBoss() ? hit(unit, {Damage, HitEffect}) : hit(unit, {Damage, HitBuff, HitEffect});
    });
    return UpdateResult::Finished;
}

/// For scripts: each feature has a switch and a value.
static void setExtraData(Bullet_RoundMove& self, bool throwsIce, int32_t iceCount, bool buffsHero, int32_t buffBulletId) {
    self.mIceCount = throwsIce ? iceCount : 0;
    self.mBuffBulletId = buffsHero ? buffBulletId : 0;
}
static TypeBinding<Bullet_RoundMove> roundMove(EBulletType::BulletRoundMove, "Bullet_RoundMove", {
    FIELDS(Bullet_RoundMove, mCenterPos, mRoundTime, mRadius, mAngle, mInterval, mBuffInterval, mIceCount, mBuffBulletId),
    {"SetExtraData", method(setExtraData)}});
static TypeBinding<Bullet_JiSuXueTuan_ZhuanShu, Bullet_RoundMove> jiSuXueTuan(
    EBulletType::BulletJiSuXueTuan, "Bullet_JiSuXueTuan_ZhuanShu", {
    FIELDS(Bullet_JiSuXueTuan_ZhuanShu, mMoveLv),
    {"SetExtraData", method([](Bullet_JiSuXueTuan_ZhuanShu& self, int32_t level, bool throwsIce, int32_t iceCount, bool buffsHero,
                               int32_t buffBulletId) {
         self.mMoveLv = level;
         setExtraData(self, throwsIce, iceCount, buffsHero, buffBulletId);
     })}});
static TypeBinding<Bullet_XueRen> xueRen(EBulletType::BulletXueRen, "Bullet_XueRen", {
    FIELDS(Bullet_XueRen, mDelay, mInterval, mEffect)});
static TypeBinding<Bullet_RoundBuff, AreaBullet> roundBuff(EBulletType::Bullet_RoundBuff, "Bullet_RoundBuff", {
    {"mBuffId", &Bullet_RoundBuff::mHitBuffId},
    {"SetBuff", method([](Bullet_RoundBuff& self, int32_t buffId) { self.mHitBuffId = buffId; })}});
static TypeBinding<Bullet_XueLongYueYuan, DelayedArea> xueLongYueYuan(
    EBulletType::Bullet_XueLongYueYuan, "Bullet_XueLongYueYuan", {
    FIELDS(Bullet_XueLongYueYuan, mRadiusMult),
    {"SetExtraData", &Bullet_XueLongYueYuan::SetScale}});
static TypeBinding<Bullet_MajorBuff, AreaBullet> majorBuff(EBulletType::Bullet_MajorBuff, "Bullet_MajorBuff", {
    FIELDS(Bullet_MajorBuff, mBuffId)});
