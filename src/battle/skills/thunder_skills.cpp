// The thunder school.
#include "battle/bullets/thunder_bullets.h"
#include "battle/skills/hero_skill.h"
#include "battle/strike.h"
#include "battle/units/logic_hero.h"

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
        std::vector<Lease<LogicUnit>> struck;
        bool has(const LogicUnit& unit) const { return std::ranges::any_of(struck, [&](const auto& one) { return one.get() == &unit; }); }
    };
    WoLongUps ups;
    float mInterval = 0;
    int32_t mPoint = 0;
    std::vector<Chain> mChains;

    void begin() override {
        mInterval = mCfg->interval;
        if (const auto bolt = rowOf<EffectConfig>(idAt(mCfg->effects, 0))) mPoint = bolt->mountType;
        int32_t lines = ups.mLine;
        if (ups.mTimesAddRatio >= 1 && Utils::Range(100) <= static_cast<float>(ups.mTimesAddRatio)) lines += Utils::Random(1, 2);
        for (int32_t i = 0; i < lines; ++i) {
            Chain& chain = mChains.emplace_back(ups.mCount);
            chain.last = mUnit;
            Around found = look(chain, mCfg->radius);
            strike(chain, ups.mLockEnemy ? found.nearest() : found.any());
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
        LogicUnit* const next = look(chain, mCfg->targetradius).nearest();
        if (next && &chain == &mChains[0]) playAudio(0, next->Pos());
        strike(chain, next);
    }
    Around look(Chain& chain, float radius) const {
        if (chain.last) chain.from = chain.last->GetEffectPoint(mPoint)->position();
        return around(chain.from, radius, GameConsts::monsterMask).keep([&](const LogicUnit& unit) { return !unit.Die() && !chain.has(unit); });
    }
    void strike(Chain& chain, LogicUnit* unit) {
        if (!unit) {
            chain.left = 0;
            return;
        }
        if (EffectItem* bolt = effectOnMap(0, chain.from); bolt && chain.last) bolt->SetUnits(*chain.last, *unit, mPoint);
        chain.struck.push_back(unit);
        chain.last = unit;
        chain.from = unit->GetEffectPoint(mPoint)->position();
        fire(0, {.pos = unit->Pos(), .target = unit}, std::max(part(chain.mult, mAttack), 0));
    }
};
Slot<Skill_WoLongFeiDian> woLongFeiDian(EHeroSkillType::WoLongFeiDian, {
    {BulletCount, {add<&WoLongUps::mCount>}},
    {LockMonster, {on<&WoLongUps::mLockEnemy>}},
    {PerCount, {add<&WoLongUps::mLine>}},
    {SteadyAttack, {[](SkillUps& ups, float) { fieldOf(ups, &WoLongUps::mReduceAttackSpeed) = 0; }}},
    {TimesAddingRatio, {set<&WoLongUps::mTimesAddRatio>}},
    {ESkillAttrType::Crit, {add<&WoLongUps::mAddCrit>}},
});

struct FeiHuoUps : SkillUps {
    int32_t mCount = 0;
    bool mZhuanShu = false, mBoom = false;
    float mScale = 1, mLeiLanTimeAdd = 0, mBoomValue = 0;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Balls that run about, one after the other, or all at once around the hero.
struct Skill_FeiHuoLeiLan : HeroThunderSkill {
    FeiHuoUps ups;
    float mInterval = 0;

    Run onUpdate(float dt) override {
        if (ups.mZhuanShu) {
            playAudio(1);
            const Vec3 from = bulletPos(1);
            fan(facing(), stepOf(ups.mCount), ups.mCount,
                [&](Vec3 way) { setUp(fire<Bullet_FeiHuoLeiLan_Rotate>(1, {.pos = from + way * mCfg->radius, .dir = way})); });
            return Run::Over;
        }
        if (due(mInterval, dt, mCfg->interval) && ups.mCount-- > 0) {
            playAudio();
            const auto& ways = HeroConst::sFeiHuoLeiLanPoints;
            if (auto* ball = setUp(fire<Bullet_FeiHuoLeiLan>(0, {.pos = bulletPos(0), .dir = facing()})))
                ball->SetPoints(ways[size_t(Utils::Random(0, static_cast<int32_t>(ways.size()) - 1))]);
        }
        return runs(ups.mCount > 0);
    }
    template <class Ball>
    Ball* setUp(Ball* ball) const {
        if (ball) ball->SetExtraData(ups.mBoom, part(ups.mBoomValue, mAttack), ups.mLeiLanTimeAdd, ups.mScale);
        return ball;
    }
};
Slot<Skill_FeiHuoLeiLan> feiHuoLeiLan(EHeroSkillType::FeiHuoLeiLan, {
    {BulletCount, {add<&FeiHuoUps::mCount>}},
    {Boom, {on<&FeiHuoUps::mBoom>, set<&FeiHuoUps::mBoomValue>}},
    {TimeAdding, {set<&FeiHuoUps::mLeiLanTimeAdd>}},
    {ESkillAttrType::FeiHuoLeiLan, {on<&FeiHuoUps::mZhuanShu>}},
    {AreaBigger, {add<&FeiHuoUps::mScale>}},
});
}  // namespace
