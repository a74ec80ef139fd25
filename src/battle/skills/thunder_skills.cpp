// The thunder school: lightning that jumps, and attacks that come all at once.
#include "battle/bullets/repeated_area_hits.h"
#include "battle/bullets/thunder_bullets.h"
#include "battle/bullets/types.h"
#include "battle/core/saturating_math.h"
#include "battle/skills/skill_binding.h"
#include "battle/skills/thunder_helpers.h"
#include "battle/skills/types.h"
#include "battle/units/area_query.h"
#include "battle/units/logic_hero.h"
#include "config/tables/effects.h"
#include "config/tables/skills.h"

namespace {
using enum ESkillAttrType;

struct WoLongParams : SkillParams {
    int32_t mCount = 0, mLine = 1, mTimesAddRatio = 0, mAddCrit = 0;
    bool mLockEnemy = false;
    float mReduceAttackSpeed = 0;  ///< the part of the attack that is lost with each jump
    void initFrom(const PositiveSkillCfgItem& row) { mCount = row.times; mReduceAttackSpeed = row.reduceattackspeed; }
};
/// Lightning that jumps from monster to monster and hits none twice. The cast ends with the first of its chains.
struct Skill_WoLongFeiDian : HeroThunderSkill {
    struct Chain {
        int32_t left = 0;
        float mult = 1;
        Vec3 from;
        PooledRef<LogicUnit> last;
        PooledVector<PooledRef<LogicUnit>> hitUnits;
        bool has(const LogicUnit& unit) const {
            return std::ranges::any_of(hitUnits, [&](const auto& hit) { return hit.get() == &unit; });
        }
    };
    static constexpr BulletRule bulletRules[]{Aim::AtUnit};
    WoLongParams params;
    int32_t mPoint = 0;
    PooledVector<Chain> mChains;

    void onBegin() override {
        mInterval = mCfg->interval;
        if (const auto bolt = findRow<EffectConfig>(idAt(mCfg->effects, 0))) mPoint = bolt->mountType;
        for (int32_t i = 0, lines = params.mLine + rollExtraTimes(params.mTimesAddRatio); i < lines; ++i) {
            Chain& chain = mChains.emplace_back(params.mCount);
            chain.last = mUnit;
            const UnitsInArea found = notYetHit(chain, unitsNearChain(chain, mCfg->radius));
            hitNext(chain, params.mLockEnemy ? found.nearest(chain.from) : found.first());
        }
        addTo(mCrit, params.mAddCrit);  // only for the jumps: the first hits have been fired
    }
    UpdateResult onUpdate(float dt) override {
        if (intervalElapsed(mInterval, dt, mCfg->interval))
            for (Chain& chain : mChains) jump(chain);
        return finishIf(std::ranges::any_of(mChains, [](const Chain& chain) { return chain.left < 1; }));
    }
    void jump(Chain& chain) {
        if (chain.left < 1) return;
        --chain.left;
        chain.mult -= params.mReduceAttackSpeed;
        const UnitsInArea found = unitsNearChain(chain, mCfg->targetradius);
        if (found.count > 0 && &chain == &mChains[0]) playAudio(0, found.first()->Pos());
        hitNext(chain, notYetHit(chain, found).first());
    }
    UnitsInArea unitsNearChain(Chain& chain, float radius) const {
        if (chain.last) chain.from = chain.last->GetEffectPoint(mPoint)->position();
        return unitsInCircle(chain.from, radius, GameConsts::monsterMask);
    }
    static UnitsInArea notYetHit(const Chain& chain, UnitsInArea found) {
        return found.filter([&](const LogicUnit& unit) { return !unit.Die() && !chain.has(unit); });
    }
    void hitNext(Chain& chain, LogicUnit* unit) {
        if (!unit) {
            chain.left = 0;
            return;
        }
        if (EffectItem* bolt = chain.last ? showEffectOnMap(0, chain.from) : nullptr) bolt->SetUnits(*chain.last, *unit, mPoint);
        chain.hitUnits.push_back(unit);
        chain.last = unit;
        chain.from = unit->GetEffectPoint(mPoint)->position();
        fireFromRow(0, {.pos = unit->Pos(), .target = unit}, std::max(scaled(chain.mult, mAttack), 0));
    }
};
SkillBinding<Skill_WoLongFeiDian> woLongFeiDian(EHeroSkillType::WoLongFeiDian, "Skill_WoLongFeiDian", {
    {"mCount", &WoLongParams::mCount, add(BulletCount)},
    {"mLine", &WoLongParams::mLine, add(PerCount)},
    {"mTimesAddRatio", &WoLongParams::mTimesAddRatio, set(TimesAddingRatio)},
    {"mAddCrit", &WoLongParams::mAddCrit, add(ESkillAttrType::Crit)},
    {"mLockEnemy", &WoLongParams::mLockEnemy, enable(LockMonster)},
    {"mReduceAttackSpeed", &WoLongParams::mReduceAttackSpeed, custom(SteadyAttack, [](SkillParams& params, float) {
        fieldOf(params, &WoLongParams::mReduceAttackSpeed) = 0;
    })},
}, {forwardMember<&Skill_WoLongFeiDian::params, &WoLongParams::mLine>("mLines")});

// ------------------------------------------------------------------ all at once

struct LeiTingParams : SkillParams {
    bool mBindMajor = false, mBigSpeedUp = false;
    float mAttackAddValue = 0, mAreaAddValue = 1, mAddTimeRatio = 0;
    int32_t mTimes = 1;
};
/// Drums that hit a circle near the hero, or at the hero's position.
struct Skill_LeiTingYaoLing : HeroThunderSkill {
    static constexpr BulletRule bulletRules[]{EBulletType::LeiTingShanYao};
    LeiTingParams params;
    UpdateResult onUpdate(float) override {
        const Vec3 pos = params.mBindMajor ? heroPos() : randomPosInSquare(heroPos(), mCfg->radius);
        const int32_t attack = increasedBy(mAttack, params.mAttackAddValue);
        if (auto* drums = fireFromRow<Bullet_LeiTingYaoLing>(params.mBigSpeedUp ? 1 : 0, {.pos = pos, .dir = Up}, attack))
            drums->SetExtraData(params.mTimes + rollExtraTimes(params.mAddTimeRatio), params.mAreaAddValue);
        return UpdateResult::Finished;
    }
};
SkillBinding<Skill_LeiTingYaoLing> leiTingYaoLing(EHeroSkillType::LeiTingYaoLing, "Skill_LeiTingYaoLing", {
    {"mBindMajor", &LeiTingParams::mBindMajor, enable(LockMajor)},
    {"mBigSpeedUp", &LeiTingParams::mBigSpeedUp, enable(BigSpeedUp)},
    {"mAttackAddValue", &LeiTingParams::mAttackAddValue, add(AttackAdding)},
    {"mAreaAddValue", &LeiTingParams::mAreaAddValue, add(AreaBigger)},
    {"mAddTimeRatio", &LeiTingParams::mAddTimeRatio, set(TimesAddingRatio)},
    {"mTimes", &LeiTingParams::mTimes, add(BulletCount)},
}, {
    forwardMember<&Skill_LeiTingYaoLing::params, &LeiTingParams::mAreaAddValue>("mAreaAddedValue"),
    forwardMember<&Skill_LeiTingYaoLing::params, &LeiTingParams::mTimes>("mCount")});

struct ShenXiaoParams : LightningPoolParams {
    int32_t mCount = 0, mAreaRatio = 0;
    bool mArea = false, mZhuanShu = false;  ///< some bolts hit a wide area; all bolts use the second bullet
    void initFrom(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Bolts at random positions around the hero. With upgrades some hit a wide area, and some leave a pool of lightning.
struct Skill_ShenXiaoLeiFa : HeroThunderSkill {
    ShenXiaoParams params;
    UpdateResult onUpdate(float) override {
        const int32_t index = params.mZhuanShu ? 1 : 0;
        for (int32_t i = 0; i < params.mCount; ++i) {
            const Vec3 pos = randomPosInSquare(heroPos(), mCfg->radius);
            playAudio(index, pos);
            fireFromRow(index, {.pos = pos, .dir = facing()});
            if (params.mArea && Utils::Range(100) <= static_cast<float>(params.mAreaRatio)) fireFromRow(2, {.pos = pos});
            fire(attackStats(), params.rollPoolBullet(), {.pos = pos, .dir = facing()});
        }
        return UpdateResult::Finished;
    }
};
SkillBinding<Skill_ShenXiaoLeiFa> shenXiaoLeiFa(EHeroSkillType::ShenXiaoLeiFa, "Skill_ShenXiaoLeiFa", {
    {"mCount", &ShenXiaoParams::mCount, add(BulletCount)},
    {"mAreaRatio", &ShenXiaoParams::mAreaRatio, set(Area)},
    {"mArea", &ShenXiaoParams::mArea, enable(Area)},
    {"mZhuanShu", &ShenXiaoParams::mZhuanShu, enable(ESkillAttrType::ShenXiaoLeiFa)},
}, {}, LightningPoolFields);

struct TianShanParams : CountParams {
    bool mTianShanZhuanShu = false;  ///< a ring that moves to the hero
    bool mAddXuanBi = false;         ///< stronger pillars
    float mLeiLanTimeAdd = 0, mAnimSpeed = 1;
};
/// Pillars of lightning around the hero. With an upgrade they form a ring and move to the hero.
struct Skill_TianShanLeiLan : HeroThunderSkill {
    static constexpr BulletRule bulletRules[]{Aim::Ahead, Aim::AtPosition, Aim::Ahead, Aim::AtPosition};
    TianShanParams params;
    UpdateResult onUpdate(float) override {
        if (params.mTianShanZhuanShu)
            forEachDirection(facing(), wholeDegreeStep(params.mCount), params.mCount, [&](Vec3 direction) {
                firePillar({.pos = heroPos() + direction * mCfg->radius, .dir = facing(), .targetPos = heroPos()});
            });
        else
            for (int32_t i = 0; i < params.mCount; ++i)
                firePillar({.pos = randomPosInSquare(heroPos(), mCfg->radius), .dir = facing()});
        return UpdateResult::Finished;
    }
    void firePillar(const BulletArgs& args) const {
        playAudio(0, args.pos);
        IBulletBase* const pillar = fireFromRow((params.mTianShanZhuanShu ? 1 : 0) + (params.mAddXuanBi ? 2 : 0), args);
        if (!pillar) return;
        pillar->SetLeiLanAddedTime(params.mLeiLanTimeAdd);
        pillar->SetAnimSpeed(params.mAnimSpeed);
    }
};
SkillBinding<Skill_TianShanLeiLan> tianShanLeiLan(EHeroSkillType::TianShanLeiLan, "Skill_TianShanLeiLan", {
    {"mCount", &TianShanParams::mCount, add(BulletCount)},
    {"mTianShanZhuanShu", &TianShanParams::mTianShanZhuanShu, enable(ESkillAttrType::TianShanLeiLan)},
    {"mAddXuanBi", &TianShanParams::mAddXuanBi, enable(Times)},
    {"mLeiLanTimeAdd", &TianShanParams::mLeiLanTimeAdd, set(TimeAdding)},
    {"mAnimSpeed", &TianShanParams::mAnimSpeed, set(AnimSpeed)},
}, {
    forwardMember<&Skill_TianShanLeiLan::params, &TianShanParams::mTianShanZhuanShu>("mTianShanLeiLan"),
    forwardMember<&Skill_TianShanLeiLan::params, &TianShanParams::mLeiLanTimeAdd>("mAddedTime"),
    forwardMember<&Skill_TianShanLeiLan::params, &TianShanParams::mAddXuanBi>("mXuanBi")});

struct ZhuXingParams : LightningPoolParams {
    int32_t mCount = 0, mBoomTimes = 1, mBoomAddTimesRatio = 0;
    bool mArea = false;
    float mScale = 1;
    void initFrom(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Stars thrown ahead of the hero, one behind the other. Each hits its surroundings for a while and then explodes.
struct Skill_ZhuXingLeiFa : HeroThunderSkill {
    static constexpr BulletRule bulletRules[]{{EBulletType::ZhuXingLeiFa, Aim::AtPosition}};
    ZhuXingParams params;
    UpdateResult onUpdate(float) override {
        const int32_t index = params.mArea ? 1 : 0, times = params.mBoomTimes + rollExtraTimes(params.mBoomAddTimesRatio);
        for (int32_t i = 0; i < params.mCount; ++i) {
            const Vec3 pos = heroPos() + facing() * (mCfg->radius + mCfg->targetradius * static_cast<float>(i));
            const BulletArgs args{.pos = bulletPos(index), .dir = facing(), .targetPos = pos};
            auto* const star = fireFromRow<Bullet_ZhuXingLeiFa>(index, args);
            if (!star) continue;
            star->mLeiChiBulletId = params.rollPoolBullet();
            star->SetExtraData(times, params.mScale);
        }
        return UpdateResult::Finished;
    }
};
SkillBinding<Skill_ZhuXingLeiFa> zhuXingLeiFa(EHeroSkillType::ZhuXingLeiFa, "Skill_ZhuXingLeiFa", {
    {"mCount", &ZhuXingParams::mCount, add(BulletCount)},
    {"mBoomTimes", &ZhuXingParams::mBoomTimes, add(Times)},
    {"mBoomAddTimesRatio", &ZhuXingParams::mBoomAddTimesRatio, set(TimesAddingRatio)},
    {"mArea", &ZhuXingParams::mArea, enable(Area)},
    {"mScale", &ZhuXingParams::mScale, add(AreaBigger)},
}, {}, LightningPoolFields);
}  // namespace
