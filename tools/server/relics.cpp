#include "server/features.h"

namespace server {

/// Returns the row of a relic at a level, or null. Relics of the last step have ten levels, the others one.
static const RelicLvCfgItem* levelRow(const AccountContext& context, int32_t relic, int32_t level) {
    int32_t seen = 0;
    for (const auto row : context.tables.relicLevels.rows())
        if (row->relicId == relic && ++seen == level) return row.get();
    return nullptr;
}

/// Returns the highest unlocked step, which depends on the number of owned relics.
static int32_t unlockedStep(const AccountContext& context) {
    const auto open = std::ranges::count_if(context.account.relics().relics(), [](const auto& r) { return r.lv() > 0; });
    for (int32_t step = 5; step > 0; --step)
        if (const auto row = context.tables.relicSteps.GetConfigItem(step); row && row->number <= open) return step;
    return 0;
}

static void levelUp(AccountContext& context, const msg::cRelicLvUp& request, msg::sRelicLvUp&) {
    auto& relics = *context.account.mutable_relics();
    const auto row = context.tables.relics.GetConfigItem(request.id());
    require(bool(row), eResult::NotFoundItem);
    require(row->stepNumber <= unlockedStep(context), eResult::Fail);
    const auto isOpen = [&](int32_t id) { return findRecord(relics.relics(), &msg::pRelic::id, id) != nullptr; };
    require(!row->path || row->path->empty() || std::ranges::any_of(*row->path, isOpen), eResult::Fail);

    const msg::pRelic* held = findRecord(relics.relics(), &msg::pRelic::id, row->id);
    const int32_t level = held ? held->lv() + 1 : 1;
    const RelicLvCfgItem* next = levelRow(context, row->id, level);
    require(next, eResult::LvLimit);
    pay(context, parseItems(next->cost));
    if (!held) relics.add_relics()->set_id(row->id);
    requireRecord(relics.mutable_relics(), &msg::pRelic::id, row->id).set_lv(level);
}

/// Each level of a relic adds an attribute.
static void updateRelics(AccountContext& context) {
    auto& relics = *context.account.mutable_relics();
    relics.clear_properties();
    for (const msg::pRelic& relic : relics.relics())
        for (int32_t level = 1; level <= relic.lv(); ++level)
            if (const RelicLvCfgItem* row = levelRow(context, relic.id(), level)) relics.add_properties(row->attrId);
}

const Feature Relics{updateRelics, [](RequestHandlers& handlers) { handlers.add(messageID::CrelicLvUp, levelUp); }};

}  // namespace server
