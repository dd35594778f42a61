// Crews whose members play with a keyboard, a mouse and a gamepad.
#pragma once

#include "engine/input/Input.h"
#include "game/session/testing/SessionCrew.h"

class HeldItem;
class InteractionStation;
class Player;

class PlayingMember : public SessionMember {
public:
    using SessionMember::SessionMember;

    static inline bool beginsAsleep = false; // as in the game; otherwise it can move at once
    static inline bool playsAlone = false;   // nobody can join, so the game can be paused

    // The player's hands, from the next frame on.
    void Hold(Key key, bool down = true);
    void Release(Key key) { Hold(key, false); }
    void Tap(Key key); // down and up again within one frame
    void MoveMouse(Vector2 pixels);
    void PointAt(Vector2 pixel); // in screen pixels, from the bottom left
    void HoldButton(const char* button = "leftButton", bool down = true); // on the mouse
    void Click(const char* button = "leftButton");
    void Tilt(const char* stick, Vector2 way);        // "leftStick" or "rightStick"
    void Press(const char* button, bool down = true); // on the gamepad

    // Puts the player there at once, looking at the other place; keeps doing so for half a second, while the body
    // settles.
    void Stand(Vector3 feet, Vector3 lookAt);
    void LookAt(Vector3 place);

    void BeginShift(); // on the host: the lobby's door opens, and the egg has arrived

    void MakeManager() override;
    bool InWorld() override { return SessionMember::InWorld() && Body(); }
    ::Player* Body(int index = -1); // this member's own character, or its copy of that player's

private:
    void Aim();

    Vector3 _aim;
    int _framesToAim = 0;
    InputDevice *_keyboard = nullptr, *_mouse = nullptr, *_gamepad = nullptr;
};

struct PlayerCrew : Crew<PlayingMember> {
    using Crew::Crew;
    void BeginShift();                                             // once everybody has loaded the world
    void SitDown(PlayingMember& member, InteractionStation& seat); // goes there, and presses the key
    // Both press it before they hear of each other.
    void SitDownTogether(PlayingMember& first, PlayingMember& second, InteractionStation& seat);
};

HeldItem* FindItem(std::string_view id); // by its name in the scene; null if it is gone
void SpawnOneOfEach(); // on the host: a copy of each template except the players', all in one place
