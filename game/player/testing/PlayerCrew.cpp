#include "game/player/testing/PlayerCrew.h"

#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTemplates.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/EggClawIntro.h"
#include "game/player/GameManager.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/camera/PlayerCamera.h"
#include "game/player/items/HeldItem.h"
#include "game/player/motor/PlayerCharacter.h"

void PlayingMember::BeginShift() {
    Do([] {
        if (auto* claw = GameObject::Find<EggClawIntro>()) DestroyNow(claw->gameObject);
        BreakManager::ServerReportLobbyDoor(true);
    });
}

void PlayerCrew::BeginShift() {
    AwaitWorlds();
    Host().BeginShift();
}

static void StandBefore(PlayingMember& member, InteractionStation& seat) {
    member.Do([&] {
        member.Stand(seat.ExitPoint()->Position(),
                     seat.gameObject.GetInChildren<Collider>()->GetBounds().Center());
    });
}

void PlayerCrew::SitDownTogether(PlayingMember& first, PlayingMember& second, InteractionStation& seat) {
    StandBefore(first, seat), StandBefore(second, seat);
    Run(0.5);
    first.Tap(Key::E);
    Frame();
    second.Tap(Key::E);
    Frame();
}

void PlayerCrew::SitDown(PlayingMember& member, InteractionStation& seat) {
    StandBefore(member, seat);
    Run(0.5);
    member.Tap(Key::E);
    Run(1);
    if (member.Body()->CurrentStation() != &seat)
        throw std::runtime_error("nobody can sit down at '" + seat.gameObject.name + "'");
}

void PlayingMember::MakeManager() {
    SessionMember::MakeManager();
    Do([] { NetworkManager::Instance().listen = !playsAlone; });
    if (!beginsAsleep) Assets::LoadTemplate("Prefabs/PF_Player")->Get<::Player>()->spawnSleepDuration = 0;
    _keyboard = &Input::Current().Add("Keyboard");
    _mouse = &Input::Current().Add("Mouse");
    _gamepad = &Input::Current().Add("Gamepad");
    Input::Current().updated.AddStatic(this, [this] { Aim(); });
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
void PlayingMember::Tap(Key key) { Hold(key), Release(key); }
void PlayingMember::MoveMouse(Vector2 pixels) {
    _framesToAim = 0;
    Do([&] { _mouse->Set("delta", pixels); });
}
void PlayingMember::PointAt(Vector2 pixel) {
    Do([&] { _mouse->Set("position", pixel); });
}
void PlayingMember::HoldButton(const char* button, bool down) {
    Do([&] { _mouse->Set(button, down ? 1 : 0); });
}
void PlayingMember::Click(const char* button) { HoldButton(button), HoldButton(button, false); }
void PlayingMember::Tilt(const char* stick, Vector2 way) {
    if (stick == std::string_view("rightStick")) _framesToAim = 0;
    Do([&] { _gamepad->Set(stick, way); });
}
void PlayingMember::Press(const char* button, bool down) {
    Do([&] { _gamepad->Set(button, down ? 1 : 0); });
}

void PlayingMember::Stand(Vector3 feet, Vector3 lookAt) {
    Do([&] {
        PlayerCharacter& character = *::Player::Local()->GetCharacter();
        Transform& eyes = ::Player::Local()->GetCamera()->transform;
        Vector3 eyesInBody = character.transform.ToLocalPoint(eyes.Position());
        Vector3 way = lookAt - feet;
        character.SetPositionAndRotation(feet, Quaternion::Euler(0, Atan2(way.x, way.z) * RadToDeg, 0), true);
        eyes.SetPosition(character.transform.ToWorldPoint(eyesInBody));
    });
    LookAt(lookAt);
}

void PlayingMember::LookAt(Vector3 place) {
    _aim = place;
    _framesToAim = 25;
    Do([&] { Aim(); });
}

void PlayingMember::Aim() {
    if (_framesToAim == 0 || !::Player::Local()) return;
    --_framesToAim;
    PlayerCamera& eyes = *::Player::Local()->GetCamera();
    Vector3 way = (_aim - eyes.transform.Position()).Normalized();
    eyes.SetEulerAngles({-Asin(way.y) * RadToDeg, Atan2(way.x, way.z) * RadToDeg, 0});
}

HeldItem* FindItem(std::string_view id) {
    GameObject* item = GameObject::FindById(id);
    return item ? item->Get<HeldItem>() : nullptr;
}

void SpawnOneOfEach() {
    for (GameObject* original : NetworkTemplates::All())
        if (!original->Get<Player>()) NetworkServer::Spawn(Instantiate(*original, {0, 1, 0}, {}));
}
