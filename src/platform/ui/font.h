#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

/// Measures and rasterises characters: from a text font, or from a font of coloured icons for those that it lacks.
/// Works without a window, so that a text has the same width in tests and on the screen. Characters that no font has
/// are drawn as a box. Main thread only.
class Fonts {
   public:
    struct GlyphBitmap {
        int width = 0, height = 0;
        int left = 0, top = 0;  ///< offset from the pen position to the bitmap's top left corner; `top` counts upwards
        bool colored = false;   ///< true: four bytes per pixel (blue, green, red, alpha); false: one byte of coverage
        std::vector<uint8_t> pixels;
    };
    static Fonts& get();  ///< the system's fonts
    /// Replaces the text font. `file` is relative to the system's
    /// font folder. A missing file is logged and changes nothing.
    void loadFont(const std::string& file);
    int version() const;  ///< increases when the text font changes; part of the keys of glyph caches
    Fonts(const char* textFile, const char* iconFile);
    Fonts(const Fonts&) = delete;
    ~Fonts();
    // Widths are exact, in the unit of `size`: the font size, in pixels or UI units.
    float advance(char32_t character, float size, bool bold = false);
    float width(std::string_view text, float size, bool bold = false);
    /// Draws a character. `size` is in pixels; `halo` thickens the outline by that many pixels on each side, for a halo
    /// below the character itself.
    GlyphBitmap renderGlyph(char32_t character, float size, bool bold = false, float halo = 0);
    /// True for characters of the icon font. They are coloured and square.
    bool isIcon(char32_t character);

   private:
    struct Faces;
    std::unique_ptr<Faces> mFaces;
};
