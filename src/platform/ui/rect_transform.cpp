#include "platform/ui/rect_transform.h"

#include <algorithm>
#include <cmath>

#include "platform/class_binding.h"

RectTransform& RectTransform::of(SceneObject& object) {
    RectTransform* found = object.get<RectTransform>();
    return found ? *found : object.add<RectTransform>();
}

ui::Group& RectTransform::element() {
    if (mElement) return *mElement;
    mElement = &ui::createElement<ui::Group>();
    mElement->pivot = {0.5f, 0.5f};
    for (const char* type : {"onTouchBegin", "onTouchMove", "onTouchEnd", "onClick"})
        mElement->on(type).add(this, [this](ui::Event& event) { forwardTouch(event); });
    return *mElement;
}

/// Objects that only group others let touches through.
static bool takesTouches(const Component* component) {
    return component->isRunning() &&
           (dynamic_cast<const PointerHandler*>(component) || dynamic_cast<const canvas::Graphic*>(component));
}

void RectTransform::syncElement() {
    ui::Group& group = element();
    group.opaque = std::ranges::any_of(object().components(), takesTouches);
    const SceneObject* parentObject = object().parent();
    RectTransform* parent = parentObject ? parentObject->getInParents<RectTransform>() : nullptr;
    ui::Group& parentElement = parent ? parent->element() : ui::Root::get();
    if (group.parent() != &parentElement) parentElement.add(&group);
    if (const int sibling = transform().siblingIndex(); std::exchange(mSibling, sibling) != sibling) restoreOrder(parentElement);
    group.setSize(sizeDelta.x, sizeDelta.y);
    group.scale = {transform().localScale().x, transform().localScale().y};
    group.setPlace(parentElement.width() / 2 + transform().localPosition().x - sizeDelta.x / 2,
                   parentElement.height() / 2 - transform().localPosition().y - sizeDelta.y / 2);
    group.setVisible(object().activeInHierarchy());
}

/// Adds the elements of this object and of its later siblings to the parent again, in their order.
void RectTransform::restoreOrder(ui::Group& parentElement) {
    if (!transform().parent()) return;
    const auto& siblings = transform().parent()->children();
    for (size_t i = static_cast<size_t>(mSibling); i < siblings.size(); ++i) {
        auto* const sibling = siblings[i]->object().get<RectTransform>();
        if (sibling && sibling->mElement) parentElement.add(sibling->mElement.get());
    }
}

void RectTransform::onDisable() {
    if (mElement) mElement->setVisible(false);
}
void RectTransform::onDestroy() {
    if (mElement) mElement->dispose();
}

void RectTransform::callHandlers(void (PointerHandler::*handler)(PointerEvent*), const ui::Event& event) {
    PointerEvent pointerEvent;
    pointerEvent.position = Vec2{event.x, event.y} * ui::Root::get().unit();
    pointerEvent.pointerId = event.touchId;
    const auto components = object().components();
    for (Component* component : components)
        if (auto* target = dynamic_cast<PointerHandler*>(component); target && component->isRunning())
            (target->*handler)(&pointerEvent);
}

void RectTransform::forwardTouch(ui::Event& event) {
    const auto isHandler = [](Component* c) { return c->isRunning() && dynamic_cast<PointerHandler*>(c); };
    if (std::ranges::none_of(object().components(), isHandler)) return;
    const ui::Touch* const touch = ui::Root::get().touch(event.touchId);
    const bool isHeld = touch && std::ranges::find(touch->capturers, mElement) != touch->capturers.end();
    if (!isHeld && (event.type == "onTouchMove" || event.type == "onTouchEnd")) return;  // the touch began elsewhere
    event.stopPropagation();
    if (event.type == "onTouchBegin") {
        event.captureTouch();
        mDragged = false;
        callHandlers(&PointerHandler::OnPointerDown, event);
    } else if (event.type == "onTouchMove") {
        if (!mDragged && std::hypot(event.totalDelta.x, event.totalDelta.y) < ui::DragDistance) return;
        if (!std::exchange(mDragged, true)) callHandlers(&PointerHandler::OnBeginDrag, event);
        callHandlers(&PointerHandler::OnDrag, event);
    } else if (event.type == "onTouchEnd") {
        callHandlers(&PointerHandler::OnPointerUp, event);
        if (std::exchange(mDragged, false)) callHandlers(&PointerHandler::OnEndDrag, event);
    } else {
        callHandlers(&PointerHandler::OnPointerClick, event);
    }
}

static ClassBinding<PointerEvent> pointerEvent("PointerEvent", {
    {"position", &PointerEvent::position},
    {"pointerId", &PointerEvent::pointerId},
});
static ClassBinding<RectTransform, Component> rectTransform("RectTransform", {
    {"sizeDelta", &RectTransform::sizeDelta},
    {"anchoredPosition", property(&RectTransform::anchoredPosition, &RectTransform::setAnchoredPosition)},
});
