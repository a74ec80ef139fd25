#pragma once
#include "battle/skills/hero_skill.h"

// Casts without a slot: a dash, a passive skill or something on the map makes them, and may set them up further.

/// A whirl of wind at the hero, which never hits critically.
class SkillWhirlWind : public HeroWindSkill {
   public:
    Run onUpdate(float dt) override;

   protected:
    void begin() override { mCrit = 0; }
};

/// Strikes a place after a delay.
class Skill_TianHuoYin : public HeroSkillBase {
   public:
    void SetTargetPos(Vec3 pos);
    Run onUpdate(float dt) override;

   protected:
    void begin() override;

   private:
    Vec3 mTargetPos;
    float mDelay = 0;
};
/// The same where the hero stood. The crowd takes its time to come again.
class Skill_RoundQinPing : public Skill_TianHuoYin {
   public:
    Run onUpdate(float dt) override;

   protected:
    void begin() override;
};

/// Frost where the hero stood: as long as it lies there it strengthens him whenever he is in it.
class Skill_QiongHuaXueJing : public HeroIceSkill {
   public:
    int32_t mBuffId = 0;
    Run onUpdate(float dt) override;

   protected:
    void begin() override;
    virtual void applySkill();
    Vec3 mPos;

   private:
    float mTime = 0, mInterval = 0;
    Held<EffectItem> mEffect{*this};
};
/// The same; at its end the hero's ice skills have less to wait for.
class Skill_ShuangHuaJing : public Skill_QiongHuaXueJing {
   public:
    float mShortValue = 1;
    Run onUpdate(float dt) override;
};
/// Gives its buffs to the monsters in it.
class Skill_ShiFuHanJing : public Skill_QiongHuaXueJing {
   public:
    int32_t mOtherBuffId = 0;

   protected:
    void applySkill() override;
};

/// Falls on the hero's place, or on the nearest enemy.
class Skill_DongSuiBingHan : public HeroIceSkill {
   public:
    void SetExtraData(bool lockMonster);
    Run onUpdate(float dt) override;

   protected:
    void begin() override;

   private:
    Vec3 mPos;
    float mDelay = 0;
};
