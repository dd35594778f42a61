#include "game/tools/Flashlight.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/day/GamePause.h"
#include "game/effects/ToggleableLight.h"
#include "game/facility/BoardedDoor.h"
#include "game/input/ControlGlyphs.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(Flashlight) {
    FIELDS(lamp, dropTimeoutSeconds, dyingFlickerSeconds, switchOnWhenOpened, startOn, turnOnSound,
           turnOffSound);
    COMMAND(CmdSetOn);
}

void Flashlight::Awake() {
    Super::Awake();
    if (!lamp) LogError("[Flashlight] '{}' has no ToggleableLight", gameObject.name);
}

void Flashlight::OnServerStart() {
    Super::OnServerStart();
    if (startOn && !_stateLoaded && _awaitingPickup) isOn = true;
}

void Flashlight::OnClientStart() {
    Super::OnClientStart();
    if (lamp) lamp->flickerSeed = NetId();
    SetSwitch(isOn, false);
    _begun = true;
}

// The switch

void Flashlight::SetSwitch(bool on, bool playSound) {
    if (!lamp || lamp->IsOn() == on) return;
    lamp->SetOn(on);
    if (playSound) SoundFX::PlayAttached(on ? turnOnSound : turnOffSound, transform);
}

void Flashlight::OnUseStart() {
    if (!lamp || !IsOwner()) return;
    SetSwitch(!lamp->IsOn(), true);
    Send<&Flashlight::CmdSetOn>(lamp->IsOn());
}

void Flashlight::CmdSetOn(bool on) {
    if (holder) isOn = on;
}

// The holder has already switched it.
void Flashlight::OnIsOnChanged(bool, bool now) {
    if (!IsOwner() || !holder) SetSwitch(now, _begun);
}

void Flashlight::OnPickUp() {
    if (IsServer()) _awaitingPickup = false;
}

void Flashlight::OnPocket() {
    SetSwitch(false, false);
    if (IsServer()) isOn = false;
}

// Holders look past it: without turning the wrist, it would light nearby things below and beside what they are aiming
// at.
ItemPose Flashlight::ComputeHold(const HoldContext& context) {
    constexpr float Wrist = 40; // degrees
    ItemPose pose = Super::ComputeHold(context);
    if (!IsOwner()) return pose;
    Quaternion turn =
        Quaternion::FromToRotation(pose.rotation.Forward(), holder->Aim().LooksAt() - pose.position);
    pose.rotation = RotateTowards({}, turn, Wrist) * pose.rotation;
    return pose;
}

// On the floor

void Flashlight::Update() {
    Super::Update();
    if (lamp) {
        lamp->SetDying(holder ? 0 : dropOffAtTime.Get(), Min(dyingFlickerSeconds, dropTimeoutSeconds));
        lamp->SetSputtering(PlacedAndWaiting());
    }
    if (IsServer()) ServerWatch();
}

void Flashlight::ServerWatch() {
    if (_awaitingPickup && !isOn && switchOnWhenOpened && switchOnWhenOpened->IsCleared()) isOn = true;

    bool dies = dropTimeoutSeconds > 0 && isOn && !holder && !_awaitingPickup;
    if (!dies) {
        dropOffAtTime = 0;
    } else if (dropOffAtTime == 0) {
        dropOffAtTime = GameTime::Now() + double(dropTimeoutSeconds);
    } else if (GameTime::Now() >= dropOffAtTime) {
        dropOffAtTime = 0;
        isOn = false;
    }
}

void Flashlight::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_ToggleLight"));
}

// Saving

HeldItem::SaveData Flashlight::GetItemSaveData() const {
    SaveData data = Super::GetItemSaveData();
    data["flashlightOn"] = isOn ? "1" : "0";
    if (IsPlaced()) data["awaitingPickup"] = _awaitingPickup ? "1" : "0";
    return data;
}

void Flashlight::ApplyItemSaveData(const SaveData& data) {
    SERVER_ONLY();
    Super::ApplyItemSaveData(data);
    _stateLoaded = true;
    if (auto saved = data.find("flashlightOn"); saved != data.end()) isOn = saved->second == "1";
    auto waits = data.find("awaitingPickup");
    _awaitingPickup = waits != data.end() ? waits->second == "1" : IsPlaced();
}
