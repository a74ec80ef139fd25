#pragma once
#include <optional>

#include "platform/files/texture.h"
#include "platform/ui/element.h"

namespace ui {

/// A rounded rectangle with a gradient, a border and a shadow. As a bar it shows its first part only.
class Shape : public Element {
   public:
    Color top{0.913f, 0.882f, 0.808f, 1}, edge{0, 0, 0, 0}, shadow{0, 0, 0, 0};
    std::optional<Color> bottom;  ///< none: the same as at the top
    float radius = 0, border = 0, shadowY = 0, shadowSoft = 0;
    float fillAmount = 1;       ///< 0 to 1, from the left
    float from = 0, sweep = 1;  ///< the part that is seen, as of a clock's face: in turns, clockwise from the top
    void paint(PaintList&, const PaintContext&) const override;
};

/// A part of a ring, for what takes time.
class Ring : public Element {
   public:
    Color color;
    float thickness = 3;
    float from = 0, sweep = 1;  ///< in turns, clockwise from the top
    float turnTime = 0;         ///< seconds a turn; 0 stands still
    bool fades = false;         ///< towards its beginning
    void paint(PaintList&, const PaintContext&) const override;
};

/// How a picture takes the room that it has.
enum class Fit { None, Height, Width, Inside, Outside, Stretch };

/// Shows what an address names: "glyph://" and a character for an icon, "ui://package/name" for a
/// picture or a component. What is missing shows as a plain square.
class Loader : public Group {
   public:
    Fit fit = Fit::Inside;
    const std::string& url() const { return mUrl; }
    void setUrl(const std::string& url) override;
    const std::shared_ptr<Texture>& texture() const { return mTexture; }
    void setTexture(std::shared_ptr<Texture> texture);  ///< shown in place of the address
    bool isEmpty() const override { return mUrl.empty() && !mTexture; }
    void refit();  ///< after `fit` changed
    void paint(PaintList&, const PaintContext&) const override;

   protected:
    /// For addresses of other kinds: ends in one of the two below, now or later.
    virtual void LoadExternal() { externalFailed(); }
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

/// A progress bar: its child "fill" shows how far it is.
class Bar : public Group {
   public:
    float value() const { return mValue; }
    void setValue(float value);  ///< 0 to 1

   private:
    float mValue = 0;
    bool mWasFilled = false;  ///< the first value does not come running from what was drawn
};
}  // namespace ui
