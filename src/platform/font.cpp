#include "platform/font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <cmath>
#include <unordered_map>

#include "platform/log.h"

struct Fonts::Faces {
    FT_Library library = nullptr;
    FT_Face letters = nullptr, icons = nullptr;
    std::unordered_map<char32_t, float> advances;  // of a size of 1
};

namespace {
constexpr const char* LetterFile = "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc";
constexpr const char* IconFile = "/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf";

FT_Face open(FT_Library library, const char* file) {
    FT_Face face = nullptr;
    if (FT_New_Face(library, file, 0, &face) != 0) {
        logError(std::string("font ") + file + " is missing, its letters show as boxes");
        return nullptr;
    }
    if (face->num_fixed_sizes > 0) FT_Select_Size(face, 0);
    return face;
}
}  // namespace

Fonts::Fonts() : mFaces(new Faces) {
    FT_Init_FreeType(&mFaces->library);
    mFaces->letters = open(mFaces->library, LetterFile);
    mFaces->icons = open(mFaces->library, IconFile);
}
Fonts::~Fonts() {
    FT_Done_FreeType(mFaces->library);
    delete mFaces;
}
Fonts& Fonts::get() {
    static Fonts all;
    return all;
}

bool Fonts::isIcon(char32_t letter) {
    const bool isLetter = mFaces->letters && FT_Get_Char_Index(mFaces->letters, letter) != 0;
    return !isLetter && mFaces->icons && FT_Get_Char_Index(mFaces->icons, letter) != 0;
}

float Fonts::advance(char32_t letter, float size, bool bold) {
    const auto [found, isNew] = mFaces->advances.try_emplace(letter, 1.0f);
    if (isNew && !isIcon(letter) && mFaces->letters &&
        FT_Load_Char(mFaces->letters, letter, FT_LOAD_NO_SCALE) == 0)
        found->second = static_cast<float>(mFaces->letters->glyph->metrics.horiAdvance) /
                        static_cast<float>(mFaces->letters->units_per_EM);
    return found->second * size + (bold ? size / 40 : 0);
}

float Fonts::width(std::string_view text, float size, bool bold) {
    float sum = 0;
    while (!text.empty()) sum += advance(nextLetter(text), size, bold);
    return sum;
}

Fonts::Picture Fonts::draw(char32_t letter, float size, bool bold) {
    const bool colored = isIcon(letter);
    FT_Face face = colored ? mFaces->icons : mFaces->letters;
    Picture picture;
    picture.colored = colored;
    if (!face) return picture;
    if (!colored) FT_Set_Char_Size(face, static_cast<FT_F26Dot6>(std::lround(size * 64)), 0, 72, 72);
    if (FT_Load_Char(face, letter, colored ? FT_LOAD_COLOR : FT_LOAD_NO_HINTING) != 0) return picture;
    if (!colored && bold) FT_Outline_Embolden(&face->glyph->outline, std::lround(size * 64 / 26));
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

char32_t nextLetter(std::string_view& text) {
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
