// The sword school: one sword after the other.
#include "battle/bullets/kinds.h"
#include "battle/bullets/sword_bullets.h"
#include "battle/skills/kinds.h"
#include "battle/skills/slot.h"
#include "battle/skills/volleys.h"
#include "battle/strike.h"
#include "battle/units/logic_hero.h"
#include "config/tables/skills.h"

namespace {
using enum ESkillAttrType;

// ------------------------------------------------------------------ in so many strokes

struct FeiJianUps : SkillUps {
    int32_t mCount = 0, mPierceCount = 2;
    bool mBoom = false;
    float mBoomAttackAddMult = 0;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// One homing sword after the other, each at somebody nearby.
struct Skill_FeiJian : CountedVolleys<HeroSwordSkill, FeiJianUps> {
    static constexpr Fired fires[]{{EBulletType::BulletFeiJian, Aim::AtPlace}};
    void begin() override { mInterval = mCfg->interval; }
    void volley() override {
        playAudio();
        LogicUnit* const target = someoneNear();
        if (!target) return;
        const int32_t row = ups.mBoom && sizeOf(mCfg->bullets) > 1 ? 1 : 0;
        const Vec3 from = bulletPos(row), at = target->Pos();
        if (auto* sword = fireSword<BulletFeiJian>(row, {.pos = from, .dir = toward(from, at), .targetPos = at}))
            sword->SetExtraData(target, ups.mPierceCount, ups.mBoom, ups.mBoomAttackAddMult);
    }
    /// Three tries to find one who lives.
    LogicUnit* someoneNear() const {
        const Around near = around(heroPos(), mCfg->radius, GameConsts::monsterMask);
        for (int tries = 0; tries < 3; ++tries)
            if (LogicUnit* unit = near.any(); unit && !unit->Die()) return unit;
        return nullptr;
    }
};
Slot<Skill_FeiJian> feiJian(EHeroSkillType::FeiJianShu, "Skill_FeiJian", {
    {"mCount", &FeiJianUps::mCount, add(BulletCount)},
    {"mPierceCount", &FeiJianUps::mPierceCount, add(PierceCount)},
    {"mBoom", &FeiJianUps::mBoom, on(Boom)},
    {"mBoomAttackAddMult", &FeiJianUps::mBoomAttackAddMult, add(Boom)},
});

struct LingYunUps : SkillUps {
    int32_t mCount = 0;
    bool mXuanTing = false, mJianFan = false, mLockMonster = false, mJianFeng = false;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Swords fly off in any direction, or at the nearest. They may stay out there for a moment, or come back.
struct Skill_LingYunJianJue : CountedVolleys<HeroSwordSkill, LingYunUps> {
    static constexpr Fired fires[]{EBulletType::MoveLine, Aim::Ahead, Aim::Ahead, EBulletType::MoveLine, Aim::Ahead};
    void volley() override {
        playAudio();
        const int32_t row = (ups.mJianFan ? 2 : ups.mXuanTing ? 1 : 0) + (ups.mJianFeng ? 3 : 0);
        const Vec3 way = ups.mLockMonster ? toward(heroPos(), mUnit->GetNearestEnemyPos(0)) : somewhere();
        const BulletArgs args{.pos = bulletPos(row), .dir = way};
        if (ups.mJianFan || ups.mXuanTing)
            fireSword(row, args);
        else if (auto* sword = fireSword<BulletMoveLine>(row, args))
            sword->mPierceCount = 200;
    }
};
Slot<Skill_LingYunJianJue> lingYunJianJue(EHeroSkillType::LingYunJianJue, "Skill_LingYunJianJue", {
    {"mCount", &LingYunUps::mCount, add(BulletCount)},
    {"mXuanTing", &LingYunUps::mXuanTing, on(XuanTing)},
    {"mJianFan", &LingYunUps::mJianFan, on(JianFan)},
    {"mLockMonster", &LingYunUps::mLockMonster, on(LockMonster)},
    {"mJianFeng", &LingYunUps::mJianFeng, on(AreaBigger)},
});

// ------------------------------------------------------------------ for so long

struct ZiWeiUps : SkillUps {
    int32_t mPierceCount = 1, mZhongJianRatio = 0;
    float mTime = 0, mMaxAttackMult = 1, mZhongJianAttackAddMult = 0;
    void begin(const PositiveSkillCfgItem& row) { mTime = row.time; }
};
/// Swords come out of the air around the hero and fly ahead. They may grow stronger to the end, and some are heavy.
struct Skill_ZiWeiJianJue : TimedVolleys<HeroSwordSkill> {
    static constexpr Fired fires[]{EBulletType::ZiWeiJianJUe};
    ZiWeiUps ups;
    Held<EffectItem> mEffect{*this};

    void begin() override {
        mTime = ups.mTime;
        mInterval = mCfg->interval;
        mEffect = lasting(effectOnUnit(0));
        playAudio();
    }
    void volley() override {
        const float grown = 1 + (ups.mMaxAttackMult - 1) * std::min((ups.mTime - mTime) / mCfg->time, 1.0f);
        int32_t attack = toInt(roundEven(static_cast<double>(grown) * mAttack));
        const bool isHeavy = ups.mZhongJianRatio >= 1 && rolls(ups.mZhongJianRatio);
        if (isHeavy) attack = raised(attack, ups.mZhongJianAttackAddMult);
        const float far = mCfg->radius * (0.3f + Utils::Range(0.7f));
        const Vec3 beside = Quat::about(facing(), Utils::Range(360) * Radian) * Up * far;
        const int32_t row = isHeavy ? 1 : 0;
        if (auto* sword = fireSword<Bullet_ZiWeiJianJue>(row, {.pos = bulletPos(row) + beside, .dir = facing()}, attack))
            sword->mPierceCount = ups.mPierceCount;
    }
};
Slot<Skill_ZiWeiJianJue> ziWeiJianJue(EHeroSkillType::ZiWeiJianJue, "Skill_ZiWeiJianJue", {
    {"mPierceCount", &ZiWeiUps::mPierceCount, add(PierceCount)},
    {"mZhongJianRatio", &ZiWeiUps::mZhongJianRatio, set(ZhongJian)},
    {"mTime", &ZiWeiUps::mTime, add(TimeAdding)},
    {"mMaxAttackMult", &ZiWeiUps::mMaxAttackMult, add(AttackNum)},
    {"mZhongJianAttackAddMult", &ZiWeiUps::mZhongJianAttackAddMult, add(ZhongJianAttack)},
}, {FIELDS(Skill_ZiWeiJianJue, mEffect)});

struct DaQianUps : SkillUps {
    float mInterval = 0, mAngleSpeedMult = 1;
    bool mBoom = false, mFuXia = false, mPenYong = false;
    int32_t mBuffId = 0;
    void begin(const PositiveSkillCfgItem& row) { mInterval = row.interval; }
};
/// Swords rain out of a box, around a place that goes once about a middle near the hero; or about himself, with the box on his back.
struct Skill_DaQianJianXia : TimedVolleys<HeroSwordSkill> {
    static constexpr Fired fires[]{Aim::AtPlace};
    DaQianUps ups;
    Vec3 mTargetPos;
    Held<EffectItem> mEffect{*this};

    float interval() const override { return ups.mInterval; }
    void begin() override {
        mDelay = mCfg->delay;
        mTargetPos = heroPos() + somewhere() * Utils::Range(mCfg->targetradius);
        playAudio(ups.mFuXia ? 1 : 0);
        if (ups.mBuffId > 0) {
            mUnit->AddBuff(ups.mBuffId);
            calacAttack();  // the buff counts at once
        }
        mEffect = lasting(ups.mFuXia ? effectOnUnit(1) : effectOnMap(0, mTargetPos));
    }
    void volley() override {
        if (ups.mFuXia) mTargetPos = heroPos();
        const float rains = mCfg->time - mCfg->delay;
        const float turn = rains > 0 ? 360 * Radian * ups.mAngleSpeedMult * (1 - mTime / rains) : 0;
        rain(directionAt(turn));
        if (ups.mPenYong) rain(directionAt(turn) * -1);
    }
    void rain(Vec3 way) const {
        for (int32_t i = 0; i < mCfg->times; ++i) {
            const Vec3 place = mTargetPos + way * mCfg->radius + somewhere() * Utils::Range(mCfg->targetradius);
            fireSword(ups.mBoom ? 1 : 0, {.pos = mouth(), .dir = facing(), .targetPos = place});
        }
    }
    /// Where they come out.
    Vec3 mouth() const {
        const bool isOpen = mEffect && !mEffect->transform().children().empty();
        return isOpen ? mEffect->transform().children()[0]->position() : heroPos();
    }
};
Slot<Skill_DaQianJianXia> daQianJianXia(EHeroSkillType::DaQianJianXia, "Skill_DaQianJianXia", {
    {"mInterval", &DaQianUps::mInterval, less(Interval, 0.04f)},
    {"mAngleSpeedMult", &DaQianUps::mAngleSpeedMult, add(AngleSpeed)},
    {"mBoom", &DaQianUps::mBoom, on(Boom)},
    {"mFuXia", &DaQianUps::mFuXia, on(BindMajor)},
    {"mPenYong", &DaQianUps::mPenYong, on(PenYong)},
    {"mBuffId", &DaQianUps::mBuffId, buff(PenYong)},
}, {FIELDS(Skill_DaQianJianXia, mTargetPos, mEffect)});

}  // namespace
