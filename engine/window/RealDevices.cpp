#include "engine/window/RealDevices.h"

#include "engine/input/Input.h"
#include "engine/render/Screen.h"

#include <SDL2/SDL.h>

#include <string>
#include <utility>

namespace {

// Window systems measure from the top left.
Vector2 FromTopLeft(float x, float y, uint32_t windowId) {
    int width = 0, height = 0;
    if (SDL_Window* window = SDL_GetWindowFromID(windowId)) SDL_GetWindowSize(window, &width, &height);
    Vector2 screen = Screen::Size();
    Vector2 scale =
        width > 0 && height > 0 ? Vector2(screen.x / float(width), screen.y / float(height)) : Vector2(1, 1);
    return {x * scale.x, screen.y - y * scale.y};
}

const char* MouseButton(uint8_t button) {
    switch (button) {
    case SDL_BUTTON_LEFT: return "leftButton";
    case SDL_BUTTON_RIGHT: return "rightButton";
    case SDL_BUTTON_MIDDLE: return "middleButton";
    case SDL_BUTTON_X1: return "backButton";
    case SDL_BUTTON_X2: return "forwardButton";
    default: return nullptr;
    }
}

const char* PadButton(uint8_t button) {
    switch (button) {
    case SDL_CONTROLLER_BUTTON_A: return "buttonSouth";
    case SDL_CONTROLLER_BUTTON_B: return "buttonEast";
    case SDL_CONTROLLER_BUTTON_X: return "buttonWest";
    case SDL_CONTROLLER_BUTTON_Y: return "buttonNorth";
    case SDL_CONTROLLER_BUTTON_BACK: return "select";
    case SDL_CONTROLLER_BUTTON_START: return "start";
    case SDL_CONTROLLER_BUTTON_LEFTSTICK: return "leftStickPress";
    case SDL_CONTROLLER_BUTTON_RIGHTSTICK: return "rightStickPress";
    case SDL_CONTROLLER_BUTTON_LEFTSHOULDER: return "leftShoulder";
    case SDL_CONTROLLER_BUTTON_RIGHTSHOULDER: return "rightShoulder";
    case SDL_CONTROLLER_BUTTON_DPAD_UP: return "dpad/up";
    case SDL_CONTROLLER_BUTTON_DPAD_DOWN: return "dpad/down";
    case SDL_CONTROLLER_BUTTON_DPAD_LEFT: return "dpad/left";
    case SDL_CONTROLLER_BUTTON_DPAD_RIGHT: return "dpad/right";
    default: return nullptr;
    }
}

const char* PadLayout(int index) {
    switch (SDL_GameControllerTypeForIndex(index)) {
    case SDL_CONTROLLER_TYPE_PS3:
    case SDL_CONTROLLER_TYPE_PS4: return "DualShockGamepad";
    case SDL_CONTROLLER_TYPE_PS5: return "DualSenseGamepad";
    case SDL_CONTROLLER_TYPE_NINTENDO_SWITCH_PRO:
    case SDL_CONTROLLER_TYPE_NINTENDO_SWITCH_JOYCON_PAIR: return "SwitchProControllerHID";
    default: return "Gamepad";
    }
}
}

RealDevices::RealDevices()
    : _keyboard(Input::Current().Add("Keyboard")), _mouse(Input::Current().Add("Mouse")) {
    NameKeys();
}

RealDevices::~RealDevices() {
    for (auto& [id, pad] : _gamepads) SDL_GameControllerClose(static_cast<SDL_GameController*>(pad.handle));
}

void RealDevices::NameKeys() {
    for (const InputControl& control : _keyboard.Controls()) {
        SDL_Keycode code = SDL_GetKeyFromScancode(SDL_Scancode(control.key));
        bool typesCharacter = code > ' ' && !(code & SDLK_SCANCODE_MASK) && code != SDLK_DELETE;
        if (control.key != Key::None && typesCharacter) _keyboard.SetLabel(control.key, SDL_GetKeyName(code));
    }
}

void RealDevices::FollowTyping() {
    bool wantsText = std::exchange(Input::Current().wantsText, false);
    if (bool(SDL_IsTextInputActive()) == wantsText) return;
    wantsText ? SDL_StartTextInput() : SDL_StopTextInput();
}

void RealDevices::SetFocus(bool hasFocus) {
    _hasFocus = hasFocus;
    if (hasFocus) return;
    _keyboard.LetGo();
    _mouse.LetGo();
    for (auto& [id, pad] : _gamepads) pad.device->LetGo();
}

void RealDevices::FindCursor() {
    SDL_Window* window = SDL_GetMouseFocus();
    if (!window) return;
    int x, y, left, top;
    SDL_GetGlobalMouseState(&x, &y);
    SDL_GetWindowPosition(window, &left, &top);
    _mouse.Set("position", FromTopLeft(float(x - left), float(y - top), SDL_GetWindowID(window)));
}

bool RealDevices::Handle(const SDL_Event& event) {
    bool isMouse = event.type >= SDL_MOUSEMOTION && event.type <= SDL_MOUSEWHEEL;
    if (isMouse && !_hasFocus) return true;
    switch (event.type) {
    case SDL_KEYDOWN:
    case SDL_KEYUP:
        if (!event.key.repeat && _keyboard.Find(Key(event.key.keysym.scancode)))
            _keyboard.Set(Key(event.key.keysym.scancode), event.type == SDL_KEYDOWN);
        return true;
    case SDL_TEXTINPUT: Input::Current().Type(event.text.text); return true;
    case SDL_KEYMAPCHANGED: NameKeys(); return true;

    case SDL_MOUSEMOTION:
        if (event.motion.which == SDL_TOUCH_MOUSEID) return true; // the touch screen reports it itself
        _mouse.Set("position",
                   FromTopLeft(float(event.motion.x), float(event.motion.y), event.motion.windowID));
        _mouse.Set("delta", Vector2(float(event.motion.xrel), float(-event.motion.yrel)));
        return true;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        if (event.button.which == SDL_TOUCH_MOUSEID) return true;
        if (const char* button = MouseButton(event.button.button))
            _mouse.Set(button, event.type == SDL_MOUSEBUTTONDOWN);
        return true;
    case SDL_MOUSEWHEEL:
        _mouse.Set("scroll", Vector2(event.wheel.preciseX, event.wheel.preciseY));
        return true;

    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP: {
        // The first finger points; the others are for whoever asks the window for its events.
        if (_finger >= 0 && event.tfinger.fingerId != _finger) return false;
        if (!_touch) _touch = &Input::Current().Add("Touchscreen");
        Vector2 screen = Screen::Size();
        _touch->Set("position", Vector2(event.tfinger.x * screen.x, (1 - event.tfinger.y) * screen.y));
        _touch->Set("delta", Vector2(event.tfinger.dx * screen.x, -event.tfinger.dy * screen.y));
        if (event.type != SDL_FINGERMOTION) _touch->Set("press", event.type == SDL_FINGERDOWN);
        _finger = event.type == SDL_FINGERUP ? -1 : event.tfinger.fingerId;
        return false;
    }

    case SDL_CONTROLLERDEVICEADDED: AddGamepad(event.cdevice.which); return true;
    case SDL_CONTROLLERDEVICEREMOVED: RemoveGamepad(event.cdevice.which); return true;
    case SDL_CONTROLLERBUTTONDOWN:
    case SDL_CONTROLLERBUTTONUP: {
        auto pad = _gamepads.find(event.cbutton.which);
        const char* button = PadButton(event.cbutton.button);
        if (pad != _gamepads.end() && button)
            pad->second.device->Set(button, event.type == SDL_CONTROLLERBUTTONDOWN);
        return true;
    }
    case SDL_CONTROLLERAXISMOTION: {
        auto pad = _gamepads.find(event.caxis.which);
        if (pad != _gamepads.end()) MoveStick(pad->second, event.caxis.axis, event.caxis.value);
        return true;
    }
    default: return false;
    }
}

void RealDevices::AddGamepad(int index) {
    SDL_GameController* handle = SDL_GameControllerOpen(index);
    if (!handle) return;
    int32_t id = SDL_JoystickInstanceID(SDL_GameControllerGetJoystick(handle));
    if (_gamepads.contains(id)) return;
    _gamepads[id] = {&Input::Current().Add(PadLayout(index)), {}, handle};
}

void RealDevices::RemoveGamepad(int32_t id) {
    auto pad = _gamepads.find(id);
    if (pad == _gamepads.end()) return;
    Input::Current().Remove(*pad->second.device);
    SDL_GameControllerClose(static_cast<SDL_GameController*>(pad->second.handle));
    _gamepads.erase(pad);
}

void RealDevices::MoveStick(Gamepad& pad, int axis, int16_t value) {
    float amount = Max(float(value) / 32767, -1.0f);
    if (axis == SDL_CONTROLLER_AXIS_TRIGGERLEFT) return pad.device->Set("leftTrigger", amount);
    if (axis == SDL_CONTROLLER_AXIS_TRIGGERRIGHT) return pad.device->Set("rightTrigger", amount);
    bool isRight = axis == SDL_CONTROLLER_AXIS_RIGHTX || axis == SDL_CONTROLLER_AXIS_RIGHTY;
    Vector2& stick = pad.sticks[isRight];
    if (axis == SDL_CONTROLLER_AXIS_LEFTX || axis == SDL_CONTROLLER_AXIS_RIGHTX)
        stick.x = amount;
    else
        stick.y = -amount;
    pad.device->Set(isRight ? "rightStick" : "leftStick", stick);
}
