// Swords that stand or turn where they are, and strikes that only look like swords.
#include "battle/bullets/sword_bullets.h"
#include "battle/bullets/kinds.h"
#include "battle/define.h"
#include "battle/strike.h"
#include "config/tables/bullets.h"

// ------------------------------------------------------------------ the ring of swords

void BulletHuShenJIanqi::begin(const BulletArgs&) {
    mHitBuffId = 0;
    playAudio(0, pos);
    show();
}

void BulletHuShenJIanqi::SetBulletData(float radius, float angleMult, int32_t count, bool jianyong, float maxRadius) {
    mRadius = {radius, radius, maxRadius};
    mJianYong = jianyong;
    mAngleSpeed = mCfg->anglespeed * angleMult;
    auto* const ring = show<BulletChildrenRender>();
    if (ring) ring->transform().setLocalRotation({});
    for (int32_t i = 0, shown = ring ? ring->ShowChild(count) : 0; i < shown; ++i)
        ring->SetChildData(i, radius, 90 - static_cast<float>(i) * stepOf(count));
}
void BulletHuShenJIanqi::UpdatePos(Vec3 at) {
    if (mRender) mRender->transform().setLocalPosition(at);
}

Run BulletHuShenJIanqi::onUpdate(float dt) {
    mAngle = std::fmod(mAngle + mAngleSpeed * dt, 360.0f);
    if (mRender) mRender->transform().setLocalRotation(Quat::euler({0, mAngle, 0}));
    if (mJianYong) {
        mRadius.step(dt, mCfg->speed, mCfg->time);
        if (auto* ring = show<BulletChildrenRender>()) ring->SetRadius(mRadius.radius);
    }
    return over(mApply);
}

void BulletHuShenJIanqi::ApplyBullet(LogicUnit& target) {
    if (!mApply) hit(target, {Damage, HitBuff, FollowUp, HitEffect});
}

// ------------------------------------------------------------------ others

void Bullet_QianHuanJianZhen::begin(const BulletArgs&) {
    mRadius = mCfg->radius;
    playAudio(0, pos);
}
Run Bullet_QianHuanJianZhen::onUpdate(float) {
    strikeRound(mRadius, 100, {Damage, HitBuff, HitEffect});
    return Run::Over;
}

namespace {
/// Stands where it is. What moves is its model.
struct Bullet_ZhouTianJianJue : IBulletBase {
    void begin(const BulletArgs&) override {
        show();
        playAudio(0, pos);
    }
    Run onUpdate(float dt) override { return runs((mTime -= dt) > 0); }
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, FollowUp, HitEffect}); }
};
struct BulletJuJian : Bullet_ZhouTianJianJue {
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, FollowUp, HitEffect, HitBuff}); }
};

/// A cut from its place to its target's, or as long as its row says.
struct BulletJianHeng : IBulletBase {
    Vec3 mEnd;
    void begin(const BulletArgs& args) override {
        mEnd = args.targetPos.value_or(pos + mDirect * mCfg->h);
        playAudio(0, pos);
    }
    Run onUpdate(float) override {
        inLine(pos, mEnd, mCfg->w / 2, maskOf(mCampType), 50, [&](LogicUnit& unit) { hit(unit, {Damage, HitEffect, HitBuff}); });
        return Run::Over;
    }
};

/// Falls, and strikes where it lands.
struct Bullet_ZhongJian : IBulletBase {
    void begin(const BulletArgs&) override {
        showOnMap(mCfg->effectId, pos);
        playAudio(0, pos);
    }
    Run onUpdate(float dt) override {
        if ((mTime -= dt) > 0) return Run::On;
        strikeRound(mCfg->radius, 100, {Damage, HitEffect, HitBuff});
        return Run::Over;
    }
};

Kind<BulletHuShenJIanqi> huShenJianQi(EBulletType::HuShenJianQi, "BulletHuShenJIanqi", {
    {"SetBulletData", &BulletHuShenJIanqi::SetBulletData},
    {"UpdatePos", &BulletHuShenJIanqi::UpdatePos},
    {"SetApply", &BulletHuShenJIanqi::SetBulletApplyed}});
Kind<Bullet_QianHuanJianZhen> qianHuanJianZhen(EBulletType::QianHuanJianZhen, "Bullet_QianHuanJianZhen", {{"mRadius", &Bullet_QianHuanJianZhen::mRadius}});
Kind<Bullet_ZhouTianJianJue> zhouTianJianJue(EBulletType::ZhouTianJianJue, "Bullet_ZhouTianJianJue");
Kind<BulletJuJian> juJian(EBulletType::JuJian, "BulletJuJian");
Kind<BulletJianHeng> cut(EBulletType::JianHeng, "BulletJianHeng");
struct Bullet_ZhuMoJianZhen : BulletJianHeng {};
Kind<Bullet_ZhuMoJianZhen, BulletJianHeng> zhuMo(EBulletType::ZhuMoJianZhen, "Bullet_ZhuMoJianZhen");
Kind<Bullet_ZhongJian> zhongJian(EBulletType::ZhongJian, "Bullet_ZhongJian");
}  // namespace
