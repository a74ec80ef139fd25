// What monsters' casts leave on the map.
#include "battle/bullets/monster_bullets.h"

#include "battle/strike.h"

Vec3 Roaming::step(Vec3 pos, float speed, float room, float dt) {
    if (due(checkTime, dt, 0.1f) && inWay(pos, direct, room + speed, GameConsts::monsterMoveMask))
        direct = directionAt(angleOf(direct) + std::numbers::pi_v<float> + static_cast<float>(Utils::Random(-20, 20)) * Radian);
    const Vec3 next = pos + direct * speed * dt;
    if (turnsAfter > 0 && (turnsAfter -= dt) <= 0) direct = somewhere();
    return next;
}

void Bullet_WuQiLuanWu::begin(const BulletArgs&) {
    mWay = {somewhere(), mCfg->interval};
    show();
    playAudio(0, pos, mTime);
}
Run Bullet_WuQiLuanWu::onUpdate(float dt) {
    if (mApply) return Run::Over;
    pos = mWay.step(pos, mCfg->speed, mCfg->radius, dt);
    fly(0, 0);
    if (due(mTriggerInterval, dt, mMaxTriggerInterval)) throwRing();
    return runs((mTime -= dt) > 0);
}
void Bullet_WuQiLuanWu::throwRing() {
    mStartAngle += mCfg->anglespeed;
    fireRing(mCfg->triggerbullet, mCount, mCfg->radius, mStartAngle);
}

void Bullet_CrossLight::begin(const BulletArgs&) {
    mAngle = angleOf(mDirect);
    mInterval = mCfg->interval;
    mEffect = showOnMap(mCfg->effectId, pos, mDirect);
    if (mEffect) mEffect->transform().setLocalScale({1, 1, mCfg->h});
    playAudio(0, pos);
}
void Bullet_CrossLight::SetPos(Vec3 at) {
    pos = at;
    if (mEffect) mEffect->transform().setLocalPosition(pos);
}
void Bullet_CrossLight::SetAutoMove() {
    mWay.direct = somewhere();
    mAuto = true;
}
Run Bullet_CrossLight::onUpdate(float dt) {
    if (mApply || !mMonster || mMonster->Die()) return Run::Over;
    mAngle += mCfg->anglespeed * Radian * dt;
    mDirect = directionAt(mAngle);
    if (mEffect) mEffect->transform().setLocalRotation(Quat::along(mDirect));
    if (mAuto) SetPos(mWay.step(pos, mCfg->speed, mCfg->radius, dt));
    if (due(mInterval, dt, mCfg->interval)) strikeRect(pos, 10, {Damage, HitEffect});
    return runs((mTime -= dt) > 0);
}

namespace {
/// A ring on the ground, as long as its cast lasts.
struct Bullet_SealRing : IBulletBase {
    void begin(const BulletArgs&) override {
        playAudio(0, pos);
        show();
    }
    Run onUpdate(float) override { return over(mApply); }
    void ApplyBullet(LogicUnit& target) override {
        if (!mApply) hit(target, {Damage, HitEffect});
    }
};

Known<IBulletBase, Bullet_WuQiLuanWu> wuQiLuanWu(EBulletType::Monster_WuQiLuanWu);
Known<IBulletBase, Bullet_CrossLight> crossLight(EBulletType::Bullet_CrossLight);
Known<IBulletBase, Bullet_SealRing> sealRing(EBulletType::Monster_SealRing);
}  // namespace
