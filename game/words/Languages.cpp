/*
 * Holds the table of languages, looks entries up by id, Steam name or system setting, and makes a
 * test version of a text. The system lookup collects the environment's settings in order of
 * preference and tries each against the table until one fits, with English as the last resort.
 */
#include "game/words/Languages.h"

#include "engine/data/Unicode.h"

#include <cstdlib>
#include <sstream>

// The order matters for the last field, the system code: "zh_TW" has to come after "zh" to win
// over it. An empty code keeps a language out of that lookup.
static constexpr Language s_languages[] = {
    {"ENGLISH", "en-US", "English", "english", "", "en"},
    {"FRENCH", "fr-FR", "Français", "french", "", "fr"},
    {"GERMAN", "de-DE", "Deutsch", "german", "", "de"},
    {"ITALIAN", "it-IT", "Italiano", "italian", "", "it"},
    {"SPANISH_ES", "es-ES", "Español (España)", "spanish", "SPANISH_LATAM", ""},
    {"SPANISH_LATAM", "es-MX", "Español (Latinoamérica)", "latam", "SPANISH_ES", "es"},
    {"PORTUGUESE_BR", "pt-BR", "Português (Brasil)", "brazilian", "PORTUGUESE_PT", "pt"},
    {"PORTUGUESE_PT", "pt-PT", "Português (Portugal)", "portuguese", "PORTUGUESE_BR", ""},
    {"POLISH", "pl-PL", "Polski", "polish", "", "pl"},
    {"TURKISH", "tr-TR", "Türkçe", "turkish", "", "tr"},
    {"RUSSIAN", "ru-RU", "Русский", "russian", "", "ru"},
    {"UKRAINIAN", "uk-UA", "Українська", "ukrainian", "", "uk"},
    {"JAPANESE", "ja-JP", "日本語", "japanese", "", "ja"},
    {"KOREAN", "ko-KR", "한국어", "koreana", "", "ko"},
    {"CHINESE_SIMP", "zh-CN", "简体中文", "schinese", "CHINESE_TRAD", "zh"},
    {"CHINESE_TRAD", "zh-TW", "繁體中文", "tchinese", "CHINESE_SIMP", "zh_TW"},
    {PseudoLanguage, "de-DE", "Pseudo (debug)", "", "", ""},
};

std::span<const Language> Language::All() { return s_languages; }

const Language* Language::Find(std::string_view id) {
    for (const Language& language : s_languages)
        if (language.id == id) return &language;
    return nullptr;
}

// Null for an unknown name. An empty name is refused, as it would otherwise match the debug entry,
// which has none.
const Language* Language::FindSteam(std::string_view steamName) {
    for (const Language& language : s_languages)
        if (!steamName.empty() && language.steamName == steamName) return &language;
    return nullptr;
}

// "" if the game doesn't have it.
static std::string_view FindSystem(std::string_view setting) {
    for (const char* region : {"zh_HK", "zh_MO"}) // where Chinese is written as in Taiwan
        if (setting.starts_with(region)) setting = "zh_TW";
    std::string_view found;
    // Codes are compared as prefixes, so "fr_CA.UTF-8" finds "fr". "zh_TW.UTF-8" fits "zh" first
    // and then "zh_TW", which replaces it.
    for (const Language& language : s_languages) // a longer code comes later and wins
        if (!language.systemCode.empty() && setting.starts_with(language.systemCode)) found = language.id;
    return found;
}

std::string_view SystemLanguage() {
    std::string settings;
    // The last variable that is set and not empty wins, so LC_ALL overrides the others.
    for (const char* name : {"LANG", "LC_MESSAGES", "LC_ALL"})
        if (const char* value = std::getenv(name); value && *value) settings = value;
    // Some desktops keep the language apart, as a list with the best first: "ca:es:en". Programs ignore it if the
    // rest is set to "C", which means plain English.
    const char* languages = std::getenv("LANGUAGE");
    bool isPlain = settings.empty() || settings == "POSIX" || settings.starts_with("C");
    // The list goes in front and the ordinary setting stays as a fallback. With "ca:es:en", "ca"
    // finds nothing and "es" decides.
    if (languages && !isPlain) settings = languages + (":" + settings);
    std::istringstream each(settings);
    for (std::string setting; std::getline(each, setting, ':');)
        if (std::string_view found = FindSystem(setting); !found.empty()) return found;
    return "ENGLISH";
}

// Makes untranslated and cut-off texts easy to spot: "Play {0}" becomes "«Pláý {0}~»", with
// accents, a frame and extra length.
std::string Pseudolocalize(std::string_view text) {
    if (text.empty()) return "";
    // Matched by position, so both strings need the same length and order; the brackets below work
    // the same way.
    static constexpr std::u32string_view plain = U"aeiouyncAEIOUYNC", accented = U"áéíóúýñçÁÉÍÓÚÝÑÇ";
    static constexpr std::u32string_view opening = U"<[{", closing = U">]}";
    std::u32string result = U"«";
    size_t letters = 0;
    char32_t end = 0; // of a tag or placeholder, which stays as it is
    for (char32_t c : ToUtf32(text)) {
        // Until the closing character arrives, everything is copied and not counted, even another
        // opening one.
        if (end) {
            if (c == end) end = 0;
        } else if (size_t kind = opening.find(c); kind != opening.npos) {
            end = closing[kind];
        } else {
            // A letter is whatever has two cases, so digits and spaces don't add length.
            letters += UpperCase(c) != LowerCase(c);
            if (size_t letter = plain.find(c); letter != plain.npos) c = accented[letter];
        }
        result += c;
    }
    // Adds three tenths of the letters, rounded down, but at least one: 20 letters give 6, and 4
    // give 1.
    result.append(std::max<size_t>(1, 3 * letters / 10), U'~');
    return ToUtf8(result + U"»");
}
