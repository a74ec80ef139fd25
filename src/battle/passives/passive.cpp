#include "battle/passives/passive.h"

#include "battle/core/table_rows.h"
#include "battle/map_events/map_event.h"
#include "battle/passives/passive_binding.h"
#include "battle/units/logic_hero.h"
#include "battle/units/logic_monster.h"
#include "config/tables/skills.h"

float PassiveAction::value(int32_t i) const { return mCfg ? valueAt(mCfg->attrvalue, i) : 0; }
void PassiveAction::setValue(int32_t i, float value) {
    const auto row = makeRecord<PassiveSkillCfgItem>(*mCfg);
    row->attrvalue = std::make_shared<std::vector<float>>(row->attrvalue ? *row->attrvalue : std::vector<float>());
    row->attrvalue->resize(std::max(row->attrvalue->size(), static_cast<size_t>(i) + 1));
    (*row->attrvalue)[static_cast<size_t>(i)] = value;
    mCfg = row;
}

PassiveAction* PassiveActions::find(EPassiveSkillType type) const {
    const auto found = std::find_if(mAll.rbegin(), mAll.rend(), [type](const auto& action) { return action->mType == type; });
    return found == mAll.rend() ? nullptr : found->get();
}
void PassiveActions::add(std::unique_ptr<PassiveAction> action, uint32_t events) {
    for (size_t event = 0; event < Count; ++event)
        if (events & 1u << event) mListeners[event].push_back(action.get());
    action->mEventMask = events;
    mAll.push_back(std::move(action));
}
void PassiveActions::remove(PassiveAction& action) {
    for (auto& listeners : mListeners) std::erase(listeners, &action);
    const auto found = std::ranges::find(mAll, &action, &std::unique_ptr<PassiveAction>::get);
    if (found == mAll.end()) return;
    Loop::deleteLater(std::move(*found));
    mAll.erase(found);
}
void PassiveActions::removeListeners(PassiveEvent event) {
    while (!mListeners[event].empty()) remove(*mListeners[event].back());
}
void PassiveActions::clear() {
    for (auto& listeners : mListeners) listeners.clear();
    for (auto& action : std::exchange(mAll, {})) Loop::deleteLater(std::move(action));
}

static std::unordered_map<int32_t, PassiveDescriptor>& descriptors() {
    static std::unordered_map<int32_t, PassiveDescriptor> map;
    return map;
}
const PassiveDescriptor* PassiveDescriptor::find(int32_t type) {
    const auto found = descriptors().find(type);
    return found == descriptors().end() ? nullptr : &found->second;
}
void PassiveDescriptor::add(EPassiveSkillType type, const PassiveDescriptor& descriptor) {
    const auto key = static_cast<int32_t>(type);
    if (!descriptors().emplace(key, descriptor).second) exitOnDuplicate(key, "a passive skill", "another one");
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
    const PassiveDescriptor* const descriptor = PassiveDescriptor::find(cfg->type);
    PassiveAction* const action = descriptor && descriptor->levelUp == LevelUp::Replace ? mUnit->mActions.find(mType) : nullptr;
    if (!action) return applyPassiveSkill();
    action->mCfg = cfg;
    action->onBegin();
}

void PassiveSkillData::applyPassiveSkill() {
    const PassiveDescriptor* const descriptor = PassiveDescriptor::find(mCfg->type);
    if (descriptor) {
        auto action = descriptor->make ? descriptor->make() : std::make_unique<PassiveAction>();
        action->mCfg = mCfg;
        action->mUnit = mUnit;
        action->mType = mType;
        if (descriptor->applyOnce) descriptor->applyOnce(*mUnit, *action);
        if (descriptor->make) {
            PassiveAction& added = *action;
            mUnit->mActions.add(std::move(action), descriptor->events);
            added.onBegin();
        }
    } else {
        logMissing("passive skill of type", mCfg->type);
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

/// A value of the row as a field of the action. Whole numbers are integers for scripts: most of them are counts or ids.
template <int32_t I>
static constexpr auto rowValue = property(
    +[](PassiveAction& self) {
        const float value = self.value(I);
        return value == std::trunc(value) ? Value(toInt(value)) : Value(value);
    },
    +[](PassiveAction& self, float value) { self.setValue(I, value); });

std::vector<Member> actionMembers(uint32_t events, const std::vector<RowValue>& values, std::vector<Member> members) {
    constexpr std::array fields{rowValue<0>, rowValue<1>, rowValue<2>, rowValue<3>};
    for (size_t i = 0; i < values.size(); ++i)
        if (values[i].name) members.push_back({values[i].name, fields.at(i)});
    using enum PassiveActions::PassiveEvent;
    using Self = PassiveAction;
    const std::pair<PassiveActions::PassiveEvent, Member> functions[] = {
        {Update, {"onUpdate", &Self::onUpdate}}, {SkillUpdate, {"onUpdate", &Self::onSkillUpdate}},
        {Kill, {"HandleAction", &Self::onKill}}, {Hit, {"HandleAction", &Self::onHit}},
        {EliteHit, {"HandleAction", &Self::onEliteHit}}, {Hurt, {"HandleAction", &Self::onHurt}},
        {Hp, {"HandleAction", &Self::onHp}}, {Speed, {"HandleAction", &Self::onSpeed}},
        {PickupRange, {"HandleAction", &Self::onPickupRange}}, {Qi, {"HandleAction", &Self::onQi}},
        {SkillGained, {"HandleAction", &Self::onSkillGained}}, {SkillUsed, {"HandleAction", &Self::onSkillUsed}},
        {EventBegin, {"HandleEventBegin", &Self::onEventBegin}}, {EventSuccess, {"HandleEventSuccess", &Self::onEventSuccess}},
    };
    for (const auto& [event, function] : functions)
        if (events & 1u << event) members.push_back(function);
    return members;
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
    {"replacePassiveSkill", method([](PassiveSkillData& self, const RecordPtr<PassiveSkillCfgItem>& row) {
         self.replacePassiveSkill(row);
     })},
});
