#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/render/Screen.h"
#include "engine/services/PlayersPlatform.h"
#include "engine/ui/events/InputModule.h"
#include "game/input/ActiveInput.h"
#include "game/input/ControlGlyphs.h"
#include "game/input/PlayerInputActions.h"
#include "game/input/SteamPadType.h"
#include "game/input/UIInputScreenGuard.h"
#include "game/services/SteamManager.h"

#include <doctest/doctest.h>
#include <set>

TEST_CASE("the default controls: each action has its keyboard binding first, and unique ids") {
    Peer peer({});
    Peer::Scope scope(peer);
    PlayerInputActions actions, others;
    std::set<std::string> ids;
    for (const ActionMap& map : actions.asset.maps)
        for (const auto& action : map.actions) {
            CHECK(ids.insert(action->id).second);
            bool forPad = action->name == "LookStick" || action->name == "StationDPad";
            const InputBinding& first = action->Bindings()[action->Bindings()[0].composite.empty() ? 0 : 1];
            CHECK_MESSAGE((first.group == "Gamepad") == forPad, action->name);
            for (const InputBinding& binding : action->Bindings()) CHECK(ids.insert(binding.id).second);
        }
    CHECK(ids.size() > 70);

    actions.asset.Enable();
    others.Gameplay.Enable();
    actions.Gameplay.Jump.Disable();
    CHECK(others.Gameplay.Jump.IsEnabled());
}

TEST_CASE("prompts follow the device that was used last") {
    Peer peer({});
    Peer::Scope scope(peer);
    peer.Start();
    Input& input = Input::Current();
    InputDevice &keyboard = input.Add("Keyboard"), &mouse = input.Add("Mouse"), &pad = input.Add("Gamepad");
    int changes = 0;
    ActiveInput::Changed().AddStatic(&changes, [&] { ++changes; });
    struct {
        const char* what;
        std::function<void()> act;
        bool usingGamepad;
        int changes;
    } steps[] = {
        {"a worn stick", [&] { pad.Set("leftStick", Vector2(0.4f, 0)); }, false, 0},
        {"a pad's button", [&] { pad.Set("buttonSouth", 1); }, true, 1},
        {"another one", [&] { pad.Set("buttonWest", 1); }, true, 1},
        {"a mouse that shakes", [&] { mouse.Set("delta", Vector2(6, 0)); }, true, 1},
        {"a mouse that moves", [&] { mouse.Set("delta", Vector2(5, 4)); }, false, 2},
        {"the pad again", [&] { pad.Set("rightTrigger", 1); }, true, 3},
        {"a key", [&] { keyboard.Set(Key::E, true); }, false, 4},
        {"a stick", [&] { pad.Set("leftStick", Vector2(0.7f, -0.7f)); }, true, 5},
        {"the mouse", [&] { mouse.Set("delta", Vector2(9, 0)); }, false, 6},
        {"the same stick, which is still held", [&] { pad.Set("leftStick", Vector2(0.8f, -0.7f)); }, false,
         6},
    };
    for (auto& step : steps) {
        INFO(std::string(step.what));
        step.act();
        peer.Frame(0.02);
        CHECK(ActiveInput::UsingGamepad() == step.usingGamepad);
        CHECK(changes == step.changes);
    }
}

TEST_CASE("the make of a gamepad, as reported by Steam") {
    struct Steam : PlayersPlatform {
        std::vector<int> types;
        int questions = 0;
        bool StartGamepads() override { return true; }
        std::vector<int> GamepadTypes() override { return ++questions, types; }
    } steam;
    struct {
        std::vector<int> types;
        const char *family, *layout;
    } cases[] = {{{}, "", ""},
                 {{3}, "", ""}, // of another make
                 {{1, 13}, "ps5", "DualShockGamepad"},
                 {{12, 13}, "ps4", "DualShockGamepad"},
                 {{8}, "switch", "SwitchProControllerHID"},
                 {{14}, "steamdeck", ""}};
    Peer peer({});
    Peer::Scope scope(peer);
    CHECK(SteamPadType::Family() == "");
    SteamManager::SetPlatform(&steam);
    for (auto& [types, family, layout] : cases) {
        steam.types = types;
        for (int i = 0; i < 55; ++i) peer.Frame(0.02);
        CHECK(SteamPadType::Family() == family);
        CHECK(SteamPadType::NamingLayout() == layout);
    }
    CHECK(steam.questions == int(std::size(cases))); // once a second
}

TEST_CASE("the interface ignores input while nothing is drawn") {
    Peer peer({});
    Peer::Scope scope(peer);
    std::string errors;
    LogListener listener([&](LogLevel level, std::string_view text) {
        if (level == LogLevel::Error) errors += text;
    });
    GameObject::Create("Stray").Add<UIInputScreenGuard>();
    CHECK(errors == "[UIInputScreenGuard] 'Stray' has no UI input module assigned");

    GameObject& object = GameObject::Create("Guarded");
    auto& module = object.Add<InputModule>();
    object.SetActive(false);
    auto& guard = object.Add<UIInputScreenGuard>();
    guard.module = module;
    object.SetActive(true);
    for (int width : {1280, 8, 1280}) {
        Screen::SetSize(width, 720);
        peer.Frame(0.02);
        CHECK(module.IsEnabled() == (width > 16));
    }
}

TEST_CASE("texts name the bound controls as shown on the device in use") {
    Peer peer({});
    Peer::Scope scope(peer);
    peer.Start();
    Input& input = Input::Current();
    InputDevice &keyboard = input.Add("Keyboard"), &pad = input.Add("DualShockGamepad");
    auto key = [](const char* name) { return fmt::format("<sprite=\"KeyIcons\" name=\"{}\" tint=1>", name); };
    auto button = [](const char* name) {
        return fmt::format("<sprite=\"PadIcons\" name=\"{}\" tint=1>", name);
    };
    struct Case {
        const char* text;
        std::string keys, buttons;
    };
    for (const Case& c :
         {Case{"a {key:Nope} b", "a [Nope] b", "a [Nope] b"},
          Case{"{key:jump}, {key:Slot2}!", key("kb_space_icon") + ", " + key("kb_2") + "!",
               button("ps4_buttonSouth") + ", " + button("ps4_dpad_right") + "!"},
          Case{"{key:primary}", key("mouse_left"), button("ps4_rightTrigger")},
          Case{"{key:Move}", key("kb_w") + "/" + key("kb_s") + "/" + key("kb_a") + "/" + key("kb_d"),
               button("ps4_leftStick")}}) {
        keyboard.Set(Key::E, true), keyboard.Set(Key::E, false);
        input.Update();
        CHECK(ControlGlyphs::Substitute(c.text, true) == c.keys);
        pad.Set("buttonWest", 1), pad.Set("buttonWest", 0);
        input.Update();
        CHECK(ControlGlyphs::Substitute(c.text, true) == c.buttons);
    }
    keyboard.Set(Key::E, true);
    input.Update();
    CHECK(ControlGlyphs::Substitute("{key:drop:outline}", false) == "[Q]");
    std::string endless = "{key:" + std::string(500000, 'a');
    CHECK(ControlGlyphs::Substitute(endless, true) == endless);
    keyboard.SetLabel(Key::W, "Z"); // on a French keyboard
    CHECK(ControlGlyphs::Substitute("{key:Move}", true).find("kb_z") != std::string::npos);
}
