#pragma once
#include "battle/skills/hero_skill.h"

// Casts without a slot: a dash, a passive skill or something on the map makes them, and may set them up further.

/// A whirl of wind at the hero, which never hits critically.
struct SkillWhirlWind : HeroWindSkill {
    void onBegin() override { mCrit = 0; }
    UpdateResult onUpdate(float dt) override;
};

/// Strikes a place after a delay.
struct Skill_TianHuoYin : HeroSkillBase {
    Vec3 mTargetPos;
    void SetTargetPos(Vec3 pos);
    void onBegin() override;
    UpdateResult onUpdate(float dt) override;
};
/// The same where the hero stood. The crowd takes its time to come again.
struct Skill_RoundQinPing : Skill_TianHuoYin {
    void onBegin() override;
    UpdateResult onUpdate(float dt) override;
};

/// Frost where the hero stood: as long as it lies there it strengthens him whenever he is in it.
struct Skill_QiongHuaXueJing : HeroIceSkill {
    Vec3 mPos;
    int32_t mBuffId = 0;
    OwningPooledRef<EffectItem> mEffect{*this};
    void onBegin() override;
    UpdateResult onUpdate(float dt) override;
    virtual void applySkill();
};
/// The same; at its end the hero's ice skills have less to wait for.
struct Skill_ShuangHuaJing : Skill_QiongHuaXueJing {
    float mShortValue = 1;
    UpdateResult onUpdate(float dt) override;
};
/// Gives its buffs to the monsters in it.
struct Skill_ShiFuHanJing : Skill_QiongHuaXueJing {
    int32_t mOtherBuffId = 0;
    void applySkill() override;
};

/// Falls on the hero's place, or on the nearest enemy.
struct Skill_DongSuiBingHan : HeroIceSkill {
    Vec3 mPos;
    void SetExtraData(bool lockMonster);
    void onBegin() override;
    UpdateResult onUpdate(float dt) override;
};
