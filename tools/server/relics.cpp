#include "server/features.h"

namespace server {

/// Relics of the first steps have one row and one level, later ones a row for each of ten levels.
static const RelicLvCfgItem* levelRow(const AccountContext& turn, int32_t relic, int32_t level) {
    int32_t seen = 0;
    for (const auto row : turn.tables.relicLevels.rows())
        if (row->relicId == relic && ++seen == level) return row.get();
    return nullptr;
}

static int32_t stepOf(const AccountContext& turn) {
    const auto open = std::ranges::count_if(turn.account.relics().relics(), [](const auto& r) { return r.lv() > 0; });
    for (int32_t step = 5; step > 0; --step)
        if (const auto row = turn.tables.relicSteps.GetConfigItem(step); row && row->number <= open) return step;
    return 0;
}

static void levelUp(AccountContext& turn, const msg::cRelicLvUp& request, msg::sRelicLvUp&) {
    auto& relics = *turn.account.mutable_relics();
    const auto row = turn.tables.relics.GetConfigItem(request.id());
    require(bool(row), eResult::NotFoundItem);
    require(row->stepNumber <= stepOf(turn), eResult::Fail);
    const auto isOpen = [&](int32_t id) { return findRecord(relics.relics(), &msg::pRelic::id, id) != nullptr; };
    require(!row->path || row->path->empty() || std::ranges::any_of(*row->path, isOpen), eResult::Fail);

    const msg::pRelic* held = findRecord(relics.relics(), &msg::pRelic::id, row->id);
    const int32_t level = held ? held->lv() + 1 : 1;
    const RelicLvCfgItem* next = levelRow(turn, row->id, level);
    require(next, eResult::LvLimit);
    pay(turn, parseItems(next->cost));
    if (!held) relics.add_relics()->set_id(row->id);
    requireRecord(relics.mutable_relics(), &msg::pRelic::id, row->id).set_lv(level);
}

static void settleRelics(AccountContext& turn) {
    auto& relics = *turn.account.mutable_relics();
    relics.clear_properties();
    for (const msg::pRelic& relic : relics.relics())
        if (const RelicLvCfgItem* row = levelRow(turn, relic.id(), relic.lv())) relics.add_properties(row->attrId);
}

const Feature Relics{settleRelics, [](RequestHandlers& rules) { rules.add(messageID::CrelicLvUp, levelUp); }};

}  // namespace server
