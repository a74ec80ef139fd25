#include "platform/ui/font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "platform/files/storage.h"
#include "platform/log.h"
#include "platform/math.h"

struct Fonts::Faces {
    FT_Library library = nullptr;
    FT_Face letters = nullptr, icons = nullptr;
    std::string wanted;  // the file that was asked for last
    int version = 0;
    std::unordered_map<char32_t, float> advances;  // of a size of 1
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

/// Marks that join letters or choose their form. Each letter is drawn for itself here, so they say nothing.
bool isInvisible(char32_t letter) {
    return (letter >= 0x200B && letter <= 0x200F) || letter == 0x2060 || (letter >= 0xFE00 && letter <= 0xFE0F);
}

/// Stands for a letter that no font has: as wide as one, and as high as a capital.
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

Fonts::Fonts(const char* letterFile, const char* iconFile) : mFaces(std::make_unique<Faces>()) {
    FT_Init_FreeType(&mFaces->library);
    mFaces->letters = open(mFaces->library, letterFile);
    mFaces->icons = open(mFaces->library, iconFile);
}
Fonts::~Fonts() { FT_Done_FreeType(mFaces->library); }
Fonts& Fonts::get() {
    static Fonts all((Folder + "wqy/wqy-microhei.ttc").c_str(), (Folder + "noto/NotoColorEmoji.ttf").c_str());
    return all;
}

int Fonts::version() const { return mFaces->version; }
void Fonts::loadFont(const std::string& file) {
    if (file == mFaces->wanted) return;
    mFaces->wanted = file;
    if (!isSafePath(file)) return logError("a font may not be named \"" + file + "\"");
    FT_Face const face = open(mFaces->library, Folder + file);
    if (!face) return;
    if (mFaces->letters) FT_Done_Face(mFaces->letters);
    mFaces->letters = face;
    mFaces->advances.clear();
    ++mFaces->version;
}

bool Fonts::isIcon(char32_t letter) {
    const bool isLetter = mFaces->letters && FT_Get_Char_Index(mFaces->letters, letter) != 0;
    return !isLetter && mFaces->icons && FT_Get_Char_Index(mFaces->icons, letter) != 0;
}

float Fonts::advance(char32_t letter, float size, bool bold) {
    if (isInvisible(letter)) return 0;
    const auto [found, isNew] = mFaces->advances.try_emplace(letter, 1.0f);
    if (isNew && !isIcon(letter) && mFaces->letters &&
        FT_Load_Char(mFaces->letters, letter, FT_LOAD_NO_SCALE) == 0)
        found->second = static_cast<float>(mFaces->letters->glyph->metrics.horiAdvance) /
                        static_cast<float>(mFaces->letters->units_per_EM);
    return found->second * size + (bold ? size / 40 : 0);
}

float Fonts::width(std::string_view text, float size, bool bold) {
    float sum = 0;
    while (!text.empty()) sum += advance(takeCharacter(text), size, bold);
    return sum;
}

Fonts::GlyphBitmap Fonts::renderGlyph(char32_t letter, float size, bool bold, float halo) {
    if (isInvisible(letter)) return {};
    const bool colored = isIcon(letter);
    FT_Face face = colored ? mFaces->icons : mFaces->letters;
    if (!face) return missingGlyph(size);
    GlyphBitmap picture;
    picture.colored = colored;
    if (!colored) FT_Set_Char_Size(face, static_cast<FT_F26Dot6>(std::lround(size * 64)), 0, 72, 72);
    if (FT_Load_Char(face, letter, colored ? FT_LOAD_COLOR : FT_LOAD_NO_HINTING) != 0) return picture;
    if (!colored && bold) FT_Outline_Embolden(&face->glyph->outline, std::lround(size * 64 / 26));
    if (!colored && halo > 0) {
        const long width = std::lround(halo * 64);
        FT_Outline_Embolden(&face->glyph->outline, 2 * width);
        FT_Outline_Translate(&face->glyph->outline, -width, -width);
    }
    if (FT_Render_Glyph(face->glyph, FT_RENDER_MODE_NORMAL) != 0) return picture;
    const FT_Bitmap& bitmap = face->glyph->bitmap;
    picture.width = static_cast<int>(bitmap.width);
    picture.height = static_cast<int>(bitmap.rows);
    picture.left = face->glyph->bitmap_left;
    picture.top = face->glyph->bitmap_top;
    const size_t row = bitmap.width * (colored ? 4 : 1);
    for (unsigned y = 0; y < bitmap.rows; ++y) {
        const uint8_t* from = bitmap.buffer + static_cast<ptrdiff_t>(y) * bitmap.pitch;
        picture.pixels.insert(picture.pixels.end(), from, from + row);
    }
    return picture;
}

char32_t takeCharacter(std::string_view& text) {
    const auto first = static_cast<uint8_t>(text[0]);
    const size_t length = first < 0x80 ? 1 : first >= 0xF0 && first < 0xF5 ? 4 : first >= 0xE0 ? 3 : first >= 0xC2 ? 2 : 0;
    char32_t letter = length == 1 ? first : first & (0x7F >> length);
    bool sound = length > 0 && first < 0xF5 && length <= text.size();
    for (size_t i = 1; sound && i < length; ++i) {
        const auto next = static_cast<uint8_t>(text[i]);
        sound = (next & 0xC0) == 0x80;
        letter = letter << 6 | (next & 0x3F);
    }
    text.remove_prefix(sound ? length : 1);
    return sound ? letter : 0xFFFD;
}
