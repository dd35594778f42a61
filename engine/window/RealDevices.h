// This machine's keyboard, mouse, gamepads and touch screen, as devices of the peer's Input.
#pragma once

#include "engine/math/Vector.h"

#include <cstdint>
#include <map>

union SDL_Event;
class InputDevice;

class RealDevices {
public:
    RealDevices();
    ~RealDevices();

    // False for an event that has nothing to do with input.
    bool Handle(const SDL_Event& event);

    // Once a frame: turns input methods on or off.
    void FollowTyping();
    // While other windows have the focus, nothing is held and the mouse is theirs.
    void SetFocus(bool hasFocus);
    // For a window with a new size: without moving, the mouse is at another place in the picture.
    void FindCursor();

private:
    struct Gamepad {
        InputDevice* device;
        Vector2 sticks[2];
        void* handle;
    };
    void NameKeys(); // after the keyboard's current layout
    void AddGamepad(int index);
    void RemoveGamepad(int32_t id);
    void MoveStick(Gamepad& pad, int axis, int16_t value);

    InputDevice& _keyboard;
    InputDevice& _mouse;
    bool _hasFocus = true;
    InputDevice* _touch = nullptr; // from the first touch on
    int64_t _finger = -1;          // the one that moves the pointer
    std::map<int32_t, Gamepad> _gamepads;
};
