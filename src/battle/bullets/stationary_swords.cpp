// Swords that stand or turn in one place, and hits that only look like swords.
#include "battle/bullets/sword_bullets.h"
#include "battle/bullets/types.h"
#include "battle/core/type_binding.h"
#include "battle/units/area_query.h"
#include "config/tables/bullets.h"

// ------------------------------------------------------------------ the ring of swords

void BulletHuShenJIanqi::SetBulletData(float radius, float angleMult, int32_t count, bool pulsates, float maxRadius) {
    setRadiusRange(radius, maxRadius);
    mJianYong = pulsates;
    mAngleSpeed = mCfg->anglespeed * angleMult;
    // A model with fewer swords than `count` leaves a gap.
    if (auto* const ring = show<BulletChildrenRender>()) arrange(*ring, ring->ShowChild(count), fullCircleStep(count));
}
UpdateResult BulletHuShenJIanqi::onUpdate(float dt) {
    if (mJianYong) pulsateRadius(dt, mCfg->speed, mCfg->time);
    return RingBullet::onUpdate(dt);
}

// ------------------------------------------------------------------ other swords

void Bullet_QianHuanJianZhen::onBegin(const BulletArgs&) {
    mRadius = mCfg->radius;
    playAudio(0, pos);
}
UpdateResult Bullet_QianHuanJianZhen::onUpdate(float) {
    hitCircle(mRadius, 100, {Damage, HitBuff, HitEffect});
    return UpdateResult::Finished;
}

namespace {
/// Stays where it is; only its model moves.
struct Bullet_ZhouTianJianJue : IBulletBase {
    void onBegin(const BulletArgs&) override {
        show();
        playAudio(0, pos);
    }
    UpdateResult onUpdate(float dt) override { return finishIf(countDown(mTime, dt)); }
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, FollowUp, HitEffect}); }
};
struct BulletJuJian : Bullet_ZhouTianJianJue {
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, FollowUp, HitEffect, HitBuff}); }
};

/// A cut from `pos` to the target position. Without one it is `h` metres long.
struct BulletJianHeng : IBulletBase {
    Vec3 mEnd;
    void onBegin(const BulletArgs& args) override {
        mEnd = args.targetPos.value_or(pos + mDirect * mCfg->h);
        playAudio(0, pos);
    }
    UpdateResult onUpdate(float) override {
        forEachAlongLine(pos, mEnd, mCfg->w / 2, targetMask(mCampType), 50,
                         [&](LogicUnit& unit) { hit(unit, {Damage, HitEffect, HitBuff}); });
        return UpdateResult::Finished;
    }
};

/// A cut whose ends are both given.
struct Bullet_ZhuMoJianZhen : BulletJianHeng {
    static constexpr Aim requiredAim = Aim::AtPosition;
    void SetTwoPoint(Vec3 from, Vec3 to) {
        pos = from;
        mEnd = to;
    }
};

/// Falls, and hits where it lands.
struct Bullet_ZhongJian : IBulletBase {
    void onBegin(const BulletArgs&) override {
        spawnEffect(mCfg->effectId, pos);
        playAudio(0, pos);
    }
    UpdateResult onUpdate(float dt) override {
        if (!countDown(mTime, dt)) return UpdateResult::Continue;
        hitCircle(mCfg->radius, 100, {Damage, HitEffect, HitBuff});
        return UpdateResult::Finished;
    }
};

TypeBinding<BulletHuShenJIanqi, RingBullet> huShenJianQi(EBulletType::HuShenJianQi, "BulletHuShenJIanqi", {
    FIELDS(BulletHuShenJIanqi, mJianYong, SetBulletData)});
TypeBinding<Bullet_QianHuanJianZhen> qianHuanJianZhen(EBulletType::QianHuanJianZhen, "Bullet_QianHuanJianZhen", {
    FIELDS(Bullet_QianHuanJianZhen, mRadius),
    {"initPrivateData", method([](Bullet_QianHuanJianZhen& self, float radius) { self.mRadius = radius; })}});
TypeBinding<Bullet_ZhouTianJianJue> zhouTianJianJue(EBulletType::ZhouTianJianJue, "Bullet_ZhouTianJianJue");
TypeBinding<BulletJuJian> juJian(EBulletType::JuJian, "BulletJuJian");
TypeBinding<BulletJianHeng> cut(EBulletType::JianHeng, "BulletJianHeng");
TypeBinding<Bullet_ZhuMoJianZhen> zhuMo(EBulletType::ZhuMoJianZhen, "Bullet_ZhuMoJianZhen", {
    FIELDS(Bullet_ZhuMoJianZhen, SetTwoPoint),
    {"mPoint1", &Bullet_ZhuMoJianZhen::pos}, {"mPoint2", &Bullet_ZhuMoJianZhen::mEnd}});
TypeBinding<Bullet_ZhongJian> zhongJian(EBulletType::ZhongJian, "Bullet_ZhongJian");
}  // namespace
