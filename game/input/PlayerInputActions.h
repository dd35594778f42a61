// The game's input actions for one part of the game: a copy in which that part enables its own. All copies have the
// player's own bindings. The default controls are in content/Input/PlayerInputActions.json.
#pragma once

#include "engine/input/ActionSet.h"

class PlayerInputActions {
public:
    PlayerInputActions();
    ~PlayerInputActions();

    ActionSet asset{"Input/PlayerInputActions"};

    // A map with its actions by name; a missing one is a mistake and throws.
    struct Map {
        Map(ActionSet& set, const char* name);
        ActionMap& map;
        InputAction& Action(const char* name) const;
        void Enable() { map.Enable(); }
        void Disable() { map.Disable(); }
    };

    struct GameplayActions : Map {
        using Map::Map;
        InputAction& Look = Action("Look");
        InputAction& LookStick = Action("LookStick");
        InputAction& Move = Action("Move");
        InputAction& Jump = Action("Jump");
        InputAction& Crouch = Action("Crouch");
        InputAction& Sprint = Action("Sprint");
        InputAction& LeftHandUse = Action("LeftHandUse");   // the main one, on the right trigger
        InputAction& RightHandUse = Action("RightHandUse"); // the secondary one, on the left trigger
        InputAction& Interact = Action("Interact");
        InputAction& DropItem = Action("DropItem");
        InputAction& ScrollStep = Action("ScrollStep"); // negative: the next slot
        InputAction& ExitStation = Action("ExitStation");
        InputAction& PushToTalk = Action("PushToTalk");
        InputAction& Ping = Action("Ping");
        InputAction& StationDPad = Action("StationDPad");
        InputAction& Slot1 = Action("Slot1");
        InputAction& Slot2 = Action("Slot2");
        InputAction& Slot3 = Action("Slot3");
        InputAction& Slot4 = Action("Slot4");
    } Gameplay{asset, "Gameplay"};

    struct ConsoleActions : Map {
        using Map::Map;
        InputAction& Toggle = Action("Toggle");
        InputAction& Close = Action("Close");
        InputAction& Submit = Action("Submit");
        InputAction& AutoComplete = Action("AutoComplete");
    } Console{asset, "Console"};

    struct MenuActions : Map {
        using Map::Map;
        InputAction& Pause = Action("Pause");
    } Menu{asset, "Menu"};
};
