// Turns keys into texts in the player's language. Every text that a player sees is looked up here by its key, with
// arguments for its placeholders; finished texts are never sent.
//
//     LocalizationManager::Get("Shop_Price", {Money::Exact(cents)})
#pragma once

#include "engine/data/Format.h"
#include "engine/objects/Component.h"
#include "engine/objects/Event.h"
#include "game/words/LocalizationTable.h"

class Font;
class Random;

class LocalizationManager : public Component {
    COMPONENT(LocalizationManager, Component);

public:
    static LocalizationManager* Instance();

    // Never fails: without a row, or without a manager, the key itself is the text.
    static std::string Get(std::string_view key) { return Get(key, std::span<const FormatArgument>()); }
    static std::string Get(std::string_view key, std::initializer_list<FormatArgument> arguments) {
        return Get(key, std::span(arguments.begin(), arguments.size()));
    }
    static std::string Get(std::string_view key, std::span<const FormatArgument> arguments);
    static bool Has(std::string_view key);

    // Without arguments. If the key has no row, a "*" in it matches anything, and one of the matching rows is drawn.
    std::string GetText(std::string_view key, Random* random = nullptr,
                        std::string_view languageOverride = "") const;

    static const Culture& CurrentCulture(); // invariant until a language is set
    static Event<>& LanguageChanged();
    static std::string NativeName(std::string_view language); // as its speakers call it

    void SetLanguage(std::string_view language);
    const std::string& CurrentLanguage() const { return _currentLanguage; }
    const std::vector<std::string>& AvailableLanguages() const { return _availableLanguages; }

    // "[c1]ok[/c]" takes the palette's colour 1.
    std::string ApplyPalette(std::string text) const;

protected:
    void Awake() override;
    void Start() override;

private:
    void CheckFallbackFonts() const;
    void LoadTable();
    std::string ResolveOffered(std::string_view language) const; // itself, its sibling, or ""
    std::string Cell(const LocalizationTable::Row& row, std::string_view language) const;
    void UseFallbackFonts();

    bool _offerPseudoLanguage = false;
    std::shared_ptr<Font> _fallbackCyrillic, _fallbackChineseSimplified, _fallbackChineseTraditional,
        _fallbackJapanese, _fallbackKorean;
    std::vector<Color> textColors{
        {0.769f, 0.239f, 0.18f}, {0.184f, 0.561f, 0.306f}, {0.784f, 0.506f, 0.118f}};

    LocalizationTable _table;
    std::string _currentLanguage;
    bool _askSteamOnStart = false; // nobody has chosen a language yet
    std::vector<std::string> _availableLanguages;
};
