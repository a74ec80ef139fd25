// The dash: started by the player as long as it has charges.
#include "battle/bullets/moving_bullets.h"
#include "battle/bullets/types.h"
#include "battle/map/map_mgr.h"
#include "battle/skills/skill_binding.h"
#include "battle/skills/triggered_skills.h"
#include "battle/skills/types.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "foundation/log.h"

namespace {
using enum ESkillAttrType;

/// The upgrades of the dash. The dash of each school uses only some of them; with the initial values they do nothing.
struct DashParams : SkillParams {
    int32_t mMaxTimes = 1, mNoTimesRatio = 0;  ///< number of charges; probability that a dash uses none, in percent
    float mMaxCd = 0, mMaxCdMult = 1;          ///< seconds until a charge returns, and their factor
    float mSpeed = 18, mHurtRatio = 1;         ///< metres per second; factor for damage that the hero takes during the dash
    bool mShunShenJue = false;                 ///< the dash collects pickups within `mShunShenRadius`
    float mShunShenRadius = 10;
    int32_t mSpeedBuffId = 0, mAttackBuffId = 0;
    int32_t mXuanFengSkillId = 0, mTaFengRadio = 0;  ///< a whirlwind; probability of one or two more on the way, in percent
    // swords
    bool mYuJian = false;          ///< the hero rides a sword
    float mSwordSkillCdValue = 0;  ///< seconds that are added to the cooldowns of sword skills; usually negative
    int32_t mSwordBuffId = 0;
    // thunder
    bool mHuaLeiJi = false;       ///< a ball flies ahead
    float mHuaLeiJiUpValue = 0;   ///< attack bonus of the ball and the lightning
    int32_t mLuoLeiBulletId = 0;  ///< lightning at the end, and on the way every `mLuoLeiInterval` seconds
    bool mHaveLuoLeiInterval = false;
    float mLuoLeiInterval = 0;
    // ice
    int32_t mShuangHuaJingSkillId = 0, mBingBuffId = 0;  ///< frost at the end; its buff, if that is not the one of its row
    float mCdShortValue = 1;                             ///< factor for the cooldowns of ice skills after the frost
};
const UpgradableFields dashFields{
    {"mMaxTimes", &DashParams::mMaxTimes, add(DashTimes)},
    {"mNoTimesRatio", &DashParams::mNoTimesRatio, set(DashRatioNoTimes)},
    {"mMaxCd", &DashParams::mMaxCd},
    {"mMaxCdMult", &DashParams::mMaxCdMult, custom(DashCd, [](SkillParams& params, float value) {
        fieldOf(params, &DashParams::mMaxCdMult) = 1 + value;
    })},
    {"mSpeed", &DashParams::mSpeed, set(YuJianXing)},
    {"mHurtRatio", &DashParams::mHurtRatio, custom(Wound, [](SkillParams& params, float value) {
        fieldOf(params, &DashParams::mHurtRatio) = std::max(1 - value, 0.0f);
    })},
    {"mShunShenJue", &DashParams::mShunShenJue, enable(ShunShengJue)},
    {"mShunShenRadius", &DashParams::mShunShenRadius, set(ShunShengJue)},
    // The names of these two codes are exchanged.
    {"mSpeedBuffId", &DashParams::mSpeedBuffId, buff(DashAttackUp)},
    {"mAttackBuffId", &DashParams::mAttackBuffId, buff(DashSpeedUpBuff)},
    {"mXuanFengSkillId", &DashParams::mXuanFengSkillId, set(ESkillAttrType::XuanFeng)},
    {"mTaFengRadio", &DashParams::mTaFengRadio, set(TaFengRatio)},
    {"mYuJian", &DashParams::mYuJian, enable(YuJianXing)},
    {"mSwordSkillCdValue", &DashParams::mSwordSkillCdValue, set(SwordSkillCd)},
    {"mSwordBuffId", &DashParams::mSwordBuffId, buff(SwordAttackUpBuff)},
    {"mHuaLeiJi", &DashParams::mHuaLeiJi, enable(ESkillAttrType::HuaLeiJi)},
    {"mHuaLeiJiUpValue", &DashParams::mHuaLeiJiUpValue, set(ESkillAttrType::HuaLeiJi)},
    {"mHaveLuoLeiInterval", &DashParams::mHaveLuoLeiInterval, enable(DashLuoLeiInterval)},
    {"mLuoLeiInterval", &DashParams::mLuoLeiInterval, set(DashLuoLeiInterval)},
    {"mLuoLeiBulletId", &DashParams::mLuoLeiBulletId, bullet(DashLuoLei),
     custom(DashLuoLei, [](SkillParams&, float) { Log::d("落雷 被动"); })},
    {"mShuangHuaJingSkillId", &DashParams::mShuangHuaJingSkillId, set(ESkillAttrType::ShuangHuaJing)},
    {"mBingBuffId", &DashParams::mBingBuffId, buff(DashBingCd)},
    {"mCdShortValue", &DashParams::mCdShortValue, set(DashIceSkillCd)},
};

/// Moves the hero in the direction in which they walk.
struct Dash : HeroSkillBase {
    DashParams params;
    Vec3 mDirect;
    float mMaxTaFengCd = 0, mTaFengCd = 0;
    int32_t mTaFengCount = 0;
    OwningPooledRef<EffectItem> mEffect{*this};

    void onBegin() override {
        mDirect = mUnit->MoveDirect();
        PlayEffect();
        mUnit->SetBool(EAnimParametor::Runfast, true);  // reset by the animation
        mUnit->mInDash = true;
        mUnit->mDashHurtRadio = params.mHurtRatio;
        castWhirlwind();
        if (params.mTaFengRadio < 1 || Utils::Range(100) > static_cast<float>(params.mTaFengRadio)) return;
        mTaFengCount = Utils::Random(1, 2);
        mTaFengCd = mMaxTaFengCd = mTime / static_cast<float>(mTaFengCount);
    }
    void PlayEffect() override {
        playAudio(audioIndex());
        mEffect = showEffectOnMap(effectIndex(), heroPos(), std::atan2(mDirect.x, mDirect.z));
    }
    virtual int32_t audioIndex() const { return 0; }
    virtual int32_t effectIndex() const { return 0; }
    void castWhirlwind() const { mUnit->CreateSkill<SkillWhirlWind>(params.mXuanFengSkillId); }

    UpdateResult onUpdate(float dt) override {
        if (mEffect) mEffect->transform().setPosition(heroPos());
        mUnit->DashMove(params.mSpeed, dt);
        if (mTaFengCount > 0 && intervalElapsed(mTaFengCd, dt, mMaxTaFengCd)) {
            --mTaFengCount;
            castWhirlwind();
        }
        if (!countDown(mTime, dt)) return UpdateResult::Continue;
        onArrive();
        return UpdateResult::Finished;
    }
    virtual void onArrive() { collectPickups(); }
    void collectPickups() const {
        if (params.mShunShenJue) MapMgr::GetInstance().CheckDashNearItems(heroPos(), params.mShunShenRadius);
    }
    void onEnd() override { mUnit->StopDash(); }
};
/// Its bonuses are given even if the dash is interrupted.
struct Skill_Sword_Dash : Dash {
    int32_t audioIndex() const override { return params.mYuJian ? 1 : 0; }
    int32_t effectIndex() const override { return audioIndex(); }
    void onArrive() override {}
    void onEnd() override {
        Dash::onEnd();
        if (!UnitMgr::TryGetInstance()) return;  // the battle is being destroyed
        collectPickups();
        for (const auto& slot : mUnit->mSkillDataLst)
            if (slot->mAttackType == EAttackType::Sword) slot->ChangeSkillCd(params.mSwordSkillCdValue);
        mUnit->AddBuff(params.mSwordBuffId);
    }
};
struct Skill_Ice_Dash : Dash {
    int32_t effectIndex() const override { return params.mShuangHuaJingSkillId > 0 && sizeOf(mCfg->effects) > 1 ? 1 : 0; }
    void onArrive() override {
        collectPickups();
        auto* const frost = mUnit->CreateSkill<Skill_ShuangHuaJing>(params.mShuangHuaJingSkillId);
        if (!frost) return;
        if (params.mBingBuffId > 0) frost->mBuffId = params.mBingBuffId;
        frost->mShortValue = params.mCdShortValue;
    }
};
struct Skill_Thunder_Dash : Dash {
    int32_t attack() const { return increasedBy(mAttack, params.mHuaLeiJiUpValue); }
    void fireLightning() const { fire(attackStats(attack()), params.mLuoLeiBulletId, {.pos = heroPos(), .dir = mDirect}); }

    void onBegin() override {
        Dash::onBegin();
        if (!params.mHuaLeiJi) return;
        if (auto* ball = fireFromRow<BulletMoveLine>(0, {.pos = bulletPos(0), .dir = mDirect}, attack()))
            ball->mPierceCount = 200;
    }
    UpdateResult onUpdate(float dt) override {
        if (params.mHaveLuoLeiInterval && intervalElapsed(mInterval, dt, params.mLuoLeiInterval)) fireLightning();
        return Dash::onUpdate(dt);
    }
    void onArrive() override {
        collectPickups();
        fireLightning();
    }
};
const std::vector<Member> members = paramMembers<Dash>(dashFields, {
    FIELDS(Dash, mDirect, mMaxTaFengCd, mTaFengCd, mTaFengCount, mEffect)});
BattleClassBinding<Skill_Sword_Dash, HeroSkillBase> sword("Skill_Sword_Dash", members);
BattleClassBinding<Skill_Ice_Dash, HeroSkillBase> ice("Skill_Ice_Dash", members);
BattleClassBinding<Skill_Thunder_Dash, HeroSkillBase> thunder("Skill_Thunder_Dash", members);

/// The slot of the dash. Its charges return one after the other.
struct Skill_Dash_Data : PositiveSkillData {
    static constexpr BulletRule bulletRules[]{EBulletType::MoveLine};
    static constexpr const UpgradableFields& sFields = dashFields;
    DashParams params;
    int32_t mTimes = 1;
    float mPerTime = 0;  ///< seconds until the next dash may start
    Skill_Dash_Data() : PositiveSkillData(params, sFields) {}

    void initDefaultData() override {
        params.mSpeed = mCfg->radius;  // the rows of dashes have the speed there
        params.mMaxCd = mCdTime = mMaxCdTime;
        mTimes = params.mMaxTimes = mUnit->mHeroData->mDashTimes;
    }
    void applySkillAttr(ESkillAttrType code, float value) override {
        if (code == SkillCd)
            params.mMaxCd = value;
        else
            PositiveSkillData::applySkillAttr(code, value);
        mMaxCdTime = std::max(params.mMaxCd * params.mMaxCdMult, 1.0f);
    }
    void onUpdate(float dt) override {
        if (mPerTime > 0) countDown(mPerTime, dt);
        if (mTimes < params.mMaxTimes && intervalElapsed(mCdTime, dt, mMaxCdTime)) ++mTimes;
    }
    bool CheckCanUse() const override { return mTimes >= 1 && mPerTime <= 0; }
    void beginUse() override {
        if (params.mNoTimesRatio < 1 || Utils::Range(100) > static_cast<float>(params.mNoTimesRatio)) --mTimes;
        mPerTime = mCfg->time;
        mUnit->AddBuff(params.mSpeedBuffId);
        mUnit->AddBuff(params.mAttackBuffId);
    }
    /// Also uses up a charge, because a dash starts at once. Other skills call `beginUse` when their animation starts.
    BattleObjectPtr<HeroSkillBase> CreateSkill() override {
        beginUse();
        switch (static_cast<EAttackType>(mUnit->mCfg->schtype)) {
            case EAttackType::Ice: return createCast<Skill_Ice_Dash>(params);
            case EAttackType::Thunder: return createCast<Skill_Thunder_Dash>(params);
            default: return createCast<Skill_Sword_Dash>(params);
        }
    }
};
TypeBinding<Skill_Dash_Data> dash(EHeroSkillType::Dash, "Skill_Dash_Data", paramMembers<Skill_Dash_Data>(dashFields, {
    FIELDS(Skill_Dash_Data, mTimes, mPerTime),
    {"MaxTimes", property(+[](Skill_Dash_Data& self) { return self.params.mMaxTimes; })},
    {"CdProgress", property(+[](Skill_Dash_Data& self) { return self.mCdTime / self.mMaxCdTime; })},
}));
}  // namespace
