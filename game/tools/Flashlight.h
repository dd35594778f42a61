// A light to carry. Left on the floor it dies after a while, but not before somebody has first taken it. One that is
// placed in the scene waits sputtering; some of these light up when the boards before them are gone.
#pragma once

#include "game/player/items/HeldItem.h"

class BoardedDoor;
class ToggleableLight;

class Flashlight : public HeldItem {
    COMPONENT(Flashlight, HeldItem);

public:
    void GetActionPrompts(std::vector<std::string>& prompts) const override;
    SaveData GetItemSaveData() const override;
    void ApplyItemSaveData(const SaveData& data) override;

    void ServerSwitchOn() { isOn = true; }

    ItemPose ComputeHold(const HoldContext& context) override;
    void OnPickUp() override;
    void OnPocket() override;
    void OnUseStart() override;

protected:
    void Awake() override;
    void OnServerStart() override;
    void OnClientStart() override;
    void Update() override;

private:
    bool IsPlaced() const { return startOn || switchOnWhenOpened; }
    bool PlacedAndWaiting() const { return IsPlaced() && _awaitingPickup; }
    void SetSwitch(bool on, bool playSound);
    void ServerWatch();
    void CmdSetOn(bool on);
    void OnIsOnChanged(bool before, bool now);

    // Set in content
    Ref<ToggleableLight> lamp;
    float dropTimeoutSeconds = 10, dyingFlickerSeconds = 2.5f; // 0 or less: it never dies
    Ref<BoardedDoor> switchOnWhenOpened;
    bool startOn = false;
    Sound turnOnSound, turnOffSound;

    Sync<bool> isOn{this, &Flashlight::OnIsOnChanged};
    Sync<double> dropOffAtTime{this}; // of GameTime; 0: it lives
    Sync<bool> _awaitingPickup{this, true};
    bool _stateLoaded = false; // from a save
    bool _begun = false;       // on this client: what changes from now on is heard
};
