#include "server/features.h"

namespace server {

/// Keeps the steps that were done, so that a guide goes on where it was left.
static void takeStep(AccountContext& turn, const msg::cGuideStep& request, msg::sGuideStep&) {
    constexpr int MostSteps = 100;
    msg::pGuide& guide = requireRecord(turn.account.mutable_guides()->mutable_guides(), &msg::pGuide::id, request.id());
    if (std::ranges::count(guide.steps(), request.step())) return;
    require(guide.steps_size() < MostSteps, eResult::Fail);
    guide.add_steps(request.step());
}

static void finish(AccountContext& turn, const msg::cGuideFinish& request, msg::sGuideFinish& reply) {
    auto& guides = *turn.account.mutable_guides()->mutable_guides();
    const auto guide = std::ranges::find(guides, request.id(), &msg::pGuide::id);
    require(guide != guides.end(), eResult::Fail);
    guides.erase(guide);
    turn.account.add_guidesdone(request.id());
    *reply.mutable_items() = grant(turn, turn.tables.offers.guide());
}

static void settleGuides(AccountContext& turn) {
    auto& guides = *turn.account.mutable_guides();
    for (const auto row : turn.tables.guides.rows())
        if (!std::ranges::count(turn.account.guidesdone(), row->id) &&
            !findRecord(guides.guides(), &msg::pGuide::id, row->id))
            guides.add_guides()->set_id(row->id);
}

static void addRules(RequestHandlers& rules) {
    rules.add(messageID::CguideStep, takeStep);
    rules.add(messageID::CguideFinish, finish);
}

const Feature Guide{settleGuides, addRules};

}  // namespace server
