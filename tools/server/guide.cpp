// Guides are tutorials. The client runs them; the server stores what is finished.
#include "server/features.h"

namespace server {

/// Stores a finished step, so that the guide continues after it at the next start.
static void takeStep(AccountContext& context, const msg::cGuideStep& request, msg::sGuideStep&) {
    constexpr int MaxSteps = 100;
    msg::pGuide& guide = requireRecord(context.account.mutable_guides()->mutable_guides(), &msg::pGuide::id, request.id());
    if (std::ranges::count(guide.steps(), request.step())) return;
    require(guide.steps_size() < MaxSteps, eResult::Fail);
    guide.add_steps(request.step());
}

static void finish(AccountContext& context, const msg::cGuideFinish& request, msg::sGuideFinish& reply) {
    auto& guides = *context.account.mutable_guides()->mutable_guides();
    const auto guide = std::ranges::find(guides, request.id(), &msg::pGuide::id);
    require(guide != guides.end(), eResult::Fail);
    guides.erase(guide);
    context.account.add_guidesdone(request.id());
    *reply.mutable_items() = grant(context, context.tables.offers.guide());
}

static void updateGuides(AccountContext& context) {
    auto& guides = *context.account.mutable_guides();
    for (const auto row : context.tables.guides.rows())
        if (!std::ranges::count(context.account.guidesdone(), row->id) &&
            !findRecord(guides.guides(), &msg::pGuide::id, row->id))
            guides.add_guides()->set_id(row->id);
}

static void addHandlers(RequestHandlers& handlers) {
    handlers.add(messageID::CguideStep, takeStep);
    handlers.add(messageID::CguideFinish, finish);
}

const Feature Guide{updateGuides, addHandlers};

}  // namespace server
