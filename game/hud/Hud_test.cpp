// What the screen tells a player: tips that come once, and marks that lead to places.
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/Canvas.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/broadcast/ObjectiveBanner.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/hud/AnimatedText.h"
#include "game/hud/HandwrittenText.h"
#include "game/hud/LayeredFade.h"
#include "game/hud/LineWarning.h"
#include "game/hud/PlayerHUD.h"
#include "game/hud/SplitFlapDisplay.h"
#include "game/hud/UnlockNotification.h"
#include "game/hud/WorldInfoPanel.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/LoadingScreen.h"
#include "game/notices/TipPanel.h"
#include "game/notices/Tips.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/SatchelItem.h"
#include "game/player/testing/TakePicture.h"
#include "game/tools/Bucket.h"
#include "game/tools/Chisel.h"
#include "game/tools/Pickaxe.h"
#include "game/tools/Shovel.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedText.h"

#include <doctest/doctest.h>

namespace {
std::string ShownTip(PlayingMember& member) {
    return member.Do([]() -> std::string {
        const TipPanel* panel = GameObject::Find<TipPanel>();
        return panel->canvasGroup->alpha > 0.5f ? panel->label->Id() : "";
    });
}
}

TEST_CASE("a tip comes once for each player of a world, a repeating one as often as it can") {
    PlayerCrew crew(2);
    PlayingMember& member = crew[1];
    for (PlayingMember* each : {&crew.Host(), &member}) each->Stand({0, 0.05f, -16}, {0, 1, 0});
    crew.Run(14); // until the tips from their rooms are over
    auto show = [&](auto&& ask) {
        member.Do(ask);
        std::string shown;
        for (int i = 0; i < 30 && shown.empty(); ++i) crew.Run(0.1), shown = ShownTip(member);
        crew.Run(13);
        return shown;
    };
    auto once = [] { Tips::Show("Tip_WrongTool"); };
    auto twice = [] { Tips::ShowRepeating("Tip_ToolTooWeak", 20, 2); };
    CHECK(show(once) == "Tip_WrongTool");
    CHECK(show(once) == "");
    CHECK(ShownTip(crew.Host()) == "");
    CHECK(show(twice) == "Tip_ToolTooWeak");
    CHECK(show(twice) == ""); // too soon
    crew.Run(10);
    CHECK(show(twice) == "Tip_ToolTooWeak");
    crew.Run(10);
    CHECK(show(twice) == ""); // that was the last time for this world
    member.Do([] { Tips::ResetSeen(); });
    crew.Run(0.5);
    CHECK(show(once) == "Tip_WrongTool");
}

TEST_CASE("players who wake for the first time are told how to get out of their room") {
    PlayerCrew crew(1);
    crew.Run(1);
    crew.Host().Do([] { LoadingScreen::Current().Show("Loading_World"); });
    crew.Run(12); // nobody could read a tip behind it
    crew.Host().Do([] { LoadingScreen::Current().Hide(); });
    crew.Run(1);
    CHECK(ShownTip(crew.Host()) == "Tip_FirstSteps");
    auto words = [&] {
        return crew.Host().Do(
            [] { return std::string(*GameObject::Find<TipPanel>()->label->gameObject.Get<UiText>()->text); });
    };
    CHECK(words().find("kb_w") != std::string::npos);
    crew.Host().Press("buttonSouth"); // the player takes up a gamepad
    crew.Run(0.2);
    CHECK(words().find("left") != std::string::npos);
}

TEST_CASE("typed texts come letter by letter, and at once for those who can't wait") {
    Peer peer{{}};
    Peer::Scope scope(peer);
    GameObject& canvas = GameObject::Create("canvas");
    canvas.Add<Canvas>();
    GameObject& object = GameObject::Create("text", &canvas.transform);
    auto& text = object.Add<UiText>();
    auto& typed = object.Add<AnimatedText>();
    auto seen = [&] {
        int count = 0;
        for (const TextCharacter& letter : text.Letters().characters)
            count += letter.corners[2].x > letter.corners[0].x + 0.1f; // wide enough to be seen
        return count;
    };
    auto run = [&](float seconds) {
        for (float t = 0; t < seconds - 0.001f; t += 0.02f) {
            peer.Frame(0.02);
            Canvas::UpdateAll(); // as if it were drawn
        }
    };
    run(0.1f);
    for (auto way : {AnimatedText::None, AnimatedText::Wavy}) {
        typed.type = way;
        typed.TypeIn("EGGSHELLS!", 0.1f);
        run(0.35f);
        CHECK(seen() == 3);
        CHECK(typed.IsTyping());
        run(0.7f);
        CHECK(seen() == 10);
        CHECK(!typed.IsTyping());
    }
    typed.TypeIn("EGGSHELLS!", 0.1f);
    run(0.15f);
    typed.FinishTyping();
    CHECK(seen() == 10);
    typed.TypeIn("EGG", 0);
    CHECK(seen() == 3);
}

TEST_CASE("a mark leads to its place, and goes when the player is there") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.BeginShift();
    crew.Run(2);
    auto isShowing = [&] { return host.Do([] { return HudWaypoints::IsShowing("there"); }); };
    Vector3 start = host.Do([] { return Player::Local()->WorldPosition(); });
    host.Do([&] { HudWaypoints::Show("there", start + Vector3{0, 0, 9}, {.arriveRadius = 3}); });
    crew.Run(1);
    CHECK(isShowing());
    host.Do([&] { HudWaypoints::Show("there", start, {.arriveRadius = 3}); });
    crew.Run(1);
    CHECK(!isShowing());

    // A sticky mark stays until it is done.
    host.Do([&] { HudWaypoints::Show("there", start, {.arriveRadius = 3, .stickyUntilDone = true}); });
    crew.Run(1);
    CHECK(isShowing());
    host.Do([] { HudWaypoints::MarkDone("there"); });
    CHECK(!isShowing());
}

TEST_CASE("players who get nothing from the host for a few seconds are told") {
    PlayerCrew crew(2);
    PlayingMember& member = crew[1];
    auto warns = [&] {
        return member.Do([] { return GameObject::Find<LineWarning>()->canvasGroup->alpha == 1; });
    };
    crew.Run(5);
    CHECK(!warns());
    crew.Drop(crew.Host());
    crew.Run(5);
    CHECK(warns());
}

TEST_CASE("a card over a tool says what it is for, until the player looks away or takes it") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.BeginShift();
    crew.Run(1);
    auto read = [&]() -> std::string {
        return host.Do([]() -> std::string {
            const WorldInfoPanel* card = GameObject::Find<WorldInfoPanel>();
            return card->canvasGroup->alpha > 0.2f ? *card->titleText->text : "";
        });
    };
    CHECK(read() == "");
    Vector3 pick = host.Do([] { return GameObject::Find<Pickaxe>()->transform.Position(); });
    host.Stand(pick + Vector3(0.3f, 0, -1.4f), pick);
    crew.Run(1);
    CHECK(read() == "Pickaxe");
    TakePicture(crew, host, "card");
    host.LookAt(pick + Vector3(0, 1, -9));
    crew.Run(1);
    CHECK(read() == "");
    host.LookAt(pick);
    crew.Run(1);
    host.Tap(Key::E);
    crew.Run(1);
    CHECK(read() != "Pickaxe");

    // A tool that doesn't fit in says so, even when it lies flat on the floor.
    Vector3 chisel = host.Do([&] {
        host.Body()->gameObject.Get<NetworkItemSync>()->ServerPutInPocket(GameObject::Find<Shovel>());
        return GameObject::Find<Chisel>()->transform.Position();
    });
    host.Stand(chisel + Vector3(0.2f, 0, -0.9f), chisel);
    crew.Run(1);
    CHECK(read() == "Chisel");
    host.Tap(Key::E);
    crew.Run(1);
    CHECK(ShownTip(host) == "Info_HandsFull");
    CHECK(host.Do([] { return HudWaypoints::IsShowing("satchel"); }));

    // A satchel is put on, so it needs no room.
    Vector3 satchel = host.Do([] { return GameObject::Find<SatchelItem>()->transform.Position(); });
    host.Stand(satchel + Vector3(0.2f, 0, -0.9f), satchel);
    crew.Run(1);
    CHECK(read() == "Satchel");
    CHECK(host.Do([] {
        const WorldInfoPanel* card = GameObject::Find<WorldInfoPanel>();
        return card->canvasGroup->alpha > card->dimAlpha;
    }));

    // Nor is anything offered to players who have fallen.
    host.Do([&] { host.Body()->ServerRagdoll(3); });
    crew.Run(1);
    CHECK(read() == "");
    CHECK_FALSE(host.Do([&] { return host.Body()->GetItemHolder()->Aim().Target().IsOfUse(); }));
}

TEST_CASE("subtitles make room for the screen that the player is sitting at") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.BeginShift();
    crew.Run(1);
    auto height = [&] {
        return host.Do([] { return GameObject::Find<ObjectiveBanner>()->box->AnchoredPosition().y; });
    };
    host.Do([] { GameObject::Find<ObjectiveBanner>()->ShowSpeech({"PA_DayStart_1"}, 1, 1, 60, false, {}); });
    crew.Run(0.5);
    float usual = height();
    host.Do([] {
        Player& player = *Player::Local();
        for (InteractionStation* station : GameObject::FindAll<InteractionStation>())
            if (station->LookDrivesCursor() && !player.CurrentStation() && station->CanEnter(player))
                station->RequestEnter(player);
    });
    crew.RunUntil([&] { return host.Do([] { return bool(Player::Local()->CurrentStation()); }); }, 3);
    crew.Run(0.5);
    CHECK(height() < usual - 50);
    host.Tap(Key::Escape);
    crew.Run(3);
    CHECK(height() == usual);
}

TEST_CASE("marks beside each other leave room for their words") {
    constexpr int Marks = 6;
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.BeginShift();
    host.Stand({0, 0.05f, -16}, {0, 1, 0});
    host.Do([] {
        HudWaypoints::ClearAll();
        for (int i = 0; i < Marks; ++i)
            HudWaypoints::Show(fmt::format("mark-{}", i), Vector3(0.2f * float(i), 1, 0),
                               {.labelKey = "Way_Deposit", .arriveRadius = 1});
    });
    crew.Run(2); // until they no longer draw attention
    std::vector<float> heights = host.Do([] {
        std::vector<float> found;
        for (UiText* words : GameObject::Find<HudWaypoints>()->gameObject.GetAllInChildren<UiText>())
            if (*words->text == LocalizationManager::Get("Way_Deposit"))
                found.push_back(words->transform.Position().y);
        return found;
    });
    REQUIRE(heights.size() == Marks);
    std::ranges::sort(heights);
    for (size_t i = 1; i < Marks; ++i) CHECK(heights[i] - heights[i - 1] > 40);
}

TEST_CASE("an arrow to something ahead points up, even for players who look at their feet") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.BeginShift();
    constexpr Vector3 Here{0, 0.05f, -15}, Feet = Here + Vector3{0, 0, 0.3f};
    for (auto [place, pointsUp] :
         {std::pair(Here + Vector3{0.5f, 4, 6}, true), {Here + Vector3{0.5f, 4, -6}, false}}) {
        CAPTURE(pointsUp);
        host.Do([&] {
            HudWaypoints::ClearAll();
            HudWaypoints::Show("there", place, {.labelKey = "Way_Chicken"});
        });
        host.Stand(Here, Feet);
        crew.Run(2);
        host.Do([&] {
            const auto& marks = GameObject::Find<HudWaypoints>()->gameObject;
            for (const UiText* words : marks.GetAllInChildren<UiText>())
                if (*words->text == LocalizationManager::Get("Way_Chicken"))
                    CHECK((words->transform.Parent()->Parent()->FindChild("Icon")->Right().y > 0) ==
                          pointsUp);
        });
    }
}

TEST_CASE("a mark hides nothing at its place") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.BeginShift();
    constexpr Vector3 Place{0, 1, -12};
    host.Stand({0, 0.05f, -16}, Place);
    host.Do([&] {
        HudWaypoints::ClearAll();
        HudWaypoints::Show("there", Place, {.labelKey = "Way_Chicken", .arriveRadius = 1});
    });
    crew.Run(2);
    host.Do([] {
        const auto& marks = GameObject::Find<HudWaypoints>()->gameObject;
        std::string name = LocalizationManager::Get("Way_Chicken");
        for (const UiText* words : marks.GetAllInChildren<UiText>()) {
            if (*words->text != name) continue; // there might be others
            const GameObject& mark = words->transform.Parent()->Parent()->gameObject;
            for (const Graphic* part : mark.GetAllInChildren<Graphic>()) {
                Vector3 corners[4];
                part->rect.WorldCorners(corners);
                auto low = marks.Get<RectTransform>()->FromScreen(part->rect.ToScreen(corners[0]));
                CHECK(low->y > -1); // the place is in the middle
            }
        }
    });
}

TEST_CASE("players who take a bucket for the first time are told what it is for") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.BeginShift();
    crew.Run(1);
    host.Do([] {
        Tips::MarkSeenQuietly("Tip_Order_Peel"); // nothing else has a tip to show
        BreakManager::Clock()->SetTime(10, 0);
    });
    Vector3 bucket = host.Do([] { return GameObject::Find<Bucket>()->transform.Position(); });
    host.Stand(bucket + Vector3(0.2f, 0, 1.2f), bucket);
    crew.Run(1);
    CHECK(ShownTip(host) != "Tip_Inventory"); // empty hands have nothing to put away
    host.Tap(Key::E);
    crew.RunUntil([&] { return ShownTip(host) == "Tip_Bucket"; }, 5); // before everything else
    crew.RunUntil([&] { return ShownTip(host) == "Tip_Inventory"; }, 30);
}

TEST_CASE("what an order asks for is shown until it is done") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.BeginShift();
    host.Stand({0, 0, -15}, {0, 1, 0});
    crew.RunUntil([&] { return ShownTip(host) == "Tip_Order_Peel"; }, 60);
    host.Do([] { DailyTaskManager::Instance()->ServerCompleteStep(); });
    crew.Run(1.5);
    CHECK(ShownTip(host) == "");
}

TEST_CASE("a key that does nothing shakes the crosshair") {
    PlayerCrew crew(1);
    PlayingMember& me = crew.Host();
    me.Stand({0, 0, -14}, {0, 9, -14}); // nothing in hand, nothing in sight
    crew.Run(1);
    auto isAside = [&] {
        return me.Do([] { return PlayerHUD::Instance()->crosshair->rect.AnchoredPosition().x != 0; });
    };
    for (Key key : {Key::E, Key::Q}) {
        CHECK_FALSE(isAside());
        me.Tap(key);
        crew.Run(0.1);
        CHECK(isAside());
        crew.Run(1);
    }
}

TEST_CASE("a board's cards fall until they show the word or the time") {
    Peer peer({});
    Peer::Scope scope(peer);
    peer.Start();
    auto& board = GameObject::Create("Board").Add<SplitFlapDisplay>();
    auto run = [&](double seconds) {
        for (double t = 0; t < seconds; t += 0.01) peer.Frame(0.01);
    };
    board.SetTimeHHMM(7, 58);
    run(1);
    CHECK(board.Shown() == "0758");
    board.SetTimeHHMM(8, 1);
    run(0.08);
    CHECK(board.Shown() != "0801"); // one after another
    run(0.5);
    CHECK(board.Shown() == "0801");
    board.SetTimeMMSS(59);
    run(0.5);
    CHECK(board.Shown() == "0059");
    board.ShowWord("ok-я"); // characters that no card has stay as they are
    run(2);
    CHECK(board.Shown() == "OK59");
    board.ShowBlank();
    run(2);
    CHECK(board.Shown() == "    ");
}

TEST_CASE("a screen's layers come one after another, each up to its own opacity") {
    Peer peer({});
    Peer::Scope scope(peer);
    peer.Start();
    GameObject& screen = GameObject::Create("Screen");
    screen.SetActive(false);
    auto& fade = screen.Add<LayeredFade>();
    for (int i = 0; i < 3; ++i) fade.layers.push_back({Ref(GameObject::Create("Layer").Add<CanvasGroup>())});
    fade.layers[1][0]->blocksRaycasts = false;
    screen.SetActive(true);
    auto alpha = [&](size_t layer) { return fade.layers[layer][0]->alpha; };
    auto run = [&](double seconds) {
        for (double t = 0; t < seconds; t += 0.01) peer.Frame(0.01);
    };
    fade.Snap(false);
    fade.SetPeak(fade.layers[2][0], 0.6f);
    CHECK(fade.FadeIn(2) == doctest::Approx(0.19f));
    CHECK(fade.FadeIn() == doctest::Approx(0.38f)); // already on its way
    run(0.07);
    CHECK(alpha(0) > alpha(1));
    CHECK(alpha(2) == 0);
    run(0.2);
    CHECK(alpha(0) == 1);
    CHECK(alpha(2) == 0.6f);
    CHECK(fade.layers[0][0]->blocksRaycasts);
    CHECK_FALSE(fade.layers[1][0]->blocksRaycasts);
    fade.FadeOut();
    run(0.15);
    CHECK(alpha(2) < 0.4f);
    CHECK(alpha(0) == 1);
    run(0.4);
    CHECK(alpha(0) == 0);
    CHECK_FALSE(fade.layers[0][0]->interactable);
}

TEST_CASE("handwriting places each letter differently, but always the same way") {
    Peer peer({});
    Peer::Scope scope(peer);
    peer.Start();
    auto& text = GameObject::Create("Note").Add<UiText>();
    text.text = "egg egg";
    auto stand = [&](size_t letter) {
        const Vector2* corners = text.Letters().characters[letter].corners;
        return corners[1] - corners[0];
    };
    Vector2 printed = stand(0);
    CHECK(printed.x == 0);
    auto& hand = text.gameObject.Add<HandwrittenText>();
    Vector2 written = stand(0);
    CHECK(written != printed);
    CHECK(written != stand(4));
    text.Rebuild();
    CHECK(stand(0) == written);
    hand.SetEnabled(false);
    CHECK(stand(0) == printed);
}

TEST_CASE("the news of what an order has unlocked doesn't cover a computer's screen, and isn't missed") {
    PlayerCrew crew(1);
    PlayingMember& member = crew.Host();
    crew.Run(1);
    auto isShown = [&] {
        return member.Do([] { return GameObject::Find<UnlockNotification>()->group->alpha > 0.01f; });
    };
    auto announce = [&] {
        member.Do([] {
            DailyTaskManager::Instance()->OnStepCompleted.Raise(
                {.unlocksBreak = true, .unlockNameKey = "Unlock_Break"});
        });
    };
    auto& desk = member.Do([]() -> InteractionStation& {
        return *GameObject::FindById("crew-screen")->Get<InteractionStation>();
    });
    announce();
    crew.RunUntil(isShown, 60);
    crew.SitDown(member, desk);
    CHECK_FALSE(isShown());
    member.Tap(Key::Escape);
    crew.Run(1.5);
    CHECK(isShown());
    member.Tap(Key::Escape); // the menu
    crew.Run(10);
    member.Tap(Key::Escape);
    crew.Run(1.5);
    CHECK(isShown());
    crew.Run(10);
    CHECK_FALSE(isShown());
}
