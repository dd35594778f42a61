// The way from the first screen into a game. With EGGSHIFT_PICTURES=FOLDER pictures stay there.
#include "game/menus/MainMenuController.h"

#include "engine/input/Input.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"
#include "engine/render/Graphics.h"
#include "engine/render/Screen.h"
#include "engine/testing/TemporaryFolder.h"
#include "engine/ui/controls/ScrollView.h"
#include "engine/ui/controls/Selectable.h"
#include "game/menus/GameMenu.h"
#include "game/menus/HoverHint.h"
#include "game/menus/SettingsPanel.h"
#include "game/player/Player.h"
#include "game/save/SaveManager.h"
#include "game/session/MyNetworkManager.h"

#include <doctest/doctest.h>

namespace {
struct Visitor {
    TemporaryFolder folder{"menu"};
    Peer peer{{.dataFolder = folder.path}};
    Peer::Scope scope{peer};
    InputDevice& mouse = Input::Current().Add("Mouse");
    InputDevice& gamepad = Input::Current().Add("Gamepad");

    Visitor() {
        peer.Start();
        MyNetworkManager& manager =
            *Instantiate(*Assets::LoadTemplate("Prefabs/PF_NetworkManager")).Get<MyNetworkManager>();
        manager.offlineScene = "MainMenu";
        Instantiate(*Assets::LoadTemplate("Prefabs/Menus/LoadingOverlay")).Persist();
        Scenes::Load("MainMenu");
        Run(2);
    }
    void Run(double seconds) {
        for (double t = 0; t < seconds; t += 0.02) peer.Frame(0.02);
    }
    static Vector2 PlaceOf(const char* name) {
        Vector3 corners[4];
        GameObject::FindByName(name)->GetInChildren<Selectable>()->rect.WorldCorners(corners);
        Vector3 middle = (corners[0] + corners[2]) * 0.5f;
        return {middle.x, middle.y};
    }
    void Click(const char* name) { Click(PlaceOf(name)); }
    void Click(Vector2 place) {
        mouse.Set("position", place);
        Run(0.1);
        mouse.Set("leftButton", 1), mouse.Set("leftButton", 0);
        Run(0.2);
    }
    void Press(const char* button) {
        gamepad.Set(button, 1);
        Run(0.1);
        gamepad.Set(button, 0);
        Run(0.5);
    }
    std::string Selected() {
        GameObject* selected = EventSystem::Current()->Selected();
        return selected ? selected->name : "";
    }
    void Break(const char* name) {
        for (int hit = 0; hit < 3; ++hit) Click(name);
    }
    void TakePicture(const std::string& name) {
        const char* pictures = getenv("EGGSHIFT_PICTURES");
        if (!pictures) return;
        Graphics::Open();
        Screen::SaveNextFrame(std::string(pictures) + "/" + name + ".png");
        Run(0.01);
        Graphics::Close();
    }
};
}

TEST_CASE("from the menu into a new world, back, and on in the same") {
    Visitor visitor;
    CHECK(MainMenuController::HasRevealed());
    visitor.TakePicture("main");
    visitor.Click("Join");
    visitor.TakePicture("cracked");
    visitor.Click("Join");
    visitor.Click("Join");
    visitor.TakePicture("join");
    visitor.Click("Back");
    for (bool isNew : {true, false}) {
        visitor.Break("Host");
        if (isNew) visitor.Click("Offline"); // it stays so
        visitor.TakePicture(isNew ? "host" : "host-again");
        Vector2 other = isNew ? Vector2() : Visitor::PlaceOf("Delete");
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
        CHECK(Input::Current().cursorLock == CursorLock::None);
    }

    // With a gamepad one begins where the world goes on, not where it is thrown away.
    visitor.Press("dpad/down");
    for (int hit = 0; hit < 3; ++hit) visitor.Press("buttonSouth");
    CHECK(visitor.Selected() == "Play");
}

TEST_CASE("a gamepad is enough for the menu") {
    Visitor visitor;
    CHECK(visitor.Selected() == ""); // a mouse needs no selection
    visitor.Press("dpad/down");
    CHECK(visitor.Selected() == "Host");
    visitor.Press("dpad/down");
    visitor.Press("dpad/down");
    CHECK(visitor.Selected() == "Settings");
    for (int hit = 0; hit < 3; ++hit) visitor.Press("buttonSouth");
    CHECK(visitor.Selected() == "Control");

    // Down the whole list, which follows.
    auto* view = GameObject::Find<SettingsPanel>()->gameObject.GetInChildren<ScrollView>();
    for (int i = 0; i < 30; ++i) visitor.Press("dpad/down");
    CHECK(view->Position().y < 0.1f);
    visitor.Press("dpad/up");
    CHECK(HoverHint::Current()->key == "Settings_Fog_Hint");
    visitor.TakePicture("settings-end");
    visitor.Press("buttonEast");
    CHECK(visitor.Selected() == "Host");

    visitor.mouse.Set("delta", Vector2(5, 0));
    visitor.Run(0.1);
    CHECK(visitor.Selected() == "");
}
