// A portable light. Left on the floor, it goes out after a while, but not before somebody has picked it up for the
// first time. Those placed in the scene flicker while they wait; some only light up once the boards in front of them
// are gone.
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
    float dropTimeoutSeconds = 10, dyingFlickerSeconds = 2.5f; // 0 or less: it never goes out
    Ref<BoardedDoor> switchOnWhenOpened;
    bool startOn = false;
    Sound turnOnSound, turnOffSound;

    Sync<bool> isOn{this, &Flashlight::OnIsOnChanged};
    Sync<double> dropOffAtTime{this}; // in GameTime; 0: it stays on
    Sync<bool> _awaitingPickup{this, true};
    bool _stateLoaded = false; // from a save
    bool _begun = false;       // on this client: changes from now on make sounds
};
