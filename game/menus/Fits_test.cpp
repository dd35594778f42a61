// What players read fits on every screen, in all languages, with the longest names and the largest numbers: no text
// leaves its box, and none overlaps another.
#include "engine/data/Files.h"
#include "engine/data/Unicode.h"
#include "engine/render/Camera.h"
#include "engine/ui/canvas/Canvas.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Dropdown.h"
#include "engine/ui/controls/ScrollView.h"
#include "engine/window/Window.h"
#include "game/broadcast/ObjectiveBanner.h"
#include "game/computer/ComputerSystem.h"
#include "game/computer/testing/Desk.h"
#include "game/day/GamePause.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/economy/FinanceManager.h"
#include "game/events/EventDirector.h"
#include "game/events/mishaps/PowerOutageUI.h"
#include "game/events/objectives/EventObjectiveUI.h"
#include "game/hud/UnlockNotification.h"
#include "game/menus/DailyTaskUI.h"
#include "game/menus/GameMenu.h"
#include "game/menus/HostPanelController.h"
#include "game/menus/MainMenuController.h"
#include "game/menus/UIShatter.h"
#include "game/menus/ending/GameEndUI.h"
#include "game/menus/testing/MenuVisitor.h"
#include "game/notices/LoadingScreen.h"
#include "game/notices/SaveNoticeUI.h"
#include "game/notices/TipPanel.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/testing/TakePicture.h"
#include "game/save/RunRecord.h"
#include "game/save/SaveSlots.h"
#include "game/shop/ShopApp.h"
#include "game/tools/Bucket.h"
#include "game/tools/Pickaxe.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizationTable.h"
#include "game/words/LocalizedText.h"

#include <doctest/doctest.h>
#include <functional>
#include <set>

namespace {
constexpr float Slack = 3;
const std::string LongName = "Wolfeschlegelsteinhausen";

struct Box {
    Vector2 low{1e9f, 1e9f}, high{-1e9f, -1e9f};

    void Take(Vector2 point) {
        low = {Min(low.x, point.x), Min(low.y, point.y)};
        high = {Max(high.x, point.x), Max(high.y, point.y)};
    }
    bool IsEmpty() const { return low.x > high.x; }
    // How far the other one sticks out of it.
    float Lacks(const Box& other) const {
        return Max(Max(low.x - other.low.x, other.high.x - high.x),
                   Max(low.y - other.low.y, other.high.y - high.y));
    }
    bool Meets(const Box& other) const {
        constexpr float Touch = 5; // of the space around the letters
        return Min(high.x, other.high.x) - Max(low.x, other.low.x) > Touch &&
               Min(high.y, other.high.y) - Max(low.y, other.low.y) > Touch;
    }
};

float Opacity(const Component& element) {
    float alpha = 1;
    for (const Transform* at = &element.transform; at; at = at->Parent())
        if (auto* group = at->gameObject.Get<CanvasGroup>()) alpha *= group->alpha;
    return alpha;
}

// On its canvas.
Vector2 Place(const Canvas& canvas, Vector3 point) {
    Vector3 place = canvas.kind == Canvas::OnScreen ? point : canvas.transform.ToLocalPoint(point);
    return {place.x, place.y};
}

Box LettersOf(UiText& text, const Canvas& canvas) {
    Box box;
    Rect own = text.rect.GetRect();
    auto isSeen = [&](const TextCharacter& letter) {
        return letter.hasQuad && letter.character != ' ' &&
               (text.visibleCharacters < 0 || letter.visibleFrom <= text.visibleCharacters);
    };
    for (const TextCharacter& letter : text.Letters().characters)
        for (Vector2 corner : letter.corners)
            if (isSeen(letter))
                box.Take(Place(canvas, text.transform.ToWorldPoint({corner.x + own.x, corner.y + own.y, 0})));
    return box;
}

Box BoxOf(const RectTransform& rect, const Canvas& canvas) {
    Box box;
    Vector3 corners[4];
    rect.WorldCorners(corners);
    for (Vector3 corner : corners) box.Take(Place(canvas, corner));
    return box;
}

// Whether a line ends inside a word. Between hiragana, a Japanese one can only end after a particle.
bool CutsWord(UiText& text) {
    auto isOfAlphabet = [](char32_t c) { return c > '@' && c < 0x2000; };
    auto isHiragana = [](char32_t c) { return c > 0x3040 && c < 0x30A0; };
    auto isParticle = [](char32_t c) { return c == U'は' || c == U'が' || c == U'を'; };
    const std::vector<TextCharacter>& letters = text.Letters().characters;
    return std::ranges::adjacent_find(letters, [&](const TextCharacter& a, const TextCharacter& b) {
               return a.line != b.line &&
                      ((isOfAlphabet(a.character) && isOfAlphabet(b.character)) ||
                       (isHiragana(a.character) && isHiragana(b.character) && !isParticle(a.character)));
           }) != letters.end();
}

// Names can be cut off.
bool HasName(const UiText& text) {
    return UpperCase(*text.text).find(UpperCase(LongName)) != std::string::npos;
}

// The nearest thing drawn behind it.
const Graphic* BackgroundOf(const UiText& text) {
    for (Transform* at = text.transform.Parent(); at; at = at->Parent())
        for (Graphic* graphic : at->gameObject.GetAll<Graphic>())
            if (!graphic->gameObject.Get<UiText>() && graphic->color.a > 0 && graphic->IsActive())
                return graphic;
    return nullptr;
}

struct Seen {
    UiText* text;
    const Canvas* canvas;
    Box letters, background;
    const Graphic* panel;

    std::string Name() const { return fmt::format("{} '{}'", text->gameObject.name, *text->text); }
    // A screen in front of another one.
    bool Hides(const Seen& other) const {
        Box whole = BoxOf(*canvas->gameObject.Get<RectTransform>(), *canvas);
        constexpr float Margin = 200;
        return panel && panel != other.panel && background.Lacks(whole) < Margin &&
               background.Lacks(other.letters) < 0 && !other.text->transform.IsUnder(panel->transform);
    }
    bool Meets(const Seen& other) const {
        bool isSameSheet = canvas == other.canvas ||
                           (canvas->kind == Canvas::OnScreen && other.canvas->kind == Canvas::OnScreen);
        return isSameSheet && letters.Meets(other.letters) && !Hides(other) && !other.Hides(*this);
    }
};

// What is wrong with the texts that are visible now, on all canvases or in the one with this name.
std::set<std::string> Faults(const std::string& only = "") {
    std::vector<Seen> seen;
    std::set<std::string> faults;
    Canvas::UpdateAll();
    for (UiText* text : GameObject::FindAll<UiText>()) {
        const Canvas* canvas = text->rect.RootCanvas();
        bool isLetter = text->text->size() < 2; // of a logo
        if (!text->IsActive() || !canvas || canvas->forcedOff || text->color.a <= 0 || isLetter ||
            text->visibleCharacters == 0 || Opacity(*text) < 0.1f ||
            text->gameObject.GetInParents<ScrollView>() || text->gameObject.GetInParents<RectMask>() ||
            (!only.empty() && canvas->gameObject.name != only))
            continue;
        Seen now{text, canvas, LettersOf(*text, *canvas), {}, BackgroundOf(*text)};
        if (now.letters.IsEmpty()) continue;
        if (canvas->kind == Canvas::OnScreen && Box{{}, Screen::Size()}.Lacks(now.letters) > Slack)
            faults.insert(now.Name() + " leaves the screen");
        if (CutsWord(*text) && !HasName(*text)) faults.insert(now.Name() + " is cut inside a word");
        if (now.panel) now.background = BoxOf(now.panel->rect, *canvas);
        if (now.panel && now.background.Lacks(now.letters) > Slack)
            faults.insert(
                fmt::format("{} leaves its box by {:.0f}", now.Name(), now.background.Lacks(now.letters)));
        for (const Seen& other : seen)
            if (now.Meets(other)) faults.insert(now.Name() + " meets " + other.Name());
        seen.push_back(now);
    }
    return faults;
}

void Report(const std::string& where, const std::set<std::string>& faults) {
    for (const std::string& fault : faults) FAIL_CHECK(where, ": ", fault);
}

const LocalizationTable& AllTexts() {
    static const LocalizationTable table = [] {
        LocalizationTable read;
        read.Load(ReadTextFile("content/Data/lang.csv"));
        return read;
    }();
    return table;
}

// The key of the longest text of a kind in a language.
std::string LongestOf(const std::string& prefix, const std::string& language) {
    size_t column = size_t(AllTexts().Column(language)), longest = 0;
    std::string best;
    for (auto& [key, row] : AllTexts().Rows())
        if (key.starts_with(prefix) && row[column].size() > longest) longest = row[column].size(), best = key;
    return best;
}

// The announcements and tips that are cut inside a word or too long, of all that these boxes can show.
std::set<std::string> CutNotices() {
    UiText& speech = *GameObject::Find<ObjectiveBanner>()->label;
    LocalizedText& tip = *GameObject::Find<TipPanel>()->label;
    std::string said = speech.text, told = tip.Id();
    std::set<std::string> faults;
    for (auto& [key, row] : AllTexts().Rows()) {
        bool isTip = key.starts_with("Tip_");
        if (!isTip && !key.starts_with("PA_")) continue;
        if (isTip)
            tip.SetKey(key);
        else
            speech.text = LocalizationManager::Get(key);
        if (CutsWord(isTip ? *tip.gameObject.Get<UiText>() : speech))
            faults.insert(key + " is cut inside a word");
        constexpr size_t MostLines = 3; // more would cover the card beside what the player looks at
        if (!isTip && speech.Letters().lines.size() > MostLines) faults.insert(key + " is too long");
    }
    speech.text = said;
    tip.SetKey(told);
    return faults;
}
}

TEST_CASE("the menu's words fit on screens of all shapes" * doctest::test_suite("fits")) {
    MenuVisitor visitor;
    WriteFile(SaveSlots::WorldPath(0), {});
    SaveSlots::WriteMeta(0, {365, 2'000'000'000, SaveSlots::SaveVersion});
    RunRecord::ServerBeginNew(0);
    RunRecord::ServerMarkFinished();
    auto& menu = *GameObject::Find<MainMenuController>();
    LocalizationManager& words = *LocalizationManager::Instance();
    std::vector<std::pair<Vector2Int, std::string>> rounds;
    for (const std::string& language : words.AvailableLanguages()) rounds.push_back({{1280, 720}, language});
    for (Vector2Int size : {Vector2Int(1024, 768), {3840, 1080}}) rounds.push_back({size, "GERMAN"});
    for (auto [size, language] : rounds) {
        words.SetLanguage(language);
        Screen::SetSize(size.x, size.y);
        for (auto [name, show] : {std::pair("main", &MainMenuController::ShowMain),
                                  {"host", &MainMenuController::ShowHost},
                                  {"join", &MainMenuController::ShowJoin},
                                  {"settings", &MainMenuController::ShowSettings},
                                  {"controls", &MainMenuController::ShowControls},
                                  {"leaderboards", &MainMenuController::ShowLeaderboards}}) {
            (menu.*show)();
            visitor.Run(0.5);
            Report(fmt::format("{}x{} {} {}", size.x, size.y, language, name), Faults());
        }
        LoadingScreen::Current().ShowError(LongestOf("Error_", language));
        visitor.Run(0.5);
        Report(fmt::format("{}x{} {} error", size.x, size.y, language), Faults());
        LoadingScreen::Current().Hide();
        GameObject::FindAll<HostPanelController>(true).front()->AskToScrap(0);
        visitor.Run(0.5);
        Report(fmt::format("{}x{} {} scrap", size.x, size.y, language), Faults());
    }

    menu.ShowSettings();
    visitor.Run(0.5);
    visitor.Click("Settings_Language");
    visitor.TakePicture("languages");
    auto& list = *GameObject::FindByName("Settings_Language")->GetInChildren<Dropdown>();
    REQUIRE(list.IsOpen());
    for (UiText* name : list.list->gameObject.GetAllInChildren<UiText>()) {
        const Canvas& canvas = *name->rect.RootCanvas();
        CHECK_MESSAGE(LettersOf(*name, canvas).high.x < BoxOf(name->rect, canvas).high.x + Slack,
                      *name->text);
    }
}

TEST_CASE("the game's words fit at work, at a desk and at night" * doctest::test_suite("fits")) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    host.Do([&] {
        host.Player()->steamName = LongName;
        FinanceManager::Credit(host.Player()->steamId, 2'000'000'000, "", "Reason_Deposit_Payout");
        host.Body()->gameObject.Get<NetworkItemSync>()->ServerGiveItem(GameObject::Find<Bucket>());
        EventDirector::Instance()->ServerSetPowerRestoreTime(GameTime::Now() + 3600);
    });
    Desk desk(crew, "item-shop");
    auto inAllLanguages = [&](const std::string& where, const char* sheet, double seconds, auto&& prepare,
                              const std::function<std::set<std::string>()>& lookFor = {}) {
        for (const std::string& language :
             host.Do([] { return LocalizationManager::Instance()->AvailableLanguages(); })) {
            host.Do([&] {
                LocalizationManager::Instance()->SetLanguage(language);
                prepare(language);
            });
            crew.Run(seconds);
            Report(language + " " + where, host.Do([&] { return Faults(sheet); }));
            if (lookFor) Report(language + " " + where, host.Do(lookFor));
        }
        TakePicture(crew, host, where);
    };
    auto speak = [](const std::string& language) {
        GameObject::Find<ObjectiveBanner>()->ShowSpeech({LongestOf("PA_", language)}, 0.1f, 0.1f, 60, true,
                                                        {});
        TipPanel& panel = *GameObject::Find<TipPanel>();
        panel.label->SetKey(LongestOf("Tip_", language));
    };

    Vector3 pick =
        host.Do([] { return GameObject::Find<Pickaxe>()->transform.Position(); }); // has a long description
    host.Stand(pick + Vector3{0.3f, 0, -1.4f}, pick);
    host.Do([] { Tips::ShowUnremembered("Tip_Bucket"); });
    crew.Run(12);
    inAllLanguages(
        "work", "", 0.6,
        [&](const std::string& language) {
            speak(language);
            SaveNoticeUI::Show();
        },
        CutNotices);

    host.Tap(Key::Q);
    host.Stand(host.Do([&] { return desk.Station(host).ExitPoint()->Position(); }), {});
    crew.Run(1);
    desk.SitDown(host);
    host.Do([&] {
        auto& app = *desk.On<ShopApp>(host);
        app.Send<&ShopApp::CmdSelectCatalog>(1);
        for (int i = 0; i < 3; ++i) app.Send<&ShopApp::CmdChangeItem>(1); // to dynamite; its text is long
    });
    crew.Run(1);
    inAllLanguages("shop", "", 0.4, [](const std::string&) {});
    host.Do([&] {
        auto& app = *desk.On<ShopApp>(host);
        for (int slot : {0, 1, 2, 3, 4, 5, 5, 0, 1, 2, 3, 4}) app.Send<&ShopApp::CmdAddToCart>(slot);
        app.Send<&ShopApp::CmdNavigate>(ShopApp::Screen::Cart);
        Tips::ShowUnremembered("Tip_Bucket");
    });
    crew.Run(2);
    std::set<const RectTransform*> seen;
    auto cardsOnTheScreen = [&] {
        Box picture;
        Vector3 corners[4];
        desk.Station(host).gameObject.GetInChildren<ComputerSystem>()->screenRect->WorldCorners(corners);
        for (Vector3 corner : corners) {
            Vector3 place = Camera::Viewer()->WorldToScreen(corner);
            picture.Take({place.x, place.y});
        }
        std::set<std::string> faults;
        for (const auto& [name, card] : {std::pair("the orders", GameObject::Find<DailyTaskUI>()->slideRoot),
                                         {"the tip", GameObject::Find<TipPanel>()->slideRoot},
                                         {"the announcement", GameObject::Find<ObjectiveBanner>()->box},
                                         {"the power cut", Ref(*GameObject::Find<PowerOutageUI>()
                                                                    ->transform.FindChild("Card")
                                                                    ->gameObject.Get<RectTransform>())}}) {
            if (Opacity(*card) <= 0) continue; // only visible for a moment
            seen.insert(card.Get());
            if (picture.Meets(BoxOf(*card, *card->RootCanvas())))
                faults.insert(std::string(name) + " reaches over the computer's screen");
        }
        return faults;
    };
    inAllLanguages(
        "desk", "", 0.4,
        [&](const std::string& language) {
            speak(language);
            // Progress brings its card back for a moment.
            if (Opacity(*GameObject::Find<DailyTaskUI>()) <= 0)
                DailyTaskManager::ServerReport(WorkOrderVerb::PeelShell, 1);
        },
        [&] {
            std::set<std::string> faults = cardsOnTheScreen();
            faults.merge(CutNotices());
            return faults;
        });
    CHECK(seen.size() == 4);
    desk.StandUp(host);

    host.Do([] {
        GameObject::Find<ObjectiveBanner>()->AbortSpeech();
        Window::ClickClose(); // the menu opens, with a question
        for (UIShatter* button : GameObject::Find<GameMenu>()->gameObject.GetAllInChildren<UIShatter>(true))
            if (button->gameObject.name == "Invite") button->gameObject.SetActive(true);
    });
    inAllLanguages("pause", "", 0.3, [](const std::string& language) {
        for (LocalizedText* text : GameObject::Find<GameMenu>()->gameObject.GetAllInChildren<LocalizedText>())
            if (text->gameObject.name == "Kept") text->SetKey(LongestOf("Menu_Kept_", language));
    });
    host.Do([] { GameObject::Find<GameMenu>()->BackToGame(); });

    host.Do([] { ShiftSummaryManager::Instance()->ServerSimulate("busy"); });
    crew.Run(3);
    host.Tap(Key::Space);
    crew.Run(15);
    inAllLanguages("results", "Results", 0.2, [](const std::string&) {});

    host.Do([] {
        GameEndUI& end = *GameObject::Find<GameEndUI>();
        end.content->SetActive(true);
        end.group->alpha = end.menu->alpha = 1;
    });
    inAllLanguages("end", "GameEnd", 0.2, [](const std::string&) {});
}
