#include "engine/data/Unicode.h"

#include <doctest/doctest.h>

TEST_CASE("texts survive every encoding, and invalid ones get a replacement character") {
    std::string text = "aé€🥚\u07FF\u0800\uFFFF\U00010000\U0010FFFF";
    CHECK(ToUtf32(text) == U"aé€🥚\u07FF\u0800\uFFFF\U00010000\U0010FFFF");
    CHECK(ToUtf16(text) == u"aé€🥚\u07FF\u0800\uFFFF\U00010000\U0010FFFF");
    CHECK(ToUtf8(ToUtf32(text)) == text);
    CHECK(ToUtf8(ToUtf16(text)) == text);
    CHECK(Utf16Length("aé€🥚") == 5);

    const char* broken[] = {
        "\x80", "\xC3", "\xC0\xAF", "\xED\xA0\x80", "\xF5\x80\x80\x80", "\xF4\x90\x80\x80", "\xE2\x82"};
    for (const char* bytes : broken) {
        CAPTURE(bytes);
        CHECK(ToUtf32(bytes)[0] == 0xFFFD);
        CHECK(ToUtf32(std::string(bytes) + "x").back() == 'x');
    }
    CHECK(ToUtf8(std::u16string{0xD800, 'x', 0xDC00}) == "\uFFFDx\uFFFD");
}

TEST_CASE("case and accents don't depend on the language") {
    CHECK(UpperCase("strauß, ığ, éÿ ľx ω я") == "STRAUß, ıĞ, ÉŸ ĽX Ω Я");
    CHECK(LowerCase("ÀÉİIŸ ĽX ΩЯ Ա") == "àéİiÿ ľx ωя ա");
    CHECK(Decompose(U'Ş') == U"S\u0327");
    CHECK(Decompose(U'ệ') == U"e\u0323\u0302");
    CHECK(Decompose(U'й') == U"и\u0306");
    CHECK(Decompose(U'ł') == U"ł");
    CHECK(IsMark(0x302));
    CHECK(!IsMark('e'));
    for (char32_t c : U"卵タ알（") CHECK(IsWide(c) == (c != 0));
    for (char32_t c : U"aéж…") CHECK(!IsWide(c));
}
