#include "game/words/ShownName.h"

#include <doctest/doctest.h>

TEST_CASE("a name takes one line, whatever it contains") {
    const std::string forty(40, 'x');
    for (auto [name, shown] : std::initializer_list<std::pair<std::string, std::string>>{
             {"Zoë 卵 🥚", "Zoë 卵 🥚"},
             {" two\r\nlines\t", "two lines"},
             {"\xE2\x80\xAE"
              "drawkcab\x07",
              "drawkcab"}, // reversed text, and a bell
             {"e\u0301\u0302\u0303\u0304\u0305!", "e\u0301\u0302!"},
             {forty, forty},
             {forty + "y", std::string(39, 'x') + "…"},
             {"</noparse>", "</noparse>"},
             {"\n \n", ""},
             {"\u3164\u2800", ""},
             {"\xFF\xC3", "\uFFFD\uFFFD"}})
        CHECK(ShownName(name) == shown);
}
