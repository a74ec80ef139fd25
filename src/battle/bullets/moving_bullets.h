#pragma once
#include "battle/bullets/bullet.h"

/// Flies straight on and hits what its model touches, until it has hit enough.
class BulletMoveLine : public IBulletBase {
   public:
    int32_t mPierceCount = 1;
    Run onUpdate(float dt) override;
    void ApplyBullet(LogicUnit& target) override;

   protected:
    void begin(const BulletArgs& args) override;
};

/// Grows with each unit that it pierces, and may set something off there.
class Bullet_MoveLineBoom : public BulletMoveLine {
   public:
    void AddPierceAttackMult(int32_t pierceCount, float pierceAddAttack);
    void ApplyBullet(LogicUnit& target) override;

   protected:
    void begin(const BulletArgs& args) override;

   private:
    float mPierceAddAttack = 0;
};

/// Fixed to a unit, until its caster says that it is over.
class Bullet_BindUnit : public IBulletBase {
   public:
    void ShowRender(LogicUnit& unit) override;
    void ApplyBullet(LogicUnit& target) override;
    Run onUpdate(float) override { return over(mApply); }

   protected:
    void begin(const BulletArgs& args) override { playAudio(0, args.pos); }
};
