#include "engine/base/Log.h"
#include "engine/data/Files.h"
#include "engine/data/Unicode.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/services/PlayersPlatform.h"
#include "game/economy/LocalizedSyncedString.h"
#include "game/economy/ResourceTypeNames.h"
#include "game/services/SteamManager.h"
#include "game/settings/Settings.h"
#include "game/words/FontGlyphFallback.h"
#include "game/words/Languages.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedFormat.h"
#include "game/words/LocalizedText.h"
#include "game/words/Money.h"
#include "game/words/WorkerName.h"

#include <ctime>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <regex>
#include <set>
#include <unistd.h>

namespace {

struct DataFolder {
    std::string path = std::filesystem::temp_directory_path() / fmt::format("eggshift-words-{}", getpid());
    ~DataFolder() { std::filesystem::remove_all(path); }
};

struct Desk {
    DataFolder data; // outlives the peer, which writes its settings at the end
    const std::string& folder = data.path;
    std::string log;
    LogListener listener{[this](LogLevel, std::string_view line) { log += std::string(line) + "\n"; }};
    Peer peer;
    Peer::Scope scope{peer};

    explicit Desk(std::string content = "content", std::string_view settings = "", bool hasScreen = false)
        : peer({.contentFolder = std::move(content), .dataFolder = folder, .headless = !hasScreen}) {
        if (!settings.empty()) ReplaceFile(folder + "/settings.json", AsBytes(settings));
        peer.Start();
    }

    LocalizationManager& Words() {
        if (!SettingsManager::Instance()) GameObject::Create("settings").Add<SettingsManager>();
        if (!LocalizationManager::Instance()) GameObject::Create("words").Add<LocalizationManager>();
        return *LocalizationManager::Instance();
    }
};
}

TEST_CASE("money, amounts and lists come out as each language writes them") {
    Desk desk;
    struct {
        const char *language, *money, *grouped, *rounded, *percent, *list;
    } cases[] = {
        {"ENGLISH", "-$1234.05", "-$1,234.05", "-$1,234", "12.5%", "egg, yolk, shell"},
        {"GERMAN", "-1234,05\u00A0$", "-1.234,05\u00A0$", "-1.234\u00A0$", "12,5\u00A0%", "egg, yolk, shell"},
        {"FRENCH", "-1234,05\u00A0$", "-1\u202F234,05\u00A0$", "-1\u202F234\u00A0$", "12,5\u00A0%",
         "egg, yolk, shell"},
        {"POLISH", "-1234,05\u00A0$", "-1\u00A0234,05\u00A0$", "-1\u00A0234\u00A0$", "12,5%",
         "egg, yolk, shell"},
        {"JAPANESE", "-$1234.05", "-$1,234.05", "-$1,234", "12.5%", "egg、yolk、shell"},
        {"PORTUGUESE_BR", "-$\u00A01234,05", "-$\u00A01.234,05", "-$\u00A01.234", "12,5%",
         "egg, yolk, shell"},
    };
    for (auto& each : cases) {
        desk.Words().SetLanguage(each.language);
        CHECK(Money::Exact(-123405) == each.money);
        CHECK(Money::ExactGrouped(-123405) == each.grouped);
        CHECK(Money::Rounded(-123405) == each.rounded);
        CHECK(LocalizedFormat::Percent(12.5f, "0.#") == each.percent);
        CHECK(LocalizedFormat::List(std::vector<std::string>{"egg", "yolk", "shell"}) == each.list);
    }
    CHECK(Money::Exact(INT32_MIN) == "-$\u00A021474836,48");
    CHECK(LocalizedFormat::List({}) == "");
}

TEST_CASE("a text is found in the language, its sibling, or English, and otherwise is its key") {
    TestContent content({});
    std::filesystem::create_directories(content.path + "/Data");
    std::ofstream(content.path + "/Data/lang.csv") << "Key,English,SPANISH_ES , SPANISH_LATAM\r\n"
                                                      "A,one,uno,\n"
                                                      "B,two,,\r"
                                                      "C,\"Say \"\"hi\"\", please\",,\n"
                                                      "short,x\n\n"
                                                      "Idle_1,{0} and {1},,\nidle_2,line\\nbreak,,\n";
    Desk desk(content.path);
    LocalizationManager& words = desk.Words();
    words.SetLanguage("spanish_latam");
    CHECK(LocalizationManager::Get("A") == "uno");
    CHECK(LocalizationManager::Get("B") == "two");
    CHECK(LocalizationManager::Get("C") == "Say \"hi\", please");
    CHECK(LocalizationManager::Get("none {0}", {5}) == "none 5");
    CHECK(LocalizationManager::Get("Idle_1", {"x"}) == "{0} and {1}"); // too few arguments
    CHECK(LocalizationManager::Get("Idle_1", {"x", 2}) == "x and 2");
    CHECK(desk.log.find("Localization CSV line 5 has 2 columns, expected 4: short,x") != std::string::npos);

    int changes = 0;
    LocalizationManager::LanguageChanged().AddStatic(&changes, [&] { ++changes; });
    words.SetLanguage("SPANISH_LATAM");
    CHECK(changes == 0);
    words.SetLanguage("POLISH"); // not offered here
    CHECK(words.CurrentLanguage() == "ENGLISH");
    CHECK(changes == 1);
    std::string drawn = words.GetText("IDLE_*");
    CHECK((drawn == "{0} and {1}" || drawn == "line\nbreak"));
    CHECK(words.GetText("*D*_*2*") == "line\nbreak");
    std::string stars =
        std::string(10000, '*') + "?"; // a modified host can ask for it, and no guest should search forever
    CHECK(words.GetText(stars) == stars);
    CHECK(words.ApplyPalette("[c1]ok[/c] [c7]") == "<color=#2F8F4E>ok</color> [c7]");
}

// A row lacks a language if neither it nor its sibling has words: players would read English there.
TEST_CASE("every text is there in all languages") {
    LocalizationTable table;
    table.Load(ReadTextFile("content/Data/lang.csv"));
    std::string missing;
    for (auto& [key, row] : table.Rows()) {
        auto has = [&, &row = row](std::string_view language) {
            int column = table.Column(language);
            return column >= 0 && !row[size_t(column)].empty();
        };
        std::string languages;
        for (const Language& language : Language::All())
            if (language.id != PseudoLanguage && !has(language.id) && !has(language.sibling))
                languages += " " + std::string(language.id);
        if (!languages.empty()) missing += "\n" + key + ":" + languages;
    }
    CHECK_MESSAGE(missing == "", "these texts lack languages: ", missing);
}

// Keys look like "Error_Kicked", but so do a few other names.
TEST_CASE("every key in code and content has a text, with the same placeholders in all languages") {
    LocalizationTable table;
    table.Load(ReadTextFile("content/Data/lang.csv"));
    auto matches = [](const std::string& text, const char* pattern) {
        std::regex regex(pattern);
        std::set<std::string> found;
        for (std::sregex_iterator at(text.begin(), text.end(), regex), end; at != end; ++at)
            found.insert((*at)[1]);
        return found;
    };

    for (auto& [key, row] : table.Rows()) {
        std::set<std::string> placeholders = matches(row[1], "(\\{[^}]*\\})");
        CHECK_MESSAGE(row[1] != "", key);
        for (const std::string& cell : row)
            if (&cell > &row[1] && !cell.empty())
                CHECK_MESSAGE(matches(cell, "(\\{[^}]*\\})") == placeholders, key, ": ", cell);
    }

    Desk desk; // has the fonts
    auto font = Assets::Load<Font>("Fonts/Body");
    std::u32string undrawn;
    for (auto& [key, row] : table.Rows())
        for (const std::string& cell : row)
            for (char32_t c : ToUtf32(cell))
                if (!font->For(c).Has(c)) undrawn += c;
    CHECK(ToUtf8(undrawn) == "");

    std::set<std::string> used, others{"EggTerrain_Batched", "Hint_Deposit", "Hint_Shredder",
                                       "Hint_ToolboxRefill", "Scaffold_Issue_"};
    for (const char* folder : {"game", "app", "content"})
        for (auto& file : std::filesystem::recursive_directory_iterator(folder)) {
            std::string path = file.path();
            if (!path.ends_with(".json") && (!path.ends_with(".cpp") || path.ends_with("_test.cpp")))
                continue;
            std::string text = ReadTextFile(path);
            // Animations name their states and parameters like this, and lists their entries.
            (path.starts_with("content/Animations") ? others : used)
                .merge(matches(text, "\"([A-Z][A-Za-z]*_[A-Za-z0-9_]+)\""));
            if (path.starts_with("content")) others.merge(matches(text, "\"id\": *\"([A-Za-z0-9_]+)\""));
        }
    for (size_t i = 0; i < TypeOf<ResourceType>().Names().size(); ++i)
        used.insert(ResourceTypeNames::NameKey(ResourceType(i)));
    CHECK(used.contains("Error_Kicked"));
    for (const std::string& key : used)
        if (key != UpperCase(key) && !key.starts_with("PF_") && !others.contains(key))
            CHECK_MESSAGE(table.Find(key), key, " has no text in content/Data/lang.csv; if it is another name, list it above");
}

TEST_CASE("packed texts are read in the receiver's language, and a player's name stays a name") {
    using namespace LocalizedSyncedString;
    Desk desk;
    desk.Words().SetLanguage("ENGLISH");
    CHECK(Localize(Pack("{0} got {1}", {"Ann", MoneyArg(-150)})) == "Ann got -$1.50");
    CHECK(Localize(Pack("{0}!", {KeyArg("Error_Kicked")})) == "The host has let you go.!");
    CHECK(Localize(Pack("{0}", {"¤100000"})) == "100000");
    CHECK(Localize(Pack("{0}", {"@Error_Kicked\x1Fx"})) == "Error_Kickedx");
    CHECK(Localize(Pack("{0}: {1}", {WorkerName::Numbered(2), 3})) == "Worker 2: 3");
    CHECK(Localize("Error_Kicked") == "The host has let you go.");
    std::vector<Argument> many{"Ann", 3, 2.5f, uint64_t(1) << 63};
    CHECK(Localize(Pack("{0}: {1} {2} {3}", many)) == "Ann: 3 2.5 9223372036854775808");
    CHECK(Localize("") == "");

    // Each "*" searches all texts, and a modified host can ask for very many.
    std::string stars = "{0}";
    for (int i = 0; i < 20'000; ++i) stars += "\x1F@A*";
    std::clock_t begin = std::clock();
    Localize(stars);
    CHECK(double(std::clock() - begin) / CLOCKS_PER_SEC < 1);
}

TEST_CASE("a game without a screen saves no choices for later games that have one") {
    Desk desk;
    SettingsManager::Instance()->SaveSettings();
    desk.Words().SetLanguage("GERMAN");
    for (int i = 0; i < 50; ++i) desk.peer.Frame(0.02);
    DestroyNow(SettingsManager::Instance()->gameObject);
    CHECK(!FileExists(desk.folder + "/settings.json"));
}

TEST_CASE("settings are written once after a burst of changes, and a damaged file is set aside") {
    Desk desk("content", R"({"masterVolume": 0.8, "reduceCameraMotion": 0, "later": 1})", true);
    std::string path = desk.folder + "/settings.json";
    SettingsManager& manager = *SettingsManager::Instance();
    CHECK(manager.GetSettings().masterVolume == 0.8f);
    CHECK(manager.GetSettings().musicVolume == 0.25f);
    CHECK(manager.GetSettings().reduceCameraMotion == 1); // switched on once

    for (int i = 0; i < 20; ++i) {
        manager.GetSettings().reduceCameraMotion = 0;
        manager.GetSettings().musicVolume = float(i) / 100;
        manager.SaveSettings();
        desk.peer.Frame(0.02);
    }
    CHECK(ReadTextFile(path).find("later") != std::string::npos);
    for (int i = 0; i < 30; ++i) desk.peer.Frame(0.02);
    Settings stored = FromJson<Settings>(ReadTextFile(path));
    CHECK(stored.musicVolume == 0.19f);
    CHECK(stored.reduceCameraMotion == 0);

    // Anything not written yet is written at the end.
    manager.GetSettings().musicVolume = 0.9f;
    manager.PersistSettings();
    DestroyNow(manager.gameObject);
    CHECK(FromJson<Settings>(ReadTextFile(path)).musicVolume == 0.9f);
    ReplaceFile(path, AsBytes("{\"masterVolume\": "));
    GameObject::Create("settings").Add<SettingsManager>();
    CHECK(SettingsManager::Current()->masterVolume == 0.5f);
    CHECK(ReadTextFile(desk.folder + "/settings.corrupt.json") == "{\"masterVolume\": ");
    CHECK(desk.log.find("settings.json unreadable, using defaults") != std::string::npos);

    // One wrong value costs only itself.
    DestroyNow(SettingsManager::Instance()->gameObject);
    ReplaceFile(path, AsBytes(R"({"masterVolume": 0.8, "musicVolume": "loud", "toggleSprint": 1})"));
    GameObject::Create("settings").Add<SettingsManager>();
    const Settings& read = *SettingsManager::Current();
    CHECK(read.masterVolume == 0.8f);
    CHECK(read.musicVolume == 0.25f);
    CHECK(read.toggleSprint == 1);
    CHECK(SettingsManager::Instance()->LostSome());
}

TEST_CASE("a text follows the language, and becomes plain where its font lacks letters") {
    Desk desk;
    LocalizationManager& words = desk.Words();
    words.SetLanguage("ENGLISH");
    GameObject& label = GameObject::Create("label");
    UiText& text = label.Add<UiText>();
    text.font = Assets::Load<Font>("Fonts/Body");
    auto& localized = label.Add<LocalizedText>();
    localized.SetKey("Player_DefaultName", {2});
    CHECK(std::string(text.text) == "Worker 2");
    words.SetLanguage("GERMAN");
    CHECK(std::string(text.text) == "Mitarbeiter 2");

    // Even a text that nobody localizes is laid out again: Turkish has its own capitals.
    UiText& sign = GameObject::Create("sign").Add<UiText>();
    sign.text = "istanbul", sign.letters = TextCase::Upper;
    CHECK(FontGlyphFallback::Attach(sign));
    CHECK(sign.Letters().characters[0].character == U'i');
    words.SetLanguage("TURKISH");
    CHECK(sign.Letters().characters[0].character == U'İ');

    // The Japanese font lacks some of Europe's letters.
    auto plain = [&](const char* font, const char* written, TextCase letters = TextCase::AsWritten) {
        text.font = Assets::Load<Font>(font);
        text.letters = letters;
        return FontGlyphFallback::Rewrite(text, written);
    };
    CHECK(plain("Fonts/Body", "¿Qué? “Œuf”") == "¿Qué? “Œuf”");
    CHECK(plain("Fonts/Japanese", "Şık łódź") == "Sik lódz");
    CHECK(plain("Fonts/Body", "卵") == "卵"); // has no plain form, so a fallback font draws it
    words.SetLanguage("TURKISH");
    CHECK(plain("Fonts/Body", "<i>istanbul", TextCase::Upper) == "<i>İstanbul");
    CHECK(plain("Fonts/Japanese", "istanbul", TextCase::Upper) == "Istanbul");
}

TEST_CASE("the first language is the one that the desktop is set to") {
    struct Variable {
        const char* name;
        std::string before = std::getenv(name) ? std::getenv(name) : "";
        ~Variable() { setenv(name, before.c_str(), 1); }
    } locale{"LC_ALL"}, list{"LANGUAGE"};
    struct {
        const char *locale, *languages, *expected;
    } cases[] = {{"de_AT.UTF-8", "", "GERMAN"},
                 {"zh_HK.UTF-8", "", "CHINESE_TRAD"},
                 {"fi_FI.UTF-8", "", "ENGLISH"},
                 {"en_US.UTF-8", "ca:fr:en", "FRENCH"},
                 {"de_DE.UTF-8", "en_GB:de", "ENGLISH"},
                 {"pl_PL.UTF-8", "ca", "POLISH"},
                 {"C.UTF-8", "pl", "ENGLISH"}};
    for (auto [system, languages, expected] : cases) {
        setenv(locale.name, system, 1), setenv(list.name, languages, 1);
        CHECK(SystemLanguage() == expected);
    }
}

TEST_CASE("players who never chose a language play in Steam's, if the game has it") {
    struct : PlayersPlatform {
        std::string language;
        std::string Language() const override { return language; }
    } steam;
    for (auto [name, expected] : {std::pair("polish", "POLISH"), {"klingon", "ENGLISH"}, {"", "ENGLISH"}}) {
        Desk desk;
        desk.Words().SetLanguage("ENGLISH");
        steam.language = name;
        SteamManager::SetPlatform(&steam);
        desk.peer.Frame(0.02);
        CHECK(desk.Words().CurrentLanguage() == expected);
        CHECK(SettingsManager::Current()->language == expected);
    }
}
