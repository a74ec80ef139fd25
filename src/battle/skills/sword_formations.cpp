// Sword arrays: they stand somewhere for a while, and strengthen who stands in them.
#include <numeric>

#include "battle/bullets/kinds.h"
#include "battle/bullets/sword_bullets.h"
#include "battle/skills/kinds.h"
#include "battle/skills/slot.h"
#include "battle/skills/volleys.h"
#include "battle/strike.h"
#include "battle/units/logic_hero.h"
#include "battle/units/logic_monster.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"

namespace {
using enum ESkillAttrType;

/// Where a formation stands, and whether it follows somebody.
enum LockState { Anywhere, AtMonster, AtHero, WithMonster, WithHero };

struct LockUps : SkillUps {
    int32_t mLockState = Anywhere;
};
const UpsFields LockFields{{"mLockState", &LockUps::mLockState, set(LockTarget), set(LockMajor)}};

template <class Ups>
struct Formation : TimedVolleys<HeroSwordSkill> {
    Ups ups;
    Vec3 mTargetPos;
    Lease<LogicMonster> mMonster;
    Held<EffectItem> mEffect{*this};

    Run onUpdate(float dt) override {
        const Run run = TimedVolleys::onUpdate(dt);
        follow();
        return run;
    }

    /// Monsters are sought around the place where the last one of its kind stood, for the first one around the hero.
    void place() {
        const int32_t lock = ups.mLockState;
        mTargetPos = lastPlace();
        if (lock == Anywhere) mTargetPos = heroPos() + somewhere() * Utils::Range(mCfg->targetradius);
        if (lock == AtHero || lock == WithHero) mTargetPos = heroPos();
        if (lock == AtMonster || lock == WithMonster) {
            mMonster = static_cast<LogicMonster*>(around(mTargetPos, mCfg->targetradius, GameConsts::monsterMask).any());
            mTargetPos = mMonster ? mMonster->Pos() : mUnit->RandomEnemyPos();
        }
        lastPlace() = mTargetPos;
        playAudio(0, mTargetPos);
    }
    void end() override { lastPlace() = mTargetPos; }
    Vec3& lastPlace() const {
        static PerBattle<std::unordered_map<int32_t, Vec3>> places;
        return places->try_emplace(mCfg->type, heroPos()).first->second;
    }
    void follow() {
        if (ups.mLockState == WithHero && !mUnit->Die()) mTargetPos = heroPos();
        if (ups.mLockState == WithMonster && mMonster) {
            mTargetPos = mMonster->Pos();
            if (mMonster->Die()) mMonster = {};
        }
        if (mEffect && ups.mLockState >= WithMonster) mEffect->transform().setPosition(mTargetPos);
    }
    void strengthen(float radius) const {
        const auto give = [](LogicUnit& unit, int32_t buff, int32_t extra) {
            unit.AddBuff(buff);
            if (extra > 0) unit.AddBuff(extra);
        };
        if (mUnit->mWenQuZhenYan && length(heroPos() - mTargetPos) <= radius)
            give(*mUnit, mUnit->mWenQuZhenYanBuffId, mUnit->mWenQuExtraBuffId);
        if (mUnit->mWuQuZhenYan)
            inRound(mTargetPos, radius, GameConsts::monsterMask, 100, [&](LogicUnit& unit) {
                if (!unit.Die()) give(unit, mUnit->mWuQuZhenYanBuffId, mUnit->mWuQuExtraBuffId);
            });
    }
};

// ------------------------------------------------------------------ a circle of blades

struct QianHuanUps : LockUps {
    bool mFocus = false, mBoom = false;
    float mMinRadius = 0, mMaxAttackMult = 1, mTime = 0, mRadiusMult = 1, mBoomAttackAddMult = 0;
    int32_t mBigRatio = 0;
    void begin(const PositiveSkillCfgItem& row) { mTime = row.time; }
};
/// Focused, it shrinks and grows stronger; sometimes a heavy blade falls, and it may end with a blast.
struct Skill_QianHuanJianZhen : Formation<QianHuanUps> {
    static constexpr Fired circle{EBulletType::QianHuanJianZhen}, fires[]{circle, Aim::Ahead, circle};
    float mCurRadius = 0, mMaxRadius = 0;
    int32_t mCurAttack = 0;

    void begin() override {
        const auto row = rowOf<BulletConfig>(idOf(0));
        mMaxRadius = mCurRadius = (row ? row->radius : 0) * ups.mRadiusMult;
        mCurAttack = mBareAttack;
        mTime = ups.mTime;
        place();
        mEffect = lasting(effectOnMap(ups.mFocus && sizeOf(mCfg->effects) > 1 ? 1 : 0, mTargetPos));
        if (mEffect) mEffect->transform().setLocalScale(Vec3{1, 1, 1} * ups.mRadiusMult);
    }
    Run onUpdate(float dt) override {
        const Run run = Formation::onUpdate(dt);
        if (ups.mFocus) {
            const float done = 1 - mTime / mCfg->time;
            mCurRadius = mMaxRadius - done * (mMaxRadius - ups.mMinRadius);
            mCurAttack = part(1 + done * (ups.mMaxAttackMult - 1), mUnit->mData->Attack());
        }
        return run;
    }
    void volley() override {
        if (!ups.mFocus) mCurAttack = mUnit->mData->Attack();
        strengthen(mCurRadius);
        strike(0, mCurAttack);
        if (ups.mBigRatio < 1 || !rolls(ups.mBigRatio)) return;
        const Vec3 at = mTargetPos + somewhere() * (mCurRadius * static_cast<float>(Utils::Random(1, 100)) * 0.01f);
        playAudio(1, at);
        fire(1, {.pos = at, .dir = facing()}, mCurAttack);
    }
    void strike(int32_t row, int32_t attack) const {
        if (auto* field = fire<Bullet_QianHuanJianZhen>(row, {.pos = mTargetPos, .dir = facing()}, attack)) field->mRadius = mCurRadius;
    }
    void applyBoomSkill() override {
        if (!ups.mBoom) return;
        follow();  // the blast comes where it would go in this step
        strike(2, raised(mCurAttack, ups.mBoomAttackAddMult));
        effectOnMap(2, mTargetPos);
    }
};
Slot<Skill_QianHuanJianZhen> qianHuanJianZhen(EHeroSkillType::QianHuanJianZheng, "Skill_QianHuanJianZhen", {
    {"mFocus", &QianHuanUps::mFocus, on(FocusMinRadius)},
    {"mBoom", &QianHuanUps::mBoom, on(Boom)},
    {"mMinRadius", &QianHuanUps::mMinRadius, set(FocusMinRadius)},
    {"mMaxAttackMult", &QianHuanUps::mMaxAttackMult, set(FocusMaxAttackMult)},
    {"mTime", &QianHuanUps::mTime, add(TimeAdding)},
    {"mRadiusMult", &QianHuanUps::mRadiusMult, add(AreaBigger)},
    {"mBoomAttackAddMult", &QianHuanUps::mBoomAttackAddMult, add(Boom)},
    {"mBigRatio", &QianHuanUps::mBigRatio, set(Epee)},
}, {FIELDS(Skill_QianHuanJianZhen, mTargetPos, mMonster, mEffect, mCurRadius, mMaxRadius, mCurAttack)}, LockFields);

// ------------------------------------------------------------------ so many strikes at a time

struct StrikeUps : LockUps {
    float mIntervalMult = 1;
    int32_t mPerCount = 1;
};
template <class Ups>
struct StrikingFormation : Formation<Ups> {
    void begin() override {
        this->mDelay = this->mCfg->delay;
        this->place();
        this->mEffect = this->lasting(this->effectOnMap(0, this->mTargetPos));
    }
    float interval() const override { return this->mCfg->interval / this->ups.mIntervalMult; }
};

struct XuanLingUps : StrikeUps {
    bool mArea = false;
    float mAttackAddMult = 0;
    void begin(const PositiveSkillCfgItem& row) { mPerCount = row.times; }
};
/// Strikes one after the other of those who stand in it, and all over again when there are fewer of them.
struct Skill_XuanLingJianZhen : StrikingFormation<XuanLingUps> {
    static constexpr Fired fires[]{Aim::AtUnit, Aim::Ahead};
    void begin() override {
        StrikingFormation::begin();
        if (ups.mArea) mAttack = raised(mAttack, ups.mAttackAddMult);
    }
    void volley() override {
        strengthen(mCfg->radius);
        Around found = around(mTargetPos, mCfg->radius, GameConsts::monsterMask);
        if (found.count > 0) playAudio(rolls(50) ? 1 : 2, mTargetPos);
        found.keep([](const LogicUnit& unit) { return !unit.Die(); });
        for (int32_t i = 0; found.count > 0 && i < ups.mPerCount; ++i) {
            LogicUnit* const target = found.units[size_t(i % found.count)];
            ups.mArea ? fire(1, {.pos = target->Pos(), .dir = Up}) : fire(0, {.pos = target->Pos(), .dir = {}, .target = target});
        }
    }
};
Slot<Skill_XuanLingJianZhen> xuanLingJianZhen(EHeroSkillType::XuanLingJianZhen, "Skill_XuanLingJianZhen", {
    {"mIntervalMult", &XuanLingUps::mIntervalMult, add(Interval)},
    {"mPerCount", &XuanLingUps::mPerCount, add(PerCount)},
    {"mArea", &XuanLingUps::mArea, on(Area)},
    {"mAttackAddMult", &XuanLingUps::mAttackAddMult, set(Area)},
}, {FIELDS(Skill_XuanLingJianZhen, mTargetPos, mMonster, mEffect)}, LockFields);

struct ZhuMoUps : StrikeUps {
    float mBoomAttackAddMult = 0;
    bool mBoom = false;
};
/// A star of nine lines, struck in an order that each star has for itself. It may end with a blast at its six points.
struct Skill_ZhuMoJianZhen : StrikingFormation<ZhuMoUps> {
    static constexpr Fired fires[]{Aim::AtPlace, Aim::Ahead};
    static constexpr std::array<std::pair<int, int>, 9> Lines{{{0, 2}, {1, 3}, {2, 4}, {3, 5}, {4, 0}, {5, 1}, {0, 3}, {2, 5}, {1, 4}}};
    ReusedList<Vec3> mPoints;
    std::array<int32_t, Lines.size()> mOrder{};
    size_t mNext = 0;

    void begin() override {
        std::iota(mOrder.begin(), mOrder.end(), 0);
        for (int32_t i = 0; i < 9; ++i) std::swap(mOrder[size_t(i)], mOrder[size_t(Utils::Random(i, 8))]);
        StrikingFormation::begin();
        draw();
    }
    void draw() {
        mPoints.clear();
        spread(0, 60, 6, [&](Vec3 way) { mPoints.push_back(mTargetPos + way * mCfg->radius); });
    }
    void volley() override {
        draw();
        strengthen(mCfg->radius);
        playAudio(1, mTargetPos);
        for (int32_t i = 0; i < ups.mPerCount; ++i) {
            const int32_t line = mOrder[mNext++ % mOrder.size()];
            const auto [from, to] = Lines[size_t(line)];
            fire(0, {.pos = mPoints[size_t(from)], .dir = facing(), .targetPos = mPoints[size_t(to)]});
            for (const bool shown : {false, true})  // one that is there already flashes again
                if (mEffect) mEffect->SetChildActive(line, shown);
        }
    }
    void applyBoomSkill() override {
        if (!ups.mBoom) return;
        for (const Vec3 point : mPoints) fire(1, {.pos = point, .dir = Up}, raised(mAttack, ups.mBoomAttackAddMult));
    }
    void end() override {
        Formation::end();
        for (int32_t line = 0; mEffect && line < 9; ++line) mEffect->SetChildActive(line, false);
    }
};
Slot<Skill_ZhuMoJianZhen> zhuMoJianZhen(EHeroSkillType::ZhuMoJianZhen, "Skill_ZhuMoJianZhen", {
    {"mIntervalMult", &ZhuMoUps::mIntervalMult, add(Interval)},
    {"mPerCount", &ZhuMoUps::mPerCount, add(PerCount)},
    {"mBoomAttackAddMult", &ZhuMoUps::mBoomAttackAddMult, add(Boom)},
    {"mBoom", &ZhuMoUps::mBoom, on(Boom)},
}, {FIELDS(Skill_ZhuMoJianZhen, mTargetPos, mMonster, mEffect)}, LockFields);

}  // namespace
