// Sword arrays: they stand somewhere for a while, and strengthen who stands in them.
#include <numeric>

#include "battle/bullets/sword_bullets.h"
#include "battle/game_consts.h"
#include "battle/skills/hero_skill.h"
#include "battle/strike.h"
#include "battle/units/logic_hero.h"
#include "battle/units/logic_monster.h"

namespace {
using enum ESkillAttrType;

/// Where a formation stands, and whether it follows somebody.
enum LockState { Anywhere, AtMonster, AtHero, WithMonster, WithHero };

struct Formation : HeroSwordSkill {
    Vec3 mTargetPos;
    Lease<LogicMonster> mMonster;
    Held<EffectItem> mEffect{*this};
    float mTime = 0, mInternval = 0;

    /// Monsters are sought around the place where the last one of its kind stood, for the first one around the hero.
    void place(int32_t lock) {
        mTargetPos = lastPlace();
        if (lock == Anywhere) mTargetPos = heroPos() + somewhere() * Utils::Range(mCfg->targetradius);
        if (lock == AtHero || lock == WithHero) mTargetPos = heroPos();
        if (lock == AtMonster || lock == WithMonster) {
            mMonster = static_cast<LogicMonster*>(around(mTargetPos, mCfg->targetradius, GameConsts::monsterMask).any());
            mTargetPos = mMonster ? mMonster->Pos() : mUnit->RandomEnemyPos();
        }
        lastPlace() = mTargetPos;
    }
    void end() override { lastPlace() = mTargetPos; }
    Vec3& lastPlace() const {
        static PerBattle<std::unordered_map<int32_t, Vec3>> places;
        return places->try_emplace(mCfg->type, heroPos()).first->second;
    }
    void follow(int32_t lock) {
        if (lock == WithHero && !mUnit->Die()) mTargetPos = heroPos();
        if (lock == WithMonster && mMonster) {
            mTargetPos = mMonster->Pos();
            if (mMonster->Die()) mMonster = {};
        }
        if (mEffect && lock >= WithMonster) mEffect->transform().setPosition(mTargetPos);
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

struct QianHuanUps : SkillUps {
    bool mFocus = false, mBoom = false;
    float mMinRadius = 0, mMaxAttackMult = 1, mTime = 0, mRadiusMult = 1, mBoomAttackAddMult = 0;
    int32_t mBigRatio = 0, mLockState = Anywhere;
    void begin(const PositiveSkillCfgItem& row) { mTime = row.time; }
};
/// A circle of blades. Focused, it shrinks and grows stronger; sometimes a heavy blade falls, and it may end with a blast.
struct Skill_QianHuanJianZhen : Formation {
    QianHuanUps ups;
    float mCurRadius = 0, mMaxRadius = 0;
    int32_t mCurAttack = 0;

    void begin() override {
        const auto row = rowOf<BulletConfig>(idOf(0));
        mMaxRadius = mCurRadius = (row ? row->radius : 0) * ups.mRadiusMult;
        mCurAttack = mAttack;
        mTime = ups.mTime;
        place(ups.mLockState);
        mEffect = effectOnMap(ups.mFocus && sizeOf(mCfg->effects) > 1 ? 1 : 0, mTargetPos);
        if (mEffect) mEffect->transform().setLocalScale(Vec3{1, 1, 1} * ups.mRadiusMult);
        playAudio(0, mTargetPos);
    }
    Run onUpdate(float dt) override {
        if (due(mInternval, dt, mCfg->interval)) {
            if (!ups.mFocus) mCurAttack = mUnit->mData->Attack();
            applySkill();
        }
        follow(ups.mLockState);
        if ((mTime -= dt) <= 0) {
            if (ups.mBoom) blast();
            return Run::Over;
        }
        if (ups.mFocus) {
            const float done = 1 - mTime / mCfg->time;
            mCurRadius = mMaxRadius - done * (mMaxRadius - ups.mMinRadius);
            mCurAttack = part(1 + done * (ups.mMaxAttackMult - 1), mUnit->mData->Attack());
        }
        return Run::On;
    }
    void applySkill() {
        strengthen(mCurRadius);
        strike(0, mCurAttack);
        if (ups.mBigRatio < 1 || !rolls(ups.mBigRatio)) return;
        const Vec3 at = mTargetPos + somewhere() * (mCurRadius * static_cast<float>(Utils::Random(1, 100)) * 0.01f);
        playAudio(1, at);
        fire(1, {.pos = at, .dir = facing()}, mCurAttack);
    }
    void strike(int32_t row, int32_t attack) {
        if (auto* circle = fire<Bullet_QianHuanJianZhen>(row, {.pos = mTargetPos, .dir = facing()}, attack)) circle->mRadius = mCurRadius;
    }
    void blast() {
        strike(2, mCurAttack + part(ups.mBoomAttackAddMult, mCurAttack));
        effectOnMap(2, mTargetPos);
    }
};
Slot<Skill_QianHuanJianZhen> qianHuanJianZhen(EHeroSkillType::QianHuanJianZheng, {
    {FocusMaxAttackMult, {set<&QianHuanUps::mMaxAttackMult>}},
    {FocusMinRadius, {set<&QianHuanUps::mMinRadius>, on<&QianHuanUps::mFocus>}},
    {Epee, {set<&QianHuanUps::mBigRatio>}},
    {Boom, {on<&QianHuanUps::mBoom>, add<&QianHuanUps::mBoomAttackAddMult>}},
    {TimeAdding, {add<&QianHuanUps::mTime>}},
    {LockTarget, {set<&QianHuanUps::mLockState>}},
    {LockMajor, {set<&QianHuanUps::mLockState>}},
    {AreaBigger, {add<&QianHuanUps::mRadiusMult>}},
});

struct ZhuMoUps : SkillUps {
    float mIntervalMult = 1, mBoomAttackAddMult = 0;
    int32_t mPerCount = 1, mLockState = Anywhere;
    bool mBoom = false;
};
/// A star of nine lines, struck in an order that each star has for itself. It may end with a blast at its six points.
struct Skill_ZhuMoJianZhen : Formation {
    static constexpr std::array<std::pair<int, int>, 9> Lines{{{0, 2}, {1, 3}, {2, 4}, {3, 5}, {4, 0}, {5, 1}, {0, 3}, {2, 5}, {1, 4}}};
    ZhuMoUps ups;
    float mDelay = 0;
    std::vector<Vec3> mPoints;
    std::array<int32_t, Lines.size()> mOrder{};
    size_t mNext = 0;

    void begin() override {
        mTime = mCfg->time;
        mDelay = mCfg->delay;
        std::iota(mOrder.begin(), mOrder.end(), 0);
        for (int32_t i = 0; i < 9; ++i) std::swap(mOrder[size_t(i)], mOrder[size_t(Utils::Random(i, 8))]);
        place(ups.mLockState);
        draw();
        playAudio(0, mTargetPos);
        mEffect = effectOnMap(0, mTargetPos);
    }
    void draw() {
        mPoints.clear();
        spread(0, 60, 6, [&](Vec3 way) { mPoints.push_back(mTargetPos + way * mCfg->radius); });
    }
    Run onUpdate(float dt) override {
        mTime -= dt;
        if (waited(mDelay, dt) && due(mInternval, dt, mCfg->interval / ups.mIntervalMult)) applySkill();
        follow(ups.mLockState);
        if (mTime > 0) return Run::On;
        if (ups.mBoom)
            for (const Vec3 point : mPoints) fire(1, {.pos = point, .dir = Up}, mAttack + part(ups.mBoomAttackAddMult, mAttack));
        return Run::Over;
    }
    void applySkill() {
        draw();
        strengthen(mCfg->radius);
        playAudio(1, mTargetPos);
        for (int32_t i = 0; i < ups.mPerCount; ++i) {
            const int32_t line = mOrder[mNext++ % mOrder.size()];
            const auto [from, to] = Lines[size_t(line)];
            fire(0, {.pos = mPoints[size_t(from)], .dir = facing(), .targetPos = mPoints[size_t(to)]});
            if (mEffect) mEffect->SetChildActive(line, true);
        }
    }
    void end() override {
        Formation::end();
        for (int32_t line = 0; mEffect && line < 9; ++line) mEffect->SetChildActive(line, false);
    }
};
Slot<Skill_ZhuMoJianZhen> zhuMoJianZhen(EHeroSkillType::ZhuMoJianZhen, {
    {Interval, {add<&ZhuMoUps::mIntervalMult>}},
    {PerCount, {add<&ZhuMoUps::mPerCount>}},
    {Boom, {on<&ZhuMoUps::mBoom>, add<&ZhuMoUps::mBoomAttackAddMult>}},
    {LockTarget, {set<&ZhuMoUps::mLockState>}},
    {LockMajor, {set<&ZhuMoUps::mLockState>}},
});
}  // namespace
