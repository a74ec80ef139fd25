#pragma once
#include "platform/files/texture.h"
#include "platform/ui/group.h"

namespace ui {

/// How content is scaled into the loader's rectangle, always centred. `None` keeps
/// its size, `Height` and `Width` fill one axis, `Inside` fits the whole content,
/// `Outside` covers the whole rectangle, and `Stretch` ignores the aspect ratio.
enum class Fit { None, Height, Width, Inside, Outside, Stretch };

/// Displays the content of a URL: "glyph://" and a character for an icon, or "ui://package/name" for an image or a
/// component. Derived classes can support other URLs by overriding `LoadExternal`. Missing content is logged and
/// displayed as a plain square.
class Loader : public Group {
   public:
    Fit fit = Fit::Inside;
    const std::string& url() const { return mUrl; }
    void setUrl(const std::string& url) override;
    const std::shared_ptr<Texture>& texture() const { return mTexture; }
    void setTexture(std::shared_ptr<Texture> texture);  ///< replaces the URL
    bool isEmpty() const override { return mUrl.empty() && !mTexture; }
    void refit();  ///< call after `fit` changed
    void paint(PaintList&, const PaintContext&) const override;

   protected:
    /// Starts to load `url()`, which has another scheme. Must lead to a
    /// call of `externalLoaded` or `externalFailed`, at once or later.
    virtual void LoadExternal() { externalFailed(); }
    /// Called when the loader no longer displays a texture that `externalLoaded` received.
    virtual void FreeExternal(Texture&) {}
    void externalLoaded(std::shared_ptr<Texture> texture);
    void externalFailed();
    void releaseTexture();
    void sizeChanged(Vec2) override { refit(); }

   private:
    Rect contentRect(Vec2 size) const;
    void clear();
    void load();
    std::string mUrl;
    std::shared_ptr<Texture> mTexture;
    char32_t mIcon = 0;
    bool mShowsPlaceholder = false, mExternal = false;
};
}  // namespace ui
