#include "game/apps/terminal/TerminalText.h"

#include "engine/data/Format.h"
#include "engine/data/Unicode.h"

static int WidthOf(char32_t character) { return IsMark(character) ? 0 : IsWide(character) ? 2 : 1; }

int TerminalText::Width(std::string_view text) {
    int width = 0;
    for (char32_t c : ToUtf32(text)) width += WidthOf(c);
    return width;
}

std::string TerminalText::Fit(std::string_view text, int width) {
    std::u32string fitting;
    int used = 0;
    for (char32_t c : ToUtf32(text)) {
        if (used + WidthOf(c) > width) break;
        fitting += c;
        used += WidthOf(c);
    }
    return ToUtf8(fitting) + std::string(size_t(width > used ? width - used : 0), ' ');
}

std::string TerminalText::Columns(std::initializer_list<std::pair<std::string_view, int>> cells) {
    std::string row;
    for (auto [text, width] : cells) row += Fit(text, width);
    return row;
}

std::vector<std::string> TerminalText::Wrap(std::string_view text, int width) {
    std::vector<std::string> lines;
    std::u32string line, word;
    int lineWidth = 0, wordWidth = 0;
    bool isSpaced = false; // there is a space before the word
    auto place = [&] {
        if (lineWidth > 0 && lineWidth + isSpaced + wordWidth > width) {
            lines.push_back(ToUtf8(line));
            line.clear(), lineWidth = 0;
        }
        if (lineWidth > 0 && isSpaced) line += U' ', ++lineWidth;
        line += word, lineWidth += wordWidth;
        word.clear(), wordWidth = 0, isSpaced = false;
    };
    for (char32_t c : ToUtf32(text)) {
        if (c == U' ' || IsWide(c)) place(); // wide characters are words of their own
        if (c == U' ')
            isSpaced = true;
        else
            word += c, wordWidth += WidthOf(c);
    }
    place();
    if (lineWidth > 0) lines.push_back(ToUtf8(line));
    return lines;
}

std::string TerminalText::Clock(int seconds) {
    return FormatText("{0:D2}:{1:D2}:{2:D2}", {seconds / 3600, seconds / 60 % 60, seconds % 60});
}
