#include "battle/passives/passive.h"

#include "battle/strike.h"
#include "battle/units/logic_hero.h"
#include "foundation/log.h"

float PassiveAction::value(int32_t i) const { return valueAt(mCfg->attrvalue, i); }

PassiveAction* PassiveActions::find(EPassiveSkillType type) const {
    const auto found = std::find_if(mAll.rbegin(), mAll.rend(), [type](const auto& action) { return action->mType == type; });
    return found == mAll.rend() ? nullptr : found->get();
}
void PassiveActions::add(std::unique_ptr<PassiveAction> action, uint32_t moments) {
    for (size_t moment = 0; moment < Count; ++moment)
        if (moments & 1u << moment) mWaiting[moment].push_back(action.get());
    mAll.push_back(std::move(action));
}
void PassiveActions::clear() {
    for (auto& waiting : mWaiting) waiting.clear();
    mAll.clear();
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
    if (!kinds().emplace(number, kind).second) throw std::logic_error("two passive skills of kind " + std::to_string(number));
}

void learnPassive(LogicHero& hero, const std::shared_ptr<PassiveSkillCfgItem>& cfg) {
    const auto type = static_cast<EPassiveSkillType>(cfg->type);
    const PassiveKind* const kind = PassiveKind::find(cfg->type);
    if (!kind) Log::e("there is no passive skill of kind ", cfg->type);
    PassiveAction* const held = kind && kind->upgrade == Upgrade::InPlace && cfg->replace ? hero.mActions.find(type) : nullptr;
    if (held) {
        held->mCfg = cfg;
        held->begin();
        return;
    }
    if (kind) {
        auto action = kind->make ? kind->make() : std::make_unique<PassiveAction>();
        action->mCfg = cfg;
        action->mUnit = &hero;
        action->mType = type;
        if (kind->once) kind->once(hero, *action);
        if (kind->make) {
            PassiveAction& added = *action;
            hero.mActions.add(std::move(action), kind->moments);
            added.begin();
        }
    }
    for (int32_t i = 0; i < sizeOf(cfg->posiveskills); ++i)
        if (PositiveSkillData* slot = hero.GetSkill(idAt(cfg->posiveskills, i))) slot->ApplyPassive(*cfg);
}
