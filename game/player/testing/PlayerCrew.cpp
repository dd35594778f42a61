#include "game/player/testing/PlayerCrew.h"

#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/session/GameManager.h"

void PlayingMember::MakeManager() {
    SessionMember::MakeManager();
    _keyboard = &Input::Current().Add("Keyboard");
    _mouse = &Input::Current().Add("Mouse");
    _gamepad = &Input::Current().Add("Gamepad");
}

::Player* PlayingMember::Body(int index) {
    return Do([&]() -> ::Player* {
        if (index < 0) return ::Player::Local();
        PlayerController* controller = GameManager::Instance()->GetPlayerControllerFromIndex(index);
        return controller ? controller->player.Get() : nullptr;
    });
}

void PlayingMember::Hold(Key key, bool down) {
    Do([&] { _keyboard->Set(key, down); });
}
void PlayingMember::MoveMouse(Vector2 pixels) {
    Do([&] { _mouse->Set("delta", pixels); });
}
void PlayingMember::Tilt(const char* stick, Vector2 way) {
    Do([&] { _gamepad->Set(stick, way); });
}
void PlayingMember::Press(const char* button, bool down) {
    Do([&] { _gamepad->Set(button, down ? 1 : 0); });
}
