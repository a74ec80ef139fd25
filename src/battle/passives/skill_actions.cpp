// Passive skills that react to the hero's skills and to map events.
#include "battle/game_mgr.h"
#include "battle/map_events/map_event.h"
#include "battle/passives/passive_binding.h"
#include "battle/skills/triggered_skills.h"
#include "battle/skills/types.h"
#include "battle/units/logic_hero.h"
#include "config/tables/skills.h"

namespace {
using enum EPassiveSkillType;

/// Casts another ice skill for free after every N ice skills, with a cooldown.
template <class Cast>
struct FreeIceCast : PassiveAction {
    int32_t mTimes = 0;
    float mTime = 0;
    void onSkillUpdate(float dt) override { countDown(mTime, dt); }
    void onSkillUsed(EAttackType attackType, EHeroSkillType) override {
        if (attackType != EAttackType::Ice || ++mTimes < intValue(1) || mTime > 0) return;
        mTimes = 0;
        mTime = value(0);
        if (Cast* cast = mUnit->CreateSkill<Cast>(intValue(2))) setUp(*cast);
    }
    /// Sets additional parameters of the cast.
    virtual void setUp(Cast&) {}
};
PassiveBinding<FreeIceCast<Skill_QiongHuaXueJing>> qiongHua(
    PassiveQiongHuaHanJing, "SkillQiongHuaXueJingAction", {"mMaxTime", "mMaxTimes", "mSkillId"},
    {FIELDS(FreeIceCast<Skill_QiongHuaXueJing>, mTimes, mTime)});

struct SkillShiFuHanJingAction : FreeIceCast<Skill_ShiFuHanJing> {
    void setUp(Skill_ShiFuHanJing& cast) override { cast.mOtherBuffId = intValue(3); }
};
PassiveBinding<SkillShiFuHanJingAction> shiFu(
    PssiveShiFuHanJing, "SkillShiFuHanJingAction", {"mMaxTime", "mMaxTimes", "mSkillId", buffId("mOtherBuffId")},
    {FIELDS(SkillShiFuHanJingAction, mTimes, mTime)});

struct SkillDongSuiBingHanAction : FreeIceCast<Skill_DongSuiBingHan> {
    bool locksMonster() const { return sizeOf(mCfg->attrvalue) > 3; }
    void setUp(Skill_DongSuiBingHan& cast) override { cast.SetExtraData(locksMonster()); }
};
PassiveBinding<SkillDongSuiBingHanAction> dongSui(
    PassiveDongSuiBingHan, "SkillDongSuiBingHanAction", {"mMaxTime", "mMaxTimes", "mSkillId"},
    {FIELDS(SkillDongSuiBingHanAction, mTimes, mTime), {"mLockMonster", property(&SkillDongSuiBingHanAction::locksMonster)}});

/// After a dragon skill, may reset the cooldown of another one, with a cooldown of its own.
struct SkillXuanLongXueMaiAction : PassiveAction {
    float mTime = 0;
    static bool isDragon(EHeroSkillType type) {
        using enum EHeroSkillType;
        return type == XuanLongZhua || type == XuanLongXu || type == XuanLongTuXi || type == XuanLongYa || type == XuanLongJi;
    }
    void onSkillUpdate(float dt) override { countDown(mTime, dt); }
    void onSkillUsed(EAttackType attackType, EHeroSkillType type) override {
        if (attackType != EAttackType::Ice || !isDragon(type) || mTime > 0) return;
        if (value(1) < static_cast<float>(Utils::Random(0, 100))) return;
        mTime = value(0);
        Loop::get().delay(0.5f, this, [this, type] { resetOtherCooldown(type); });
    }
    void resetOtherCooldown(EHeroSkillType used) const {
        std::vector<PositiveSkillData*> others;
        for (const auto& slot : mUnit->mSkillDataLst) {
            const auto type = static_cast<EHeroSkillType>(slot->mCfg->type);
            if (isDragon(type) && type != used) others.push_back(slot.get());
        }
        if (!others.empty()) (*randomElement(others))->mCdTime = 0;
    }
};
PassiveBinding<SkillXuanLongXueMaiAction> xuanLong(
    PassiveXuanLongXueMai, "SkillXuanLongXueMaiAction", {"mMaxTime", "mSkillRatio"}, {FIELDS(SkillXuanLongXueMaiAction, mTime)});

/// Adds a buff at regular intervals.
struct LanDunAction : PassiveAction {
    float mTime = 0;
    void onBegin() override { mTime = value(1); }
    void onSkillUpdate(float dt) override {
        if (intervalElapsed(mTime, dt, value(1))) mUnit->AddBuff(intValue(0));
    }
};
PassiveBinding<LanDunAction> lanDun(
    PassiveLanDun, "LanDunAction", {buffId("mBuffId"), "mMaxTime"}, {FIELDS(LanDunAction, mTime)});

struct MapEventBuffAction : PassiveAction {
    void onEventBegin() override { mUnit->AddBuff(intValue(0)); }
};
PassiveBinding<MapEventBuffAction> eventBuff(PassiveEquipMapEventBuff, "MapEventBuffAction", {buffId("mBuffId")});

struct MapEventRewardAction : PassiveAction {
    void onEventSuccess(MapEvent& event) override { event.HandleEventExtReward(); }
};
PassiveBinding<MapEventRewardAction> eventReward(PassiveEquipMapEventOverReward, "MapEventRewardAction");

// ------------------------------------------------------------------ after learning skills

/// Increases the attack for every N learned skills.
struct LvUpAddAttackAction : PassiveAction {
    int32_t mOldCount = 0;  ///< number of rewards so far
    void onSkillGained(const SkillCfgItem&) override {
        const int32_t learned = GameMgr::GetInstance().mChoices.mTotalLearnTimes + 1, stepSize = intValue(0);
        if (stepSize < 1 || learned % stepSize != 0 || learned / stepSize <= mOldCount) return;
        mOldCount = learned / stepSize;
        mUnit->mData->AddAttack(value(1));
    }
};
PassiveBinding<LvUpAddAttackAction> learned(PassiveLvUpAttackAction, LevelUp::Replace, "LvUpAddAttackAction",
                                            {"mPerCount", "mRatio"}, {FIELDS(LvUpAddAttackAction, mOldCount)});

/// Increases the damage reduction (`mWoundMult`) for each learned skill that heals at once. `value(0)` is negative.
struct AddRestoreHpWoundAction : PassiveAction {
    void onSkillGained(const SkillCfgItem& skill) override {
        const auto passive = findRow<PassiveSkillConfig>(skill.id);
        if (skill.passive && passive && passive->type == static_cast<int32_t>(PassiveRestoreHp))
            mUnit->mData->SetWoundMult(mUnit->mData->mWoundMult - value(0));
    }
};
PassiveBinding<AddRestoreHpWoundAction> tougher(
    PassiveRestoreHpAddWoundMult, LevelUp::Replace, "AddRestoreHpWoundAction", {"mRatio"});

/// Increases the attack for each active skill of the hero.
struct AddPositiveAddAttackAction : PassiveAction {
    int32_t mPreCount = 0;
    float mOldRatio = 0;
    void onBegin() override {
        mPreCount = activeSkillCount();
        const float ratio = value(0) * static_cast<float>(mPreCount);
        mUnit->mData->AddAttack(ratio - std::exchange(mOldRatio, ratio));
    }
    void onSkillGained(const SkillCfgItem& skill) override {
        if (!skill.passive && mPreCount < activeSkillCount()) onBegin();
    }
    int32_t activeSkillCount() const { return static_cast<int32_t>(mUnit->mSkillDataLst.size()); }
};
PassiveBinding<AddPositiveAddAttackAction> perSkill(PassiveSkillAddAttack, LevelUp::Replace, "AddPositiveAddAttackAction",
                                                    {"mRatio"}, {FIELDS(AddPositiveAddAttackAction, mPreCount, mOldRatio)});

struct AddPositiveAttackUpBuffAction : PassiveAction {
    void onSkillGained(const SkillCfgItem& skill) override {
        if (!skill.passive) mUnit->AddBuff(intValue(0));
    }
};
PassiveBinding<AddPositiveAttackUpBuffAction> skillBuff(
    PassiveSkillChangeAttackUpBuff, LevelUp::Replace, "AddPositiveAttackUpBuffAction", {buffId("mBuffId")});

struct AddPositiveAttackAction : PassiveAction {
    void onSkillGained(const SkillCfgItem& skill) override {
        if (!skill.passive) mUnit->mData->AddAttack(value(0));
    }
};
PassiveBinding<AddPositiveAttackAction> skillAttack(PassiveEquipAddSkillAddAttack, "AddPositiveAttackAction", {"mRatio"});

/// Adds a buff and attack for every N learned passive skills from the skill choices.
struct AddPositiveRatioHpAction : PassiveAction {
    int32_t mTimes = 0;
    void onSkillGained(const SkillCfgItem& skill) override {
        if (!skill.passive || !skill.skillpool || ++mTimes < intValue(0)) return;
        mTimes = 0;
        mUnit->AddBuff(intValue(1));
        mUnit->mData->AddAttack(value(2));
    }
};
PassiveBinding<AddPositiveRatioHpAction> passiveBuff(
    PassiveEquipAddSkillRevoerHp, "AddPositiveRatioHpAction", {"mMaxTimes", buffId("mBuffId"), "mRatio"},
    {FIELDS(AddPositiveRatioHpAction, mTimes)});
}  // namespace
