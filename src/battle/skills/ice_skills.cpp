// The ice school: shards, needles, hail and whirlwinds.
#include "battle/bullets/ice_bullets.h"
#include "battle/bullets/types.h"
#include "battle/skills/skill_binding.h"
#include "battle/skills/types.h"
#include "battle/units/area_query.h"
#include "battle/units/logic_hero.h"
#include "battle/units/logic_monster.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"
#include "platform/scene/animator.h"

namespace {
using enum ESkillAttrType;

struct HanYingParams : SkillParams {
    int32_t mCount = 0, mIceBullet = 0;
    bool mBoom = false;
    float mBoomAttackMult = 0, mPerAngle = 0;
    void initFrom(const PositiveSkillCfgItem& row) { mCount = row.times; mPerAngle = row.angle; }
};
/// Shards that appear in a fan above the hero and fly off in pairs, beginning with the last one.
struct Skill_HanYingBingXian : HeroIceSkill {
    static constexpr BulletRule bulletRules[]{EBulletType::Bullet_HanYingBingXian};
    HanYingParams params;
    float mShootInterval = 0;
    bool mInShoot = false;
    PooledVector<PooledRef<BulletNode>> mShards;

    int32_t bulletIndex() const { return params.mBoom ? 1 : 0; }
    void onBegin() override {
        mDelay = mCfg->delay;
        mInterval = mCfg->interval;
        const int32_t index = bulletIndex();
        const auto bullet = findRow<BulletConfig>(bulletId(index));
        for (int32_t i = 0; bullet && i < params.mCount; ++i) {
            const float angle = params.mPerAngle * (static_cast<float>(i) - static_cast<float>(params.mCount - 1) / 2);
            const Vec3 pos = bulletPos(index) + Quat::fromAxisAngle(facing(), angle * RadiansPerDegree) * Up * mCfg->radius;
            BulletNode* const shard = BulletNode::spawn(bullet->modelId);
            if (!shard) continue;
            shard->SetColliderEnabled(false);
            shard->transform().setParent(mUnit->GetBulletPoint(bullet->startpos));
            shard->transform().setPosition(pos);
            shard->transform().setRotation(Quat::lookRotation(facing()));
            mShards.push_back(shard);
        }
    }
    UpdateResult onUpdate(float dt) override {
        if (!delayElapsed(mDelay, dt)) return UpdateResult::Continue;
        if (intervalElapsed(mInterval, dt, mCfg->interval)) {
            mInShoot = true;
            mShootInterval = 0.2f * mCfg->interval;
            shoot();
        }
        if (mInShoot && intervalElapsed(mShootInterval, dt, 0)) {
            mInShoot = false;
            shoot();
        }
        return continueIf(params.mCount > 0);
    }
    void shoot() {
        if (--params.mCount < 0 || mShards.empty()) return;
        const PooledRef<BulletNode> shard = mShards.back();
        mShards.pop_back();
        if (!shard) return;
        if (shard->mAnimator) shard->mAnimator->set(parameterId("state"), 1);
        const Vec3 pos = shard->transform().position();
        auto* const bullet = fireFromRow<Bullet_HanYingBingXian>(bulletIndex(), {.pos = pos, .dir = facing(), .show = false});
        if (!bullet) return shard->Release();
        bullet->AddRender(*shard);
        bullet->mPierceCount = 1000;
        bullet->mBoomAddAttack = scaled(params.mBoomAttackMult, mAttack);
        fire(attackStats(), params.mIceBullet, {.pos = pos, .dir = facing()});
    }
    void onEnd() override {
        for (const PooledRef<BulletNode>& shard : mShards)
            if (shard) shard->Release();
    }
};
SkillBinding<Skill_HanYingBingXian> hanYingBingXian(EHeroSkillType::HanYingBingXian, "Skill_HanYingBingXian", {
    {"mMultRatio", &SkillParams::mMultRatio, add(SkillMultRatio)},
    {"mCount", &HanYingParams::mCount, add(BulletCount)},
    {"mIceBullet", &HanYingParams::mIceBullet, bullet(IceBullet)},
    {"mBoom", &HanYingParams::mBoom, enable(Boom)},
    {"mBoomAttackMult", &HanYingParams::mBoomAttackMult, add(Boom)},
    {"mPerAngle", &HanYingParams::mPerAngle, set(PerAngle)},
}, {
    FIELDS(Skill_HanYingBingXian, mInShoot, mShootInterval),
    readOnlyList<&Skill_HanYingBingXian::mShards>("mBulletRenderLst")});

struct NingHuaParams : CountParams {
    int32_t mIceRatio = 0;
    bool mBoom = false;
};
/// A needle for each monster near the hero, up to the number of needles.
struct Skill_NingHuaBingXian : HeroIceSkill {
    static constexpr BulletRule bulletRules[]{{EBulletType::BulletNingHuaBingXian, Aim::AtUnit}, Aim::Ahead};
    NingHuaParams params;
    UpdateResult onUpdate(float) override {
        const auto maxHits = static_cast<size_t>(std::clamp<int32_t>(params.mCount, 1, area::MaxHits));
        forEachInCircle(heroPos(), mCfg->targetradius, GameConsts::monsterMask, maxHits, [&](LogicUnit& unit) {
            if (auto* needle = fireFromRow<Bullet_NingHuaBingXian>(0, {.target = &unit})) needle->mIceRatio = params.mIceRatio;
            if (params.mBoom) fireFromRow(1, {.pos = unit.Pos(), .dir = Up});
        });
        return UpdateResult::Finished;
    }
};
SkillBinding<Skill_NingHuaBingXian> ningHuaBingXian(EHeroSkillType::NingHuaBingXian, "Skill_NingHuaBingXian", {
    {"mMaxMult", &SkillParams::mMaxMult, custom(SkillMultRatio, [](SkillParams& params, float value) {
        params.mMaxMult = 2;
        params.mMultRatio += value;
    })},
    {"mCount", &NingHuaParams::mCount, add(BulletCount)},
    {"mIceRatio", &NingHuaParams::mIceRatio, add(IceBullet)},
    {"mBoom", &NingHuaParams::mBoom, enable(Boom)},
});

struct YuChengParams : SkillParams {
    float mInterval = 0;
    int32_t mPerCount = 1, mIceCount = 0, mDelayBullet = 0;
    bool mLockMonster = false;
    void initFrom(const PositiveSkillCfgItem& row) { mInterval = row.interval; }
};
/// Hail around the hero, or at the monsters.
struct Skill_YuChenBingXian : TimedVolleys<HeroIceSkill> {
    static constexpr BulletRule bulletRules[]{EBulletType::Bullet_YuChengBingXian};
    YuChengParams params;

    float interval() const override { return params.mInterval; }
    void volley() override {
        for (int32_t i = 0; i < params.mPerCount; ++i) hail();
    }
    void hail() const {
        const LogicMonster* const monster = params.mLockMonster ? mUnit->GetRandomEnemey() : nullptr;
        const Vec3 pos = monster ? monster->Pos() : heroPos() + randomDirection() * mCfg->radius;
        playAudio(params.mInterval < mCfg->interval ? 1 : 0, pos);
        auto* const stone = fireFromRow<Bullet_YuChengBingXian>(params.mDelayBullet > 0 ? 1 : 0, {.pos = pos, .dir = facing()});
        if (!stone) return;
        stone->mIceCount = params.mIceCount;
        stone->mDelayBullet = params.mDelayBullet;
    }
};
SkillBinding<Skill_YuChenBingXian> yuChengBingXian(EHeroSkillType::YuChengBingXian, "Skill_YuChenBingXian", {
    {"mMultRatio", &SkillParams::mMultRatio, add(SkillMultRatio)},
    {"mInterval", &YuChengParams::mInterval, subtract(Interval, 0.04f)},
    {"mPerCount", &YuChengParams::mPerCount, add(PerCount)},
    {"mIceCount", &YuChengParams::mIceCount, add(IceBullet)},
    {"mDelayBullet", &YuChengParams::mDelayBullet, bullet(Delay, EBulletType::Bullet_YuChengBingXian_Delay)},
    {"mLockMonster", &YuChengParams::mLockMonster, enable(LockMonster)},
});

struct XuanFengParams : CountParams {
    bool mZheDieMove = false;
    float mMaxAreaMult = 1;
};
/// Whirlwinds in a fan. Their attack type is that of swords.
struct Skill_BingXuanFeng : HeroSwordSkill {
    static constexpr BulletRule bulletRules[]{EBulletType::Bullet_BingXuanFeng};
    XuanFengParams params;
    Vec3 mFacing;

    void onBegin() override { mFacing = facing(); }
    UpdateResult onUpdate(float) override {
        playAudio();
        forEachInFan(mFacing, mCfg->angle, params.mCount, [&](Vec3 direction) {
            if (auto* whirl = fireFromRow<Bullet_BingXuanFeng>(0, {.pos = bulletPos(0), .dir = direction}))
                whirl->SetExtraData(params.mZheDieMove, params.mMaxAreaMult);
        });
        return UpdateResult::Finished;
    }
};
SkillBinding<Skill_BingXuanFeng> bingXuanFeng(EHeroSkillType::BingXuanFeng, "Skill_BingXuanFeng", {
    {"mCount", &XuanFengParams::mCount, add(BulletCount)},
    {"mZheDieMove", &XuanFengParams::mZheDieMove, enable(ZhuanShu2)},
    {"mMaxAreaMult", &XuanFengParams::mMaxAreaMult, set(AreaBigger)},
});
}  // namespace
