// What the screen tells a player: tips that come once, and marks that lead to places.
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "game/hud/HudWaypoints.h"
#include "game/hud/SplitFlapDisplay.h"
#include "game/hud/LineWarning.h"
#include "game/hud/TipPanel.h"
#include "game/hud/Tips.h"
#include "game/hud/WorldInfoPanel.h"
#include "game/player/Player.h"
#include "game/player/testing/TakePicture.h"
#include "game/tools/Pickaxe.h"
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

TEST_CASE("a tip comes once for each player of a world, a repeating one as often as it may") {
    PlayerCrew crew(2);
    crew.Run(3);
    PlayingMember& member = crew[1];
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
    CHECK(show(twice) == ""); // that was enough for this world
    member.Do([] { Tips::ResetSeen(); });
    crew.Run(0.5);
    CHECK(show(once) == "Tip_WrongTool");
}

TEST_CASE("a mark leads to its place, and goes when the player is there") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.BeginShift();
    crew.Run(2);
    auto isShowing = [&] { return host.Do([] { return HudWaypoints::IsShowing("there"); }); };
    Vector3 start = host.Do([] { return Player::Local()->WorldPosition(); });
    host.Do([&] { HudWaypoints::Show("there", start + Vector3{0, 0, 9}, 3); });
    crew.Run(1);
    CHECK(isShowing());
    host.Do([&] { HudWaypoints::Show("there", start, 3); });
    crew.Run(1);
    CHECK(!isShowing());

    // A sticky one stays until it is done.
    host.Do([&] { HudWaypoints::Show("there", start, 3, {}, true); });
    crew.Run(1);
    CHECK(isShowing());
    host.Do([] { HudWaypoints::MarkDone("there"); });
    CHECK(!isShowing());
}

TEST_CASE("who hears nothing from the host for a few seconds is told") {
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

TEST_CASE("a card over a tool tells what it is for, until the player looks away or takes it") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.BeginShift();
    crew.Run(1);
    auto read = [&]() -> std::string {
        return host.Do([]() -> std::string {
            const WorldInfoPanel* card = GameObject::Find<WorldInfoPanel>();
            return card->canvasGroup->alpha > 0.9f ? *card->titleText->text : "";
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
}

TEST_CASE("a board's letters turn until they say the time") {
    Peer peer({});
    Peer::Scope scope(peer);
    peer.Start();
    auto& board = GameObject::Create("Board").Add<SplitFlapDisplay>();
    auto shows = [&] {
        std::string text = *board.gameObject.Get<UiText>()->text;
        return text.substr(text.find('>') + 1);
    };
    auto run = [&](double seconds) {
        for (double t = 0; t < seconds; t += 0.02) peer.Frame(0.02);
    };
    board.ShowWord("07:58");
    run(3);
    board.ShowWord("08:01 ок");
    CHECK(shows().substr(0, 3) == "07:");
    run(3);
    CHECK(shows() == "08:01 ок");
}
