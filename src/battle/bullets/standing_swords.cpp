// Swords that stand or turn where they are, and strikes that only look like swords.
#include "battle/bullets/sword_bullets.h"
#include "battle/bullets/kinds.h"
#include "battle/define.h"
#include "battle/strike.h"
#include "config/tables/bullets.h"

// ------------------------------------------------------------------ the ring of swords

void BulletHuShenJIanqi::SetBulletData(float radius, float angleMult, int32_t count, bool jianyong, float maxRadius) {
    open(radius, maxRadius);
    mJianYong = jianyong;
    mAngleSpeed = mCfg->anglespeed * angleMult;
    if (auto* const ring = show<BulletChildrenRender>()) arrange(*ring, ring->ShowChild(count), stepOf(count));
}
Run BulletHuShenJIanqi::onUpdate(float dt) {
    if (mJianYong) breathe(dt, mCfg->speed, mCfg->time);
    return RingBullet::onUpdate(dt);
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

/// One that is given both its ends.
struct Bullet_ZhuMoJianZhen : BulletJianHeng {
    static constexpr Aim needs = Aim::AtPlace;
    void SetTwoPoint(Vec3 from, Vec3 to) {
        pos = from;
        mEnd = to;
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

Kind<BulletHuShenJIanqi, RingBullet> huShenJianQi(EBulletType::HuShenJianQi, "BulletHuShenJIanqi", {
    FIELDS(BulletHuShenJIanqi, mJianYong, SetBulletData)});
Kind<Bullet_QianHuanJianZhen> qianHuanJianZhen(EBulletType::QianHuanJianZhen, "Bullet_QianHuanJianZhen", {
    FIELDS(Bullet_QianHuanJianZhen, mRadius),
    {"initPrivateData", method([](Bullet_QianHuanJianZhen& self, float radius) { self.mRadius = radius; })}});
Kind<Bullet_ZhouTianJianJue> zhouTianJianJue(EBulletType::ZhouTianJianJue, "Bullet_ZhouTianJianJue");
Kind<BulletJuJian> juJian(EBulletType::JuJian, "BulletJuJian");
Kind<BulletJianHeng> cut(EBulletType::JianHeng, "BulletJianHeng");
Kind<Bullet_ZhuMoJianZhen> zhuMo(EBulletType::ZhuMoJianZhen, "Bullet_ZhuMoJianZhen", {
    FIELDS(Bullet_ZhuMoJianZhen, SetTwoPoint),
    {"mPoint1", &Bullet_ZhuMoJianZhen::pos}, {"mPoint2", &Bullet_ZhuMoJianZhen::mEnd}});
Kind<Bullet_ZhongJian> zhongJian(EBulletType::ZhongJian, "Bullet_ZhongJian");
}  // namespace
