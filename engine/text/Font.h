// Fonts, and the pictures of their glyphs.
//
// content/Fonts/Body.json names the font's file, in the system's font folder, and the fonts that provide the
// characters it doesn't have:
//
//     {"file": "opentype/inter/Inter-Regular.otf", "fallbacks": ["Fonts/Mono"]}
//
// If a file holds several fonts, "face" picks one: 0 is the first. "bold" is the font to use instead of it as
// a bold font's fallback.
//
// Sizes here are for text of size 1: most fonts' lines are then about 1.2 apart.
#pragma once

#include "engine/math/Vector.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

class Json;

// A glyph's place in the atlas, and where its picture is relative to the pen on the baseline.
struct GlyphPicture {
    int page = -1;       // -1: the glyph is empty, such as a space
    bool isLate = false; // it will be ready in one of the next frames
    Vector2 uvMin, uvMax;
    Vector2 min, max; // y up
};

class Font {
public:
    struct File;

    std::string name;
    std::vector<std::shared_ptr<Font>> fallbacks;
    std::shared_ptr<Font> bold;

    // Only the font itself, without its fallbacks.
    bool Has(char32_t character) const;
    float GlyphHeight(char32_t character) const; // 0 if the glyph is missing
    bool Draws(char32_t character) const;        // itself or through one of its own fallbacks

    float Ascent() const;
    float Descent() const; // below the baseline, positive
    float LineHeight() const;
    bool IsBold() const;

    struct ShapedGlyph {
        uint32_t glyph;
        size_t character; // the first of those that it represents, as an index into the run
        Vector2 offset;
        float advance;
    };
    // The glyphs for characters that are all in this font, with kerning and ligatures if `joined`.
    std::vector<ShapedGlyph> Shape(std::span<const char32_t> characters, bool joined = true) const;
    GlyphPicture Picture(uint32_t glyph) const;

    std::shared_ptr<File> file;

    // Fonts that come after any font's own fallbacks, for all texts of the peer.
    static std::vector<std::shared_ptr<Font>>& GlobalFallbacks();
    // The font that draws a character: this one, a fallback or a global one. If none can, this one.
    const Font& For(char32_t character) const;
};

std::shared_ptr<Font> LoadAsset(const Json& source, const Font*);

// The pictures of all glyphs used so far, as distances to their outlines: 128 on the outline, more inside.
// All peers share them. Pages only grow, so readers copy what their version doesn't have yet.
namespace GlyphAtlas {
constexpr int PageSize = 1024;
constexpr float DistanceRange = 8.0f / 48; // from 128 to 0 or 255, for text of size 1

// All of the game's languages together need half of them. A modified host could use every character there is,
// and take all memory: letters without room are left out until the atlas is cleared. Then all texts must be
// laid out again.
inline int mostPages = 32;
bool IsFull();
void Clear();

// The whole page, if it has changed since `version`, which is brought up to date.
bool ReadPage(int page, uint32_t& version, std::vector<uint8_t>& pixels);
}
