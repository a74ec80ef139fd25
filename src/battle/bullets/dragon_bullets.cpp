// The dragons of the ice school.
#include "battle/bullets/dragon_bullets.h"

#include "battle/bullets/types.h"
#include "battle/core/type_binding.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/bullets.h"

// ------------------------------------------------------------------ the claw

void Bullet_XuanLongZhua::hitArea() {
    const double now = Loop::get().time().now;
    forEachInSector(pos, mRadius, mDirect, static_cast<float>(mCfg->angle), targetMask(mCampType), MaxHits, [&](LogicUnit& unit) {
        if (!hitTarget(unit) || mQiCD < 0 || now < *sCDTime) return;
        *sCDTime = now + mQiCD;
        if (LogicHero* hero = UnitMgr::GetInstance().mMajor.get(); hero && !hero->Die()) hero->mHeroData->RecoverQiValue(0.25f);
    });
}

// ------------------------------------------------------------------ the tooth

namespace {
/// The tooth on its way back: follows the hero, or flies straight on until its time is over.
struct Bullet_XuanLongYa_MoveMajor : IBulletBase {
    static constexpr bool needsModel = false;  // takes over the model of `Bullet_XuanLongYa_Move`
    float mDelay = 0;
    bool mHideByTime = false;

    static Vec3 heroPos() { return UnitMgr::GetInstance().mMajor->Pos(); }
    void onBegin(const BulletArgs&) override {
        mDelay = mCfg->delay;
        mDirect = normalise(heroPos() - pos);
        playAudio(0, pos);
    }
    UpdateResult onUpdate(float dt) override {
        if (delayElapsed(mDelay, dt)) {
            if (!mHideByTime) turnTo(normalise(heroPos() - pos));
            fly(dt, mCfg->speed);
            if (!mHideByTime && length(heroPos() - pos) < 1) return UpdateResult::Finished;
        }
        return finishIf(countDown(mTime, dt));
    }
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect}); }
};
}  // namespace

void Bullet_XuanLongYa_Move::onBegin(const BulletArgs& args) {
    mApplyTime = mCfg->time2;
    playAudio(0, pos);
    const Vec3 target = args.targetPos.value_or(pos);
    mDirect = directionTo(pos, target);
    pos = target;
    if (BulletNode* tooth = show()) tooth->SetColliderEnabled(false);
}
void Bullet_XuanLongYa_Move::SetExtraData(bool hideTime, int32_t danmuCount, int32_t bulletId) {
    mHideByTime = hideTime;
    mDanMuCount = danmuCount;
    mDanMuBulletId = bulletId;
}

UpdateResult Bullet_XuanLongYa_Move::onUpdate(float dt) {
    if (!mApplyed && countDown(mApplyTime, dt)) bite();
    if (!countDown(mTime, dt)) return UpdateResult::Continue;
    goBack();
    return UpdateResult::Finished;
}
void Bullet_XuanLongYa_Move::bite() {
    mApplyed = true;
    hitCircle(mCfg->radius, 100, {Damage, HitEffect});
    fireRing(mDanMuBulletId, mDanMuCount, mCfg->radius, mDirect);
}
void Bullet_XuanLongYa_Move::goBack() {
    auto* const back = fire<Bullet_XuanLongYa_MoveMajor>(mCfg->triggerbullet, {.pos = pos});
    if (!back || !mRender) return;
    back->AddRender(*mRender.detach());
    back->mHideByTime = mHideByTime;
}

// ------------------------------------------------------------------ the hole

void Bullet_XuanLongChi::onBegin(const BulletArgs&) {
    playAudio(0, pos);
    mEffect = spawnEffect(mCfg->modelId, pos);  // in this row, `modelId` is the id of an effect
}
UpdateResult Bullet_XuanLongChi::onUpdate(float dt) {
    if (intervalElapsed(mInterval, dt, mCfg->interval)) {
        playAudio(0, pos);
        spawnEffect(mCfg->effectId, pos);
        hitCircle(mCfg->radius, 10, {Damage, HitEffect});
    }
    return finishIf(countDown(mTime, dt));
}

static TypeBinding<Bullet_XuanLongZhua, DelayedArea> xuanLongZhua(EBulletType::Bullet_XuanLongZhua, "Bullet_XuanLongZhua", {
    FIELDS(Bullet_XuanLongZhua, mQiCD, SetQi)});
static TypeBinding<Bullet_XuanLongYa_Move> xuanLongYa(EBulletType::MoveXuanLongYa_Move, "Bullet_XuanLongYa_Move", {
    FIELDS(Bullet_XuanLongYa_Move, mApplyTime, mApplyed, mHideByTime, mDanMuCount, mDanMuBulletId, SetExtraData),
    {"mTargetPos", &Bullet_XuanLongYa_Move::pos}});
static TypeBinding<Bullet_XuanLongYa_MoveMajor> xuanLongYaBack(
    EBulletType::MoveXuanLongYa_Return, "Bullet_XuanLongYa_MoveMajor", {
    FIELDS(Bullet_XuanLongYa_MoveMajor, mDelay, mHideByTime),
    {"SetHideByTime", method([](Bullet_XuanLongYa_MoveMajor& self, bool hides) { self.mHideByTime = hides; })}});
static TypeBinding<Bullet_XuanLongChi> xuanLongChi(EBulletType::Bullet_XuanLongChi, "Bullet_XuanLongChi", {
    FIELDS(Bullet_XuanLongChi, mEffect, mInterval, SetDanMu)});
