/*
 * Displays one of four things: a glyph, a texture, a built component as a child, or a grey square
 * for missing content. `setUrl` clears the old content, stores the URL and lets `load` choose by
 * scheme; other schemes go to `LoadExternal`, which answers through `externalLoaded` or
 * `externalFailed`. Components are scaled by `refit`, whereas textures and glyphs are placed anew
 * by each `paint`.
 */
#include "platform/ui/loader.h"

#include <algorithm>

#include "platform/text.h"
#include "platform/ui/binding_helpers.h"
#include "platform/ui/package.h"
#include "platform/ui/root.h"

namespace ui {

void Loader::releaseTexture() {
    if (mTexture && mExternal) FreeExternal(*mTexture);
    mTexture = nullptr;
}

void Loader::clear() {
    // Has to come before `mExternal` is reset, which tells whether `FreeExternal` is due. `mUrl`
    // is left alone, because `externalFailed` still reports it after clearing.
    releaseTexture();
    mIcon = 0;
    mShowsPlaceholder = mExternal = false;
    removeAll();
}

void Loader::setUrl(const std::string& url) {
    if (url == mUrl) return;
    clear();
    // Stored before loading, since `LoadExternal` reads `url()` and may answer at once.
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
    if (mShowsPlaceholder) Root::get().reportMissing("there is no image " + mUrl);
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
    // Set after `clear`, which frees the earlier texture and resets this flag.
    mExternal = true;
    mTexture = std::move(texture);
    ++mTexture->references;  // the derived class reduces it in `FreeExternal`
}
void Loader::externalFailed() {
    clear();
    mShowsPlaceholder = true;
    Root::get().reportMissing("cannot load " + mUrl);
}

/// Returns the centred rectangle for content of the given size.
Rect Loader::contentRect(Vec2 size) const {
    if (size.x <= 0 || size.y <= 0 || fit == Fit::Stretch) return bounds();
    // An image of 100 x 50 in a loader of 200 x 200 has the scales 2 and 4. `Inside` takes 2,
    // giving 200 x 100 at y = 50; `Outside` takes 4, giving 400 x 200 at x = -100.
    const float scaleX = width() / size.x, scaleY = height() / size.y;
    const float factor = fit == Fit::None      ? 1
                        : fit == Fit::Height  ? scaleY
                        : fit == Fit::Width   ? scaleX
                        : fit == Fit::Outside ? std::max(scaleX, scaleY)
                                              : std::min(scaleX, scaleY);
    return {(width() - size.x * factor) / 2, (height() - size.y * factor) / 2, size.x * factor, size.y * factor};
}

void Loader::refit() {
    if (!childCount()) return;
    Element& content = *childAt(0);
    const Rect rect = contentRect({content.width(), content.height()});
    content.setPlace(rect.x, rect.y);
    // Scales the component instead of resizing it, so its children keep their layout. The lower
    // limit of 1 avoids a division by zero.
    content.scale = {rect.width / std::max(content.width(), 1.0f), rect.height / std::max(content.height(), 1.0f)};
}

void Loader::paint(PaintList& list, const PaintContext& context) const {
    Group::paint(list, context);
    if (!mIcon && !mTexture && !mShowsPlaceholder) return;
    Quad quad = context.quad(bounds());
    quad.top = quad.bottom = context.withOpacity({1, 1, 1, 1});
    if (mIcon) {
        quad.kind = Quad::Glyph;
        quad.glyph = mIcon;
        quad.radius = std::min(quad.rect.width, quad.rect.height);
    } else if (mTexture) {
        // Starts again from a new quad, as the image's rectangle depends on `fit` and the
        // texture's size; hence the tint is set again too.
        quad = context.quad(contentRect({static_cast<float>(mTexture->width), static_cast<float>(mTexture->height)}));
        quad.kind = Quad::Image;
        quad.textureId = mTexture->id;
        quad.top = quad.bottom = context.withOpacity({1, 1, 1, 1});
    } else {
        quad.top = quad.bottom = context.withOpacity({0.5f, 0.5f, 0.5f, 0.5f});
    }
    list.push_back(quad);
}
}  // namespace ui

using namespace ui;

static EnumBinding<Fit> fits("UI.Fit", {
    {"none", 0}, {"height", 1}, {"width", 2}, {"inside", 3}, {"outside", 4}, {"stretch", 5}});
static ClassBinding<Loader, Group> loader("UI.Loader", {
    {"new", &ui::createElement<Loader>},
    {"url", property(&Loader::url, &Loader::setUrl)},
    {"fit", watched<&Loader::fit, &Loader::refit>()},
    {"texture", property(&Loader::texture, &Loader::setTexture)},
});
