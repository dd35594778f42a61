// The menu over the running game. With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "game/menus/GameMenu.h"

#include "engine/net/NetworkClient.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/Canvas.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/controls/Selectable.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/window/Window.h"
#include "game/broadcast/ObjectiveBanner.h"
#include "game/day/GamePause.h"
#include "game/economy/FinanceManager.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/hud/PlayerHUD.h"
#include "game/input/ControlGlyphs.h"
#include "game/menus/KeybindRow.h"
#include "game/menus/PlayerKickItem.h"
#include "game/notices/testing/Told.h"
#include "game/player/GameManager.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/TakePicture.h"
#include "game/save/testing/KeptWorld.h"
#include "game/settings/PlayerOptions.h"
#include "game/words/LocalizedText.h"

#include <doctest/doctest.h>
#include <filesystem>

namespace {
// The middle of a control, by the name of a parent.
Vector2 PlaceOf(PlayingMember& member, const char* name) {
    return member.Do([&] {
        GameObject* object = GameObject::FindByName(name);
        REQUIRE(object);
        Vector3 corners[4];
        object->GetInChildren<Selectable>()->rect.WorldCorners(corners);
        Vector3 middle = (corners[0] + corners[2]) * 0.5f;
        return Vector2(middle.x, middle.y);
    });
}
}

TEST_CASE("Escape opens a menu over the game, which pauses if nobody else can join") {
    PlayingMember::playsAlone = true;
    PlayerCrew crew(1);
    PlayingMember::playsAlone = false;
    PlayingMember& host = crew.Host();
    crew.Run(1);
    auto isOpen = [&] { return host.Do(&GameMenu::IsOpen); };
    auto click = [&](const char* name) {
        host.PointAt(PlaceOf(host, name));
        crew.Run(0.1);
        host.Click();
        crew.Run(0.4);
    };
    auto press = [&](const char* button) {
        host.Press(button);
        crew.Run(0.1);
        host.Press(button, false);
        crew.Run(0.4);
    };
    auto feet = [&] { return host.Do([] { return Player::Local()->WorldPosition(); }); };

    host.Tap(Key::Escape);
    crew.Run(0.5);
    CHECK(isOpen());
    double time = host.Do(&GameTime::Now);
    Vector3 place = feet();
    host.Hold(Key::W);
    crew.Run(1);
    CHECK(host.Do(&GameTime::Now) == doctest::Approx(time));
    CHECK(feet() == place);
    TakePicture(crew, host, "menu");

    click("Settings");
    click("Settings_InvertY");
    CHECK(host.Do([] { return PlayerOptions::Current().InvertY; }));
    click("Settings_Language");
    TakePicture(crew, host, "settings");
    for (int step = 0; step < 2; ++step) { // out of the list, then out of the settings
        host.Tap(Key::Escape);
        crew.Run(0.4);
        CHECK(isOpen());
    }
    host.Do([] { GameObject::Find<GameMenu>()->ShowSettings(); });
    crew.Run(0.4);

    // The gamepad goes back to the buttons, and from there to the game.
    press("buttonEast");
    press("buttonEast");
    CHECK(!isOpen());
    crew.Run(1);
    CHECK(host.Do(&GameTime::Now) > time + 1);
    CHECK(Distance(feet(), place) > 0.5f);

    // The window takes two attempts to close, as today would be lost.
    for (bool isWarned : {false, true}) {
        host.Do(&Window::ClickClose);
        crew.Run(1.5);
        CHECK(isOpen());
        CHECK(host.peer.IsQuitting() == isWarned);
        TakePicture(crew, host, "closing");
    }
}

TEST_CASE("the next game says everything it should, even if the last one was left during a cutscene") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    auto isHidden = [&] {
        return host.Do([] { return PlayerHUD::Instance()->gameObject.Get<Canvas>()->forcedOff; });
    };
    host.Do([] { PlayerHUD::Instance()->SetCinematic(true); });
    crew.RunUntil(isHidden, 5);
    host.Do([] {
        MyNetworkManager::Instance()->StopHost();
        MyNetworkManager::Instance()->StartLanHost();
    });
    crew.RunUntil([&] { return host.InWorld(); }, 10);
    crew.Run(1);
    for (bool opens : {true, false}) {
        host.Tap(Key::Escape);
        crew.Run(0.5);
        CHECK(host.Do(&GameMenu::IsOpen) == opens);
        CHECK(isHidden() == opens);
    }
}

TEST_CASE("Escape makes seated players stand up, and the menu offers a way out of anything") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.Run(1);
    auto home = [&] {
        Vector3 bed = host.Do([] { return GameManager::Instance()->GetSpawnPoint(0).first; });
        return Distance(host.Do([] { return Player::Local()->WorldPosition(); }), bed) < 1.5f;
    };
    auto sits = [&] { return host.Do([] { return Player::Local()->CurrentStation() != nullptr; }); };
    auto sit = [&] {
        host.Do([] { GameObject::Find<InteractionStation>()->RequestEnter(*Player::Local()); });
        crew.Run(1);
        CHECK(sits());
        CHECK(!home());
    };
    for (int desk = 0; desk < 2; ++desk) { // one soon after the other
        sit();
        host.Tap(Key::Escape);
        crew.Run(0.5);
        CHECK(!sits());
        CHECK(!host.Do(&GameMenu::IsOpen));
    }

    sit();
    host.Press("start");
    crew.Run(0.5);
    CHECK(host.Do(&GameMenu::IsOpen));
    host.Do([] { GameObject::Find<GameMenu>()->Unstuck(); });
    crew.Run(1);
    CHECK(!sits());
    CHECK(home());
}

TEST_CASE("players choose their own keys, which everything then obeys and names") {
    PlayingMember::playsAlone = true;
    PlayerCrew crew(1);
    PlayingMember::playsAlone = false;
    PlayingMember& host = crew.Host();
    crew.Run(1);
    auto click = [&](const char* name) {
        host.PointAt(PlaceOf(host, name));
        crew.Run(0.1);
        host.Click();
        crew.Run(0.4);
    };
    auto jumpKey = [&] {
        return host.Do([] { return Player::Local()->GameplayInput()->Jump.Bindings()[0].EffectivePath(); });
    };
    host.Tap(Key::Escape);
    crew.Run(0.5);
    click("Controls");
    TakePicture(crew, host, "controls");
    auto shown = [&](const char* row) {
        return host.Do([&] { return *GameObject::FindByName(row)->Get<KeybindRow>()->bindingLabel->text; });
    };
    click("Keybind_Jump");
    host.Press("dpad/up"), host.Press("dpad/up", false); // another device
    crew.Run(0.1);
    CHECK(shown("Keybind_Jump") == "Press a key");
    host.Tap(Key::Escape); // ignored for now; the menu stays open
    crew.Run(0.2);
    CHECK(host.Do(&GameMenu::IsOpen));
    CHECK(jumpKey() == "<Keyboard>/space");
    host.MoveMouse({30, 0}); // back to this device
    crew.Run(0.1);
    click("Keybind_Jump");
    host.Tap(Key::E);
    crew.Run(0.2);
    CHECK(jumpKey() == "<Keyboard>/e");
    CHECK(host.Do(
        [] { return ControlGlyphs::Substitute("{key:jump}", true).find("kb_e") != std::string::npos; }));
    TakePicture(crew, host, "controls-clash");
    click("Keybind_Crouch");
    host.Tap(Key::ContextMenu);
    crew.Run(0.2);
    CHECK(shown("Keybind_Crouch") == "Menu"); // there is no picture of it

    // A gamepad easily goes from "Back" to "Reset all". It takes three hits, and is whole again afterwards.
    auto selected = [&] { return host.Do([] { return EventSystem::Current()->Selected(); }); };
    auto press = [&](const char* button) {
        host.Press(button);
        crew.Run(0.1);
        host.Press(button, false);
        crew.Run(0.3);
    };
    for (int steps = 0; steps < 30 && !(selected() && selected()->name == "Back"); ++steps)
        press("dpad/down");
    press("dpad/up");
    for (const char* key : {"<Keyboard>/e", "<Keyboard>/e", "<Keyboard>/space"}) {
        press("buttonSouth");
        CHECK(jumpKey() == key);
        REQUIRE(selected());
        CHECK(selected()->name == "Reset");
    }

    // A gamepad's stick doesn't move the selection while the menu waits for one of its buttons.
    host.Do([] {
        for (KeybindRow* row : GameObject::FindAll<KeybindRow>())
            if (row->gameObject.name == "Keybind_Jump" && row->rebindButton->IsUsable())
                row->rebindButton->Select();
    });
    crew.Run(0.5);
    GameObject* row = selected();
    REQUIRE(row);
    host.Press("buttonSouth");
    crew.Run(0.1);
    for (float tilt : {-1, 0}) {
        host.Tilt("leftStick", {0, tilt});
        crew.Run(0.3);
    }
    for (bool presses : {true, false}) {
        host.Press("dpad/down", presses);
        crew.Run(0.3);
    }
    host.Press("rightShoulder");
    crew.Run(0.3);
    CHECK(selected() == row);
    CHECK(host.Do([] { return Player::Local()->GameplayInput()->Jump.Bindings()[1].EffectivePath(); }) ==
          "<Gamepad>/rightShoulder");
    host.Tilt("leftStick", {0, -1});
    crew.Run(0.1);
    CHECK(selected() != row);
}

TEST_CASE("a game with others keeps running behind the menu, where the host can kick players") {
    PlayerCrew crew(3);
    PlayingMember &host = crew.Host(), &guest = crew[1], &rude = crew[2];
    crew.Run(1);
    guest.Press("start");
    host.Tap(Key::Escape);
    crew.Run(0.5);
    CHECK(guest.Do(&GameMenu::IsOpen));
    CHECK(!host.Do(&GamePause::IsPaused));
    auto click = [&](const char* name) {
        host.PointAt(PlaceOf(host, name));
        crew.Run(0.1);
        host.Click();
        crew.Run(0.4);
    };
    click("Players");
    TakePicture(crew, host, "players");
    host.Do([&] {
        for (PlayerKickItem* item : GameObject::FindAll<PlayerKickItem>())
            if (item->Player()->NetId() == rude.Player()->NetId())
                item->transform.FindChild("Kick")->gameObject.name = "Rude";
    });
    for (const char* way : {"dpad/up", "dpad/up", "dpad/down"}) // left and right set the volume beside it
        for (bool presses : {true, false}) host.Press(way, presses), crew.Run(0.1);
    CHECK(host.Do([] { return EventSystem::Current()->Selected()->name; }) == "Rude");
    host.MoveMouse({5, 0});
    for (int hit = 0; hit < 3; ++hit) click("Rude");
    crew.RunUntil([&] { return !rude.Error().empty(); }, 5);
    CHECK(rude.Error() == "Error_Kicked");

    guest.Do([] { GameObject::Find<GameMenu>()->ExitToMenu(); });
    crew.Run(2);
    CHECK(!guest.Do(&NetworkClient::IsActive));
    CHECK(host.Do(&GameManager::PlayerCount) == 1);
    CHECK(host.Do([] { return GameObject::FindAll<PlayerKickItem>().empty(); }));

    // Nobody can read the news behind the menu, so they wait.
    crew.Run(25);
    for (int step = 0; step < 2; ++step) host.Tap(Key::Escape), crew.Run(0.7);
    CHECK(IsTold(host, "Info_FriendLeft"));
}

TEST_CASE("a menu that stays open says what would be lost now, not when it was opened") {
    KeptFiles files;
    PlayerCrew crew(2);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    crew.Run(1);
    CHECK(Save(crew));
    auto kept = [&] {
        return host.Do([] { return GameObject::FindByName("Kept")->Get<LocalizedText>()->Id(); });
    };
    host.Tap(Key::Escape);
    crew.Run(0.5);
    CHECK(kept() == "Menu_Kept_All");
    crew.BeginShift();
    crew.Run(0.5);
    CHECK(host.Do(&GameMenu::IsOpen));
    CHECK(kept() == "Menu_Kept_LastNight");
}

TEST_CASE("players who leave are told what is kept, even when the night couldn't be saved") {
    KeptFiles files;
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.Run(1);
    auto promise = [&] {
        host.Tap(Key::Escape);
        crew.Run(0.5);
        std::string kept = host.Do([] { return GameObject::FindByName("Kept")->Get<LocalizedText>()->Id(); });
        host.Tap(Key::Escape);
        crew.Run(0.5);
        return kept;
    };
    CHECK(promise() == "Menu_Kept_Nothing");
    CHECK(Save(crew));
    CHECK(promise() == "Menu_Kept_All");
    host.Do([&] { CHECK(FinanceManager::Debit(host.Player()->steamId, 100, "", "Reason_Shop_Purchase")); });
    CHECK(promise() == "Menu_Kept_LastNight");
    std::filesystem::path world = host.Do([] { return SaveSlots::WorldPath(0); });
    std::filesystem::remove(world);
    std::filesystem::create_directories(world / "no file"); // can't be replaced by a file
    CHECK_FALSE(Save(crew));
    CHECK(promise() == "Menu_Kept_Failed");
}

TEST_CASE("what is announced behind the menu can be read afterwards") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.Run(1);
    auto isSeen = [&] {
        return host.Do([] {
            const ObjectiveBanner& banner = *GameObject::Find<ObjectiveBanner>();
            return !banner.gameObject.Get<Canvas>()->forcedOff && banner.canvasGroup->alpha == 1;
        });
    };
    host.Tap(Key::Escape);
    crew.Run(0.5);
    host.Do([] { GameObject::Find<ObjectiveBanner>()->ShowSpeech({"PA_PipeBurst_1"}, 1, 4, 2, true, {}); });
    crew.Run(10);
    CHECK_FALSE(isSeen());
    host.Tap(Key::Escape);
    crew.Run(3);
    CHECK(isSeen());
    crew.Run(2);
    CHECK_FALSE(isSeen());
}
