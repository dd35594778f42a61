// A text laid out in a box: shaped, broken into lines, aligned. The result is one quad for each character
// that has a picture. Callers can move and colour them before drawing.
#pragma once

#include "engine/math/Shapes.h"
#include "engine/text/Font.h"
#include "engine/text/TextMarkup.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

enum class TextCase : uint8_t { AsWritten, Upper, Lower, SmallCaps };
enum class TextVerticalAlign : uint8_t { Top, Middle, Bottom };

// A small picture that texts can show within a line. `size` is for text of size 1.
struct InlineSprite {
    Vector2 size{1, 1};
    float advance = 1, descent = 0.15f;
    Vector2 uvMin, uvMax;
    const void* sheet = nullptr; // says which texture it is in
};

struct TextStyle {
    std::shared_ptr<Font> font;
    float size = 36;
    Color color;
    TextAlign align = TextAlign::Left;
    TextVerticalAlign verticalAlign = TextVerticalAlign::Top;
    TextCase letters = TextCase::AsWritten;
    bool wrap = true;
    bool readTags = true;
    float characterSpacing = 0, lineSpacing = 0; // added, as shares of the size
    std::function<const InlineSprite*(const SpriteTag&)> findSprite;
};

struct TextCharacter {
    char32_t character = 0;
    int line = 0;
    int visibleFrom = 0; // shown from this limit of visible characters on, in UTF-16 units
    bool hasQuad = false;
    int page = -1;               // of the glyph atlas
    const void* sheet = nullptr; // of a sprite
    Vector2 corners[4], uv[4];   // bottom left, top left, top right, bottom right
    Color color;
    float left = 0, right = 0; // where the pen is before and after it
};

struct TextLine {
    int firstCharacter = 0, characterCount = 0;
    float left = 0, right = 0, baseline = 0;
    float ascent = 0, descent = 0; // above and below the baseline, both positive
    float height = 0;              // to the next line
};

// A coloured bar behind characters.
struct TextMark {
    Rect rect;
    Color color;
    int visibleFrom = 0;
};

class TextLayout {
public:
    // The box's bottom left corner is at the origin, y is up.
    void Build(std::string_view text, const TextStyle& style, Vector2 box);

    std::vector<TextCharacter> characters;
    std::vector<TextLine> lines;
    std::vector<TextMark> marks;
    Vector2 size;              // the part of the box that the text takes up
    bool isUnfinished = false; // some pictures aren't ready: build it again in the next frame
};

// The size that a text needs if its lines can be `width` wide.
Vector2 MeasureText(std::string_view text, const TextStyle& style, float width = 1e9f);
