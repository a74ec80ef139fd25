#include "platform/ui/controller.h"

#include <algorithm>

#include "platform/ui/element.h"
#include "platform/ui/root.h"
#include "platform/ui/binding_helpers.h"

namespace ui {

int Controller::indexOf(const std::string& page) const {
    const auto found = std::ranges::find(mDefinition.pages, page, &PageDefinition::name);
    return found == mDefinition.pages.end() ? -1 : static_cast<int>(found - mDefinition.pages.begin());
}

void Controller::select(int page) {
    if (page == mSelected) return;
    if (page < 0 || page >= pageCount())
        throw RangeError(fmt::format("controller {} has no page {}, only 0 to {}", name(), page, pageCount() - 1));
    const Undo undo = std::exchange(mUndo, {});
    for (auto restore = undo.rbegin(); restore != undo.rend(); ++restore) (*restore)();
    mSelected = page;
    fill(mOwner, mDefinition.pages[static_cast<size_t>(page)].changes, &mUndo);
    dispatch("onChanged");
}

void Controller::selectPage(const std::string& page) {
    const int index = indexOf(page);
    if (index < 0) throw ArgumentError("controller " + name() + " has no page \"" + page + "\"");
    select(index);
}

// ------------------------------------------------------------------ controllers and transitions of a group

Controller* Group::controller(std::string_view controllerName) const {
    const auto found =
        std::ranges::find(mControllers, controllerName, [](const auto& c) { return std::string_view(c->name()); });
    return found == mControllers.end() ? nullptr : found->get();
}

void Group::addDefinition(std::shared_ptr<const ComponentDefinition> definition) {
    mDefinitions.push_back(std::move(definition));
    for (const ControllerDefinition& controller : mDefinitions.back()->controllers) {
        mControllers.push_back(std::make_unique<Controller>(*this, controller));
        mControllers.back()->select(0);
    }
}

void Group::play(const std::string& transition, std::function<void()> done) {
    std::vector<TransitionStep> steps;
    for (const auto& definition : mDefinitions)
        if (const auto found = definition->transitions.find(transition); found != definition->transitions.end()) steps = found->second;
    if (steps.empty()) {
        if (done) done();
        return;
    }
    const auto last = std::ranges::max_element(steps, {}, [](const TransitionStep& s) { return s.delay + s.seconds; });
    for (const TransitionStep& step : steps) {
        Element* target = step.target.empty() ? this : child(step.target);
        if (!target) throw FormatError("there is no child \"" + step.target + "\" to move");
        Tweens& tweens = Root::get().tweens();
        const float base = step.field->isRelative ? tweens.targetValue(*target, *step.field) : 0;
        tweens.start(*target, *step.field, base + step.from, base + step.to, step.seconds, step.delay,
                      &step == &*last ? std::move(done) : nullptr);
    }
}
}  // namespace ui

using namespace ui;

static ClassBinding<Controller, Dispatcher> controller("UI.Controller", {
    {"name", property(&Controller::name)},
    {"selectedIndex", property(&Controller::selected, &Controller::select)},
    {"selectedPage", property(&Controller::selectedPage, &Controller::selectPage)},
    {"pageCount", property(&Controller::pageCount)},
    UI_EVENT(onChanged),
});
