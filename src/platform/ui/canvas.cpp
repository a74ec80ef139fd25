#include "platform/ui/canvas.h"

#include <algorithm>

#include "platform/files/json.h"
#include "platform/ui/binding_helpers.h"

// ------------------------------------------------------------------ position and touches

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
    return component->isRunning() && (dynamic_cast<const PointerHandler*>(component) || dynamic_cast<const canvas::Graphic*>(component));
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
        auto* const flat = siblings[i]->object().get<RectTransform>();
        if (flat && flat->mElement) parentElement.add(flat->mElement.get());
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
    event.stopPropagation();
    if (event.type == "onTouchBegin") {
        event.captureTouch();
        mDragged = false;
        callHandlers(&PointerHandler::OnPointerDown, event);
    } else if (event.type == "onTouchMove") {
        constexpr float DragDistance = 10;  // UI units
        if (!mDragged && std::hypot(event.totalDelta.x, event.totalDelta.y) < DragDistance) return;
        if (!std::exchange(mDragged, true)) callHandlers(&PointerHandler::OnBeginDrag, event);
        callHandlers(&PointerHandler::OnDrag, event);
    } else if (event.type == "onTouchEnd") {
        callHandlers(&PointerHandler::OnPointerUp, event);
        if (std::exchange(mDragged, false)) callHandlers(&PointerHandler::OnEndDrag, event);
    } else {
        callHandlers(&PointerHandler::OnPointerClick, event);
    }
}

// ------------------------------------------------------------------ graphics and controls

namespace canvas {

/// Returns the UI element that displays a component, and creates it
/// behind the object's children with the object's size.
template <class T>
static T& elementFor(Ref<T>& element, Component& component) {
    if (!element) {
        element = &ui::createElement<T>();
        element->touchable = false;
        ui::Group& parent = RectTransform::of(component.object()).element();
        element->setSize(parent.width(), parent.height());
        element->setRelations("left right top bottom");
        parent.addAt(element.get(), 0);
    }
    return *element;
}

void Image::lateUpdate() {
    ui::Shape& area = elementFor(mArea, *this);
    ui::Loader& loader = elementFor(mImage, *this);
    area.setVisible(!sprite);
    area.top = color;
    loader.setUrl(sprite ? sprite->url : "");
    loader.alpha = color.a;
}

void Text::lateUpdate() {
    ui::Text& label = elementFor(mText, *this);
    label.color = color;
    if (label.size != size) {
        label.size = size;
        label.updateLayout();
    }
    label.setText(text);
}

void Toggle::setOn(bool on) {
    if (on == mOn) return;
    mOn = on;
    onValueChanged.Invoke(on);
}

void Slider::setValue(float value) {
    value = std::clamp(value, 0.0f, 1.0f);
    if (value == mValue) return;
    mValue = value;
    onValueChanged.Invoke(value);
}
void Slider::OnPointerDown(PointerEvent* event) {
    const ui::Group& area = RectTransform::of(object()).element();
    setValue(area.toLocal(event->position * (1 / ui::Root::get().unit())).x / std::max(area.width(), 1.0f));
}
}  // namespace canvas

// ------------------------------------------------------------------ atlases

std::shared_ptr<canvas::Sprite> SpriteAtlas::GetSprite(const std::string& spriteName) const {
    const auto found = sprites.find(spriteName);
    return found == sprites.end() ? nullptr : found->second;
}

static std::string spriteOf(canvas::Image& image) { return image.sprite ? image.sprite->name : ""; }
static void setSprite(canvas::Image& image, const std::string& path) {
    const size_t slash = std::min(path.find('/'), path.size());
    const auto atlas = SpriteAtlas::request(path.substr(0, slash));
    image.sprite = atlas ? atlas->GetSprite(path.substr(std::min(slash + 1, path.size()))) : nullptr;
    if (!image.sprite && !path.empty()) ui::Root::get().reportMissing("there is no image \"" + path + "\"");
}

[[maybe_unused]] static const bool isAsset = [] {
    registerAssetLoader("atlas", [](const std::string& bytes, const std::string& name) -> std::shared_ptr<Asset> {
        const auto atlas = std::make_shared<SpriteAtlas>();
        const Value urls = parseJson(bytes, name);
        for (const auto& [spriteName, url] : mapOf(urls)) {
            const auto sprite = std::make_shared<canvas::Sprite>();
            sprite->name = spriteName;
            sprite->url = textOf(url);
            atlas->sprites[spriteName] = sprite;
        }
        return atlas;
    });
    return true;
}();

template <class... A>
static std::vector<Member> signalMembers() {
    return {{"AddListener", &Signal<A...>::AddListener},
            {"RemoveAllListeners", &Signal<A...>::RemoveAllListeners},
            {"Invoke", &Signal<A...>::Invoke}};
}
#define SIGNAL(Owner, name) \
    { #name, property(+[](Owner& of) -> decltype(of.name)& { return of.name; }) }

static ClassBinding<PointerEvent> pointerEvent("PointerEvent", {
    {"position", &PointerEvent::position},
    {"pointerId", &PointerEvent::pointerId},
});
static ClassBinding<Signal<>> plainSignal("Signal", signalMembers<>());
static ClassBinding<Signal<bool>> boolSignal("BoolSignal", signalMembers<bool>());
static ClassBinding<Signal<float>> floatSignal("FloatSignal", signalMembers<float>());
static ClassBinding<RectTransform, Component> rectTransform("RectTransform", {
    {"sizeDelta", &RectTransform::sizeDelta},
    {"anchoredPosition", property(&RectTransform::anchoredPosition, &RectTransform::setAnchoredPosition)},
});
static ClassBinding<canvas::Canvas, Component> canvasClass("Canvas", {});
static ClassBinding<canvas::Sprite> sprite("Sprite", {{"name", &canvas::Sprite::name}});
static ClassBinding<canvas::Image, Component> image("Image", {
    {"color", &canvas::Image::color},
    {"sprite", &canvas::Image::sprite},
    {"spriteName", property(&spriteOf, &setSprite)},
});
static ClassBinding<canvas::Text, Component> text("Text", {
    {"text", &canvas::Text::text},
    {"color", &canvas::Text::color},
    {"size", &canvas::Text::size},
});
static ClassBinding<canvas::Button, Component> button("Button", {SIGNAL(canvas::Button, onClick)});
static ClassBinding<canvas::Toggle, Component> toggle("Toggle", {
    {"isOn", property(&canvas::Toggle::isOn, &canvas::Toggle::setOn)},
    SIGNAL(canvas::Toggle, onValueChanged),
});
static ClassBinding<canvas::Slider, Component> slider("Slider", {
    {"value", property(&canvas::Slider::value, &canvas::Slider::setValue)},
    SIGNAL(canvas::Slider, onValueChanged),
});
static ClassBinding<SpriteAtlas, Asset> atlas("SpriteAtlas", {{"GetSprite", &SpriteAtlas::GetSprite}});
