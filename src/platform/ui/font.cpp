#include "platform/ui/font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "platform/log.h"
#include "platform/math.h"
#include "platform/text.h"

struct Fonts::Faces {
    FT_Library library = nullptr;
    FT_Face text = nullptr, icons = nullptr;
    std::string file;  // the last file passed to `loadFont`, also if it was missing
    int version = 0;
    std::unordered_map<char32_t, float> advances;  // widths at size 1
};

namespace {
const std::string Folder = "/usr/share/fonts/truetype/";

FT_Face open(FT_Library library, const std::string& file) {
    FT_Face face = nullptr;
    if (FT_New_Face(library, file.c_str(), 0, &face) != 0) {
        logError("font " + file + " is missing");
        return nullptr;
    }
    if (face->num_fixed_sizes > 0) FT_Select_Size(face, 0);
    return face;
}

/// True for zero-width joiners, direction marks, variation selectors, and the tags in the flags of regions. They have no
/// effect, because every character is drawn on its own.
bool isInvisible(char32_t character) {
    return (character >= 0x200B && character <= 0x200F) || character == 0x2060 ||
           (character >= 0xFE00 && character <= 0xFE0F) || (character >= 0xE0000 && character <= 0xE0FFF);
}

/// Returns a box for a character that no font has.
Fonts::GlyphBitmap missingGlyph(float size) {
    Fonts::GlyphBitmap box;
    box.width = std::max(3, toInt(size * 0.8f));
    box.height = box.top = box.width;
    box.left = toInt(size * 0.1f);
    for (int y = 0; y < box.height; ++y)
        for (int x = 0; x < box.width; ++x)
            box.pixels.push_back(x == 0 || y == 0 || x == box.width - 1 || y == box.height - 1 ? 255 : 0);
    return box;
}
}  // namespace

Fonts::Fonts(const char* textFile, const char* iconFile) : mFaces(std::make_unique<Faces>()) {
    FT_Init_FreeType(&mFaces->library);
    mFaces->text = open(mFaces->library, textFile);
    mFaces->icons = open(mFaces->library, iconFile);
}
Fonts::~Fonts() { FT_Done_FreeType(mFaces->library); }
Fonts& Fonts::get() {
    static Fonts fonts((Folder + "wqy/wqy-microhei.ttc").c_str(), (Folder + "noto/NotoColorEmoji.ttf").c_str());
    return fonts;
}

int Fonts::version() const { return mFaces->version; }
void Fonts::loadFont(const std::string& file) {
    if (file == mFaces->file) return;
    mFaces->file = file;
    FT_Face const face = open(mFaces->library, Folder + file);
    if (!face) return;
    if (mFaces->text) FT_Done_Face(mFaces->text);
    mFaces->text = face;
    mFaces->advances.clear();
    ++mFaces->version;
}

bool Fonts::isIcon(char32_t character) {
    const bool isInTextFont = mFaces->text && FT_Get_Char_Index(mFaces->text, character) != 0;
    return !isInTextFont && mFaces->icons && FT_Get_Char_Index(mFaces->icons, character) != 0;
}

float Fonts::advance(char32_t character, float size, bool bold) {
    if (isInvisible(character)) return 0;
    const auto [entry, isNew] = mFaces->advances.try_emplace(character, 1.0f);
    if (isNew && !isIcon(character) && mFaces->text &&
        FT_Load_Char(mFaces->text, character, FT_LOAD_NO_SCALE) == 0)
        entry->second = static_cast<float>(mFaces->text->glyph->metrics.horiAdvance) /
                        static_cast<float>(mFaces->text->units_per_EM);
    return entry->second * size + (bold ? size / 40 : 0);
}

float Fonts::width(std::string_view text, float size, bool bold) {
    float sum = 0;
    while (!text.empty()) sum += advance(takeCharacter(text), size, bold);
    return sum;
}

Fonts::GlyphBitmap Fonts::renderGlyph(char32_t character, float size, bool bold, float halo) {
    if (isInvisible(character)) return {};
    const bool colored = isIcon(character);
    FT_Face face = colored ? mFaces->icons : mFaces->text;
    if (!face) return missingGlyph(size);
    GlyphBitmap glyph;
    glyph.colored = colored;
    if (!colored) FT_Set_Char_Size(face, static_cast<FT_F26Dot6>(std::lround(size * 64)), 0, 72, 72);
    if (FT_Load_Char(face, character, colored ? FT_LOAD_COLOR : FT_LOAD_NO_HINTING) != 0) return glyph;
    if (!colored && bold) {
        // A character with many strokes is thickened less, or they would merge. Latin letters have at most five contours.
        const auto contours = std::max<float>(face->glyph->outline.n_contours, 5);
        FT_Outline_Embolden(&face->glyph->outline, std::lround(size * 64 / 26 * 5 / contours));
    }
    if (!colored && halo > 0) {
        const long width = std::lround(halo * 64);
        FT_Outline_Embolden(&face->glyph->outline, 2 * width);
        FT_Outline_Translate(&face->glyph->outline, -width, -width);
    }
    if (FT_Render_Glyph(face->glyph, FT_RENDER_MODE_NORMAL) != 0) return glyph;
    const FT_Bitmap& bitmap = face->glyph->bitmap;
    glyph.width = static_cast<int>(bitmap.width);
    glyph.height = static_cast<int>(bitmap.rows);
    glyph.left = face->glyph->bitmap_left;
    glyph.top = face->glyph->bitmap_top;
    const size_t row = bitmap.width * (colored ? 4 : 1);
    for (unsigned y = 0; y < bitmap.rows; ++y) {
        const uint8_t* from = bitmap.buffer + static_cast<ptrdiff_t>(y) * bitmap.pitch;
        glyph.pixels.insert(glyph.pixels.end(), from, from + row);
    }
    return glyph;
}
