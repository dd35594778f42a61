// Somebody at the first screen, who can press everything there is. With EGGSHIFT_PICTURES=FOLDER, pictures are saved
// there.
#pragma once

#include "engine/input/Input.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"
#include "engine/render/Graphics.h"
#include "engine/render/Screen.h"
#include "engine/services/PlayersPlatform.h"
#include "engine/testing/TemporaryFolder.h"
#include "engine/ui/controls/Selectable.h"
#include "engine/ui/events/EventSystem.h"
#include "game/hosting/MyNetworkManager.h"

struct MenuVisitor {
    TemporaryFolder folder;
    Peer peer{{.dataFolder = folder.path}};
    Peer::Scope scope{peer};
    InputDevice& keyboard = Input::Current().Add("Keyboard");
    InputDevice& mouse = Input::Current().Add("Mouse");
    InputDevice& gamepad = Input::Current().Add("Gamepad");

    explicit MenuVisitor(std::unique_ptr<PlayersPlatform> platform = std::make_unique<PlayersPlatform>(),
                         const char* name = "menu")
        : folder(name) {
        PlayersPlatform::Install(std::move(platform));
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
    void Tap(Key key) {
        keyboard.Set(key, true), keyboard.Set(key, false);
        Run(0.5);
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
