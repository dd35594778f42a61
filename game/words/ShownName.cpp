#include "game/words/ShownName.h"

#include "engine/data/Unicode.h"

std::string ShownName(std::string_view name) {
    constexpr size_t longest = 40;
    constexpr int mostMarks = 2;     // per letter, since piles of them cover other rows
    auto isUnseen = [](char32_t c) { // control characters, and those that change the writing direction
        return c < ' ' || (c >= 0x7F && c < 0xA0) || c == 0x200B || c == 0x200E || c == 0x200F ||
               (c >= 0x2028 && c < 0x202F) || (c >= 0x2060 && c < 0x2070) || c == 0xFEFF;
    };
    auto isBlank = [](char32_t c) { // including the fillers of people who want no name
        return c == '\n' || c == '\t' || c == 0xA0 || c == 0x115F || c == 0x1160 || c == 0x2800 ||
               c == 0x3000 || c == 0x3164 || c == 0xFFA0;
    };
    std::u32string shown;
    int marks = 0;
    for (char32_t c : ToUtf32(name.substr(0, 1000))) {
        if (isBlank(c)) c = ' ';
        marks = IsMark(c) ? marks + 1 : 0;
        if (isUnseen(c) || marks > mostMarks || (c == ' ' && shown.empty())) continue;
        if (shown.size() == longest) {
            shown.back() = U'…';
            break;
        }
        shown += c;
    }
    while (!shown.empty() && shown.back() == ' ') shown.pop_back();
    return ToUtf8(shown);
}
