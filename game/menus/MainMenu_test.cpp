// The way from the first screen into a game.
#include "game/menus/MainMenuController.h"

#include "engine/data/Files.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Time.h"
#include "engine/transport/UdpTransport.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Dropdown.h"
#include "engine/ui/controls/ScrollView.h"
#include "game/hosting/LanDiscoveryUI.h"
#include "game/menus/GameMenu.h"
#include "game/menus/HoverHint.h"
#include "game/menus/KeybindRow.h"
#include "game/menus/SaveSlotUI.h"
#include "game/menus/SettingsPanel.h"
#include "game/menus/UIShatter.h"
#include "game/menus/testing/MenuVisitor.h"
#include "game/notices/LoadingScreen.h"
#include "game/player/Player.h"
#include "game/save/RunRecord.h"
#include "game/save/SaveManager.h"
#include "game/save/SaveSlots.h"

#include <doctest/doctest.h>
#include <filesystem>

TEST_CASE("from the menu into a new world, back, and into the same one again") {
    MenuVisitor visitor;
    CHECK(MainMenuController::HasRevealed());
    visitor.TakePicture("main");
    visitor.Click("Letter1"); // of the game's title
    CHECK(!GameObject::FindByName("Letter1")->Get<UIShatter>()->IsUsable());
    visitor.Click("Join");
    visitor.TakePicture("cracked");
    visitor.Click("Join");
    visitor.Click("Join");
    visitor.TakePicture("join");
    visitor.Click("Back");
    for (bool isNew : {true, false}) {
        visitor.Break("Host");
        if (isNew) visitor.Click("Offline"); // it stays switched on
        visitor.TakePicture(isNew ? "host" : "host-again");
        Vector2 other = isNew ? Vector2() : MenuVisitor::PlaceOf("Delete");
        visitor.Break("Play");
        visitor.TakePicture("loading");
        for (int hit = 0; hit < 3 && !isNew; ++hit) visitor.Click(other); // too late
        for (int i = 0; i < 60 && (!Player::Local() || SaveManager::LoadInProgress()); ++i) visitor.Run(0.5);
        REQUIRE(Player::Local());
        CHECK(MyNetworkManager::IsOfflineSession());
        CHECK(SaveManager::Today() == (isNew ? 0 : 1));

        if (isNew) SaveManager::Instance()->SaveCheckpoint();
        visitor.Run(2);
        GameObject::Find<GameMenu>()->Open();
        visitor.Run(0.5);
        visitor.Break("Leave");
        visitor.Run(3);
        CHECK(Scenes::Active().name == "MainMenu");
        CHECK(MainMenuController::HasRevealed());
        CHECK(GameObject::FindByName("Host")->GetInChildren<Selectable>()->IsUsable()); // and seen
        CHECK(Input::Current().cursorLock == CursorLock::None);
    }

    // With a gamepad, the selection starts on the button that continues the world, not on the one that deletes it.
    visitor.Press("dpad/down");
    for (int hit = 0; hit < 3; ++hit) visitor.Press("buttonSouth");
    CHECK(visitor.Selected() == "Play");
}

TEST_CASE("a saved world is scrapped only if the player means it") {
    MenuVisitor visitor;
    for (int slot : {0, 2}) {
        WriteFile(SaveSlots::WorldPath(slot), {});
        SaveSlots::WriteMeta(slot, {11, 312000, SaveSlots::SaveVersion});
    }
    RunRecord::ServerBeginNew(2);
    RunRecord::ServerMarkFinished();
    auto strike = [&](const char* button) {
        CHECK(visitor.Selected() == button);
        for (int hit = 0; hit < 3; ++hit) visitor.Press("buttonSouth");
    };
    visitor.Press("dpad/down");
    strike("Host");
    visitor.TakePicture("slots");
    CHECK(GameObject::FindByName("Finished")->GetInParents<SaveSlotUI>()->Contents() == "Day 11, $3,120");

    auto rows = [&](const char* direction) {
        std::string names;
        for (GameObject* last = nullptr; EventSystem::Current()->Selected() != last;
             visitor.Press(direction)) {
            last = EventSystem::Current()->Selected();
            if (last->name != "Holiday") names += last->name + " "; // shown on some days only
        }
        return names;
    };
    CHECK(rows("dpad/down") == "Play Play Play Offline Chill Back ");
    CHECK(rows("dpad/up") == "Back Chill Offline Play Play Play ");
    visitor.Press("dpad/down");
    GameObject* ofEmptySlot = EventSystem::Current()->Selected();
    visitor.Press("dpad/left");
    CHECK(EventSystem::Current()->Selected() == ofEmptySlot);
    visitor.Press("dpad/up");
    visitor.Press("dpad/left");
    CHECK(visitor.Selected() == "Delete");
    visitor.Press("dpad/down");
    CHECK(EventSystem::Current()->Selected() == ofEmptySlot);
    visitor.Press("dpad/up");

    visitor.Press("dpad/left");
    for (int hit = 0; hit < 4; ++hit) { // one too many, on "Keep"
        for (float held : {1, 0}) visitor.gamepad.Set("buttonSouth", held), visitor.Run(0.04);
    }
    visitor.Run(0.5);
    for (bool means : {false, true}) {
        visitor.Press("dpad/left");
        strike("Delete");
        visitor.TakePicture("scrap");
        CHECK(*GameObject::FindByName("Contents")->Get<UiText>()->text ==
              "This will be gone for good: Day 11, $3,120.");
        CHECK(visitor.Selected() == "Keep");
        if (means) visitor.Press("dpad/down");
        means ? strike("Scrap") : visitor.Press("buttonSouth");
        CHECK(visitor.Selected() == "Play");
        CHECK(SaveSlots::SlotExists(0) != means);
    }
    CHECK(SaveSlots::SlotExists(2));
}

TEST_CASE("players who can't join are told what to do about it") {
    MenuVisitor visitor;
    UdpTransport udp([] { return Time::Unscaled(); });
    MyNetworkManager& manager = *MyNetworkManager::Instance();
    manager.kcpTransport = &udp;
    for (auto [address, why] : {std::pair("10.0.0.5:x", "Error_BadAddress"),
                                {"http://10.0.0.5:7777", "Error_BadAddress"},
                                {"10.0.0.5::7777", "Error_BadAddress"},
                                {"[2001:db8::5]:7777", "Error_OnlyIpv6"},
                                {"no-such-name.invalid", "Error_UnknownName"},
                                {"127.0.0.1:9", "Error_ConnectFailed"}}) {
        GameObject::Find<LANDiscovery>()->JoinAddress(address);
        visitor.Run(12);
        CHECK(LoadingScreen::Current().Error() == why);
    }
    LoadingScreen::Current().Hide();
    visitor.Break("Join"); // where they can try the last address again: its host may be ready now
    visitor.Run(0.5);
    visitor.TakePicture("tried");
    CHECK(*GameObject::Find<LANDiscoveryUI>()->gameObject.GetInChildren<UiText>()->text == "127.0.0.1:9");
}

TEST_CASE("if saved worlds can't be read, the menu starts none and says why") {
    MenuVisitor visitor;
    std::string world = SaveSlots::WorldPath(0);
    std::filesystem::create_symlink(world, world); // a link to itself
    visitor.Break("Host");
    visitor.Break("Play");
    visitor.Run(0.5);
    visitor.TakePicture("no-disk");
    CHECK(LoadingScreen::Current().Error() == "Error_SavesUnreadable");
    CHECK(!NetworkServer::IsActive());
}

TEST_CASE("Escape leads one step back") {
    MenuVisitor visitor;
    auto isShown = [] { return GameObject::Find<SettingsPanel>() != nullptr; };
    visitor.Break("Settings");
    visitor.Run(0.5);
    CHECK(isShown());
    visitor.Click("Settings_Language");
    visitor.Tap(Key::Escape); // out of the open list
    CHECK(isShown());
    visitor.Tap(Key::Escape);
    CHECK(!isShown());

    visitor.Break("Settings"); // stays open behind the loading screen
    GameObject::Find<LANDiscovery>()->JoinFirst();
    GameObject::Find<MultiInterfaceDiscovery>()->StopDiscovery(); // ignores games that really run nearby
    visitor.Run(1);
    CHECK(LoadingScreen::Current().Status() == "Loading_Searching");
    CHECK(LoadingScreen::Current().IsVisible());
    visitor.TakePicture("searching");
    visitor.Tap(Key::Escape);
    CHECK(!LoadingScreen::Current().IsVisible());
    CHECK(isShown()); // the menu looks as before
    visitor.Run(1);
    visitor.TakePicture("searched");

    LoadingScreen::Current().ShowError("Error_ConnectFailed");
    visitor.Run(1);
    CHECK(LoadingScreen::Current().IsVisible());
    visitor.Tap(Key::Escape);
    CHECK(!LoadingScreen::Current().IsVisible());
    CHECK(isShown());
}

TEST_CASE("keys choose from a list that the mouse has opened, and leave the rows behind it alone") {
    MenuVisitor visitor;
    visitor.Break("Settings");
    visitor.Run(0.5);
    visitor.Click("Settings_Language");
    visitor.Tap(Key::DownArrow); // from the mouse to the chosen row
    visitor.Tap(Key::DownArrow);
    visitor.Tap(Key::Enter);
    CHECK(!Dropdown::FindOpen());
    for (int i = 0; i < 2; ++i) visitor.Tap(Key::DownArrow);
    REQUIRE(HoverHint::Current());
    CHECK(HoverHint::Current()->key == "Settings_Tips_Hint");
    CHECK(GameObject::FindByName("Settings_Language")->GetInChildren<Dropdown>()->Value() == 1);

    // Even a microphone that was unplugged while the list was open.
    auto& microphones = *GameObject::FindByName("Settings_Microphone")->GetInChildren<Dropdown>();
    microphones.SetOptions({"Default", "Headset"});
    for (int i = 0; i < 30 && !microphones.IsSelected(); ++i) visitor.Tap(Key::DownArrow);
    visitor.Tap(Key::Enter);
    visitor.Tap(Key::DownArrow);
    visitor.Tap(Key::Enter);
    CHECK(SettingsManager::Current()->voiceInputDevice == "Headset");
}

TEST_CASE("a gamepad is enough for the menu") {
    MenuVisitor visitor;
    CHECK(visitor.Selected() == ""); // a mouse needs no selection
    visitor.Press("dpad/down");
    CHECK(visitor.Selected() == "Host");
    for (int i = 0; i < 3; ++i) visitor.Press("dpad/down");
    CHECK(visitor.Selected() == "Settings");
    for (int hit = 0; hit < 3; ++hit) visitor.Press("buttonSouth");
    CHECK(visitor.Selected() == "Control");

    // The button that closes a list doesn't also leave the settings.
    visitor.Press("buttonSouth");
    REQUIRE(Dropdown::FindOpen());
    visitor.Press("buttonEast");
    CHECK(!Dropdown::FindOpen());
    CHECK(visitor.Selected() == "Control");

    // Up from "Back" is the last row that can be seen.
    auto* view = GameObject::Find<SettingsPanel>()->gameObject.GetInChildren<ScrollView>();
    visitor.mouse.Set("position", MenuVisitor::PlaceOf("Back"));
    visitor.mouse.Set("delta", Vector2(5, 0));
    visitor.Run(0.1);
    visitor.Press("dpad/up");
    REQUIRE(visitor.Selected() == "Back");
    visitor.Press("dpad/up");
    CHECK(HoverHint::Current()->key == "Settings_ToggleCrouch_Hint");
    CHECK(view->Position().y > 0.9f);

    // Down the whole list, which scrolls along.
    for (int i = 0; i < 30; ++i) visitor.Press("dpad/down");
    CHECK(view->Position().y < 0.1f);
    visitor.Press("dpad/up");
    CHECK(HoverHint::Current()->key == "Settings_ScreenDither_Hint");
    visitor.TakePicture("settings-end");
    visitor.Press("buttonEast");
    CHECK(visitor.Selected() == "Host");

    // Games appear and vanish, even the selected one.
    visitor.Press("dpad/down");
    for (int hit = 0; hit < 3; ++hit) visitor.Press("buttonSouth");
    auto appear = [&](int64_t id, const char* host) {
        GameObject::Find<MultiInterfaceDiscovery>()->OnServerFound.Raise({id, {"kcp", host, 7777}});
        visitor.Run(0.2);
    };
    appear(1, "10.0.0.5");
    visitor.Press("dpad/up");
    CHECK(visitor.Selected() != "Back");
    appear(2, "10.0.0.7");
    CHECK(visitor.Selected() != "");
    visitor.Press("buttonEast");

    // With a gamepad, the controls shown are the gamepad's.
    for (int i = 0; i < 4; ++i) visitor.Press("dpad/down");
    CHECK(visitor.Selected() == "Controls");
    for (int hit = 0; hit < 3; ++hit) visitor.Press("buttonSouth");
    REQUIRE(visitor.Selected() == "Button");
    GameObject* chosen = EventSystem::Current()->Selected();
    CHECK(chosen->GetInParents<KeybindRow>()->bindingLabel->text->find("xbox") != std::string::npos);

    // Up from "Back" leads to the column that the player came down.
    for (int i = 0; i < 30 && visitor.Selected() != "Back"; ++i) visitor.Press("dpad/down");
    visitor.Press("dpad/up");
    REQUIRE(visitor.Selected() == "Reset");
    CHECK(EventSystem::Current()->Selected()->transform.Parent()->gameObject.name == "Gamepad");

    visitor.mouse.Set("delta", Vector2(5, 0));
    visitor.Run(0.1);
    CHECK(visitor.Selected() == "");
}
