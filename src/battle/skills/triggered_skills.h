#pragma once
#include "battle/skills/hero_skill.h"

// Casts without a slot. Dashes, passive skills and pickups start them and may configure them further.

/// A whirlwind at the hero. It has no critical hits.
struct SkillWhirlWind : HeroWindSkill {
    void onBegin() override { mCrit = 0; }
    UpdateResult onUpdate(float dt) override;
};

/// Hits a position after a delay.
struct Skill_TianHuoYin : HeroSkillBase {
    Vec3 mTargetPos;
    void SetTargetPos(Vec3 pos);
    void PlayEffect() override;
    void onBegin() override;
    UpdateResult onUpdate(float dt) override;
};
/// Hits the hero's position after a delay. Afterwards the next monsters spawn later.
struct Skill_RoundQinPing : Skill_TianHuoYin {
    void PlayEffect() override;
    void onBegin() override;
    UpdateResult onUpdate(float dt) override;
};

/// An area of frost where the hero stood. Buffs the hero while they are in it.
struct Skill_QiongHuaXueJing : HeroIceSkill {
    Vec3 mPos;
    int32_t mBuffId = 0;
    OwningPooledRef<EffectItem> mEffect{*this};
    void PlayEffect() override;
    void onBegin() override;
    UpdateResult onUpdate(float dt) override;
    virtual void applySkill();  ///< adds the buff
};
/// When it ends, it also shortens the cooldowns of the hero's ice skills.
struct Skill_ShuangHuaJing : Skill_QiongHuaXueJing {
    float mShortValue = 1;
    UpdateResult onUpdate(float dt) override;
};
/// Buffs the monsters in it instead.
struct Skill_ShiFuHanJing : Skill_QiongHuaXueJing {
    int32_t mOtherBuffId = 0;
    void applySkill() override;
};

/// Hits the hero's position or the nearest enemy after a delay.
struct Skill_DongSuiBingHan : HeroIceSkill {
    Vec3 mPos;
    void SetExtraData(bool lockMonster);
    void PlayEffect() override;
    void onBegin() override;
    UpdateResult onUpdate(float dt) override;
};
