// The dash: it fires when the player wants, as long as it has charges.
#include "battle/bullets/moving_bullets.h"
#include "battle/bullets/kinds.h"
#include "battle/map/map_mgr.h"
#include "battle/skills/extra_skills.h"
#include "battle/skills/kinds.h"
#include "battle/skills/slot.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "foundation/log.h"

namespace {
using enum ESkillAttrType;

/// What its upgrades add. Each brings something only to the school whose dash reads it; 0 is nothing everywhere.
struct DashUps : SkillUps {
    int32_t mMaxTimes = 1, mNoTimesRatio = 0;  ///< charges, and the chance that a dash keeps its own
    float mMaxCd = 0, mMaxCdMult = 1, mSpeed = 18, mHurtRatio = 1, mShunShenRadius = 10;
    bool mShunShenJue = false;  ///< what lies in that radius comes along
    int32_t mSpeedBuffId = 0, mAttackBuffId = 0, mXuanFengSkillId = 0, mTaFengRadio = 0;
    bool mYuJian = false;  // swords
    float mSwordSkillCdValue = 0;
    int32_t mSwordBuffId = 0;
    bool mHuaLeiJi = false, mHaveLuoLeiInterval = false;  // thunder
    float mHuaLeiJiUpValue = 0, mLuoLeiInterval = 0;
    int32_t mLuoLeiBulletId = 0;
    int32_t mShuangHuaJingSkillId = 0, mBingBuffId = 0;  // ice
    float mCdShortValue = 1;
};
const UpsFields dashFields{
    {"mMaxTimes", &DashUps::mMaxTimes, add(DashTimes)},
    {"mNoTimesRatio", &DashUps::mNoTimesRatio, set(DashRatioNoTimes)},
    {"mMaxCd", &DashUps::mMaxCd},
    {"mMaxCdMult", &DashUps::mMaxCdMult, own(DashCd, [](SkillUps& ups, float value) { fieldOf(ups, &DashUps::mMaxCdMult) = 1 + value; })},
    {"mSpeed", &DashUps::mSpeed, set(YuJianXing)},
    {"mHurtRatio", &DashUps::mHurtRatio,
     own(Wound, [](SkillUps& ups, float value) { fieldOf(ups, &DashUps::mHurtRatio) = std::max(1 - value, 0.0f); })},
    {"mShunShenJue", &DashUps::mShunShenJue, on(ShunShengJue)},
    {"mShunShenRadius", &DashUps::mShunShenRadius, set(ShunShengJue)},
    {"mSpeedBuffId", &DashUps::mSpeedBuffId, buff(DashAttackUp)},
    {"mAttackBuffId", &DashUps::mAttackBuffId, buff(DashSpeedUpBuff)},
    {"mXuanFengSkillId", &DashUps::mXuanFengSkillId, set(ESkillAttrType::XuanFeng)},
    {"mTaFengRadio", &DashUps::mTaFengRadio, set(TaFengRatio)},
    {"mYuJian", &DashUps::mYuJian, on(YuJianXing)},
    {"mSwordSkillCdValue", &DashUps::mSwordSkillCdValue, set(SwordSkillCd)},
    {"mSwordBuffId", &DashUps::mSwordBuffId, buff(SwordAttackUpBuff)},
    {"mHuaLeiJi", &DashUps::mHuaLeiJi, on(ESkillAttrType::HuaLeiJi)},
    {"mHuaLeiJiUpValue", &DashUps::mHuaLeiJiUpValue, set(ESkillAttrType::HuaLeiJi)},
    {"mHaveLuoLeiInterval", &DashUps::mHaveLuoLeiInterval, on(DashLuoLeiInterval)},
    {"mLuoLeiInterval", &DashUps::mLuoLeiInterval, set(DashLuoLeiInterval)},
    {"mLuoLeiBulletId", &DashUps::mLuoLeiBulletId, bullet(DashLuoLei), own(DashLuoLei, [](SkillUps&, float) { Log::d("落雷 被动"); })},
    {"mShuangHuaJingSkillId", &DashUps::mShuangHuaJingSkillId, set(ESkillAttrType::ShuangHuaJing)},
    {"mBingBuffId", &DashUps::mBingBuffId, buff(DashBingCd)},
    {"mCdShortValue", &DashUps::mCdShortValue, set(DashIceSkillCd)},
};

/// Moves the hero on the way that he was going.
struct Dash : HeroSkillBase {
    DashUps ups;
    Vec3 mDirect;
    float mMaxTaFengCd = 0, mTaFengCd = 0;
    int32_t mTaFengCount = 0;
    Held<EffectItem> mEffect{*this};

    void begin() override {
        mDirect = mUnit->MoveDirect();
        playAudio(sound());
        mEffect = effectOnMap(look(), heroPos(), std::atan2(mDirect.x, mDirect.z));
        mUnit->SetBool(EAnimParametor::Runfast, true);  // the motion takes it back
        mUnit->mInDash = true;
        mUnit->mDashHurtRadio = ups.mHurtRatio;
        whirl();
        if (ups.mTaFengRadio < 1 || Utils::Range(100) > static_cast<float>(ups.mTaFengRadio)) return;
        mTaFengCount = Utils::Random(1, 2);
        mTaFengCd = mMaxTaFengCd = mTime / static_cast<float>(mTaFengCount);
    }
    virtual int32_t sound() const { return 0; }
    virtual int32_t look() const { return 0; }
    void whirl() const { mUnit->CreateSkill<SkillWhirlWind>(ups.mXuanFengSkillId); }

    Run onUpdate(float dt) override {
        if (mEffect) mEffect->transform().setPosition(heroPos());
        mUnit->DashMove(ups.mSpeed, dt);
        if (mTaFengCount > 0 && due(mTaFengCd, dt, mMaxTaFengCd)) {
            --mTaFengCount;
            whirl();
        }
        if ((mTime -= dt) > 0) return Run::On;
        arrive();
        return Run::Over;
    }
    virtual void arrive() { sweep(); }
    void sweep() const {
        if (ups.mShunShenJue) MapMgr::GetInstance().CheckDashNearItems(heroPos(), ups.mShunShenRadius);
    }
    void end() override { mUnit->StopDash(); }
};
/// What it brings comes even when it is cut short.
struct Skill_Sword_Dash : Dash {
    int32_t sound() const override { return ups.mYuJian ? 1 : 0; }
    int32_t look() const override { return sound(); }
    void arrive() override {}
    void end() override {
        Dash::end();
        if (!UnitMgr::TryGetInstance()) return;  // the battle is taken down
        sweep();
        for (const auto& slot : mUnit->mSkillDataLst)
            if (slot->mAttackType == EAttackType::Sword) slot->ChangeSkillCd(ups.mSwordSkillCdValue);
        mUnit->AddBuff(ups.mSwordBuffId);
    }
};
struct Skill_Ice_Dash : Dash {
    int32_t look() const override { return ups.mShuangHuaJingSkillId > 0 && sizeOf(mCfg->effects) > 1 ? 1 : 0; }
    void arrive() override {
        sweep();
        auto* const frost = mUnit->CreateSkill<Skill_ShuangHuaJing>(ups.mShuangHuaJingSkillId);
        if (!frost) return;
        if (ups.mBingBuffId > 0) frost->mBuffId = ups.mBingBuffId;
        frost->mShortValue = ups.mCdShortValue;
    }
};
struct Skill_Thunder_Dash : Dash {
    int32_t attack() const { return raised(mAttack, ups.mHuaLeiJiUpValue); }
    void strike() const { ::fire(shot(attack()), ups.mLuoLeiBulletId, {.pos = heroPos(), .dir = mDirect}); }

    void begin() override {
        Dash::begin();
        if (!ups.mHuaLeiJi) return;
        if (auto* ball = fire<BulletMoveLine>(0, {.pos = bulletPos(0), .dir = mDirect}, attack())) ball->mPierceCount = 200;
    }
    Run onUpdate(float dt) override {
        if (ups.mHaveLuoLeiInterval && due(mInterval, dt, ups.mLuoLeiInterval)) strike();
        return Dash::onUpdate(dt);
    }
    void arrive() override {
        sweep();
        strike();
    }
};
const std::vector<Member> rows = withUps<Dash>(dashFields, {FIELDS(Dash, mDirect, mMaxTaFengCd, mTaFengCd, mTaFengCount, mEffect)});
DefineOfBattle<Skill_Sword_Dash, HeroSkillBase> sword("Skill_Sword_Dash", rows);
DefineOfBattle<Skill_Ice_Dash, HeroSkillBase> ice("Skill_Ice_Dash", rows);
DefineOfBattle<Skill_Thunder_Dash, HeroSkillBase> thunder("Skill_Thunder_Dash", rows);

/// Charges, which come back one after the other.
struct Skill_Dash_Data : PositiveSkillData {
    static constexpr Fired fires[]{EBulletType::MoveLine};
    static constexpr const UpsFields& sFields = dashFields;
    DashUps ups;
    int32_t mTimes = 1;
    float mPerTime = 0;  // before the next one may start
    Skill_Dash_Data() : PositiveSkillData(ups, sFields) {}

    void initDefaultData() override {
        ups.mSpeed = mCfg->radius;
        ups.mMaxCd = mCdTime = mMaxCdTime;
        mTimes = ups.mMaxTimes = mUnit->mHeroData->mDashTimes;
    }
    void applySkillAttr(ESkillAttrType code, float value) override {
        if (code == SkillCd)
            ups.mMaxCd = value;
        else
            PositiveSkillData::applySkillAttr(code, value);
        mMaxCdTime = std::max(ups.mMaxCd * ups.mMaxCdMult, 1.0f);
    }
    void onUpdate(float dt) override {
        if (mPerTime > 0) mPerTime -= dt;
        if (mTimes < ups.mMaxTimes && due(mCdTime, dt, mMaxCdTime)) ++mTimes;
    }
    bool CheckCanUse() const override { return mTimes >= 1 && mPerTime <= 0; }
    void beginUse() override {
        if (ups.mNoTimesRatio < 1 || Utils::Range(100) > static_cast<float>(ups.mNoTimesRatio)) --mTimes;
        mPerTime = mCfg->time;
        mUnit->AddBuff(ups.mSpeedBuffId);
        mUnit->AddBuff(ups.mAttackBuffId);
    }
    New<HeroSkillBase> CreateSkill() override {
        beginUse();
        const int32_t school = mUnit->mCfg->schtype;
        return school == 4 ? begun<Skill_Ice_Dash>(ups) : school == 3 ? begun<Skill_Thunder_Dash>(ups) : begun<Skill_Sword_Dash>(ups);
    }
};
Kind<Skill_Dash_Data> dash(EHeroSkillType::Dash, "Skill_Dash_Data", withUps<Skill_Dash_Data>(dashFields, {
    FIELDS(Skill_Dash_Data, mTimes, mPerTime),
    {"MaxTimes", getter(+[](Skill_Dash_Data& self) { return self.ups.mMaxTimes; })},
    {"CdProgress", getter(+[](Skill_Dash_Data& self) { return self.mCdTime / self.mMaxCdTime; })},
}));
}  // namespace
