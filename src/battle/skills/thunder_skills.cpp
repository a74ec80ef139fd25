// The thunder school: lightning that jumps, and strikes that come all at once.
#include "battle/bullets/kinds.h"
#include "battle/bullets/repeated_strikes.h"
#include "battle/bullets/thunder_bullets.h"
#include "battle/skills/kinds.h"
#include "battle/skills/slot.h"
#include "battle/skills/thunder_luck.h"
#include "battle/strike.h"
#include "battle/units/logic_hero.h"
#include "config/tables/effects.h"
#include "config/tables/skills.h"

namespace {
using enum ESkillAttrType;

struct WoLongUps : SkillUps {
    int32_t mCount = 0, mLine = 1, mTimesAddRatio = 0, mAddCrit = 0;
    bool mLockEnemy = false;
    float mReduceAttackSpeed = 0;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; mReduceAttackSpeed = row.reduceattackspeed; }
};
/// Lightning that jumps from monster to monster, never twice to the same. It ends with the first of its chains.
struct Skill_WoLongFeiDian : HeroThunderSkill {
    struct Chain {
        int32_t left = 0;
        float mult = 1;
        Vec3 from;
        Lease<LogicUnit> last;
        ReusedList<Lease<LogicUnit>> struck;
        bool has(const LogicUnit& unit) const { return std::ranges::any_of(struck, [&](const auto& one) { return one.get() == &unit; }); }
    };
    static constexpr Fired fires[]{Aim::AtUnit};
    WoLongUps ups;
    int32_t mPoint = 0;
    ReusedList<Chain> mChains;

    void begin() override {
        mInterval = mCfg->interval;
        if (const auto bolt = rowOf<EffectConfig>(idAt(mCfg->effects, 0))) mPoint = bolt->mountType;
        for (int32_t i = 0, lines = ups.mLine + luckyTimes(ups.mTimesAddRatio); i < lines; ++i) {
            Chain& chain = mChains.emplace_back(ups.mCount);
            chain.last = mUnit;
            const Around found = unstruck(chain, look(chain, mCfg->radius));
            strike(chain, ups.mLockEnemy ? found.nearest(chain.from) : found.first());
        }
        mCrit += ups.mAddCrit;
    }
    Run onUpdate(float dt) override {
        if (due(mInterval, dt, mCfg->interval))
            for (Chain& chain : mChains) jump(chain);
        return over(std::ranges::any_of(mChains, [](const Chain& chain) { return chain.left < 1; }));
    }
    void jump(Chain& chain) {
        if (chain.left < 1) return;
        --chain.left;
        chain.mult -= ups.mReduceAttackSpeed;
        const Around found = look(chain, mCfg->targetradius);
        if (found.count > 0 && &chain == &mChains[0]) playAudio(0, found.first()->Pos());
        strike(chain, unstruck(chain, found).first());
    }
    Around look(Chain& chain, float radius) const {
        if (chain.last) chain.from = chain.last->GetEffectPoint(mPoint)->position();
        return around(chain.from, radius, GameConsts::monsterMask);
    }
    static Around unstruck(const Chain& chain, Around found) {
        return found.keep([&](const LogicUnit& unit) { return !unit.Die() && !chain.has(unit); });
    }
    void strike(Chain& chain, LogicUnit* unit) {
        if (!unit) {
            chain.left = 0;
            return;
        }
        if (EffectItem* bolt = chain.last ? effectOnMap(0, chain.from) : nullptr) bolt->SetUnits(*chain.last, *unit, mPoint);
        chain.struck.push_back(unit);
        chain.last = unit;
        chain.from = unit->GetEffectPoint(mPoint)->position();
        fire(0, {.pos = unit->Pos(), .target = unit}, std::max(part(chain.mult, mAttack), 0));
    }
};
Slot<Skill_WoLongFeiDian> woLongFeiDian(EHeroSkillType::WoLongFeiDian, "Skill_WoLongFeiDian", {
    {"mCount", &WoLongUps::mCount, add(BulletCount)},
    {"mLine", &WoLongUps::mLine, add(PerCount)},
    {"mTimesAddRatio", &WoLongUps::mTimesAddRatio, set(TimesAddingRatio)},
    {"mAddCrit", &WoLongUps::mAddCrit, add(ESkillAttrType::Crit)},
    {"mLockEnemy", &WoLongUps::mLockEnemy, on(LockMonster)},
    {"mReduceAttackSpeed", &WoLongUps::mReduceAttackSpeed, own(SteadyAttack, [](SkillUps& ups, float) { fieldOf(ups, &WoLongUps::mReduceAttackSpeed) = 0; })},
});

// ------------------------------------------------------------------ all at once

struct LeiTingUps : SkillUps {
    bool mBindMajor = false, mBigSpeedUp = false;
    float mAttackAddValue = 0, mAreaAddValue = 1, mAddTimeRatio = 0;
    int32_t mTimes = 1;
};
/// Drums beat a circle near the hero, or right where he stands.
struct Skill_LeiTingYaoLing : HeroThunderSkill {
    static constexpr Fired fires[]{EBulletType::LeiTingShanYao};
    LeiTingUps ups;
    Run onUpdate(float) override {
        const Vec3 place = ups.mBindMajor ? heroPos() : scattered(heroPos(), mCfg->radius);
        const int32_t attack = raised(mAttack, ups.mAttackAddValue);
        if (auto* drums = fire<Bullet_LeiTingYaoLing>(ups.mBigSpeedUp ? 1 : 0, {.pos = place, .dir = Up}, attack))
            drums->SetExtraData(ups.mTimes + luckyTimes(ups.mAddTimeRatio), ups.mAreaAddValue);
        return Run::Over;
    }
};
Slot<Skill_LeiTingYaoLing> leiTingYaoLing(EHeroSkillType::LeiTingYaoLing, "Skill_LeiTingYaoLing", {
    {"mBindMajor", &LeiTingUps::mBindMajor, on(LockMajor)},
    {"mBigSpeedUp", &LeiTingUps::mBigSpeedUp, on(BigSpeedUp)},
    {"mAttackAddValue", &LeiTingUps::mAttackAddValue, add(AttackAdding)},
    {"mAreaAddValue", &LeiTingUps::mAreaAddValue, add(AreaBigger)},
    {"mAddTimeRatio", &LeiTingUps::mAddTimeRatio, set(TimesAddingRatio)},
    {"mTimes", &LeiTingUps::mTimes, add(BulletCount)},
});

struct ShenXiaoUps : PoolUps {
    int32_t mCount = 0, mAreaRatio = 0;
    bool mArea = false, mZhuanShu = false;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Bolts fall anywhere around the hero. Some strike wide, some leave a pool.
struct Skill_ShenXiaoLeiFa : HeroThunderSkill {
    ShenXiaoUps ups;
    Run onUpdate(float) override {
        const int32_t row = ups.mZhuanShu ? 1 : 0;
        for (int32_t i = 0; i < ups.mCount; ++i) {
            const Vec3 place = scattered(heroPos(), mCfg->radius);
            playAudio(row, place);
            fire(row, {.pos = place, .dir = facing()});
            if (ups.mArea && Utils::Range(100) <= static_cast<float>(ups.mAreaRatio)) fire(2, {.pos = place});
            ::fire(shot(), ups.pool(), {.pos = place, .dir = facing()});
        }
        return Run::Over;
    }
};
Slot<Skill_ShenXiaoLeiFa> shenXiaoLeiFa(EHeroSkillType::ShenXiaoLeiFa, "Skill_ShenXiaoLeiFa", {
    {"mCount", &ShenXiaoUps::mCount, add(BulletCount)},
    {"mAreaRatio", &ShenXiaoUps::mAreaRatio, set(Area)},
    {"mArea", &ShenXiaoUps::mArea, on(Area)},
    {"mZhuanShu", &ShenXiaoUps::mZhuanShu, on(ESkillAttrType::ShenXiaoLeiFa)},
}, {}, PoolFields);

struct TianShanUps : SkillUps {
    int32_t mCount = 0;
    bool mTianShanZhuanShu = false, mAddXuanBi = false;
    float mLeiLanTimeAdd = 0, mAnimSpeed = 1;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Pillars of lightning stand around the hero, or close in on him in a ring.
struct Skill_TianShanLeiLan : HeroThunderSkill {
    static constexpr Fired fires[]{Aim::Ahead, Aim::AtPlace, Aim::Ahead, Aim::AtPlace};
    TianShanUps ups;
    Run onUpdate(float) override {
        if (ups.mTianShanZhuanShu)
            spread(angleOf(facing()), wholeStepOf(ups.mCount), ups.mCount, [&](Vec3 way) {
                place({.pos = heroPos() + way * mCfg->radius, .dir = facing(), .targetPos = heroPos()});
            });
        else
            for (int32_t i = 0; i < ups.mCount; ++i) place({.pos = scattered(heroPos(), mCfg->radius), .dir = facing()});
        return Run::Over;
    }
    void place(const BulletArgs& args) const {
        playAudio(0, args.pos);
        IBulletBase* const pillar = fire((ups.mTianShanZhuanShu ? 1 : 0) + (ups.mAddXuanBi ? 2 : 0), args);
        if (!pillar) return;
        pillar->SetLeiLanAddedTime(ups.mLeiLanTimeAdd);
        pillar->SetAnimSpeed(ups.mAnimSpeed);
    }
};
Slot<Skill_TianShanLeiLan> tianShanLeiLan(EHeroSkillType::TianShanLeiLan, "Skill_TianShanLeiLan", {
    {"mCount", &TianShanUps::mCount, add(BulletCount)},
    {"mTianShanZhuanShu", &TianShanUps::mTianShanZhuanShu, on(ESkillAttrType::TianShanLeiLan)},
    {"mAddXuanBi", &TianShanUps::mAddXuanBi, on(Times)},
    {"mLeiLanTimeAdd", &TianShanUps::mLeiLanTimeAdd, set(TimeAdding)},
    {"mAnimSpeed", &TianShanUps::mAnimSpeed, set(AnimSpeed)},
});

struct ZhuXingUps : PoolUps {
    int32_t mCount = 0, mBoomTimes = 1, mBoomAddTimesRatio = 0;
    bool mArea = false;
    float mScale = 1;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Thrown one behind the other, ahead of the hero. Each strikes for a while where it lies and explodes.
struct Skill_ZhuXingLeiFa : HeroThunderSkill {
    static constexpr Fired fires[]{{EBulletType::ZhuXingLeiFa, Aim::AtPlace}};
    ZhuXingUps ups;
    Run onUpdate(float) override {
        const int32_t row = ups.mArea ? 1 : 0, times = ups.mBoomTimes + luckyTimes(ups.mBoomAddTimesRatio);
        for (int32_t i = 0; i < ups.mCount; ++i) {
            const Vec3 place = heroPos() + facing() * (mCfg->radius + mCfg->targetradius * static_cast<float>(i));
            auto* const star = fire<Bullet_ZhuXingLeiFa>(row, {.pos = bulletPos(row), .dir = facing(), .targetPos = place});
            if (!star) continue;
            star->mLeiChiBulletId = ups.pool();
            star->SetExtraData(times, ups.mScale);
        }
        return Run::Over;
    }
};
Slot<Skill_ZhuXingLeiFa> zhuXingLeiFa(EHeroSkillType::ZhuXingLeiFa, "Skill_ZhuXingLeiFa", {
    {"mCount", &ZhuXingUps::mCount, add(BulletCount)},
    {"mBoomTimes", &ZhuXingUps::mBoomTimes, add(Times)},
    {"mBoomAddTimesRatio", &ZhuXingUps::mBoomAddTimesRatio, set(TimesAddingRatio)},
    {"mArea", &ZhuXingUps::mArea, on(Area)},
    {"mScale", &ZhuXingUps::mScale, add(AreaBigger)},
}, {}, PoolFields);

}  // namespace
