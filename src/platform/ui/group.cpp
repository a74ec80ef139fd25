#include "platform/ui/group.h"

#include <algorithm>

#include "platform/scripts/script.h"
#include "platform/ui/binding_helpers.h"
#include "platform/ui/controller.h"
#include "platform/ui/fill.h"
#include "platform/ui/localisation.h"
#include "platform/ui/root.h"
#include "platform/ui/text.h"

namespace ui {
static Rect overlap(Rect a, Rect b) {
    const float left = std::max(a.x, b.x), top = std::max(a.y, b.y);
    return {left, top, std::max(0.0f, std::min(a.x + a.width, b.x + b.width) - left),
            std::max(0.0f, std::min(a.y + a.height, b.y + b.height) - top)};
}

Group::Group() = default;
Group::~Group() = default;

Element* Group::childAt(int index) const {
    return index < 0 || index >= childCount() ? nullptr : mChildren[static_cast<size_t>(index)].get();
}

Element* Group::child(std::string_view path) const {
    const size_t dot = std::min(path.find('.'), path.size());
    for (const auto& child : mChildren) {
        if (child->name != path.substr(0, dot)) continue;
        if (dot == path.size()) return child.get();
        const auto* inner = dynamic_cast<const Group*>(child.get());
        return inner ? inner->child(path.substr(dot + 1)) : nullptr;
    }
    for (const auto& child : mChildren) {
        const auto* inner = dynamic_cast<const Group*>(child.get());
        if (!inner || !inner->mDefinitions.empty()) continue;
        if (Element* found = inner->child(path)) return found;
    }
    return nullptr;
}

int Group::indexOf(const Element* child) const {
    const auto found = std::ranges::find(mChildren, child, [](const auto& c) { return c.get(); });
    return found == mChildren.end() ? -1 : static_cast<int>(found - mChildren.begin());
}

void Group::addAt(Element* child, int index) {
    if (!child || child->mDisposed) throw InvalidOperation("there is no element to add");
    const auto rejectCycle = [&] {
        for (const Element* above = this; above; above = above->mParent)
            if (above == child) throw InvalidOperation("an element cannot contain itself");
    };
    rejectCycle();
    child->removeFromParent();
    rejectCycle();  // again, because a list that loses a child calls scripts, which may change the tree
    auto owned = Root::get().takeDetached(child);
    // The root, or an element that a script has disposed in the meantime.
    if (!owned) throw InvalidOperation("this element cannot be moved into another one");
    child->mParent = this;
    mChildren.insert(mChildren.begin() + std::clamp(index, 0, childCount()), std::move(owned));
    arrange();
}

void Group::add(std::unique_ptr<Element> child) {
    child->mParent = this;
    mChildren.push_back(std::move(child));
    arrange();
}

void Group::remove(Element* child) {
    const int index = indexOf(child);
    if (index < 0) return;
    auto owned = std::move(mChildren[static_cast<size_t>(index)]);
    mChildren.erase(mChildren.begin() + index);
    child->mParent = nullptr;
    Root::get().addDetached(std::move(owned));
    arrange();
}

void Group::removeAll() {
    arrangeAfter([this] {
        while (!mChildren.empty()) mChildren.back()->dispose();
    });
}

static float lengthOf(const Element& element, bool row) { return row ? element.width() : element.height(); }

/// Gives the remaining space to the children that stretch. If a row is too narrow, its growing texts shrink to fit.
void Group::distributeSpace(bool row, float length, const std::vector<Element*>& children) {
    float needed = gap * static_cast<float>(children.size() - 1), textWidth = 0;
    for (Element* child : children) {
        if (auto* text = dynamic_cast<Text*>(child); row && text && text->growsWidth) {
            text->setMaxWidth(0);
            textWidth += text->width();
        }
        needed += child->stretches ? 0 : lengthOf(*child, row);
    }
    const float spare = length - needed;
    for (Element* child : children) {
        if (child->stretches)
            child->setSize(row ? std::max(spare, 0.0f) : child->width(), row ? child->height() : std::max(spare, 0.0f));
        else if (auto* text = dynamic_cast<Text*>(child); spare < 0 && textWidth > 0 && text && text->growsWidth)
            text->setMaxWidth(std::max(text->width() * (1 + spare / textWidth), 1.0f));
    }
}

void Group::arrange() {
    if (layout == Layout::None || mIsArranging) return;
    mIsArranging = true;
    const bool row = layout != Layout::Column;
    std::vector<Element*> children;
    for (const auto& child : mChildren) {
        const auto* group = dynamic_cast<const Group*>(child.get());
        if (child->isShown() && (child->stretches || !child->fills(row) || (group && group->fits)))
            children.push_back(child.get());
    }
    if (!fits && !children.empty()) distributeSpace(row, lengthOf(*this, row) - 2 * padding, children);
    float needed = 2 * padding - gap;
    for (const Element* child : children) needed += lengthOf(*child, row) + gap;
    const float spare = (lengthOf(*this, row) - needed) * static_cast<float>(align) / 2;
    if (fits) {  // the end given by `align` stays in place
        setPlace(row ? x() + spare : x(), row ? y() : y() + spare);
        setSize(row ? needed : width(), row ? height() : needed);
    }
    float at = padding + (fits ? 0 : spare);
    for (Element* child : children) {
        child->setPlace(row ? at : child->x(), row ? (height() - child->height()) / 2 : at);
        at += lengthOf(*child, row) + gap;
    }
    mIsArranging = false;
}

void Group::arrangeAfter(const std::function<void()>& changes) {
    struct ArrangeLock {
        bool& isArranging;
        const bool before = std::exchange(isArranging, true);
        ~ArrangeLock() { isArranging = before; }
    };
    {
        const ArrangeLock lock{mIsArranging};
        changes();
    }
    arrange();
}

std::string Group::childText(const char* path) const {
    const Element* found = child(path);
    return found ? found->text() : "";
}
void Group::setChildText(const char* path, const std::string& text) {
    if (Element* found = child(path)) found->setText(text);
}
void Group::setText(const std::string& text) {
    setChildText("label", text);
    contentChanged();
}

void Group::sizeChanged(Vec2 before) {
    const bool wasArranging = std::exchange(mIsArranging, true);  // arranges once, after all children were resized
    // By index, because lists call scripts, which may add children.
    for (int i = 0; i < childCount(); ++i) childAt(i)->parentResized(before, {width(), height()});
    mIsArranging = wasArranging;
    arrange();
}

void Group::applyTranslation(std::string_view path, const std::string& text, const std::string& before) {
    if (path.empty()) return Element::applyTranslation(path, text, before);
    const size_t dot = std::min(path.find('.'), path.size());
    const std::string_view first = path.substr(0, dot);
    const int index = childIndex(first);
    Element* next = index >= 0 ? childAt(index) : child(first);
    if (next) next->applyTranslation(path.substr(std::min(dot + 1, path.size())), text, before);
}

void Group::paint(PaintList& list, const PaintContext& context) const {
    PaintContext inner = context;
    if (clips)
        inner.clip = overlap(context.clip, context.quad({-bleed, -bleed, width() + 2 * bleed, height() + 2 * bleed}).rect);
    for (const auto& child : mChildren) {
        if (!child->isShown() || child->alpha <= 0) continue;
        PaintContext childContext = inner;
        childContext.origin = context.toPixels(child->toParent({}) + mContentOffset);
        childContext.scale = {context.scale.x * child->scale.x, context.scale.y * child->scale.y};
        childContext.angle = context.angle + child->radians();
        childContext.alpha = context.alpha * child->alpha;
        childContext.grey = context.grey || child->grey;
        const size_t first = list.size();
        child->paint(list, childContext);
        for (const auto& filter : child->mFilters) filter->paint(list, first, childContext.quad(child->bounds()));
    }
}

Element* Group::hitTest(Vec2 local) {
    if (clips && !bounds().contains(local)) return nullptr;
    for (auto child = mChildren.rbegin(); child != mChildren.rend(); ++child) {
        if (!(*child)->isShown() || !(*child)->touchable) continue;
        if (Element* found = (*child)->hitTest((*child)->fromParent(local - mContentOffset))) return found;
    }
    const Rect touchArea{-reach.x, -reach.y, width() + 2 * reach.x, height() + 2 * reach.y};
    return opaque && touchArea.contains(local) ? this : nullptr;
}

// ------------------------------------------------------------------ controllers and transitions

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

float Group::play(const std::string& transition, std::function<void()> done) {
    std::vector<TransitionStep> steps;
    for (const auto& definition : mDefinitions) {  // a derived component replaces transitions of its base
        const auto found = definition->transitions.find(transition);
        if (found != definition->transitions.end()) steps = found->second;
    }
    if (steps.empty()) {
        if (done) done();
        return 0;
    }
    Tweens& tweens = Root::get().tweens();
    float duration = 0;
    for (const TransitionStep& step : steps) {
        Element* target = step.target.empty() ? this : child(step.target);
        if (!target) throw FormatError("transition \"" + transition + "\": there is no child \"" + step.target + "\"");
        const float base = step.field->isRelative ? tweens.targetValue(*target, *step.field) : 0;
        tweens.start(*target, *step.field, base + step.from, base + step.to, step.seconds, step.delay);
        duration = std::max(duration, step.delay + step.seconds);
    }
    tweens.callAfter(*this, duration, std::move(done));  // a step's tween could be replaced by a script
    return duration;
}
}  // namespace ui

using namespace ui;

static EnumBinding<Layout> layoutNames("UI.Layout", {
    {"none", 0}, {"row", 1}, {"column", 2}, {"grid", 3}, {"shared", 4}});
static ClassBinding<Group, Element> group("UI.Component", {
    {"new", &ui::createElement<Group>},
    UI_TEXT(text, &Element::text, &Element::setText),
    {"textlanguage", property(&Element::textId, &Element::setTextId)},
    {"clips", &Group::clips},
    {"bleed", &Group::bleed},
    {"opaque", &Group::opaque},
    {"reach", &Group::reach},
    {"layout", watched<&Group::layout, &Group::arrange>()},
    {"align", watched<&Group::align, &Group::arrange>()},
    {"gap", watched<&Group::gap, &Group::arrange>()},
    {"padding", watched<&Group::padding, &Group::arrange>()},
    {"fits", watched<&Group::fits, &Group::arrange>()},
    {"numChildren", property(&Group::childCount)},
    {"GetChildAt", &Group::childAt},
    {"GetChild", method([](Group& self, const std::string& path) {
         Element* const found = self.child(path);
         if (!found) noteMissingChild(path);
         return found;
     })},
    {"GetController", &Group::controller},
    {"AddChild", overload<Element*>(&Group::add)},
    {"AddChildAt", &Group::addAt},
    {"RemoveChild", &Group::remove},
    {"RemoveChildren", &Group::removeAll},
    {"Play", method([](Group& g, const std::string& transition) { g.play(transition); })},
    {"Play", method([](Group& g, const std::string& transition, std::function<void()> done) { g.play(transition, done); })},
    {"Fill", method([](Group& g, const Value& values) { fill(g, values); })},
});
