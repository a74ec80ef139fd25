#include "platform/ui/canvas.h"

#include <algorithm>

#include "platform/files/json.h"
#include "platform/ui/binding_helpers.h"

// ------------------------------------------------------------------ place and touches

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

/// A plain area that only orders others lets touches through.
static bool takesTouches(const Component* component) {
    return component->isRunning() && (dynamic_cast<const PointerHandler*>(component) || dynamic_cast<const canvas::Graphic*>(component));
}

void RectTransform::syncElement() {
    ui::Group& shown = element();
    shown.opaque = std::ranges::any_of(object().components(), takesTouches);
    const SceneObject* above = object().parent();
    RectTransform* parent = above ? above->getInParents<RectTransform>() : nullptr;
    ui::Group& holder = parent ? parent->element() : ui::Root::get();
    if (shown.parent() != &holder) holder.add(&shown);
    if (const int sibling = transform().siblingIndex(); std::exchange(mSibling, sibling) != sibling) restoreOrder(holder);
    shown.setSize(sizeDelta.x, sizeDelta.y);
    shown.scale = {transform().localScale().x, transform().localScale().y};
    shown.setPlace(holder.width() / 2 + transform().localPosition().x - sizeDelta.x / 2,
                   holder.height() / 2 - transform().localPosition().y - sizeDelta.y / 2);
    shown.setVisible(object().activeInHierarchy());
}

/// Puts it above its earlier siblings, and the later ones above it.
void RectTransform::restoreOrder(ui::Group& holder) {
    if (!transform().parent()) return;
    const auto& siblings = transform().parent()->children();
    for (size_t i = static_cast<size_t>(mSibling); i < siblings.size(); ++i) {
        auto* const flat = siblings[i]->object().get<RectTransform>();
        if (flat && flat->mElement) holder.add(flat->mElement.get());
    }
}

void RectTransform::onDisable() {
    if (mElement) mElement->setVisible(false);
}
void RectTransform::onDestroy() {
    if (mElement) mElement->dispose();
}

void RectTransform::callHandlers(void (PointerHandler::*what)(PointerEvent*), const ui::Event& event) {
    PointerEvent told;
    told.position = Vec2{event.x, event.y} * ui::Root::get().unit();
    told.pointerId = event.touchId;
    const auto components = object().components();
    for (Component* component : components)
        if (auto* handler = dynamic_cast<PointerHandler*>(component); handler && component->isRunning())
            (handler->*what)(&told);
}

void RectTransform::forwardTouch(ui::Event& event) {
    const auto answers = [](Component* c) { return c->isRunning() && dynamic_cast<PointerHandler*>(c); };
    if (std::ranges::none_of(object().components(), answers)) return;
    event.stopPropagation();
    if (event.type == "onTouchBegin") {
        event.captureTouch();
        mDragged = false;
        callHandlers(&PointerHandler::OnPointerDown, event);
    } else if (event.type == "onTouchMove") {
        constexpr float DragDistance = 10;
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

// ------------------------------------------------------------------ what is to be seen

namespace canvas {

/// The element by which a component shows itself, as large as its object.
template <class T>
static T& elementFor(Ref<T>& element, Component& component) {
    if (!element) {
        element = &ui::createElement<T>();
        element->touchable = false;
        ui::Group& holder = RectTransform::of(component.object()).element();
        element->setSize(holder.width(), holder.height());
        element->setRelations("left right top bottom");
        holder.addAt(element.get(), 0);
    }
    return *element;
}

void Image::lateUpdate() {
    ui::Shape& area = elementFor(mArea, *this);
    ui::Loader& picture = elementFor(mPicture, *this);
    area.setVisible(!sprite);
    area.top = color;
    picture.setUrl(sprite ? sprite->url : "");
    picture.alpha = color.a;
}

void Text::lateUpdate() {
    ui::Text& shown = elementFor(mText, *this);
    shown.color = color;
    if (shown.size != size) {
        shown.size = size;
        shown.updateLayout();
    }
    shown.setText(text);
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
    const ui::Group& place = RectTransform::of(object()).element();
    setValue(place.toLocal(event->position * (1 / ui::Root::get().unit())).x / std::max(place.width(), 1.0f));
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
    if (!image.sprite && !path.empty()) ui::Root::get().reportMissing("there is no picture \"" + path + "\"");
}

[[maybe_unused]] static const bool isAsset = [] {
    registerAssetLoader("atlas", [](const std::string& bytes, const std::string& name) -> std::shared_ptr<Asset> {
        const auto made = std::make_shared<SpriteAtlas>();
        const Value all = parseJson(bytes, name);
        for (const auto& [sprite, url] : mapOf(all)) {
            const auto one = std::make_shared<canvas::Sprite>();
            one->name = sprite;
            one->url = textOf(url);
            made->sprites[sprite] = one;
        }
        return made;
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
