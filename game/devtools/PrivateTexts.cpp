#include "game/devtools/PrivateTexts.h"

#include "engine/data/Preferences.h"
#include "engine/data/Unicode.h"
#include "engine/objects/Peer.h"
#include "game/devtools/PlaytestConfig.h"

#include <algorithm>
#include <cstdlib>

namespace {

bool IsLetter(std::string_view text, size_t at) {
    return at < text.size() && (std::isalnum(uint8_t(text[at])) || uint8_t(text[at]) >= 0x80);
}

void Replace(std::string& text, std::string_view old, std::string_view with, bool wholeWords) {
    for (size_t at = 0; (at = text.find(old, at)) != text.npos;) {
        bool isPart = (IsLetter(old, 0) && IsLetter(text, at - 1)) ||
                      (IsLetter(old, old.size() - 1) && IsLetter(text, at + old.size()));
        if (wholeWords && isPart) {
            ++at;
            continue;
        }
        text.replace(at, old.size(), with);
        at += with.size();
    }
}

// Players' ids, even those of strangers, and the addresses of their machines: "192.0.2.1".
void HidePlayerNumbers(std::string& text) {
    constexpr size_t shortestId = 15;
    constexpr const char* digits = "0123456789";
    for (size_t at = 0; (at = text.find_first_of(digits, at)) != text.npos;) {
        size_t length = std::min(text.find_first_not_of("0123456789.", at), text.size()) - at;
        while (text[at + length - 1] == '.') --length; // ends a sentence
        std::string_view number(&text[at], length);
        if (std::ranges::count(number, '.') != 3) length = std::min(number.find('.'), length);
        if (length >= shortestId || std::ranges::count(number.substr(0, length), '.') == 3)
            text.replace(at, length, "***"), length = 3;
        at += length;
    }
}
}

PrivateTexts::PrivateTexts() {
    const char* home = std::getenv("HOME");
    if (home) _home = home;
    while (_home.ends_with('/')) _home.pop_back();
    if (const std::string* password = Peer::Current().GetPreferences().Find("ConsolePassword"))
        Add(*password);
    AddKeysOf(PlaytestConfig::EndpointUrl());
    AddKeysOf(PlaytestConfig::DashboardUrl());
}

// Long words in an address are probably keys.
void PrivateTexts::AddKeysOf(const std::string& url) {
    constexpr size_t longWord = 16;
    for (size_t begin = 0, end; begin < url.size(); begin = end + 1) {
        end = std::min(url.find_first_of("/?&=", begin), url.size());
        if (end - begin >= longWord) Add(url.substr(begin, end - begin));
    }
}

bool PrivateTexts::Add(std::string text) {
    constexpr size_t Most = 400; // a player might keep changing names
    if (text.empty() || _texts.size() >= Most || std::ranges::find(_texts, text) != _texts.end())
        return false;
    _texts.push_back(text);
    std::ranges::stable_sort(_texts, std::greater(), &std::string::size);
    Add(LowerCase(text)); // as the console repeats it
    return true;
}

std::string PrivateTexts::Scrub(std::string text) const {
    if (!_home.empty()) Replace(text, _home, "~", false);
    for (const std::string& each : _texts) Replace(text, each, "***", true);
    HidePlayerNumbers(text);
    return text;
}
