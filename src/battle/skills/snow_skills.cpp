// Snow of the ice school: a storm, and balls that roll or hop.
#include "battle/bullets/kinds.h"
#include "battle/bullets/snow_bullets.h"
#include "battle/skills/kinds.h"
#include "battle/skills/slot.h"
#include "battle/strike.h"
#include "config/tables/skills.h"

namespace {
using enum ESkillAttrType;

struct BingFengUps : SkillUps {
    float mInterval = 0, mBiggerMult = 1;
    int32_t mCount = 1, mJuXueBulletId = 0, mBuffId = 0;
    void begin(const PositiveSkillCfgItem& row) { mInterval = row.interval; }
};
/// Snow falls on some places near the hero, and freezes whoever is there again and again.
struct Skill_BingFengXueYu : TimedVolleys<HeroIceSkill> {
    static constexpr Fired fires[]{EBulletType::Bullet_RoundBuff};
    BingFengUps ups;
    ReusedList<Vec3> mPosLst;

    float interval() const override { return ups.mInterval; }
    void begin() override {
        for (int32_t i = 0; i < ups.mCount; ++i) mPosLst.push_back(heroPos() + somewhere() * Utils::Range(mCfg->radius));
        if (mPosLst.empty()) return;
        const bool isHeavy = ups.mInterval < mCfg->interval;
        playAudio(0, mPosLst[0]);
        playAudio(isHeavy ? 2 : 1, mPosLst[0], mTime);
        for (const Vec3 place : mPosLst) {
            ::fire(shot(), ups.mJuXueBulletId, {.pos = place, .dir = facing()});
            EffectItem* const storm = effectOnMap(0, place);
            if (!storm) continue;
            storm->transform().setLocalScale(Vec3{1, 1, 1} * ups.mBiggerMult);
            storm->loop = false;
            storm->SetTime(mTime);
            storm->SetChildActive(0, isHeavy);
        }
    }
    void volley() override {
        for (const Vec3 place : mPosLst) freeze(place);
    }
    void freeze(Vec3 place) const {
        auto* const frost = fire<Bullet_RoundBuff>(0, {.pos = place, .dir = facing()});
        if (!frost) return;
        frost->SetScale(ups.mBiggerMult);
        frost->mHitBuffId = ups.mBuffId;
    }
};
Slot<Skill_BingFengXueYu> bingFengXueYu(EHeroSkillType::BingFengXueYu, "Skill_BingFengXueYu", {
    {"mInterval", &BingFengUps::mInterval, set(Interval)},
    {"mBiggerMult", &BingFengUps::mBiggerMult, add(AreaBigger)},
    {"mCount", &BingFengUps::mCount, add(BulletCount)},
    {"mJuXueBulletId", &BingFengUps::mJuXueBulletId, bullet(JuXueChenLing)},
    {"mBuffId", &BingFengUps::mBuffId, buff(ESkillAttrType::Buff)},
});

struct JiSuUps : SkillUps {
    bool mZhuaShu1 = false, mZhuaShu2 = false;
    int32_t mZhuanShu2Lv = 0, mCount = 0, mJuXueBulletId = 0, mIceCount = 0, mBuffBulletId = 0;
    void begin(const PositiveSkillCfgItem& row) { mCount = row.times; }
};
/// Snowballs roll around the hero.
struct Skill_JiShuXueTuan : HeroIceSkill {
    static constexpr Fired rolling{EBulletType::BulletRoundMove, Aim::AtPlace}, growing{EBulletType::BulletJiSuXueTuan, Aim::AtPlace};
    static constexpr Fired fires[]{rolling, rolling, growing, growing};
    JiSuUps ups;
    Run onUpdate(float) override {
        playAudio();
        const int32_t row = (ups.mZhuaShu1 ? 1 : 0) + (ups.mZhuaShu2 ? 2 : 0);
        spread(angleOf(facing()), stepOf(ups.mCount), ups.mCount, [&](Vec3 way) {
            const BulletArgs args{.pos = heroPos() + way * mCfg->radius, .dir = way, .targetPos = heroPos()};
            Bullet_RoundMove* const ball =
                ups.mZhuaShu2 ? fire<Bullet_JiSuXueTuan_ZhuanShu>(row, args) : fire<Bullet_RoundMove>(row, args);
            if (ball) {
                ball->mMoveLv = ups.mZhuanShu2Lv;
                ball->mIceCount = ups.mIceCount;
                ball->mBuffBulletId = ups.mBuffBulletId;
            }
            ::fire(shot(), std::exchange(ups.mJuXueBulletId, 0), {.pos = args.pos, .dir = facing()});  // with the first one
        });
        return Run::Over;
    }
};
Slot<Skill_JiShuXueTuan> jiShuXueTuan(EHeroSkillType::JiSuXueTuan, {"Skill_JiShuXueTuan", "Skill_JiSuXueTuan_Data"}, {
    {"mZhuaShu1", &JiSuUps::mZhuaShu1, on(ZhuanShu1)},
    {"mZhuaShu2", &JiSuUps::mZhuaShu2, on(ZhuanShu2)},
    {"mZhuanShu2Lv", &JiSuUps::mZhuanShu2Lv, add(ZhuanShu2)},
    {"mCount", &JiSuUps::mCount, add(BulletCount)},
    {"mJuXueBulletId", &JiSuUps::mJuXueBulletId, bullet(JuXueChenLing)},
    {"mIceCount", &JiSuUps::mIceCount, set(IceBullet)},
    {"mBuffBulletId", &JiSuUps::mBuffBulletId, bullet(BuffBullet, EBulletType::Bullet_MajorBuff)},
});

struct TiaoZhuUps : SkillUps {
    bool mZhuaShu1 = false, mZhuaShu2 = false, mCollision = false;
    int32_t mPerCount = 1, mJuXueBulletId = 0;
    float mAreaMultValue = 1;
};
/// A heap of snow hops from corner to corner of a triangle around the place where it began, a second one on the opposite triangle.
struct Skill_TiaoZhuXueTuan : HeroIceSkill {
    static constexpr Fired lands{EBulletType::Bullet_XueLongYueYuan}, fires[]{lands, lands, Aim::Ahead, lands, lands, Aim::Ahead};
    TiaoZhuUps ups;
    Vec3 mPos;
    float mAngle = 0;
    int32_t mCount = 0;
    static constexpr float Third = 120 * Radian, Half = 180 * Radian;

    Vec3 corner(float angle) const { return mPos + directionAt(angle) * mCfg->radius; }
    /// Calls `act` with the corner of each heap, and the way in which it looked at first.
    template <class Act>
    void each(Act act) const {
        act(mAngle, 1.0f);
        if (ups.mPerCount > 1) act(mAngle + Half, -1.0f);
    }

    void begin() override {
        mPos = heroPos();
        mCount = mCfg->times;
        mAngle = angleOf(facing()) + Third;
        each([&](float from, float way) {
            showOnMap(idAt(mCfg->effects, 0), mPos, facing() * way);
            for (int32_t i = 0; ups.mZhuaShu1 && i < 3; ++i) burst(2, corner(from + Third * static_cast<float>(i)));
        });
    }
    Run onUpdate(float dt) override {
        if (due(mInterval, dt, mCfg->interval)) {
            --mCount;
            each([&](float from, float) { hop(corner(from), corner(from + Third)); });
            mAngle += Third;
        }
        return runs(mCount > 0);
    }
    void hop(Vec3 from, Vec3 to) {
        playAudio(0, from);
        const int32_t row = ups.mZhuaShu2 ? 3 : 0;
        burst<Bullet_XueLongYueYuan>(row, from);
        burst<Bullet_XueLongYueYuan>(row + 1, to);
        if (ups.mCollision) fire(5, {.pos = from, .dir = normalise(to - from)});
        ::fire(shot(), std::exchange(ups.mJuXueBulletId, 0), {.pos = to, .dir = facing()});  // once
    }
    template <class Bullet = IBulletBase>
    void burst(int32_t row, Vec3 place) const {
        if (auto* snow = fire<Bullet>(row, {.pos = place, .dir = facing()})) snow->SetScale(ups.mAreaMultValue);
    }
};
Slot<Skill_TiaoZhuXueTuan> tiaoZhuXueTuan(EHeroSkillType::TiaoZhuXueTuan, "Skill_TiaoZhuXueTuan", {
    {"mZhuaShu1", &TiaoZhuUps::mZhuaShu1, on(ZhuanShu1)},
    {"mZhuaShu2", &TiaoZhuUps::mZhuaShu2, on(ZhuanShu2)},
    {"mCollision", &TiaoZhuUps::mCollision, on(Collision)},
    {"mPerCount", &TiaoZhuUps::mPerCount, add(PerCount)},
    {"mJuXueBulletId", &TiaoZhuUps::mJuXueBulletId, bullet(JuXueChenLing)},
    {"mAreaMultValue", &TiaoZhuUps::mAreaMultValue, add(AreaBigger)},
}, {FIELDS(Skill_TiaoZhuXueTuan, mPos, mCount)});

}  // namespace
