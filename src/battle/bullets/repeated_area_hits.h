#pragma once
#include "battle/bullets/bullet.h"

/// Hits the same circle several times, after a delay.
class RepeatedAreaHit : public IBulletBase {
   public:
    float mRadius = 0, mDelay = 0, mInterval = 0, mScale = 1;
    int32_t mTimes = 1;                          ///< number of remaining hits
    OwningPooledRef<EffectItem> mEffect{*this};  ///< shown all the time
    virtual void SetExtraData(int32_t times, float scale);
    UpdateResult onUpdate(float dt) final;

   protected:
    void onBegin(const BulletArgs& args) override;
    void onEnd() override;
    virtual void hitArea() = 0;
    EffectItem* showScaled(int32_t effectId) const;  ///< an effect scaled like the circle
};

/// A heavy sword that falls at each hit. An effect that loops or has an animator stays for all hits and gets a trigger at each
/// but the first; any other effect is shown again for each hit.
class Bullet_QianJunJianJue : public RepeatedAreaHit {
   public:
    void SetExtraData(int32_t times, float scale) override;

   protected:
    void onBegin(const BulletArgs& args) override;
    void onEnd() override;
    void hitArea() override;

   private:
    bool effectStays() const;
    bool mHasHitOnce = false;
};
/// Thunder drums: an effect stays at the circle, and another one is shown for each hit.
class Bullet_LeiTingYaoLing : public RepeatedAreaHit {
   public:
    void SetExtraData(int32_t times, float scale) override;

   protected:
    void onBegin(const BulletArgs& args) override;
    void hitArea() override;
};
/// The explosions after a thunder rain. The first one comes at once.
class Bullet_LeiYu_Boom : public RepeatedAreaHit {
   protected:
    void onBegin(const BulletArgs& args) override;
    void hitArea() override;
};
