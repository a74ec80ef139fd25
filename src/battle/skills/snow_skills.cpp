// Snow skills of the ice school: a storm, and snowballs that roll or jump.
#include "battle/bullets/snow_bullets.h"
#include "battle/bullets/types.h"
#include "battle/skills/skill_binding.h"
#include "battle/skills/types.h"
#include "battle/units/area_query.h"
#include "config/tables/skills.h"

namespace {
using enum ESkillAttrType;

struct BingFengParams : SkillParams {
    float mInterval = 0, mBiggerMult = 1;
    int32_t mCount = 1, mJuXueBulletId = 0, mBuffId = 0;
    void initFrom(const PositiveSkillCfgItem& row) { mInterval = row.interval; }
};
/// Snow falls on some places near the hero and hits the units there at intervals.
struct Skill_BingFengXueYu : TimedVolleys<HeroIceSkill> {
    static constexpr BulletRule bulletRules[]{EBulletType::Bullet_RoundBuff};
    BingFengParams params;
    PooledVector<Vec3> mPosLst;

    float interval() const override { return params.mInterval; }
    void onBegin() override {
        for (int32_t i = 0; i < params.mCount; ++i) mPosLst.push_back(heroPos() + randomDirection() * Utils::Range(mCfg->radius));
        if (mPosLst.empty()) return;
        playAudio(0, mPosLst[0]);
        playAudio(isHeavy() ? 2 : 1, mPosLst[0], mTime);
        for (const Vec3 pos : mPosLst) fire(attackStats(), params.mJuXueBulletId, {.pos = pos, .dir = facing()});
        PlayEffect();
    }
    bool isHeavy() const { return params.mInterval < mCfg->interval; }
    void PlayEffect() override {
        for (const Vec3 pos : mPosLst) {
            EffectItem* const storm = showEffectOnMap(0, pos);
            if (!storm) continue;
            storm->transform().setLocalScale(Vec3{1, 1, 1} * params.mBiggerMult);
            storm->loop = false;
            storm->SetTime(mTime);
            storm->SetChildActive(0, isHeavy());
        }
    }
    void volley() override {
        for (const Vec3 pos : mPosLst) freeze(pos);
    }
    void freeze(Vec3 pos) const {
        auto* const frost = fireFromRow<Bullet_RoundBuff>(0, {.pos = pos, .dir = facing()});
        if (!frost) return;
        frost->SetScale(params.mBiggerMult);
        frost->mHitBuffId = params.mBuffId;
    }
};
SkillBinding<Skill_BingFengXueYu> bingFengXueYu(EHeroSkillType::BingFengXueYu, "Skill_BingFengXueYu", {
    {"mInterval", &BingFengParams::mInterval, set(Interval)},
    {"mBiggerMult", &BingFengParams::mBiggerMult, add(AreaBigger)},
    {"mCount", &BingFengParams::mCount, add(BulletCount)},
    {"mJuXueBulletId", &BingFengParams::mJuXueBulletId, bullet(JuXueChenLing)},
    {"mBuffId", &BingFengParams::mBuffId, buff(ESkillAttrType::Buff)},
}, {readOnlyList<&Skill_BingFengXueYu::mPosLst>("mPosLst")});

struct JiSuParams : CountParams {
    bool mZhuaShu1 = false, mZhuaShu2 = false;  ///< stronger snowballs; they roll on after their round
    int32_t mZhuanShu2Lv = 0, mJuXueBulletId = 0, mIceCount = 0, mBuffBulletId = 0;
};
/// Snowballs that roll around the hero.
struct Skill_JiShuXueTuan : HeroIceSkill {
    static constexpr BulletRule rollingRule{EBulletType::BulletRoundMove, Aim::AtPosition};
    static constexpr BulletRule rollingOnRule{EBulletType::BulletJiSuXueTuan, Aim::AtPosition};
    static constexpr BulletRule bulletRules[]{rollingRule, rollingRule, rollingOnRule, rollingOnRule};
    JiSuParams params;
    UpdateResult onUpdate(float) override {
        playAudio();
        const int32_t index = (params.mZhuaShu1 ? 1 : 0) + (params.mZhuaShu2 ? 2 : 0);
        forEachDirection(facing(), fullCircleStep(params.mCount), params.mCount, [&](Vec3 direction) {
            const BulletArgs args{.pos = heroPos() + direction * mCfg->radius, .dir = direction, .targetPos = heroPos()};
            Bullet_RoundMove* const ball = params.mZhuaShu2 ? fireFromRow<Bullet_JiSuXueTuan_ZhuanShu>(index, args)
                                                            : fireFromRow<Bullet_RoundMove>(index, args);
            if (ball) {
                ball->mMoveLv = params.mZhuanShu2Lv;
                ball->mIceCount = params.mIceCount;
                ball->mBuffBulletId = params.mBuffBulletId;
            }
            // Only the first ball brings this bullet.
            fire(attackStats(), std::exchange(params.mJuXueBulletId, 0), {.pos = args.pos, .dir = facing()});
        });
        return UpdateResult::Finished;
    }
};
SkillBinding<Skill_JiShuXueTuan> jiShuXueTuan(EHeroSkillType::JiSuXueTuan, {"Skill_JiShuXueTuan", "Skill_JiSuXueTuan_Data"}, {
    {"mZhuaShu1", &JiSuParams::mZhuaShu1, enable(ZhuanShu1)},
    {"mZhuaShu2", &JiSuParams::mZhuaShu2, enable(ZhuanShu2)},
    {"mZhuanShu2Lv", &JiSuParams::mZhuanShu2Lv, add(ZhuanShu2)},
    {"mCount", &JiSuParams::mCount, add(BulletCount)},
    {"mJuXueBulletId", &JiSuParams::mJuXueBulletId, bullet(JuXueChenLing)},
    {"mIceCount", &JiSuParams::mIceCount, set(IceBullet)},
    {"mBuffBulletId", &JiSuParams::mBuffBulletId, bullet(BuffBullet, EBulletType::Bullet_MajorBuff)},
});

struct TiaoZhuParams : SkillParams {
    bool mZhuaShu1 = false, mZhuaShu2 = false;  ///< hits all corners at the start; scatters ice at each landing
    bool mCollision = false;                    ///< also hits between the corners
    int32_t mPerCount = 1, mJuXueBulletId = 0;
    float mAreaMultValue = 1;
};
/// A heap of snow that jumps from corner to corner of a triangle around its start. An upgrade adds a second one on the opposite
/// triangle.
struct Skill_TiaoZhuXueTuan : HeroIceSkill {
    static constexpr BulletRule landingRule{EBulletType::Bullet_XueLongYueYuan};
    static constexpr BulletRule bulletRules[]{landingRule, landingRule, Aim::Ahead, landingRule, landingRule, Aim::Ahead};
    TiaoZhuParams params;
    Vec3 mPos;
    float mAngle = 0;
    int32_t mCount = 0;
    static constexpr float Third = 120 * RadiansPerDegree, Half = 180 * RadiansPerDegree;

    Vec3 corner(float angle) const { return mPos + directionFromAngle(angle) * mCfg->radius; }
    /// Calls `callable` for each heap, with the angle of its corner, and with 1 if its effect faces like the hero, or -1 if it
    /// faces the opposite direction.
    template <class Callable>
    void each(Callable callable) const {
        callable(mAngle, 1.0f);
        if (params.mPerCount > 1) callable(mAngle + Half, -1.0f);
    }

    void onBegin() override {
        mPos = heroPos();
        mCount = mCfg->times;
        mAngle = angleOf(facing()) + Third;
        PlayEffect();
        each([&](float from, float) {
            for (int32_t i = 0; params.mZhuaShu1 && i < 3; ++i) burst(2, corner(from + Third * static_cast<float>(i)));
        });
    }
    void PlayEffect() override {
        each([&](float, float sign) { spawnEffect(idAt(mCfg->effects, 0), mPos, facing() * sign); });
    }
    UpdateResult onUpdate(float dt) override {
        if (intervalElapsed(mInterval, dt, mCfg->interval)) {
            --mCount;
            each([&](float from, float) { hop(corner(from), corner(from + Third)); });
            mAngle += Third;
        }
        return continueIf(mCount > 0);
    }
    void hop(Vec3 from, Vec3 to) {
        playAudio(0, from);
        const int32_t index = params.mZhuaShu2 ? 3 : 0;
        burst<Bullet_XueLongYueYuan>(index, from);
        burst<Bullet_XueLongYueYuan>(index + 1, to);
        if (params.mCollision) fireFromRow(5, {.pos = from, .dir = normalise(to - from)});
        fire(attackStats(), std::exchange(params.mJuXueBulletId, 0), {.pos = to, .dir = facing()});  // only once
    }
    template <class Bullet = IBulletBase>
    void burst(int32_t index, Vec3 pos) const {
        if (auto* snow = fireFromRow<Bullet>(index, {.pos = pos, .dir = facing()})) snow->SetScale(params.mAreaMultValue);
    }
};
SkillBinding<Skill_TiaoZhuXueTuan> tiaoZhuXueTuan(EHeroSkillType::TiaoZhuXueTuan, "Skill_TiaoZhuXueTuan", {
    {"mZhuaShu1", &TiaoZhuParams::mZhuaShu1, enable(ZhuanShu1)},
    {"mZhuaShu2", &TiaoZhuParams::mZhuaShu2, enable(ZhuanShu2)},
    {"mCollision", &TiaoZhuParams::mCollision, enable(Collision)},
    {"mPerCount", &TiaoZhuParams::mPerCount, add(PerCount)},
    {"mJuXueBulletId", &TiaoZhuParams::mJuXueBulletId, bullet(JuXueChenLing)},
    {"mAreaMultValue", &TiaoZhuParams::mAreaMultValue, add(AreaBigger)},
}, {FIELDS(Skill_TiaoZhuXueTuan, mPos, mCount)});
}  // namespace
