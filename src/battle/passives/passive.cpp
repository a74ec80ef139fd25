#include "battle/passives/passive.h"

#include "battle/core/type_binding.h"
#include "battle/core/table_rows.h"
#include "battle/units/area_query.h"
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
        if (moments & 1u << moment) mListeners[moment].push_back(action.get());
    action->mEventMask = moments;
    mAll.push_back(std::move(action));
}
void PassiveActions::remove(PassiveAction& action) {
    for (auto& waiting : mListeners) std::erase(waiting, &action);
    const auto held = std::ranges::find(mAll, &action, &std::unique_ptr<PassiveAction>::get);
    if (held == mAll.end()) return;
    Loop::get().deleteLater(std::move(*held));
    mAll.erase(held);
}
void PassiveActions::clear() {
    for (auto& waiting : mListeners) waiting.clear();
    for (auto& action : std::exchange(mAll, {})) Loop::get().deleteLater(std::move(action));
}

static std::unordered_map<int32_t, PassiveDescriptor>& kinds() {
    static std::unordered_map<int32_t, PassiveDescriptor> all;
    return all;
}
const PassiveDescriptor* PassiveDescriptor::find(int32_t type) {
    const auto known = kinds().find(type);
    return known == kinds().end() ? nullptr : &known->second;
}
void PassiveDescriptor::add(EPassiveSkillType type, const PassiveDescriptor& kind) {
    const auto number = static_cast<int32_t>(type);
    if (!kinds().emplace(number, kind).second) exitOnDuplicate(number, "a passive skill", "another one");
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
    const PassiveDescriptor* const kind = PassiveDescriptor::find(cfg->type);
    PassiveAction* const waiting = kind && kind->upgrade == Upgrade::InPlace ? mUnit->mActions.find(mType) : nullptr;
    if (!waiting) return applyPassiveSkill();
    waiting->mCfg = cfg;
    waiting->onBegin();
}

void PassiveSkillData::applyPassiveSkill() {
    const PassiveDescriptor* const kind = PassiveDescriptor::find(mCfg->type);
    if (kind) {
        auto action = kind->make ? kind->make() : std::make_unique<PassiveAction>();
        action->mCfg = mCfg;
        action->mUnit = mUnit;
        action->mType = mType;
        if (kind->applyOnce) kind->applyOnce(*mUnit, *action);
        if (kind->make) {
            PassiveAction& added = *action;
            mUnit->mActions.add(std::move(action), kind->moments);
            added.onBegin();
        }
    } else {
        logMissing("passive skill of kind", mCfg->type);
    }
    for (int32_t i = 0; i < sizeOf(mCfg->posiveskills); ++i)
        if (PositiveSkillData* slot = mUnit->findSlot(idAt(mCfg->posiveskills, i))) slot->ApplyPassive(*mCfg);
}

void applyAttributes(LogicHero& hero, const PassiveSkillCfgItem& row) {
    for (int32_t i = 0; i < sizeOf(row.attrtype); ++i)
        hero.mHeroData->HandleApplyAttrSkill(static_cast<ESkillAttrType>(idAt(row.attrtype, i)), valueAt(row.attrvalue, i));
}

bool PassiveSkillData::CheckAffectPositiveSkill(const PositiveSkillData& slot) const {
    return mCfg->posiveskills && std::ranges::find(*mCfg->posiveskills, slot.mCfg->id) != mCfg->posiveskills->end();
}

static BattleClassBinding<PassiveAction> passiveAction("PassiveAction", {
    {"mCfg", &PassiveAction::mCfg},
    {"mType", &PassiveAction::mType},
    {"mUnit", property(+[](PassiveAction& self) { return self.mUnit; })},
    {"initData", method([](PassiveAction& self, const RecordPtr<PassiveSkillCfgItem>& row) {
         self.mCfg = row;
         self.onBegin();
     })},
});
static BattleClassBinding<PassiveSkillData> passiveSkillData("PassiveSkillData", {
    {"mSkillCfg", &PassiveSkillData::mSkillCfg},
    {"mCfg", &PassiveSkillData::mCfg},
    {"mType", &PassiveSkillData::mType},
    {"mUnit", property(+[](PassiveSkillData& self) { return self.mUnit; })},
    {"applyPassiveSkill", &PassiveSkillData::applyPassiveSkill},
    {"applyAttrPassive", method([](PassiveSkillData& self) { applyAttributes(*self.mUnit, *self.mCfg); })},
    {"CheckAffectPositiveSkill", &PassiveSkillData::CheckAffectPositiveSkill},
    {"replacePassiveSkill", method([](PassiveSkillData& self, const RecordPtr<PassiveSkillCfgItem>& row) { self.replacePassiveSkill(row); })},
});
