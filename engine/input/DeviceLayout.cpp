// The built-in devices.

#include "engine/input/InputDevice.h"

namespace {

using enum ControlKind;

// The path is what bindings refer to, as in "<Keyboard>/space", and the label is for display.
// Changing a path here cuts off the stored bindings and overrides that use it.
DeviceLayout Keyboard() {
    DeviceLayout layout{"Keyboard", {}, {}};
    auto add = [&](Key key, const char* path, const char* label) {
        // Fields go by position, so the blank fourth one, where the mouse has texts such as "LMB",
        // must stay in front of the key.
        layout.controls.push_back({path, Button, label, "", key});
    };

    // Keys that type one character are named after it.
    for (char letter = 'a'; letter <= 'z'; ++letter)
        add(Key(int(Key::A) + letter - 'a'), std::string(1, letter).c_str(),
            std::string(1, char(letter - 32)).c_str());
    // Zero comes last because the keys are counted from Digit1 and Numpad1: for i = 9 the text is
    // "0" and the key is Digit1 + 9. This relies on both runs in Key being consecutive and in this
    // order, as the letters rely on A to Z.
    const char* digits = "1234567890";
    for (int i = 0; i < 10; ++i) {
        std::string digit(1, digits[i]);
        add(Key(int(Key::Digit1) + i), digit.c_str(), digit.c_str());
        // The prefix keeps the two sets of digits apart: "7" is the key in the top row, "numpad7"
        // the one on the pad.
        add(Key(int(Key::Numpad1) + i), ("numpad" + digit).c_str(), ("Numpad " + digit).c_str());
    }
    // Counted from 1 to match the names, hence the - 1: for i = 5 the key is F1 + 4, with the path
    // "f5" and the label "F5".
    for (int i = 1; i <= 12; ++i)
        add(Key(int(Key::F1) + i - 1), fmt::format("f{}", i).c_str(), fmt::format("F{}", i).c_str());

    // Punctuation keys have their names spelled out in paths, while the label shows the character
    // itself.
    add(Key::Minus, "minus", "-");
    add(Key::Equals, "equals", "=");
    add(Key::LeftBracket, "leftBracket", "[");
    add(Key::RightBracket, "rightBracket", "]");
    add(Key::Backslash, "backslash", "\\");
    add(Key::Semicolon, "semicolon", ";");
    add(Key::Quote, "quote", "'");
    add(Key::Backquote, "backquote", "`");
    add(Key::Comma, "comma", ",");
    add(Key::Period, "period", ".");
    add(Key::Slash, "slash", "/");
    // Has the same label as backslash, so only the path tells the two keys apart.
    add(Key::IntlBackslash, "intlBackslash", "\\");
    add(Key::Space, "space", "Space");
    add(Key::Enter, "enter", "Enter");
    add(Key::Escape, "escape", "Escape");
    add(Key::Backspace, "backspace", "Backspace");
    add(Key::Tab, "tab", "Tab");
    add(Key::CapsLock, "capsLock", "Caps Lock");
    add(Key::PrintScreen, "printScreen", "Print Screen");
    add(Key::ScrollLock, "scrollLock", "Scroll Lock");
    add(Key::Pause, "pause", "Pause");
    add(Key::Insert, "insert", "Insert");
    add(Key::Delete, "delete", "Delete");
    add(Key::Home, "home", "Home");
    add(Key::End, "end", "End");
    add(Key::PageUp, "pageUp", "Page Up");
    add(Key::PageDown, "pageDown", "Page Down");
    add(Key::UpArrow, "upArrow", "Up Arrow");
    add(Key::DownArrow, "downArrow", "Down Arrow");
    add(Key::LeftArrow, "leftArrow", "Left Arrow");
    add(Key::RightArrow, "rightArrow", "Right Arrow");
    add(Key::NumLock, "numLock", "Num Lock");
    // These keys have counterparts elsewhere on the keyboard, such as "minus" and "enter", so both
    // path and label say Numpad.
    add(Key::NumpadDivide, "numpadDivide", "Numpad /");
    add(Key::NumpadMultiply, "numpadMultiply", "Numpad *");
    add(Key::NumpadMinus, "numpadMinus", "Numpad -");
    add(Key::NumpadPlus, "numpadPlus", "Numpad +");
    add(Key::NumpadEnter, "numpadEnter", "Numpad Enter");
    add(Key::NumpadPeriod, "numpadPeriod", "Numpad .");
    add(Key::ContextMenu, "contextMenu", "Menu");
    // The endings of these paths matter, since the combined controls below go by them. A renamed
    // "leftShift" could drop out of "shift".
    add(Key::LeftShift, "leftShift", "Left Shift");
    add(Key::RightShift, "rightShift", "Right Shift");
    add(Key::LeftCtrl, "leftCtrl", "Left Ctrl");
    add(Key::RightCtrl, "rightCtrl", "Right Ctrl");
    add(Key::LeftAlt, "leftAlt", "Left Alt");
    add(Key::RightAlt, "rightAlt", "Right Alt");
    add(Key::LeftMeta, "leftMeta", "Left Meta");
    add(Key::RightMeta, "rightMeta", "Right Meta");

    // Pressed while a key is whose name ends the same way; "anyKey" while any is.
    layout.controls.push_back({"shift", Any, "Shift"});
    // Like the others of kind Any, it is given no key of its own.
    layout.controls.push_back({"ctrl", Any, "Ctrl"});
    layout.controls.push_back({"alt", Any, "Alt"});
    layout.controls.push_back({"anyKey", Any, "Any Key"});
    return layout;
}

DeviceLayout Mouse() {
    // The paths "position" and "delta" are the same as on the touchscreen, and both devices carry
    // the name Pointer. The side buttons have no short text, only a label.
    return {"Mouse",
            {"Pointer"},
            {{"position", Vector, "Position"}, // pixels from the bottom left
             {"delta", Delta, "Mouse"},
             {"scroll", Delta, "Scroll"}, // one per notch
             {"leftButton", Button, "Left Button", "LMB"},
             {"rightButton", Button, "Right Button", "RMB"},
             {"middleButton", Button, "Middle Button", "MMB"},
             {"backButton", Button, "Back"},
             {"forwardButton", Button, "Forward"}}};
}

DeviceLayout Touchscreen() {
    // Contact is a button called "press", not "leftButton" as on the mouse, so the two have
    // different paths.
    return {"Touchscreen",
            {"Pointer"},
            {{"position", Vector, "Position"}, {"delta", Delta, "Touch"}, {"press", Button, "Touch"}}};
}

// Gamepads differ in what is printed on them. Nintendo's have A and B, and X and Y, the other way round; there
// the letters count, not the places, so A is "buttonSouth" and confirms.
enum Print { Letters, Shapes, ShapesAndCreate, LettersAndSigns };

// All gamepads get the same paths, kinds and labels, so one binding to "buttonSouth" suits each of
// them. Only the name and the printed texts differ.
DeviceLayout Gamepad(const char* name, Print print) {
    struct PadControl {
        const char* path;
        ControlKind kind;
        const char* label;
        // Indexed by Print, so the columns must keep the order of that enum, and a new kind of
        // print needs a further column in every row.
        const char* printed[4];
    };
    // One table serves all the gamepads, as it holds the texts of every print. The stick and D-pad
    // rows leave theirs blank.
    static const PadControl controls[] = {
        {"buttonSouth", Button, "Button South", {"A", "Cross", "Cross", "A"}},
        {"buttonEast", Button, "Button East", {"B", "Circle", "Circle", "B"}},
        {"buttonWest", Button, "Button West", {"X", "Square", "Square", "X"}},
        {"buttonNorth", Button, "Button North", {"Y", "Triangle", "Triangle", "Y"}},
        {"leftShoulder", Button, "Left Shoulder", {"LB", "L1", "L1", "L"}},
        {"rightShoulder", Button, "Right Shoulder", {"RB", "R1", "R1", "R"}},
        {"leftTrigger", Button, "Left Trigger", {"LT", "L2", "L2", "ZL"}},
        {"rightTrigger", Button, "Right Trigger", {"RT", "R2", "R2", "ZR"}},
        {"leftStickPress", Button, "Left Stick Press", {"LS", "L3", "L3", "LS"}},
        {"rightStickPress", Button, "Right Stick Press", {"RS", "R3", "R3", "RS"}},
        {"select", Button, "Select", {"View", "Share", "Create", "-"}},
        {"start", Button, "Start", {"Menu", "Options", "Options", "+"}},
        {"dpad", Dpad, "D-Pad", {"", "", "", ""}},
        {"leftStick", Stick, "Left Stick", {"", "", "", ""}},
        {"rightStick", Stick, "Right Stick", {"", "", "", ""}},
    };
    DeviceLayout layout{name, {"Gamepad"}, {}};
    // For ShapesAndCreate, which is 2, "buttonWest" gets "Square" and "select" gets "Create"; for
    // Letters, which is 0, they get "X" and "View".
    for (const PadControl& each : controls)
        layout.controls.push_back({each.path, each.kind, each.label, each.printed[print]});
    return layout;
}
}

const DeviceLayout* DeviceLayout::Find(std::string_view name) {
    // Built on the first call and kept until the program ends, so callers may hold on to the
    // returned pointer. A new device has to be added to this list to be found.
    static const DeviceLayout layouts[] = {Keyboard(),
                                           Mouse(),
                                           Touchscreen(),
                                           Gamepad("Gamepad", Letters),
                                           Gamepad("DualShockGamepad", Shapes),
                                           Gamepad("DualSenseGamepad", ShapesAndCreate),
                                           Gamepad("SwitchProControllerHID", LettersAndSigns)};
    // The whole name must match, including upper and lower case.
    for (const DeviceLayout& layout : layouts)
        if (layout.name == name) return &layout;
    // An unknown name is not an error here; the caller has to check for null.
    return nullptr;
}
