// Tags inside texts:
//
//     <color=#FF4040> … </color>    or with alpha, #FF404080
//     <mark=#00000080> … </mark>    a coloured bar behind the text
//     <mspace=0.6em> … </mspace>    every character takes up the same width, wide ones twice that; or in
//                                   pixels, <mspace=12>
//     <align=right> … </align>      of the line: left, center, right
//     <line-height=0> … </line-height>   to the next line; or 120%, 1.5em
//     <sprite="PadIcons" name="ps5_cross" tint=1>    a small picture in the line; tint: in the text's colour
//     <noparse> … </noparse>        tags in here are ordinary text
//
// Anything else that looks like a tag is ordinary text.
#pragma once

#include "engine/math/Vector.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

enum class TextAlign : uint8_t { Left, Center, Right };

// How a run of characters looks, as far as tags specify it.
struct MarkupState {
    std::optional<Color> color, mark;
    std::optional<float> monospace;  // as a share of the text's size; negative: in pixels
    std::optional<float> lineHeight; // likewise
    std::optional<TextAlign> align;
    bool operator==(const MarkupState&) const = default;
};

struct MarkupCharacter {
    char32_t character;
    int state;       // index into MarkedText::states
    int sprite = -1; // index into MarkedText::sprites
};

struct SpriteTag {
    std::string sheet, name;
    bool tint = false;
};

struct MarkedText {
    std::vector<MarkupCharacter> characters;
    std::vector<MarkupState> states;
    std::vector<SpriteTag> sprites;
};

MarkedText ParseMarkup(std::string_view text, bool readTags = true);

// Makes a text show exactly as written when it is put between tags.
std::string EscapeMarkup(std::string_view text);
