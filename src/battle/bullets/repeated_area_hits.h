#pragma once
#include "battle/bullets/bullet.h"

/// Waits, and strikes the same circle some times.
class RepeatedAreaHit : public IBulletBase {
   public:
    float mRadius = 0, mDelay = 0, mInterval = 0, mScale = 1;
    int32_t mTimes = 1;               ///< so many are still to come
    OwningPooledRef<EffectItem> mEffect{*this};  ///< what is seen all the while
    virtual void SetExtraData(int32_t times, float scale);
    UpdateResult onUpdate(float dt) final;

   protected:
    void onBegin(const BulletArgs& args) override;
    void onEnd() override;
    virtual void strike() = 0;
    EffectItem* showScaled(int32_t effectId) const;  ///< an effect as large as the circle
};

/// A heavy sword falls, once for each strike that it was told of. One that loops stays for all of them, and hears of each but the
/// first; another falls anew.
class Bullet_QianJunJianJue : public RepeatedAreaHit {
   public:
    void SetExtraData(int32_t times, float scale) override;

   protected:
    void onBegin(const BulletArgs& args) override;
    void strike() override;

   private:
    bool mHasHitOnce = false;
};
/// Drums stand there and beat.
class Bullet_LeiTingYaoLing : public RepeatedAreaHit {
   public:
    void SetExtraData(int32_t times, float scale) override;

   protected:
    void onBegin(const BulletArgs& args) override;
    void strike() override;
};
/// The explosions after a thunder rain, the first of them at once.
class Bullet_LeiYu_Boom : public RepeatedAreaHit {
   protected:
    void onBegin(const BulletArgs& args) override;
    void strike() override;
};
