#include "engine/data/Unicode.h"

#include <cstdint>

namespace {

struct CaseRun {
    char32_t first, last; // capitals
    uint32_t step;
    int32_t distance;
};
struct MarkedLetters {
    char32_t mark;
    std::u32string_view letters;
};
#include "engine/data/UnicodeTables.h"

constexpr char32_t Invalid = 0xFFFD;

// Takes one character from the front of a non-empty text.
char32_t TakeCharacter(std::string_view& text) {
    uint8_t lead = uint8_t(text.front());
    text.remove_prefix(1);
    if (lead < 0x80) return lead;
    size_t following = lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : 1;
    if (lead < 0xC2 || lead > 0xF4 || text.size() < following) return Invalid;
    char32_t character = lead & (0x3F >> following);
    for (size_t i = 0; i < following; ++i) {
        if ((text[i] & 0xC0) != 0x80) return Invalid;
        character = character << 6 | (text[i] & 0x3F);
    }
    constexpr char32_t Smallest[] = {0, 0x80, 0x800, 0x10000}; // longer forms than necessary aren't valid
    bool surrogate = character >= 0xD800 && character < 0xE000;
    if (character < Smallest[following] || character > 0x10FFFF || surrogate) return Invalid;
    text.remove_prefix(following);
    return character;
}

void Append(std::string& text, char32_t character) {
    if (character < 0x80) {
        text += char(character);
        return;
    }
    int following = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
    text += char((0xFF00 >> (following + 1) & 0xFF) | character >> 6 * following);
    while (following-- > 0) text += char(0x80 | (character >> 6 * following & 0x3F));
}

std::string ChangeEach(std::string_view text, char32_t (*change)(char32_t)) {
    std::string result;
    result.reserve(text.size());
    while (!text.empty()) Append(result, change(TakeCharacter(text)));
    return result;
}
}

std::u32string ToUtf32(std::string_view text) {
    std::u32string result;
    result.reserve(text.size());
    while (!text.empty()) result += TakeCharacter(text);
    return result;
}

std::u16string ToUtf16(std::string_view text) {
    std::u16string result;
    result.reserve(text.size());
    while (!text.empty()) {
        char32_t character = TakeCharacter(text);
        if (character < 0x10000) {
            result += char16_t(character);
        } else {
            result += char16_t(0xD7C0 + (character >> 10));
            result += char16_t(0xDC00 + (character & 0x3FF));
        }
    }
    return result;
}

std::string ToUtf8(std::u32string_view text) {
    std::string result;
    for (char32_t character : text) Append(result, character);
    return result;
}

std::string ToUtf8(std::u16string_view text) {
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        char32_t unit = text[i];
        if (unit < 0xD800 || unit >= 0xE000) {
            Append(result, unit);
        } else if (unit < 0xDC00 && i + 1 < text.size() && (text[i + 1] & 0xFC00) == 0xDC00) {
            Append(result, 0x10000 + ((unit & 0x3FF) << 10 | (text[++i] & 0x3FF)));
        } else {
            Append(result, Invalid);
        }
    }
    return result;
}

size_t Utf16Length(std::string_view text) {
    size_t length = 0;
    while (!text.empty()) length += TakeCharacter(text) < 0x10000 ? 1 : 2;
    return length;
}

char32_t UpperCase(char32_t character) {
    if (character < 0x80) return character >= 'a' && character <= 'z' ? character - 32 : character;
    for (const CaseRun& run : CaseRuns) {
        char32_t upper = character - char32_t(run.distance);
        if (upper >= run.first && upper <= run.last && (upper - run.first) % run.step == 0) return upper;
    }
    return character;
}

char32_t LowerCase(char32_t character) {
    if (character < 0x80) return character >= 'A' && character <= 'Z' ? character + 32 : character;
    for (const CaseRun& run : CaseRuns) {
        if (character < run.first) return character;
        if (character <= run.last) {
            return (character - run.first) % run.step == 0 ? character + char32_t(run.distance) : character;
        }
    }
    return character;
}

std::string UpperCase(std::string_view text) { return ChangeEach(text, UpperCase); }
std::string LowerCase(std::string_view text) { return ChangeEach(text, LowerCase); }

std::string_view Trim(std::string_view text) {
    constexpr const char* white = " \t\v\f\r\n";
    size_t first = text.find_first_not_of(white);
    return first == text.npos ? "" : text.substr(first, text.find_last_not_of(white) - first + 1);
}

std::u32string Decompose(char32_t character) {
    if (character >= 0xC0) {
        for (const MarkedLetters& entry : Marks) {
            for (size_t i = 1; i < entry.letters.size(); i += 2) {
                if (entry.letters[i] == character) return Decompose(entry.letters[i - 1]) + entry.mark;
            }
        }
    }
    return {character};
}

bool IsWide(char32_t c) {
    return (c >= 0x1100 && c < 0x1160) || (c >= 0x2E80 && c < 0xA4D0 && c != 0x303F) ||
           (c >= 0xAC00 && c < 0xD7A4) || (c >= 0xF900 && c < 0xFB00) || (c >= 0xFE30 && c < 0xFE70) ||
           (c >= 0xFF00 && c < 0xFF61) || (c >= 0xFFE0 && c < 0xFFE7) || (c >= 0x20000 && c < 0x40000);
}

bool IsMark(char32_t c) {
    return (c >= 0x300 && c < 0x370) || (c >= 0x483 && c < 0x488) || (c >= 0x1AB0 && c < 0x1B00) ||
           (c >= 0x1DC0 && c < 0x1E00) || (c >= 0x20D0 && c < 0x2100) || (c >= 0xFE20 && c < 0xFE30);
}
