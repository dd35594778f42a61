// Crews whose members play with a keyboard, a mouse and a gamepad.
#pragma once

#include "engine/input/Input.h"
#include "game/session/testing/SessionCrew.h"

class Player;

class PlayingMember : public SessionMember {
public:
    using SessionMember::SessionMember;

    // What the hands do, from the next frame on.
    void Hold(Key key, bool down = true);
    void Release(Key key) { Hold(key, false); }
    void MoveMouse(Vector2 pixels);
    void Tilt(const char* stick, Vector2 way);        // "leftStick" or "rightStick"
    void Press(const char* button, bool down = true); // of the gamepad

    void MakeManager() override;
    bool InWorld() override { return SessionMember::InWorld() && Body(); }
    ::Player* Body(int index = -1); // this member's own character, or its picture of that player's

private:
    InputDevice *_keyboard = nullptr, *_mouse = nullptr, *_gamepad = nullptr;
};

using PlayerCrew = Crew<PlayingMember>;
