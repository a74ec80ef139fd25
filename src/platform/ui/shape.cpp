#include "platform/ui/shape.h"

#include <algorithm>

#include "platform/ui/font.h"
#include "platform/ui/package.h"
#include "platform/ui/root.h"
#include "platform/ui/binding_helpers.h"
#include "platform/loop.h"

namespace ui {

void Shape::paint(PaintList& list, const PaintContext& place) const {
    if (fillAmount <= 0) return;
    Rect shown = bounds();
    // Round ends keep their shape, so a little is already seen as a dot.
    if (fillAmount < 1) shown.width = std::max(width() * fillAmount, std::min(2 * radius, height()));
    Quad quad = place.quad(shown);
    const float unit = place.pixelsPerUnit();
    if (shadow.a > 0) {
        Quad below = place.quad({shown.x, shown.y + shadowY, shown.width, shown.height});
        below.radius = (radius + shadowSoft * 0.3f) * unit;
        below.top = below.bottom = place.withOpacity(shadow);
        below.edgeFade = shadowSoft * unit;
        list.push_back(below);
    }
    quad.radius = radius * unit;
    quad.top = place.withOpacity(top);
    quad.bottom = place.withOpacity(bottom.value_or(top));
    quad.edge = place.withOpacity(edge);
    quad.border = border * unit;
    quad.from = from;
    quad.sweep = sweep;
    list.push_back(quad);
}

void Ring::paint(PaintList& list, const PaintContext& place) const {
    const int parts = fades ? 16 : 1;
    const float turned = turnTime > 0 ? static_cast<float>(std::fmod(Loop::get().time().unscaledNow / turnTime, 1)) : 0;
    for (int i = 0; i < parts; ++i) {
        Quad quad = place.quad(bounds());
        quad.kind = Quad::Ring;
        quad.radius = quad.rect.width / 2;
        quad.border = thickness * place.pixelsPerUnit();
        quad.sweep = sweep / static_cast<float>(parts);
        quad.from = from + turned + quad.sweep * static_cast<float>(i);
        quad.top = place.withOpacity(color);
        quad.top.a *= static_cast<float>(i + 1) / static_cast<float>(parts);
        quad.bottom = quad.top;
        list.push_back(quad);
    }
}

// ------------------------------------------------------------------ loaders

void Loader::releaseTexture() {
    if (mTexture && mExternal) FreeExternal(*mTexture);
    mTexture = nullptr;
}

void Loader::clear() {
    releaseTexture();
    mIcon = 0;
    mShowsPlaceholder = mExternal = false;
    removeAll();
}

void Loader::setUrl(const std::string& url) {
    if (url == mUrl) return;
    clear();
    mUrl = url;
    if (!mUrl.empty()) load();
    contentChanged();
}

void Loader::load() {
    constexpr std::string_view IconScheme = "glyph://", PackageScheme = "ui://";
    if (mUrl.starts_with(IconScheme)) {
        std::string_view icon = std::string_view(mUrl).substr(IconScheme.size());
        if (!icon.empty()) mIcon = takeCharacter(icon);
        return;
    }
    if (!mUrl.starts_with(PackageScheme)) return LoadExternal();
    if (Package::definitionOf(mUrl)) {
        add(Package::build(mUrl));
        return refit();
    }
    mTexture = Package::texture(mUrl);
    mShowsPlaceholder = !mTexture;
    if (mShowsPlaceholder) Root::get().reportMissing("there is no picture " + mUrl);
}

void Loader::setTexture(std::shared_ptr<Texture> texture) {
    clear();
    mUrl.clear();
    mTexture = std::move(texture);
    contentChanged();
}

void Loader::externalLoaded(std::shared_ptr<Texture> texture) {
    if (!texture) return externalFailed();
    clear();
    mExternal = true;
    mTexture = std::move(texture);
    ++mTexture->references;
}
void Loader::externalFailed() {
    clear();
    mShowsPlaceholder = true;
    Root::get().reportMissing("nothing can be shown for " + mUrl);
}

/// Where a picture of this size stands, in the middle.
Rect Loader::contentRect(Vec2 size) const {
    if (size.x <= 0 || size.y <= 0 || fit == Fit::Stretch) return bounds();
    const float wide = width() / size.x, high = height() / size.y;
    const float factor = fit == Fit::None      ? 1
                        : fit == Fit::Height  ? high
                        : fit == Fit::Width   ? wide
                        : fit == Fit::Outside ? std::max(wide, high)
                                              : std::min(wide, high);
    return {(width() - size.x * factor) / 2, (height() - size.y * factor) / 2, size.x * factor, size.y * factor};
}

void Loader::refit() {
    if (!childCount()) return;
    Element& content = *childAt(0);
    const Rect place = contentRect({content.width(), content.height()});
    content.setPlace(place.x, place.y);
    content.scale = {place.width / std::max(content.width(), 1.0f), place.height / std::max(content.height(), 1.0f)};
}

void Loader::paint(PaintList& list, const PaintContext& place) const {
    Group::paint(list, place);
    if (!mIcon && !mTexture && !mShowsPlaceholder) return;
    Quad quad = place.quad(bounds());
    quad.top = quad.bottom = place.withOpacity({1, 1, 1, 1});
    if (mIcon) {
        quad.kind = Quad::Glyph;
        quad.glyph = mIcon;
        quad.radius = std::min(quad.rect.width, quad.rect.height);
    } else if (mTexture) {
        quad = place.quad(contentRect({static_cast<float>(mTexture->width), static_cast<float>(mTexture->height)}));
        quad.kind = Quad::Image;
        quad.textureId = mTexture->id;
        quad.top = quad.bottom = place.withOpacity({1, 1, 1, 1});
    } else {
        quad.top = quad.bottom = place.withOpacity({0.5f, 0.5f, 0.5f, 0.5f});
    }
    list.push_back(quad);
}

void Bar::setValue(float value) {
    mValue = std::clamp(value, 0.0f, 1.0f);
    Element* shown = child("fill");
    if (!shown) return;
    const TweenField& amount = TweenField::find("fillAmount");
    constexpr float FillTime = 0.3f;
    const bool moves = std::exchange(mWasFilled, true) && isOnScreen();
    Root::get().tweens().start(*shown, amount, moves ? amount.get(*shown) : mValue, mValue, FillTime);
}
}  // namespace ui

using namespace ui;

static ClassBinding<Shape, Element> shape("UI.Shape", {
    {"new", &ui::createElement<Shape>},
    {"top", &Shape::top},
    {"bottom", &Shape::bottom},
    {"edge", &Shape::edge},
    {"shadow", &Shape::shadow},
    {"radius", &Shape::radius},
    {"border", &Shape::border},
    {"shadowY", &Shape::shadowY},
    {"shadowSoft", &Shape::shadowSoft},
    {"fillAmount", &Shape::fillAmount},
    {"from", &Shape::from},
    {"sweep", &Shape::sweep},
});
static ClassBinding<Ring, Element> ring("UI.Ring", {
    {"new", &ui::createElement<Ring>},
    {"color", &Ring::color},
    {"thickness", &Ring::thickness},
    {"from", &Ring::from},
    {"sweep", &Ring::sweep},
    {"turnTime", &Ring::turnTime},
    {"fades", &Ring::fades},
});
static EnumBinding<Fit> fits("UI.Fit", {
    {"none", 0}, {"height", 1}, {"width", 2}, {"inside", 3}, {"outside", 4}, {"stretch", 5}});
static ClassBinding<Loader, Group> loader("UI.Loader", {
    {"new", &ui::createElement<Loader>},
    {"url", property(&Loader::url, &Loader::setUrl)},
    {"fit", watched<&Loader::fit, &Loader::refit>()},
    {"texture", property(&Loader::texture, &Loader::setTexture)},
});
static ClassBinding<Bar, Group> bar("UI.Bar", {
    {"new", &ui::createElement<Bar>},
    {"value", property(&Bar::value, &Bar::setValue)},
});
