#include "battle/units/unit_data.h"

#include "battle/map/map_mgr.h"
#include "battle/passives/passive.h"
#include "battle/skills/kinds.h"
#include "battle/units/logic_monster.h"
#include "config/tables/units.h"
#include "foundation/notify_mgr.h"
#include "platform/class_table.h"

static int32_t part(float mult, int64_t whole) { return toInt(mult * static_cast<float>(whole)); }

void UnitData::SetHP(int64_t hp) {
    mHp = std::clamp<int64_t>(hp, 0, CurMaxHp());
    if (hp <= 0) mDie = true;
}
int32_t UnitData::Attack() const { return toInt(std::floor(mMultAttack * static_cast<float>(mAttack))); }

void UnitData::reduce(int32_t& hurt) const {
    if (mMultHit > 1) hurt = part(mMultHit, hurt);
    protect(hurt);
}
/// What protects may take all of a hit, but makes it no healing.
void UnitData::protect(int32_t& hurt) const {
    if (mWoundMult > 0.0001f) hurt = part(std::max(1 - mWoundMult, 0.0f), hurt);
}
void UnitData::HandleHurt(int32_t& hurt, EAttackType) {
    reduce(hurt);
    SetHP(mHp - hurt);
}

// ------------------------------------------------------------------ monsters

void UnitMonsterData::initData(Vec3 pos, int32_t id, int32_t uid) {
    mCfg = MonsterConfig::GetInstance().GetConfigItem(id);
    if (!mCfg) throw ArgumentError("there is no monster " + std::to_string(id));
    mPos = mInitPos = pos;
    mResId = id;
    mUid = uid;
    mInShow = mDie = mIsMajor = false;
    mUnitType = EUnitType::Monster;
    mWarnDis = mCfg->warnDis;
    mMaxHp = mHp = mCfg->hp;
    mBaseAttack = mAttack = mCfg->atk;
    mSpeed = mBaseSpeed = static_cast<float>(mCfg->speed) / 1000;
    mWoundMult = mMultCrit = mMultCritHarm = 0;
    mMultHit = mMultSpeed = mMultAttack = 1;
    mHurtTypeMults.fill(1);
}

void UnitMonsterData::HandleHurt(int32_t& hurt, EAttackType attackType) {
    if (const float mult = mHurtTypeMults.at(size_t(attackType)); mult > 1) hurt = part(mult, hurt);
    UnitData::HandleHurt(hurt, attackType);
}

void UnitMonsterData::Release() {
    mInShow = false;
    mUnit = nullptr;
    PoolDataMgr::GetInstance().Despawn(mPoolName, *this);
}

// ------------------------------------------------------------------ the hero

static void tell(GameEvent event) { NotifyMgr::GetInstance().SendMsg(event); }

void UnitHeroData::initData(Vec3 pos) {
    mPos = pos;
    mMultCritHarm = 0;
    mMultHit = 1;
    mDie = mRecoverQiNoHurt = false;
    mExtraAttack = 0;
    mPickUpRangeMult = 1;
    mAttackTypeMults.fill(1);
}

void UnitHeroData::SetHP(int64_t hp) {
    UnitData::SetHP(hp);
    tell(GameEvent::UpdateHp);
    mActions->tell(PassiveActions::Hp, &PassiveAction::onHp, static_cast<float>(mHp));
}
void UnitHeroData::SetExtraHP(int64_t hp) {
    mExtraHp = std::min(hp, mMaxExtraHP);
    tell(GameEvent::UpdateExtraHp);
}
void UnitHeroData::SetQiHp(int64_t qi) {
    mQiHp = std::min(qi, mMaxQiHp);
    mActions->tell(PassiveActions::Qi, &PassiveAction::onQi, static_cast<float>(mQiHp));
    tell(GameEvent::UpdateQi);
}
void UnitHeroData::SetMultSpeed(float mult) {
    UnitData::SetMultSpeed(mult);
    mActions->tell(PassiveActions::Speed, &PassiveAction::onSpeed, Speed());
}
void UnitHeroData::SetAddSpeed(float mult) {
    UnitData::SetAddSpeed(mult);
    mActions->tell(PassiveActions::Speed, &PassiveAction::onSpeed, Speed());
}
void UnitHeroData::SetMaxHp(float mult) {
    mMaxHpMult += mult;
    mCurMaxHp = std::max(part(mMaxHpMult, mMaxHp), 1);  // whatever he paid with
    mHp = std::min(mHp, mCurMaxHp);
}
void UnitHeroData::SetQiSpeedMult(float mult) {
    mQiSpeedMult = std::max(mult, 0.0f);
    mQiSpeed = mQiSpeedMult * mBaseQiSpeed;
}

void UnitHeroData::HandleApplyAttrSkill(ESkillAttrType type, float value) {
    using enum ESkillAttrType;
    switch (type) {
        case Attack: mMultAttack += value; break;
        case Crit: mMultCrit += value; break;
        case CritHarm: mMultCritHarm += value; break;
        case Wound: mWoundMult += value; break;
        case PickUpRange:
            mPickUpRangeMult += value;
            MapMgr::GetInstance().SetSearchRangeMult(mPickUpRangeMult);
            mActions->tell(PassiveActions::Collect, &PassiveAction::onCollect, mPickUpRangeMult);
            break;
        case ESkillAttrType::Speed: SetMultSpeed(mMultSpeed + value); break;
        case Exp: mExpCollectMult += value; break;
        case QiSpeed: SetQiSpeedMult(mQiSpeedMult + value); break;
        case Qi: {
            const auto more = toInt(roundEven(static_cast<float>(mBaseQiHp) * value));
            mMaxQiHp += more;
            SetQiHp(mQiHp + more);
            break;
        }
        case ShieldMaxMult:
            mMaxExtraHpMult += value;
            mMaxExtraHP += part(value, mMaxHp);
            break;
        default: break;
    }
}
int32_t UnitHeroData::Attack() const {
    return toInt(std::floor((mExtraAttack + mMultAttack) * static_cast<float>(mAttack)));
}

void UnitHeroData::HandleHurt(int32_t& hurt, EAttackType) {
    if (!mRecoverQiNoHurt) mQiCd = mMaxQiCd;
    protect(hurt);
    if (mExtraHp > 0) {
        mQiDamageNum += hurt;
        const int64_t left = mExtraHp - hurt;
        SetExtraHP(std::max<int64_t>(left, 0));
        hurt = static_cast<int32_t>(std::max<int64_t>(-left, 0));
        if (left >= 0) return;
    }
    handleHurtByQi(hurt);
}

void UnitHeroData::handleHurtByQi(int32_t hurt) {
    if (mQiHp <= 0) {
        mHpDamageNum += hurt;
        SetHP(mHp - hurt);
        return;
    }
    const int64_t left = mQiHp - hurt;
    SetQiHp(std::max<int64_t>(left, 0));  // one that watches the qi may take the rest upon itself
    if (left > 0 || std::exchange(mNoHurt, false)) return;
    SetHP(mHp + left);
}

void UnitHeroData::RecoverHp(int32_t& hp) {
    hp = part(mRecoverMult, hp);
    mHpRecoverNum += hp;
    SetHP(mHp + hp);
}
void UnitHeroData::RecoverQiValue(float ratio) {
    if (mQiHp >= mMaxQiHp) return;
    const auto add = toInt(roundEven(static_cast<float>(mMaxQiHp) * ratio));
    mQiRecoverNum += add;
    SetQiHp(mQiHp + add);
}

static Define<UnitData> unitData("UnitData", {
    {"mDie", &UnitData::mDie}, {"mLv", &UnitData::mLv}, {"mBaseAttack", &UnitData::mBaseAttack},
    {"mAttack", &UnitData::mAttack}, {"mCrit", &UnitData::mCrit}, {"mCritHarm", &UnitData::mCritHarm},
    {"mBlood", &UnitData::mBlood}, {"mSpeed", &UnitData::mSpeed}, {"mBaseSpeed", &UnitData::mBaseSpeed},
    {"mMaxHp", &UnitData::mMaxHp}, {"mHp", &UnitData::mHp}, {"mExtraHp", &UnitData::mExtraHp},
    {"mMaxExtraHP", &UnitData::mMaxExtraHP}, {"mMaxExtraHpMult", &UnitData::mMaxExtraHpMult},
    {"mMultBlood", &UnitData::mMultBlood}, {"mMultHit", &UnitData::mMultHit}, {"mMultCrit", &UnitData::mMultCrit},
    {"mMultSpeed", &UnitData::mMultSpeed}, {"mMultAttack", &UnitData::mMultAttack},
    {"mMultCritHarm", &UnitData::mMultCritHarm}, {"mWoundMult", &UnitData::mWoundMult},
    {"mIsMajor", &UnitData::mIsMajor}, {"mWarnDis", &UnitData::mWarnDis}, {"mUnitType", &UnitData::mUnitType},
    {"mPos", &UnitData::mPos},
    {"Die", &UnitData::mDie}, {"MaxHp", &UnitData::mMaxHp}, {"Pos", &UnitData::mPos}, {"MultAttack", &UnitData::mMultAttack},
    {"IsMajor", &UnitData::mIsMajor}, {"WarnDis", &UnitData::mWarnDis}, {"UnitType", &UnitData::mUnitType},
    {"HP", getter(&UnitData::HP, &UnitData::SetHP)},
    {"ExtraHP", getter(&UnitData::ExtraHP, &UnitData::SetExtraHP)},
    {"HpRatio", getter(+[](UnitData& self) { return static_cast<float>(self.HP()) / static_cast<float>(self.CurMaxHp()); })},
    {"Speed", getter(&UnitData::Speed)},
    {"MultSpeed", getter(+[](UnitData& self) { return self.mMultSpeed; }, &UnitData::SetMultSpeed)},
    {"MultCrit", getter(+[](UnitData& self) { return self.mMultCrit; }, &UnitData::SetMultCrit)},
    {"MultCritHarm", getter(+[](UnitData& self) { return self.mMultCritHarm; }, &UnitData::SetMultCritHarm)},
    {"BloodMult", getter(+[](UnitData& self) { return self.mMultBlood; }, &UnitData::SetBloodMult)},
    {"WoundMult", getter(+[](UnitData& self) { return self.mWoundMult; }, &UnitData::SetWoundMult)},
    {"MaxExtraHPMult", getter(+[](UnitData& self) { return self.mMaxExtraHpMult; }, &UnitData::SetMaxExtraHPMult)},
    {"BaseAttack", &UnitData::mBaseAttack},
    {"SetAddSpeed", &UnitData::SetAddSpeed},
    {"AddCrit", method([](UnitData& self, float crit) { self.mCrit += crit; })},
    {"Attack", getter(&UnitData::Attack)},
    {"Crit", getter(&UnitData::Crit)},
    {"CritHarm", getter(&UnitData::CritHarm, +[](UnitData& self, float harm) { self.mCritHarm = harm; })},
    {"Blood", getter(&UnitData::Blood)},
    {"AddAttack", &UnitData::AddAttack},
    {"GetAttackTypeMult", &UnitData::GetAttackTypeMult},
    {"ChangeAttackTypeMult", &UnitData::ChangeAttackTypeMult},
    {"ChangeHurtTypeMult", &UnitData::ChangeHurtTypeMult},
    {"HandleHurt", &UnitData::HandleHurt},
    {"RecoverHp", args<int32_t&>(&UnitData::RecoverHp)},
    {"RecoverHp", args<>(&UnitData::RecoverHp)},
});
static Define<UnitMonsterData, UnitData> monsterData("UnitMonsterData", {
    {"mUid", &UnitMonsterData::mUid}, {"mResId", &UnitMonsterData::mResId}, {"mUnit", &UnitMonsterData::mUnit},
    {"mCfg", &UnitMonsterData::mCfg}, {"mInitPos", &UnitMonsterData::mInitPos},
    {"mInShow", &UnitMonsterData::mInShow},
});
static Define<UnitHeroData, UnitData> heroData("UnitHeroData", {
    {"mMaxHpMult", &UnitHeroData::mMaxHpMult}, {"mExtraAttack", &UnitHeroData::mExtraAttack},
    {"mRecoverMult", &UnitHeroData::mRecoverMult}, {"mPickUpRangeMult", &UnitHeroData::mPickUpRangeMult},
    {"mSkillCdMult", &UnitHeroData::mSkillCdMult}, {"mCurMaxHp", &UnitHeroData::mCurMaxHp},
    {"mBaseQiHp", &UnitHeroData::mBaseQiHp}, {"mMaxQiHp", &UnitHeroData::mMaxQiHp}, {"mQiHp", &UnitHeroData::mQiHp},
    {"mDashTimes", &UnitHeroData::mDashTimes}, {"mQiCd", &UnitHeroData::mQiCd}, {"mMaxQiCd", &UnitHeroData::mMaxQiCd},
    {"mQiInterval", &UnitHeroData::mQiInterval}, {"mBaseQiSpeed", &UnitHeroData::mBaseQiSpeed},
    {"mQiSpeed", &UnitHeroData::mQiSpeed}, {"mRecoverQiNoHurt", &UnitHeroData::mRecoverQiNoHurt},
    {"mNoHurt", &UnitHeroData::mNoHurt}, {"mQiDamageNum", &UnitHeroData::mQiDamageNum},
    {"mHpDamageNum", &UnitHeroData::mHpDamageNum}, {"mQiRecoverNum", &UnitHeroData::mQiRecoverNum},
    {"mHpRecoverNum", &UnitHeroData::mHpRecoverNum},
    {"mExp", &UnitHeroData::mExp},
    {"mNextExp", &UnitHeroData::mNextExp}, {"mExpCollectMult", &UnitHeroData::mExpCollectMult},
    {"mReviveTimes", &UnitHeroData::mReviveTimes}, {"mReviveInvincibleTime", &UnitHeroData::mReviveInvincibleTime},
    {"mMaxQiCd", &UnitHeroData::mMaxQiCd}, {"mQiSpeedMult", &UnitHeroData::mQiSpeedMult},
    {"CurMaxHp", getter(&UnitHeroData::CurMaxHp)},
    {"RecoverMult", &UnitHeroData::mRecoverMult}, {"ExpCollectMult", &UnitHeroData::mExpCollectMult},
    {"PickUpRangeMult", &UnitHeroData::mPickUpRangeMult}, {"ExtraAttack", &UnitHeroData::mExtraAttack},
    {"BaseQiSpeed", &UnitHeroData::mBaseQiSpeed},
    {"QiSpeedMult", getter(+[](UnitHeroData& self) { return self.mQiSpeedMult; }, &UnitHeroData::SetQiSpeedMult)},
    {"GetNextExpRatio", method([](UnitHeroData& self) { return static_cast<float>(self.mExp) / static_cast<float>(self.mNextExp); })},
    {"SetMaxHp", &UnitHeroData::SetMaxHp},
    {"SetExtraAttack", method([](UnitHeroData& self, float mult) { self.mExtraAttack += mult; })},
    {"AddRecoverMult", method([](UnitHeroData& self, float mult) { self.mRecoverMult += mult; })},
    {"CollectExp", &UnitHeroData::CollectExp},
    {"RecoverQiValue", &UnitHeroData::RecoverQiValue},
    {"RecoverQiValue", method([](UnitHeroData& self) { self.RecoverQiValue(self.mQiSpeed); })},
    {"HandleApplyAttrSkill", &UnitHeroData::HandleApplyAttrSkill},
    {"QiHp", getter(+[](UnitHeroData& self) { return self.mQiHp; }, &UnitHeroData::SetQiHp)},
    {"SkillCdMult", getter(+[](UnitHeroData& self) { return self.mSkillCdMult; }, &UnitHeroData::SetSkillCdMult)},
});
