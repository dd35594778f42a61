#include "engine/window/RealDevices.h"

#include "engine/input/Input.h"
#include "engine/objects/Peer.h"

#include <SDL2/SDL.h>
#include <doctest/doctest.h>

TEST_CASE("the machine's devices reach Input") {
    Peer peer({.name = "desk"});
    Peer::Scope scope(peer);
    RealDevices devices;
    Input& input = Input::Current();
    std::string typed;
    input.textTyped.AddStatic(&typed, [&](std::string_view text) { typed += text; });

    SDL_Event event{};
    event.type = SDL_KEYDOWN;
    event.key.keysym.scancode = SDL_SCANCODE_W;
    CHECK(devices.Handle(event));
    event.key.keysym.scancode = SDL_Scancode(300); // a key that no keyboard here has
    CHECK(devices.Handle(event));
    event = {.text = {.type = SDL_TEXTINPUT, .text = "é"}};
    devices.Handle(event);

    event = {};
    event.type = SDL_MOUSEMOTION;
    event.motion.x = 100, event.motion.y = 20; // from the top
    event.motion.xrel = 5, event.motion.yrel = 3;
    devices.Handle(event);
    event = {};
    event.type = SDL_MOUSEWHEEL;
    event.wheel.preciseY = -1;
    devices.Handle(event);

    event = {};
    event.type = SDL_QUIT;
    CHECK(!devices.Handle(event));

    peer.Frame(0.02);
    CHECK(input.IsHeld(Key::W));
    CHECK(!input.IsHeld(Key::S));
    CHECK(typed == "é");
    const InputDevice& mouse = *input.Latest("Mouse");
    CHECK(mouse.Find("position")->Vector() == Vector2(100, 700)); // of 720
    CHECK(mouse.Find("delta")->Vector() == Vector2(5, -3));       // up is positive
    CHECK(mouse.Find("scroll")->Vector().y == -1);
}

TEST_CASE("hints name a gamepad's buttons as they are printed") {
    Peer peer({.name = "desk"});
    Peer::Scope scope(peer);
    REQUIRE(SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER) == 0);
    constexpr std::pair<uint16_t, uint16_t> Xbox{0x045e, 0x028e}, Switch{0x057e, 0x2009};
    for (auto [vendor, product] : {Xbox, Switch}) {
        SDL_VirtualJoystickDesc desc{.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION,
                                     .type = SDL_JOYSTICK_TYPE_GAMECONTROLLER,
                                     .naxes = 6,
                                     .nbuttons = 15,
                                     .vendor_id = vendor,
                                     .product_id = product};
        int index = SDL_JoystickAttachVirtualEx(&desc);
        REQUIRE(index >= 0);
        {
            RealDevices devices;
            SDL_Event event{.cdevice = {.type = SDL_CONTROLLERDEVICEADDED, .which = index}};
            devices.Handle(event);
            int id = SDL_JoystickGetDeviceInstanceID(index);
            std::string names;
            for (uint8_t button = SDL_CONTROLLER_BUTTON_A; button <= SDL_CONTROLLER_BUTTON_Y; ++button) {
                event = {.cbutton = {.type = SDL_CONTROLLERBUTTONDOWN, .which = id, .button = button}};
                devices.Handle(event);
                peer.Frame(0.02);
                for (const InputControl& control : Input::Current().Latest("Gamepad")->Controls())
                    if (control.WasPressed()) names += control.Text();
            }
            CHECK(names == "ABXY");
        }
        SDL_JoystickDetachVirtual(index);
    }
    SDL_QuitSubSystem(SDL_INIT_GAMECONTROLLER);
}

TEST_CASE("while another window has the focus, nothing is held, and the mouse is not ours") {
    Peer peer({.name = "desk"});
    Peer::Scope scope(peer);
    RealDevices devices;
    const InputDevice& mouse = *Input::Current().Latest("Mouse");
    auto press = [&] {
        SDL_Event event{};
        event.type = SDL_KEYDOWN;
        event.key.keysym.scancode = SDL_SCANCODE_W;
        devices.Handle(event);
        event = {};
        event.type = SDL_MOUSEBUTTONDOWN;
        event.button.button = SDL_BUTTON_LEFT;
        devices.Handle(event);
        event = {};
        event.type = SDL_MOUSEMOTION;
        event.motion.xrel = 5;
        devices.Handle(event);
        peer.Frame(0.02);
    };
    auto isUsed = [&] {
        return std::pair(mouse.Find("leftButton")->IsHeld(), mouse.Find("delta")->Vector().x == 5);
    };
    press();
    CHECK(isUsed() == std::pair(true, true));
    CHECK(Input::Current().IsHeld(Key::W));
    devices.SetFocus(false);
    peer.Frame(0.02);
    CHECK(isUsed() == std::pair(false, false));
    CHECK(!Input::Current().IsHeld(Key::W));
    press();
    CHECK(isUsed() == std::pair(false, false));
    devices.SetFocus(true);
    press();
    CHECK(isUsed() == std::pair(true, true));
}

TEST_CASE("input methods only get the keys while somebody wants text") {
    Peer peer({.name = "desk"});
    Peer::Scope scope(peer);
    RealDevices devices;
    for (bool wantsText : {false, true, true, false}) {
        Input::Current().wantsText = wantsText;
        devices.FollowTyping();
        CHECK(bool(SDL_IsTextInputActive()) == wantsText);
    }
}
