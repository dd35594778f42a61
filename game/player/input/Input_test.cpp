#include "game/player/input/ActiveInput.h"
#include "game/player/input/PlayerInputActions.h"

#include <doctest/doctest.h>
#include <set>

TEST_CASE("the default controls: each action has the keyboard's binding first, and ids that tell all apart") {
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

TEST_CASE("prompts follow the device that was touched last") {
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
        {"a stick is no button", [&] { pad.Set("leftStick", Vector2(1, 0)); }, false, 0},
        {"a pad's button", [&] { pad.Set("buttonSouth", 1); }, true, 1},
        {"another one", [&] { pad.Set("buttonWest", 1); }, true, 1},
        {"a mouse that shakes", [&] { mouse.Set("delta", Vector2(6, 0)); }, true, 1},
        {"a mouse that moves", [&] { mouse.Set("delta", Vector2(5, 4)); }, false, 2},
        {"the pad again", [&] { pad.Set("rightTrigger", 1); }, true, 3},
        {"a key", [&] { keyboard.Set(Key::E, true); }, false, 4},
    };
    for (auto& step : steps) {
        INFO(std::string(step.what));
        step.act();
        peer.Frame(0.02);
        CHECK(ActiveInput::UsingGamepad() == step.usingGamepad);
        CHECK(changes == step.changes);
    }
}
