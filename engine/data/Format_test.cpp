#include "engine/data/Format.h"

#include <doctest/doctest.h>

TEST_CASE("numbers are formatted as their pattern says") {
    struct {
        FormatArgument value;
        const char *format, *text;
    } cases[] = {
        {1234567.891, "N0", "1,234,568"},
        {-1234.5, "N2", "-1,234.50"},
        {999, "N0", "999"},
        {-1000, "N0", "-1,000"},
        {0.125f, "F2", "0.13"},
        {2.675, "F2", "2.68"},
        {2.5f, "F0", "3"},
        {9.996f, "F2", "10.00"},
        {0.04f, "F1", "0.0"},
        {-0.04f, "F1", "0.0"},
        {0.06f, "F1", "0.1"},
        {1e20, "F0", "100000000000000000000"},
        {5, "D2", "05"},
        {-5, "D4", "-0005"},
        {123, "D2", "123"},
        {255u, "X8", "000000FF"},
        {-1, "X8", "FFFFFFFF"},
        {255, "x8", "000000ff"},
        {0.427f, "P0", "43 %"},
        {0, "P0", "0 %"},
        {7.04f, "0.#", "7"},
        {7.06f, "0.#", "7.1"},
        {0.5f, "0.##", "0.5"},
        {0.25f, "0.00", "0.25"},
        {7, "000", "007"},
        {1500.2f, "0", "1500"},
        {0.5f, "#.0#", ".5"},
        {1 / 3.0f, "G9", "0.333333343"},
        {1234.5f, "G3", "1.23E+03"},
        {0.1f, "R", "0.1"},
        {42, "", "42"},
        {INT64_MIN, "", "-9223372036854775808"},
        {uint8_t(200), "D3", "200"},
        {true, "", "True"},
        {"egg", "N0", "egg"},
        {'e', "", "e"},
        {Vector3(1, -0.005f, 2.5f), "", "(1.00, -0.01, 2.50)"},
    };
    for (auto& [value, format, text] : cases) CHECK(FormatValue(value, format) == std::string(text));
    for (const char* format : {"Q2", "N-1", "F2x", "0,0", "N100"})
        CHECK_THROWS_AS(FormatValue(1, format), FormatError);
    CHECK_THROWS_AS(FormatValue(1.5f, "D2"), FormatError);
}

TEST_CASE("floats without a format read back equal, in 7 digits if those are enough") {
    struct {
        float value;
        const char* text;
    } cases[] = {{0, "0"},
                 {2, "2"},
                 {0.3f, "0.3"},
                 {16777216, "16777216"},
                 {1e7f, "1E+07"},
                 {1e-5f, "1E-05"},
                 {5e-5f, "0.00005"},
                 {1 / 3.0f, "0.333333343"},
                 {9999999, "9999999"},
                 {-1.5e-7f, "-1.5E-07"},
                 {3.4028235e38f, "3.40282347E+38"},
                 {0.0001f, "0.0001"},
                 {123456.79f, "123456.789"}};
    for (auto [value, text] : cases) {
        CHECK(FormatValue(value) == std::string(text));
        CHECK(Parse<float>(text) == value);
    }
    CHECK(FormatValue(0.1) == "0.1");
    CHECK(FormatValue(1 / 3.0) == "0.33333333333333331");
}

TEST_CASE("each language has its own separators") {
    auto million = [](const char* name) { return FormatValue(1234567.5, "N2", *Culture::Find(name)); };
    CHECK(million("en-US") == "1,234,567.50");
    CHECK(million("de-DE") == "1.234.567,50");
    CHECK(million("fr-FR") == "1\u202F234\u202F567,50");
    CHECK(million("ru-RU") == "1\u00A0234\u00A0567,50");
    CHECK(FormatValue(1.5f, "", *Culture::Find("de-DE")) == "1,5");
    CHECK(Culture::Find("xx-XX") == nullptr);
}

TEST_CASE("patterns are filled with their arguments, and bad patterns are errors") {
    CHECK(FormatText("{0:D2}:{1:D2}", {7, 5}) == "07:05");
    CHECK(FormatText("{1}{{{0}}}{1}", {"a", "b"}) == "b{a}b");
    CHECK(FormatText("[{0,7:F2}|{0,-6:F1}|{1,3}]", {1.5f, "é"}) == "[   1.50|1.5   |  é]");
    std::tm date{.tm_sec = 9, .tm_min = 8, .tm_hour = 7, .tm_mday = 6, .tm_mon = 4, .tm_year = 126};
    CHECK(FormatText("{0:yyyyMMdd_HHmmss} {0:yyyy-MM-dd HH:mm:ss}", {date}) ==
          "20260506_070809 2026-05-06 07:08:09");
    for (const char* pattern : {"{0", "0}", "{}", "{a}", "{-1}", "{2}", "{0,x}", "{0,99999}", "{0:Q}", "{"}) {
        CAPTURE(pattern);
        CHECK_THROWS_AS(FormatText(pattern, {1, 2}), FormatError);
    }
    std::string many;
    for (int i = 0; i < 100; ++i) many += "{0}";
    CHECK(FormatText(many, {std::string(100, 'x')}).size() == 10000);
    CHECK_THROWS_AS(FormatText(many, {std::string(1000, 'x')}), FormatError); // it could fill all memory
}

TEST_CASE("a text is only read as a number if all of it is one") {
    CHECK(Parse<int32_t>(" -42\n") == -42);
    CHECK(Parse<int32_t>("+7") == 7);
    CHECK(Parse<uint64_t>("18446744073709551615") == UINT64_MAX);
    CHECK(Parse<float>("1.5E+3") == 1500);
    for (const char* text : {"", " ", "1x", "2147483648", "1,5", "+-1", "0x10", "1 2"})
        CHECK(!Parse<int32_t>(text));
    for (const char* text : {"nan", "inf", "1e99", "1,5"}) CHECK(!Parse<float>(text));
}
