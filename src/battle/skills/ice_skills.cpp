// The ice school.
#include "battle/bullets/ice_bullets.h"
#include "battle/bullets/kinds.h"
#include "battle/skills/kinds.h"
#include "battle/skills/slot.h"
#include "battle/strike.h"
#include "battle/units/logic_hero.h"
#include "battle/units/logic_monster.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"
#include "platform/scene/animator.h"

namespace {
using enum ESkillAttrType;

struct HanYingUps : SkillUps {
    int32_t mCount = 0, mIceBullet = 0;
    bool mBoom = false;
    float mBoomAttackMult = 0, mPerAngle = 0;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; mPerAngle = row.angle; }
};
/// Shards appear in a fan above the hero, and fly off in pairs, the last one first.
struct Skill_HanYingBingXian : HeroIceSkill {
    static constexpr Fired fires[]{EBulletType::Bullet_HanYingBingXian};
    HanYingUps ups;
    float mShootInterval = 0;
    bool mInShoot = false;
    ReusedList<Lease<BulletNode>> mShards;

    int32_t row() const { return ups.mBoom ? 1 : 0; }
    void begin() override {
        mDelay = mCfg->delay;
        mInterval = mCfg->interval;
        const auto bullet = rowOf<BulletConfig>(idOf(row()));
        for (int32_t i = 0; bullet && i < ups.mCount; ++i) {
            const float angle = ups.mPerAngle * (static_cast<float>(i) - static_cast<float>(ups.mCount - 1) / 2);
            const Vec3 place = bulletPos(row()) + Quat::about(facing(), angle * Radian) * Up * mCfg->radius;
            BulletNode* const shard = BulletNode::take(bullet->modelId);
            if (!shard) continue;
            shard->SetTouches(false);
            shard->transform().setParent(mUnit->GetBulletPoint(bullet->startpos));
            shard->transform().setPosition(place);
            shard->transform().setRotation(Quat::along(facing()));
            mShards.push_back(shard);
        }
    }
    Run onUpdate(float dt) override {
        if (!waited(mDelay, dt)) return Run::On;
        if (due(mInterval, dt, mCfg->interval)) {
            mInShoot = true;
            mShootInterval = 0.2f * mCfg->interval;
            shoot();
        }
        if (mInShoot && due(mShootInterval, dt, 0)) {
            mInShoot = false;
            shoot();
        }
        return runs(ups.mCount > 0);
    }
    void shoot() {
        if (--ups.mCount < 0 || mShards.empty()) return;
        const Lease<BulletNode> shard = mShards.back();
        mShards.pop_back();
        if (!shard) return;
        if (shard->mAnimator) shard->mAnimator->set(parameterId("state"), 1);
        const Vec3 place = shard->transform().position();
        if (auto* bullet = fire<Bullet_HanYingBingXian>(row(), {.pos = place, .dir = facing(), .show = false})) {
            bullet->AddRender(*shard);
            bullet->mPierceCount = 1000;
            bullet->mBoomAddAttack = part(ups.mBoomAttackMult, mAttack);
        }
        ::fire(shot(), ups.mIceBullet, {.pos = place, .dir = facing()});
    }
    void end() override {
        for (const Lease<BulletNode>& shard : mShards)
            if (shard) shard->Release();
    }
};
Slot<Skill_HanYingBingXian> hanYingBingXian(EHeroSkillType::HanYingBingXian, "Skill_HanYingBingXian", {
    {"mMultRatio", &SkillUps::mMultRatio, add(SkillMultRatio)},
    {"mCount", &HanYingUps::mCount, add(BulletCount)},
    {"mIceBullet", &HanYingUps::mIceBullet, bullet(IceBullet)},
    {"mBoom", &HanYingUps::mBoom, on(Boom)},
    {"mBoomAttackMult", &HanYingUps::mBoomAttackMult, add(Boom)},
    {"mPerAngle", &HanYingUps::mPerAngle, set(PerAngle)},
}, {FIELDS(Skill_HanYingBingXian, mInShoot, mShootInterval)});

struct NingHuaUps : SkillUps {
    int32_t mCount = 0, mIceRatio = 0;
    bool mBoom = false;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// A needle for each monster around, as many as there are needles.
struct Skill_NingHuaBingXian : HeroIceSkill {
    static constexpr Fired fires[]{{EBulletType::BulletNingHuaBingXian, Aim::AtUnit}, Aim::Ahead};
    NingHuaUps ups;
    Run onUpdate(float) override {
        const auto room = static_cast<size_t>(std::clamp<int32_t>(ups.mCount, 1, area::Most));
        inRound(heroPos(), mCfg->targetradius, GameConsts::monsterMask, room, [&](LogicUnit& unit) {
            if (auto* needle = fire<Bullet_NingHuaBingXian>(0, {.target = &unit})) needle->mIceRatio = ups.mIceRatio;
            if (ups.mBoom) fire(1, {.pos = unit.Pos(), .dir = Up});
        });
        return Run::Over;
    }
};
Slot<Skill_NingHuaBingXian> ningHuaBingXian(EHeroSkillType::NingHuaBingXian, "Skill_NingHuaBingXian", {
    {"mMaxMult", &SkillUps::mMaxMult, own(SkillMultRatio, [](SkillUps& ups, float value) { ups.mMaxMult = 2; ups.mMultRatio += value; })},
    {"mCount", &NingHuaUps::mCount, add(BulletCount)},
    {"mIceRatio", &NingHuaUps::mIceRatio, add(IceBullet)},
    {"mBoom", &NingHuaUps::mBoom, on(Boom)},
});

struct YuChengUps : SkillUps {
    float mInterval = 0;
    int32_t mPerCount = 1, mIceCount = 0, mDelayBullet = 0;
    bool mLockMonster = false;
    void begin(const PositiveSkillCfgItem& row) { mInterval = row.interval; }
};
/// Hail all around, or where the monsters are.
struct Skill_YuChenBingXian : TimedVolleys<HeroIceSkill> {
    static constexpr Fired fires[]{EBulletType::Bullet_YuChengBingXian};
    YuChengUps ups;

    float interval() const override { return ups.mInterval; }
    void volley() override {
        for (int32_t i = 0; i < ups.mPerCount; ++i) hail();
    }
    void hail() const {
        const LogicMonster* const monster = ups.mLockMonster ? mUnit->GetRandomEnemey() : nullptr;
        const Vec3 place = monster ? monster->Pos() : heroPos() + somewhere() * mCfg->radius;
        playAudio(ups.mInterval < mCfg->interval ? 1 : 0, place);
        auto* const stone = fire<Bullet_YuChengBingXian>(ups.mDelayBullet > 0 ? 1 : 0, {.pos = place, .dir = facing()});
        if (!stone) return;
        stone->mIceCount = ups.mIceCount;
        stone->mDelayBullet = ups.mDelayBullet;
    }
};
Slot<Skill_YuChenBingXian> yuChengBingXian(EHeroSkillType::YuChengBingXian, "Skill_YuChenBingXian", {
    {"mMultRatio", &SkillUps::mMultRatio, add(SkillMultRatio)},
    {"mInterval", &YuChengUps::mInterval, less(Interval, 0.04f)},
    {"mPerCount", &YuChengUps::mPerCount, add(PerCount)},
    {"mIceCount", &YuChengUps::mIceCount, add(IceBullet)},
    {"mDelayBullet", &YuChengUps::mDelayBullet, bullet(Delay, EBulletType::Bullet_YuChengBingXian_Delay)},
    {"mLockMonster", &YuChengUps::mLockMonster, on(LockMonster)},
});

struct XuanFengUps : SkillUps {
    int32_t mCount = 0;
    bool mZheDieMove = false;
    float mMaxAreaMult = 1;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Whirls in a fan. They are worth what swords are.
struct Skill_BingXuanFeng : HeroSwordSkill {
    static constexpr Fired fires[]{EBulletType::Bullet_BingXuanFeng};
    XuanFengUps ups;
    Vec3 mFacing;

    void begin() override { mFacing = facing(); }
    Run onUpdate(float) override {
        playAudio();
        fan(mFacing, mCfg->angle, ups.mCount, [&](Vec3 way) {
            if (auto* whirl = fire<Bullet_BingXuanFeng>(0, {.pos = bulletPos(0), .dir = way}))
                whirl->SetExtraData(ups.mZheDieMove, ups.mMaxAreaMult);
        });
        return Run::Over;
    }
};
Slot<Skill_BingXuanFeng> bingXuanFeng(EHeroSkillType::BingXuanFeng, "Skill_BingXuanFeng", {
    {"mCount", &XuanFengUps::mCount, add(BulletCount)},
    {"mZheDieMove", &XuanFengUps::mZheDieMove, on(ZhuanShu2)},
    {"mMaxAreaMult", &XuanFengUps::mMaxAreaMult, set(AreaBigger)},
});

}  // namespace
