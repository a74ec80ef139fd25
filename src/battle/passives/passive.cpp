#include "battle/passives/passive.h"

#include "battle/define.h"
#include "battle/missing.h"
#include "battle/strike.h"
#include "battle/units/logic_hero.h"
#include "config/tables/skills.h"
#include "foundation/log.h"

float PassiveAction::value(int32_t i) const { return mCfg ? valueAt(mCfg->attrvalue, i) : 0; }

PassiveAction* PassiveActions::find(EPassiveSkillType type) const {
    const auto found = std::find_if(mAll.rbegin(), mAll.rend(), [type](const auto& action) { return action->mType == type; });
    return found == mAll.rend() ? nullptr : found->get();
}
void PassiveActions::add(std::unique_ptr<PassiveAction> action, uint32_t moments) {
    for (size_t moment = 0; moment < Count; ++moment)
        if (moments & 1u << moment) mWaiting[moment].push_back(action.get());
    action->mMoments = moments;
    mAll.push_back(std::move(action));
}
void PassiveActions::remove(PassiveAction& action) {
    for (auto& waiting : mWaiting) std::erase(waiting, &action);
    const auto held = std::ranges::find(mAll, &action, &std::unique_ptr<PassiveAction>::get);
    if (held == mAll.end()) return;
    Loop::get().bury(std::move(*held));
    mAll.erase(held);
}
void PassiveActions::clear() {
    for (auto& waiting : mWaiting) waiting.clear();
    for (auto& action : std::exchange(mAll, {})) Loop::get().bury(std::move(action));
}

static std::unordered_map<int32_t, PassiveKind>& kinds() {
    static std::unordered_map<int32_t, PassiveKind> all;
    return all;
}
const PassiveKind* PassiveKind::find(int32_t type) {
    const auto known = kinds().find(type);
    return known == kinds().end() ? nullptr : &known->second;
}
void PassiveKind::add(EPassiveSkillType type, const PassiveKind& kind) {
    const auto number = static_cast<int32_t>(type);
    if (!kinds().emplace(number, kind).second) endForTwo(number, "a passive skill", "another one");
}

void PassiveSkillData::initData(const std::shared_ptr<SkillCfgItem>& skillCfg, const std::shared_ptr<PassiveSkillCfgItem>& cfg,
                                LogicHero& unit) {
    mSkillCfg = skillCfg;
    mCfg = cfg;
    mType = static_cast<EPassiveSkillType>(cfg->type);
    mUnit = &unit;
    applyPassiveSkill();
}

void PassiveSkillData::replacePassiveSkill(const std::shared_ptr<PassiveSkillCfgItem>& cfg) {
    mCfg = cfg;
    const PassiveKind* const kind = PassiveKind::find(cfg->type);
    PassiveAction* const waiting = kind && kind->upgrade == Upgrade::InPlace ? mUnit->mActions.find(mType) : nullptr;
    if (!waiting) return applyPassiveSkill();
    waiting->mCfg = cfg;
    waiting->begin();
}

void PassiveSkillData::applyPassiveSkill() {
    const PassiveKind* const kind = PassiveKind::find(mCfg->type);
    if (kind) {
        auto action = kind->make ? kind->make() : std::make_unique<PassiveAction>();
        action->mCfg = mCfg;
        action->mUnit = mUnit;
        action->mType = mType;
        if (kind->once) kind->once(*mUnit, *action);
        if (kind->make) {
            PassiveAction& added = *action;
            mUnit->mActions.add(std::move(action), kind->moments);
            added.begin();
        }
    } else {
        logMissing("passive skill of kind", mCfg->type);
    }
    for (int32_t i = 0; i < sizeOf(mCfg->posiveskills); ++i)
        if (PositiveSkillData* slot = mUnit->slotOf(idAt(mCfg->posiveskills, i))) slot->ApplyPassive(*mCfg);
}

void raiseValues(LogicHero& hero, const PassiveSkillCfgItem& row) {
    for (int32_t i = 0; i < sizeOf(row.attrtype); ++i)
        hero.mHeroData->HandleApplyAttrSkill(static_cast<ESkillAttrType>(idAt(row.attrtype, i)), valueAt(row.attrvalue, i));
}

bool PassiveSkillData::CheckAffectPositiveSkill(const PositiveSkillData& slot) const {
    return mCfg->posiveskills && std::ranges::find(*mCfg->posiveskills, slot.mCfg->id) != mCfg->posiveskills->end();
}

static DefineOfBattle<PassiveAction> passiveAction("PassiveAction", {
    {"mCfg", &PassiveAction::mCfg},
    {"mType", &PassiveAction::mType},
    {"mUnit", getter(+[](PassiveAction& self) { return self.mUnit; })},
    {"initData", method([](PassiveAction& self, const Kept<PassiveSkillCfgItem>& row) {
         self.mCfg = row;
         self.begin();
     })},
});
static DefineOfBattle<PassiveSkillData> passiveSkillData("PassiveSkillData", {
    {"mSkillCfg", &PassiveSkillData::mSkillCfg},
    {"mCfg", &PassiveSkillData::mCfg},
    {"mType", &PassiveSkillData::mType},
    {"mUnit", getter(+[](PassiveSkillData& self) { return self.mUnit; })},
    {"applyPassiveSkill", &PassiveSkillData::applyPassiveSkill},
    {"applyAttrPassive", method([](PassiveSkillData& self) { raiseValues(*self.mUnit, *self.mCfg); })},
    {"CheckAffectPositiveSkill", &PassiveSkillData::CheckAffectPositiveSkill},
    {"replacePassiveSkill", method([](PassiveSkillData& self, const Kept<PassiveSkillCfgItem>& row) { self.replacePassiveSkill(row); })},
});
