#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

/// Letters and icons. Layout asks here for widths, with a window or without one, so a text is as wide in a test as on
/// the screen. Sizes are pixels; widths are exact, only the place where a letter is drawn is rounded. What no font has
/// shows as a box.
class Fonts {
   public:
    struct GlyphBitmap {
        int width = 0, height = 0;
        int left = 0, top = 0;  ///< from the pen to the picture's top left, upwards positive
        bool colored = false;   ///< four bytes a pixel, else one for the coverage
        std::vector<uint8_t> pixels;
    };
    static Fonts& get();  ///< those of the system
    /// Takes letters from another file, a path below the system's folder of fonts. One that is missing changes nothing.
    void loadFont(const std::string& file);
    int version() const;  ///< another one after letters changed
    Fonts(const char* letterFile, const char* iconFile);
    Fonts(const Fonts&) = delete;
    ~Fonts();
    float advance(char32_t letter, float size, bool bold = false);
    float width(std::string_view text, float size, bool bold = false);
    /// With a `halo` it is that many pixels thicker all around, to lie below the letter itself.
    GlyphBitmap renderGlyph(char32_t letter, float size, bool bold = false, float halo = 0);
    /// True for icons: they come in colour and are as wide as high.
    bool isIcon(char32_t letter);

   private:
    struct Faces;
    std::unique_ptr<Faces> mFaces;
};

/// The next character of a UTF-8 text, which is shortened by it; a damaged one gives U+FFFD.
char32_t takeCharacter(std::string_view& text);
