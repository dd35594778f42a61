#include "engine/input/Rebinding.h"

#include "engine/base/Log.h"
#include "engine/objects/Peer.h"

#include <doctest/doctest.h>

namespace {

const char* const s_actions = R"({
    "name": "Test",
    "maps": [{"name": "Gameplay", "id": "m1", "actions": [
        {"name": "Move", "id": "a1", "type": "Value", "bindings": [
            {"id": "b1", "composite": "2DVector"},
            {"id": "b2", "part": "up", "path": "<Keyboard>/w", "group": "Keyboard&Mouse"},
            {"id": "b3", "part": "left", "path": "<Keyboard>/a", "group": "Keyboard&Mouse"},
            {"id": "b4", "path": "<Gamepad>/leftStick", "group": "Gamepad"}]},
        {"name": "Jump", "id": "a2", "bindings": [
            {"id": "b5", "path": "<Keyboard>/space", "group": "Keyboard&Mouse"},
            {"id": "b6", "path": "<Gamepad>/buttonSouth", "group": "Gamepad"}]},
        {"name": "Scroll", "id": "a3", "type": "Value", "bindings": [
            {"id": "b7", "composite": "1DAxis"},
            {"id": "b8", "part": "negative", "path": "<Mouse>/scroll/down", "group": "Keyboard&Mouse"},
            {"id": "b9", "part": "positive", "path": "<Mouse>/scroll/up", "group": "Keyboard&Mouse"}]},
        {"name": "Use", "id": "a4", "bindings": [{"id": "b10", "path": "<Gamepad>/rightTrigger", "group": "Gamepad"}]},
        {"name": "Console", "id": "a5", "bindings": [
            {"id": "b11", "composite": "TwoModifiers"},
            {"id": "b12", "part": "modifier1", "path": "<Keyboard>/ctrl"},
            {"id": "b13", "part": "modifier2", "path": "<Keyboard>/shift"},
            {"id": "b14", "part": "binding", "path": "<Keyboard>/backquote"}]}]}]
})";

struct Player {
    Peer peer{{}};
    Peer::Scope scope{peer};
    Input& input = Input::Current();
    InputDevice& keyboard = input.Add("Keyboard");
    InputDevice& mouse = input.Add("Mouse");
    InputDevice& pad = input.Add("DualSenseGamepad");
    std::shared_ptr<const ActionSetInfo> info =
        std::make_shared<ActionSetInfo>(FromJson<ActionSetInfo>(s_actions));
    ActionSet actions{info};
    InputAction& move = *actions.FindAction("Move");
    InputAction& jump = *actions.FindAction("Gameplay/Jump");

    Player() { actions.Enable(); }
    void Frame() { peer.Frame(0.02); }
};
}

TEST_CASE("buttons report every press, even one that ends between two frames") {
    Player player;
    player.keyboard.Set(Key::Space, true);
    CHECK(!player.jump.IsHeld()); // a frame has to read it first
    player.Frame();
    CHECK(player.jump.WasPressed());
    CHECK(player.jump.IsHeld());
    CHECK(player.jump.ActiveControl()->key == Key::Space);
    player.Frame();
    CHECK(!player.jump.WasPressed());
    player.keyboard.Set(Key::Space, false);
    player.pad.Set("buttonSouth", 1);
    player.pad.Set("buttonSouth", 0);
    player.Frame();
    CHECK(player.jump.WasPressed());
    CHECK(player.jump.WasReleased());
    CHECK(!player.jump.IsHeld());
    CHECK(player.jump.ActiveControl()->device.layout.Is("Gamepad"));
    player.pad.Set("leftStick", {0, 1});
    player.pad.Set("leftStick", {0, 0});
    player.Frame();
    CHECK(player.move.Vector() == Vector2());
    CHECK(player.move.VectorWithTaps() == Vector2(0, 1));
    player.Frame();
    CHECK(player.move.VectorWithTaps() == Vector2());

    // A worn trigger flickers around the press point.
    InputAction& use = *player.actions.FindAction("Use");
    int presses = 0;
    for (float value : {0.4f, 0.55f, 0.45f, 0.55f, 0.2f, 0.6f}) {
        player.pad.Set("rightTrigger", value);
        player.Frame();
        presses += use.WasPressed();
    }
    CHECK(presses == 2);
}

TEST_CASE("vectors, wheels and modifiers") {
    Player player;
    player.keyboard.Set(Key::W, true);
    player.keyboard.Set(Key::A, true);
    player.pad.Set("leftStick", {0.05f, 0.1f}); // in the dead zone
    player.Frame();
    CHECK(player.move.Vector().x == doctest::Approx(-0.7071f));
    CHECK(player.move.Vector().y == doctest::Approx(0.7071f));
    player.keyboard.Set(Key::W, false);
    player.keyboard.Set(Key::A, false);
    player.pad.Set("leftStick", {0, -0.95f});
    player.Frame();
    CHECK(player.move.Vector() == Vector2(0, -1));

    InputAction& scroll = *player.actions.FindAction("Scroll");
    for (int i = 0; i < 2; ++i) { // each frame with a notch counts
        player.mouse.Set("scroll", {0, -1});
        player.mouse.Set("scroll", {0, -1});
        player.Frame();
        CHECK(scroll.Value() == -2);
        CHECK(scroll.WasPressed());
        CHECK(scroll.ActiveControl()->parent->name == "scroll");
    }
    player.Frame();
    CHECK(scroll.Value() == 0);

    InputAction& console = *player.actions.FindAction("Console");
    player.keyboard.Set(Key::RightCtrl, true);
    player.keyboard.Set(Key::Backquote, true);
    player.Frame();
    CHECK(!console.IsHeld());
    player.keyboard.Set(Key::LeftShift, true);
    player.Frame();
    CHECK(console.WasPressed());

    player.pad.Set("dpad/up", 1);
    player.pad.Set("dpad/right", 1);
    player.Frame();
    CHECK(player.pad.Find("dpad")->Vector().x == doctest::Approx(0.7071f));
}

TEST_CASE("each action set is enabled separately") {
    Player player;
    ActionSet other(player.info);
    player.keyboard.Set(Key::Space, true);
    player.keyboard.Set(Key::W, true);
    player.Frame();
    CHECK(!other.FindAction("Jump")->IsHeld());

    // Values start with what is held; buttons must be pressed again.
    other.FindMap("Gameplay")->Enable();
    player.actions.Disable();
    CHECK(!player.jump.IsHeld());
    player.Frame();
    CHECK(other.FindAction("Move")->Vector() == Vector2(0, 1));
    CHECK(!other.FindAction("Jump")->IsHeld());
    player.keyboard.Set(Key::Space, false);
    player.keyboard.Set(Key::Space, true);
    player.Frame();
    CHECK(other.FindAction("Jump")->WasPressed());
    CHECK(!player.jump.IsHeld());

    // An unplugged device releases everything.
    player.input.Remove(player.keyboard);
    player.Frame();
    CHECK(other.FindAction("Jump")->WasReleased());
    CHECK(player.input.Latest("Keyboard") == nullptr);
}

TEST_CASE("overrides use the bindings' ids and survive broken settings") {
    Player player;
    player.jump.Override(0, "<Keyboard>/e");
    player.jump.Override(1, ""); // disabled
    std::string saved = player.actions.SaveOverrides();
    ActionSet other(player.info);
    other.LoadOverrides(saved);
    std::string warning;
    {
        LogListener listener([&](LogLevel, std::string_view text) { warning = text; });
        other.LoadOverrides("{\"bindings\": [{");
    }
    CHECK(warning.starts_with("[Input] the stored key bindings cannot be read"));
    InputAction& jump = *other.FindAction("Jump");
    jump.Enable();
    player.keyboard.Set(Key::E, true);
    player.Frame();
    CHECK(jump.WasPressed());
    CHECK(jump.Bindings()[1].Controls().empty());
    other.LoadOverrides(R"({"bindings": [{"id": "gone", "path": "<Keyboard>/x"}]})");
    CHECK(jump.Bindings()[0].EffectivePath() == "<Keyboard>/space");
    CHECK(other.SaveOverrides() == "");
}

TEST_CASE("rebinding takes the next allowed press, which reaches nothing else") {
    Player player;
    std::string log;
    auto start = [&] {
        return std::make_unique<Rebinding>(
            player.jump, 0, Rebinding::Options{"", {"<Gamepad>", "<Mouse>/delta"}, "<Keyboard>/escape"},
            [&] { log += "done "; }, [&] { log += "canceled "; });
    };
    auto rebinding = start();
    player.mouse.Set("delta", {50, 0});
    player.pad.Set("buttonSouth", 1);
    player.Frame();
    CHECK(log == "");
    player.keyboard.Set(Key::Escape, true);
    player.Frame();
    CHECK(log == "canceled ");
    CHECK(!player.input.WasPressed(Key::Escape));

    rebinding = start();
    player.mouse.Set("scroll", {0, 1});
    player.Frame();
    CHECK(log == "canceled done ");
    CHECK(player.jump.Bindings()[0].EffectivePath() == "<Mouse>/scroll/up");

    // Another one cancels the first; a gamepad's make doesn't matter.
    rebinding = start();
    Rebinding second(player.jump, 1, {"<Gamepad>", {"<Gamepad>/leftStick"}, "<Gamepad>/start"},
                     [&] { log += "second "; }, {});
    CHECK(log == "canceled done canceled ");
    player.pad.Set("leftStick", {0, 1});
    player.pad.Set("leftStickPress", 1);
    player.Frame();
    CHECK(log == "canceled done canceled second ");
    CHECK(player.jump.Bindings()[1].EffectivePath() == "<Gamepad>/leftStickPress");
}

TEST_CASE("labels follow the keyboard layout and the make of the gamepad") {
    Player player;
    player.keyboard.SetLabel(Key::W, "Z");
    CHECK(player.move.DisplayText(0) == "Z/A");
    CHECK(player.jump.DisplayText(1) == "Cross");
    player.input.Remove(player.pad);
    CHECK(player.jump.DisplayText(1) == "A");
    CHECK(ReadablePath("<Gamepad>/dpad/up") == "D-Pad Up");
    CHECK(player.actions.FindAction("Console")->DisplayText(0) == "Ctrl+Shift+`");
}

TEST_CASE("observers are told about buttons, typed characters and the end of each update") {
    Player player;
    std::string log;
    player.input.buttonPressed.AddStatic(&log,
                                         [&](const InputControl& control) { log += control.path + " "; });
    player.input.textTyped.AddStatic(&log, [&](std::string_view text) { log += fmt::format("'{}' ", text); });
    player.input.updated.AddStatic(&log,
                                   [&] { log += fmt::format("{} ", player.mouse.Find("delta")->Value()); });

    player.input.Type("\tñ\x7f"
                      "b");
    player.keyboard.Set(Key::LeftCtrl, true);
    player.pad.Set("leftStick", {1, 0});
    player.pad.Set("dpad/left", 1);
    player.mouse.Set("delta", {3, 0});
    player.mouse.Set("delta", {4, 0});
    player.Frame();
    CHECK(log == "'ñ' 'b' leftCtrl dpad/left 7 ");

    // A device controlled by code, bound at run time.
    InputDevice& touch =
        player.input.Add(DeviceLayout{"TouchControls", {}, {{"jump"}, {"look", ControlKind::Vector}}});
    player.jump.AddBinding("<TouchControls>/jump");
    touch.Set("jump", 1);
    player.Frame();
    CHECK(player.jump.WasPressed());
    CHECK(&player.jump.ActiveControl()->device == &touch);
}
