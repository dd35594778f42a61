#include "game/words/LocalizationManager.h"

#include "engine/base/Log.h"
#include "engine/data/Files.h"
#include "engine/data/Unicode.h"
#include "engine/math/Random.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/services/PlayersPlatform.h"
#include "engine/text/Font.h"
#include "engine/ui/canvas/UiText.h"
#include "game/services/SteamManager.h"
#include "game/settings/Settings.h"
#include "game/words/Languages.h"

#include <algorithm>

COMPONENT_CLASS(LocalizationManager) {
    FIELDS(_offerPseudoLanguage, _fallbackCyrillic, _fallbackChineseSimplified, _fallbackChineseTraditional,
           _fallbackJapanese, _fallbackKorean, textColors);
    type.order = -900; // after the settings
}

namespace {

struct Shared {
    Ref<LocalizationManager> instance;
    const Culture* culture = &Culture::Invariant();
    Event<> languageChanged;
};
PeerLocal<Shared> s_shared;

// Each star takes as little as possible. Hosts can send any pattern, and trying all ways would take forever.
bool Matches(std::string_view pattern, std::string_view text) {
    size_t at = 0, seen = 0, star = pattern.npos, taken = 0;
    while (seen < text.size()) {
        if (at < pattern.size() && pattern[at] == '*')
            star = at++, taken = seen;
        else if (at < pattern.size() && pattern[at] == text[seen])
            ++at, ++seen;
        else if (star != pattern.npos)
            at = star + 1, seen = ++taken;
        else
            return false;
    }
    return pattern.find_first_not_of('*', at) == pattern.npos;
}

// Settings and language exist before the first scene. Small tests do without them.
StartUp s_startUp(StartUp::HiddenObjects, "Words", [] {
    if (GameObject* original = Assets::LoadTemplate("Prefabs/PF_Words")) Instantiate(*original);
});

std::string BreakLines(std::string text) {
    for (size_t at = 0; (at = text.find("\\n", at)) != text.npos; ++at) text.replace(at, 2, "\n");
    return text;
}
}

LocalizationManager* LocalizationManager::Instance() { return s_shared->instance.Get(); }
const Culture& LocalizationManager::CurrentCulture() { return *s_shared->culture; }
Event<>& LocalizationManager::LanguageChanged() { return s_shared->languageChanged; }

std::string LocalizationManager::NativeName(std::string_view language) {
    const Language* known = Language::Find(language);
    return std::string(known ? known->nativeName : language);
}

void LocalizationManager::Awake() {
    if (Instance()) return Destroy(gameObject);
    s_shared->instance = this;
    gameObject.Persist();
    CheckFallbackFonts();
    LoadTable();

    const Settings* settings = SettingsManager::Current();
    std::string saved = settings ? UpperCase(settings->language) : "UNSET";
    if (saved != "UNSET") return SetLanguage(saved);
    SetLanguage(SystemLanguage());
    LogInfo("System language detected: {}", _currentLanguage);
    _askSteamOnStart = true;
}

// Steam knows better than the system which language a player wants to play in.
void LocalizationManager::Start() {
    PlayersPlatform* steam = SteamManager::Platform();
    if (!_askSteamOnStart || !steam) return;
    const Language* language = Language::FindSteam(steam->Language());
    if (!language) return LogInfo("Steam language '{}' has no lang.csv column", steam->Language());
    std::string offered = ResolveOffered(language->id);
    if (offered.empty())
        return LogInfo("Steam language {} not offered, keeping {}", language->id, _currentLanguage);
    SetLanguage(offered);
    LogInfo("Steam language detected: {}", offered);
}

void LocalizationManager::LoadTable() {
    std::string file = Assets::FindFile("Data/lang", {".csv"});
    if (file.empty()) return LogError("Localization file not found in Resources folder");
    std::string csv = ReadTextFile(file);
    if (csv.empty()) return LogError("Localization CSV is empty!");
    _table.Load(csv);
    for (const Language& language : Language::All()) {
        if (language.id == PseudoLanguage) continue;
        if (_table.Column(language.id) >= 0)
            _availableLanguages.emplace_back(language.id);
        else
            LogError("[Localization] '{}' is implemented but has no lang.csv column", language.id);
    }
    if (_offerPseudoLanguage) _availableLanguages.emplace_back(PseudoLanguage);
}

// Languages

std::string LocalizationManager::ResolveOffered(std::string_view language) const {
    const Language* known = Language::Find(language);
    for (std::string_view candidate : {language, known ? known->sibling : std::string_view()})
        if (std::find(_availableLanguages.begin(), _availableLanguages.end(), candidate) !=
            _availableLanguages.end())
            return std::string(candidate);
    return "";
}

void LocalizationManager::SetLanguage(std::string_view language) {
    std::string wanted = UpperCase(language), offered = ResolveOffered(wanted);
    if (offered.empty()) {
        LogInfo("[Localization] '{}' not implemented, using ENGLISH", wanted);
        offered = "ENGLISH";
    } else if (offered != wanted) {
        LogInfo("[Localization] '{}' not implemented, using sibling '{}'", wanted, offered);
    }
    if (offered == _currentLanguage) return;
    _currentLanguage = offered;

    const Language* known = Language::Find(offered);
    const Culture* culture = known ? Culture::Find(known->culture) : nullptr;
    s_shared->culture = culture ? culture : &Culture::Invariant();
    UseFallbackFonts();
    LanguageChanged().Raise();
    SettingsManager::StoreLanguage(offered);
}

void LocalizationManager::CheckFallbackFonts() const {
    for (auto [font, script] : {std::pair(&_fallbackCyrillic, "Cyrillic"),
                                {&_fallbackChineseSimplified, "Simplified Chinese"},
                                {&_fallbackChineseTraditional, "Traditional Chinese"},
                                {&_fallbackJapanese, "Japanese"},
                                {&_fallbackKorean, "Korean"}})
        if (!*font) LogWarning("[Localization] No {} fallback font on '{}'", script, gameObject.name);
}

// Japanese, Korean and the two Chinese scripts share characters but draw them differently, so the language's own font
// comes first.
void LocalizationManager::UseFallbackFonts() {
    std::vector<std::shared_ptr<Font>> eastern{_fallbackChineseSimplified, _fallbackChineseTraditional,
                                               _fallbackJapanese, _fallbackKorean};
    int first = _currentLanguage == "CHINESE_TRAD" ? 1
                : _currentLanguage == "JAPANESE"   ? 2
                : _currentLanguage == "KOREAN"     ? 3
                                                   : 0;
    std::rotate(eastern.begin(), eastern.begin() + first, eastern.begin() + first + 1);
    auto& fonts = Font::GlobalFallbacks();
    fonts = {_fallbackCyrillic};
    fonts.insert(fonts.end(), eastern.begin(), eastern.end());
    std::erase(fonts, nullptr);
    UiText::MarkAllDirty();
}

// Texts

bool LocalizationManager::Has(std::string_view key) {
    LocalizationManager* manager = Instance();
    return manager && !key.empty() && manager->_table.Find(key);
}

std::string LocalizationManager::Get(std::string_view key, std::span<const FormatArgument> arguments) {
    LocalizationManager* manager = Instance();
    if (!manager) return std::string(key);
    std::string text = manager->GetText(key);
    if (arguments.empty()) return text;
    try {
        return FormatText(text, arguments, CurrentCulture());
    } catch (const FormatError&) {
        return text;
    }
}

// An empty cell takes its text from the sibling language, then from English.
std::string LocalizationManager::Cell(const LocalizationTable::Row& row, std::string_view language) const {
    const Language* known = Language::Find(language);
    for (std::string_view id :
         {language, known ? known->sibling : std::string_view(), std::string_view("ENGLISH")}) {
        int column = _table.Column(id);
        if (column >= 0 && !row[size_t(column)].empty()) return BreakLines(row[size_t(column)]);
    }
    return "";
}

std::string LocalizationManager::GetText(std::string_view key, Random* random,
                                         std::string_view languageOverride) const {
    std::string language = languageOverride.empty() ? _currentLanguage : UpperCase(languageOverride);
    if (language.empty()) language = "ENGLISH";
    if (language == PseudoLanguage) return Pseudolocalize(GetText(key, random, "ENGLISH"));
    int column = _table.Column(language);
    if (const auto* row = _table.Find(key); row && column >= 0) return Cell(*row, language);
    if (key.find('*') == key.npos || column < 0) return std::string(key);

    std::string pattern = UpperCase(key);
    std::vector<const std::string*> found;
    for (const auto& [name, row] : _table.Rows())
        if (Matches(pattern, UpperCase(name))) found.push_back(&row[size_t(column)]);
    if (found.empty()) return std::string(key);
    Random& source = random ? *random : Dice();
    return BreakLines(*found[size_t(source.Int(0, int(found.size())))]);
}

std::string LocalizationManager::ApplyPalette(std::string text) const {
    for (size_t at = 0; (at = text.find("[c", at)) != text.npos;) {
        size_t end = text.find_first_not_of("0123456789", at + 2);
        if (end == text.npos || end == at + 2 || text[end] != ']') {
            at += 2;
            continue;
        }
        size_t index = size_t(std::atoi(text.c_str() + at + 2));
        if (index >= textColors.size()) {
            LogError("[Localization] Color placeholder [c{}] has no palette entry (size {}).", index,
                     textColors.size());
            at = end;
            continue;
        }
        Color c = textColors[index];
        auto channel = [](float value) { return RoundToInt(Clamp01(value) * 255); };
        text.replace(at, end + 1 - at,
                     fmt::format("<color=#{:02X}{:02X}{:02X}>", channel(c.r), channel(c.g), channel(c.b)));
    }
    for (size_t at = 0; (at = text.find("[/c]", at)) != text.npos;) text.replace(at, 4, "</color>");
    return text;
}
