// A seat or stand that one player occupies at a time: desks, chairs, arcade stands, carts, rolling towers.
//
// The player enters at once on their own peer, and the server decides who was first. On every peer a player enters
// and leaves once. On entering, the station's own changes come first, then OnPlayerEnter; on leaving, first
// OnPlayerExit, then the station's own changes.
//
// Conditions that the server must check too belong in EntryGate; OnCanEnter is only called on the player's own peer.
#pragma once

#include "engine/input/Key.h"
#include "engine/math/Quaternion.h"
#include "engine/net/NetworkComponent.h"
#include "engine/net/Sync.h"
#include "game/notices/Tips.h"

#include <functional>
#include <optional>

class HeldItem;
class Player;

enum class AllowedHeldItems : int32_t { None, OneHanded, Any }; // those that stay in the player's hands
ENUM(AllowedHeldItems);

// The occupant's input in a frame.
struct StationInput {
    Vector2 look, move;
    int movePressed = 0; // 1 up, 2 right, 4 down, 8 left
    bool jumpPressed = false, jumpHeld = false;
    bool usePressed = false, useHeld = false, useReleased = false; // the left hand's
    bool secondaryUsePressed = false, secondaryUseReleased = false;
};

class InteractionStation : public NetworkComponent {
    COMPONENT(InteractionStation, NetworkComponent);

public:
    struct Pose {
        Vector3 position;
        Quaternion rotation;
        bool isHandle = false; // a hand closes around it instead of touching it
    };

    // The one that players use when they look at an object, which either belongs to it or is its handle.
    static InteractionStation* At(const GameObject& object);

    bool IsOccupied() const { return _occupantNetId != 0u || _pendingLocalEntry || _leavingNetId != 0; }
    uint32_t OccupantNetId() const { return _occupantNetId; }
    Player* Occupant() const;                          // as known here; null while unoccupied
    bool IsOccupiedBy(const Connection& client) const; // on the server
    bool IsLocalOccupant() const; // this peer's player, even before the server has decided
    bool CanEnter(Player& player);
    // Why players can't use it; no key if the reason is visible.
    virtual Tips::Tip WhyNot() const { return {IsOccupied() ? "Tip_SeatTaken" : ""}; }
    bool AllowsHeldItem(const HeldItem* item) const;
    bool PassesEntryGate() const { return !EntryGate || EntryGate(); }
    std::function<bool()> EntryGate; // set by whatever the station belongs to

    Transform* SeatPoint() const;
    Transform* CameraPoint() const;
    Transform* ExitPoint() const;
    Vector3 GetLookDirection() const;
    float LookAngleLimit() const { return lookAngleLimit; }
    float LookSensitivityMultiplier() const { return lookSensitivityMultiplier; }
    float LensShare() const { return screenLens; }
    float RangeOverride() const { return rangeOverride; }
    const std::string& PromptKey() const { return prompt; }
    float StationLookBodyWeight() const { return stationLookBodyWeight; }
    float StationLookHeadWeight() const { return stationLookHeadWeight; }
    float StationLookEyesWeight() const { return stationLookEyesWeight; }
    float StationLookClampWeight() const { return stationLookClampWeight; }

    // For the player, on their own peer.
    void RequestEnter(Player& player);
    void RequestExit(Player& player);
    void ForceExit(); // on the server

    virtual bool IsSitting() const { return false; }
    virtual bool AllowFootIK() const { return false; }
    virtual bool LookDrivesCursor() const { return false; } // instead of turning the view
    virtual bool UsesDefaultLens() const { return false; }
    virtual bool InteractExits() const { return true; } // when it doesn't use anything from the seat
    virtual float BodyRotationWeight() const { return bodyRotationWeight; }
    virtual void AddPrompts(std::vector<std::string>&) const {} // what occupants can do, apart from leaving
    virtual bool ClaimsKey(Key) const { return false; }         // which then neither leaves nor interacts
    virtual void UpdateStation(Player&, const StationInput&, float /*deltaTime*/) {} // on the occupant's peer
    virtual void UpdateStationRemote(float /*deltaTime*/) {}                         // on the others
    virtual std::optional<Pose> GetLeftHandTarget() const { return {}; }
    virtual std::optional<Pose> GetRightHandTarget() const { return {}; }

protected:
    void Awake() override;
    void Update() override;
    void OnClientStop() override;

    virtual bool OnCanEnter(Player&) { return true; }
    virtual void OnPlayerEnter(Player&) {}
    virtual void OnPlayerExit(Player&) {}
    virtual void OnServerOccupantReleased() {} // only after ForceExit

    static std::optional<Pose> PoseOf(const Ref<GameObject>& handTarget, bool isHandle);

private:
    void Enter(Player& player);
    void Leave(Player& player);
    Player* FindPlayer(uint32_t netId) const;
    bool IsHere(const Player* player) const;
    void Refuse(Connection& sender, uint32_t playerNetId);

    void CmdRequestEnter(Connection& sender, uint32_t playerNetId, double requestTime);
    void CmdRequestExit(Connection& sender, uint32_t playerNetId);
    void RpcPlayerEntered(uint32_t playerNetId);
    void RpcPlayerExited(uint32_t playerNetId);
    void TargetRejectEnter(Connection&, uint32_t playerNetId);
    void OnOccupantChanged(uint32_t before, uint32_t now);

    Ref<GameObject> seatPoint, cameraPoint, exitPoint;
    Ref<GameObject> handle; // what players hold it by; null: the station itself
    float lookAngleLimit = 10, lookSensitivityMultiplier = 0.3f;
    float screenLens = 1; // the part of the default lens's view that remains when looking at a screen
    AllowedHeldItems allowedHeldItems = AllowedHeldItems::None;
    float rangeOverride = 0, bodyRotationWeight = 1;
    std::string prompt = "Prompt_Sit"; // the action's name, as a text's key
    float stationLookBodyWeight = 0.3f, stationLookHeadWeight = 0.6f, stationLookEyesWeight = 0.2f,
          stationLookClampWeight = 0.5f;

    Sync<uint32_t> _occupantNetId{this, &InteractionStation::OnOccupantChanged};
    double _occupantRequestTime = 0; // on the server
    bool _pendingLocalEntry = false; // this peer's player is in, waiting for the server
    uint32_t _leavingNetId = 0;      // this peer's player, who has left, until the server confirms it
};

class Chair : public InteractionStation {
    COMPONENT(Chair, InteractionStation);

public:
    bool IsSitting() const override { return true; }
    float BodyRotationWeight() const override { return 0; }
    void UpdateStation(Player&, const StationInput& input, float deltaTime) override;

private:
    std::string moveTip; // for players who try to drive from there
};
