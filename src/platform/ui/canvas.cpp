/*
 * Gives scene components their flat look and input on top of the ui elements. Image, Text and
 * InputField create their elements in the first lateUpdate and bring them in line with their
 * fields there, so a changed field shows only after the next one. DropDown, Toggle and Slider
 * store a new value before they invoke their signal and stay silent when nothing changed. Layout
 * groups and ScrollRect move children by anchored positions, with y pointing up from the centre.
 * The rest loads sprite atlases and binds the classes for scripts.
 */
#include "platform/ui/canvas.h"

#include <algorithm>

#include "platform/files/json.h"
#include "platform/ui/binding_helpers.h"

// ------------------------------------------------------------------ graphics and controls

namespace canvas {

/// Returns the UI element that displays a component, and creates it
/// behind the object's children with the object's size.
template <class T>
static T& elementFor(Ref<T>& element, Component& component) {
    // Index 0 puts the new element behind everything already there, even behind one made earlier
    // by the same component. Touches are off at first; a component that needs them turns them on
    // again, as InputField does.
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
    // The loader is made second and so lies behind the area, which therefore has to be hidden
    // while there is a sprite. Of the color, the sprite gets only the alpha.
    area.setVisible(!sprite);
    area.top = color;
    loader.setUrl(sprite ? sprite->url : "");
    loader.alpha = color.a;
}

void Text::lateUpdate() {
    ui::Text& label = elementFor(mText, *this);
    label.color = color;
    // The label's size is a plain field, so a change needs an explicit updateLayout; the
    // comparison spares that work in other calls.
    if (label.size != size) {
        label.size = size;
        label.updateLayout();
    }
    label.setText(text);
}

void InputField::lateUpdate() {
    // Has to be read before elementFor fills mField, otherwise the handler would never be added.
    const bool isNew = !mField;
    ui::Input& field = elementFor(mField, *this);
    if (isNew) {
        field.touchable = true;
        // Copying the typed text back keeps both sides equal, so the comparison below doesn't
        // replace it with the old text. It happens before Invoke, so listeners already find it in
        // `text`.
        field.on("onChanged").add(this, [this](ui::Event&) { onValueChanged.Invoke(text = mField->text()); });
    }
    if (field.text() != text) field.setText(text);
}

void DropDown::setValue(int32_t value) {
    if (value == mValue) return;
    mValue = value;
    onValueChanged.Invoke(value);
}
void DropDown::OnPointerClick(PointerEvent*) {
    // Wraps round: with three options the value goes 0, 1, 2, 0. Without options there is nothing
    // to step to, and the modulo would divide by zero.
    if (!options.empty()) setValue((mValue + 1) % static_cast<int32_t>(options.size()));
}

void Toggle::setOn(bool on) {
    if (on == mOn) return;
    mOn = on;
    // Only switching on involves the group. If A is on and B is switched on, B becomes the active
    // one, A's listeners hear false, and then B's hear true. A toggle that was switched off stays
    // the group's active one, so on its return it can find itself as `previous` and must not
    // switch itself off.
    if (auto* const group = on ? object().getInParents<ToggleGroup>() : nullptr) {
        const Ref<Toggle> previous = std::exchange(group->active, Ref<Toggle>(this));
        if (previous && previous.get() != this) previous->setOn(false);
    }
    onValueChanged.Invoke(on);
}

void Slider::setValue(float value) {
    // Clamped before the comparison, so assigning 1.5 to a slider at 1 raises nothing.
    value = std::clamp(value, 0.0f, 1.0f);
    if (value == mValue) return;
    mValue = value;
    onValueChanged.Invoke(value);
}
void Slider::OnPointerDown(PointerEvent* event) {
    const ui::Group& area = RectTransform::of(object()).element();
    // Goes from pixels to root units, then to the slider's own space: a touch 50 units into a
    // width of 200 gives 0.25. The lower bound of 1 avoids dividing by a width of zero.
    setValue(area.toLocal(event->position * (1 / ui::Root::get().unit())).x / std::max(area.width(), 1.0f));
}

// ------------------------------------------------------------------ layout and scrolling

static std::vector<RectTransform*> visibleChildren(const Component& group) {
    // Keeps the order of the child transforms, which becomes the order of the layout; inactive
    // children take up no room.
    std::vector<RectTransform*> found;
    for (const Transform* child : group.transform().children())
        if (auto* const rect = child->object().get<RectTransform>(); rect && child->object().active()) found.push_back(rect);
    return found;
}

void VerticalLayoutGroup::lateUpdate() {
    // Positions refer to the middle of each child. With a height of 100, a spacing of 10 and
    // children 20 and 30 high, `top` goes 50, 20 and the children land at y 40 and 5.
    float top = RectTransform::of(object()).sizeDelta.y / 2;  // above the centre
    for (RectTransform* child : visibleChildren(*this)) {
        child->setAnchoredPosition({child->anchoredPosition().x, top - child->sizeDelta.y / 2});
        top -= child->sizeDelta.y + spacing;
    }
}

void GridLayoutGroup::lateUpdate() {
    const Vec2 size = RectTransform::of(object()).sizeDelta, pitch = cellSize + spacing;
    // The last column needs no spacing after it, hence the added spacing: a width of 320 with
    // cells of 100 and gaps of 10 gives 330 / 110 = 3 columns, at x -110, 0 and 110. A group
    // narrower than one cell still gets one column.
    const float columns = std::max(1.0f, std::floor((size.x + spacing.x) / std::max(pitch.x, 1.0f)));
    float column = 0, row = 0;
    for (RectTransform* child : visibleChildren(*this)) {
        child->sizeDelta = cellSize;
        child->setAnchoredPosition({column * pitch.x + (cellSize.x - size.x) / 2, (size.y - cellSize.y) / 2 - row * pitch.y});
        if (++column < columns) continue;
        column = 0;
        ++row;
    }
}

void ScrollRect::onAwake() { RectTransform::of(object()).element().clips = true; }

void ScrollRect::OnDrag(PointerEvent* event) {
    // mLast moves on even without content, so content that is set later doesn't jump by the
    // distance missed.
    const Vec2 moved = (event->position - std::exchange(mLast, event->position)) * (1 / ui::Root::get().unit());
    if (!content) return;
    // Content 500 high in a view of 300 hides 100 on each side, so its y stays within -100 and
    // 100. Content smaller than the view gives a negative range, which `limited` turns into 0 and
    // so keeps it centred.
    const Vec2 hidden = (content->sizeDelta - RectTransform::of(object()).sizeDelta) * 0.5f;  // on each side
    const auto limited = [](float offset, float range) {
        return std::clamp(offset, -std::max(range, 0.0f), std::max(range, 0.0f));
    };
    const Vec2 position = content->anchoredPosition();
    // Pointer positions grow downwards and anchored ones upwards, hence the minus for y.
    content->setAnchoredPosition({limited(position.x + moved.x, hidden.x), limited(position.y - moved.y, hidden.y)});
}
}  // namespace canvas

// ------------------------------------------------------------------ atlases

std::shared_ptr<SpriteAtlas> (*SpriteAtlas::request)(const std::string&) = [](const std::string&) {
    // This default finds no atlas, so callers have to cope with null, as setSprite does.
    return std::shared_ptr<SpriteAtlas>();
};

std::shared_ptr<canvas::Sprite> SpriteAtlas::GetSprite(const std::string& spriteName) const {
    const auto found = sprites.find(spriteName);
    return found == sprites.end() ? nullptr : found->second;
}

// Gives the sprite's bare name, without the atlas that setSprite expects in front of it.
static std::string spriteOf(canvas::Image& image) { return image.sprite ? image.sprite->name : ""; }
static void setSprite(canvas::Image& image, const std::string& path) {
    // Splits at the first slash: "icons/star" asks the atlas "icons" for "star". Without a slash
    // the whole path names the atlas and the sprite name is empty; both uses of min keep substr
    // from throwing past the end. An empty path clears the image without a report.
    const size_t slash = std::min(path.find('/'), path.size());
    const auto atlas = SpriteAtlas::request(path.substr(0, slash));
    image.sprite = atlas ? atlas->GetSprite(path.substr(std::min(slash + 1, path.size()))) : nullptr;
    if (!image.sprite && !path.empty()) ui::Root::get().reportMissing("there is no image \"" + path + "\"");
}

// Expects a JSON object that maps sprite names to urls. Images that use the same entry share one
// Sprite.
static std::shared_ptr<Asset> loadAtlas(const std::string& bytes, const std::string& name) {
    const auto atlas = makeRecord<SpriteAtlas>();
    const Value urls = parseJson(bytes, name);
    for (const auto& [spriteName, url] : mapOf(urls)) {
        const auto sprite = makeRecord<canvas::Sprite>();
        sprite->name = spriteName;
        sprite->url = textOf(url);
        atlas->sprites[spriteName] = sprite;
    }
    return atlas;
}
// The initialiser registers the loader during static initialisation; the comma only supplies a
// value for the constant.
[[maybe_unused]] static const bool isRegistered = (registerAssetLoader("atlas", loadAtlas), true);

template <class... A>
static std::vector<Member> signalMembers() {
    return {{"AddListener", &Signal<A...>::AddListener},
            {"RemoveAllListeners", &Signal<A...>::RemoveAllListeners},
            {"Invoke", &Signal<A...>::Invoke}};
}
// The explicit reference type matters: without it the lambda would return a copy, and listeners
// added by scripts would miss the component's own signal.
#define SIGNAL(Owner, name) \
    { #name, property(+[](Owner& of) -> decltype(of.name)& { return of.name; }) }

// Signals with different arguments are separate C++ types, so each one used here needs a binding
// and a script name of its own.
static ClassBinding<Signal<>> plainSignal("Signal", signalMembers<>());
static ClassBinding<Signal<bool>> boolSignal("BoolSignal", signalMembers<bool>());
static ClassBinding<Signal<float>> floatSignal("FloatSignal", signalMembers<float>());
static ClassBinding<Signal<int32_t>> intSignal("IntSignal", signalMembers<int32_t>());
static ClassBinding<Signal<std::string>> textSignal("TextSignal", signalMembers<std::string>());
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
static ClassBinding<canvas::ToggleGroup, Component> toggleGroup("ToggleGroup", {});
static ClassBinding<canvas::InputField, Component> inputField("InputField", {
    {"text", &canvas::InputField::text},
    SIGNAL(canvas::InputField, onValueChanged),
});
static ClassBinding<canvas::DropDown, Component> dropDown("DropDown", {
    {"options", &canvas::DropDown::options},
    {"value", property(&canvas::DropDown::value, &canvas::DropDown::setValue)},
    SIGNAL(canvas::DropDown, onValueChanged),
});
// Assignments by scripts go through setValue, so they are clamped and raise onValueChanged just as
// a touch does.
static ClassBinding<canvas::Slider, Component> slider("Slider", {
    {"value", property(&canvas::Slider::value, &canvas::Slider::setValue)},
    SIGNAL(canvas::Slider, onValueChanged),
});
static ClassBinding<canvas::VerticalLayoutGroup, Component> verticalLayoutGroup("VerticalLayoutGroup", {
    {"spacing", &canvas::VerticalLayoutGroup::spacing},
});
static ClassBinding<canvas::GridLayoutGroup, Component> gridLayoutGroup("GridLayoutGroup", {
    {"cellSize", &canvas::GridLayoutGroup::cellSize},
    {"spacing", &canvas::GridLayoutGroup::spacing},
});
static ClassBinding<canvas::ScrollRect, Component> scrollRect("ScrollRect", {{"content", &canvas::ScrollRect::content}});
static ClassBinding<canvas::ScrollView, canvas::ScrollRect> scrollView("ScrollView", {});
static ClassBinding<SpriteAtlas, Asset> atlas("SpriteAtlas", {{"GetSprite", &SpriteAtlas::GetSprite}});
