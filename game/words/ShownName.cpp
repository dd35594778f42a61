#include "game/words/ShownName.h"

#include "engine/data/Unicode.h"

std::string ShownName(std::string_view name) {
    constexpr size_t longest = 40;
    constexpr int mostMarks = 2;     // on one letter: piles of them cover other rows
    auto isUnseen = [](char32_t c) { // control characters, and those that turn the way of writing
        return c < ' ' || (c >= 0x7F && c < 0xA0) || c == 0x200B || c == 0x200E || c == 0x200F ||
               (c >= 0x2028 && c < 0x202F) || (c >= 0x2060 && c < 0x2070) || c == 0xFEFF;
    };
    std::u32string shown;
    int marks = 0;
    for (char32_t c : ToUtf32(name.substr(0, 1000))) {
        if (c == '\n' || c == '\t') c = ' ';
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
