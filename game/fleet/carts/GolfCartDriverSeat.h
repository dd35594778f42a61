// A cart's driver's seat. Its occupant's peer sends the wheel's and the pedals' positions to the server whenever they
// change. Keys turn the wheel bit by bit, a stick sets its angle directly. Jumping sounds the horn.
#pragma once

#include "game/player/InteractionStation.h"

class GolfCart;

class GolfCartDriverSeat : public InteractionStation {
    COMPONENT(GolfCartDriverSeat, InteractionStation);

public:
    bool IsSitting() const override { return true; }
    float BodyRotationWeight() const override { return 0; }
    void AddPrompts(std::vector<std::string>& prompts) const override;
    void UpdateStation(Player& player, const StationInput& input, float deltaTime) override;
    std::optional<Pose> GetLeftHandTarget() const override;
    std::optional<Pose> GetRightHandTarget() const override;

protected:
    void Awake() override;
    void Update() override;
    void OnPlayerExit(Player& player) override;
    void OnServerOccupantReleased() override;

private:
    void CmdSetDriveInput(Connection& sender, Vector2 input, bool absoluteSteer);
    void CmdSetHorn(Connection& sender, bool held);
    void TurnSteeringWheel();
    void LookIntoCurve();

    // Set in content
    Ref<GolfCart> cart;
    Ref<GameObject> steeringWheelVisual;
    Vector3 steeringWheelLocalAxis{0, 0, 1};
    float steeringWheelMaxRotation = 90; // degrees
    bool invertSteeringWheelDirection = false;
    Ref<GameObject> leftHandGrip, rightHandGrip, rightHandHornGrip;
    float hornHandBlendSpeed = 12; // 1/s
    float lookIntoCurve = 0.8f;    // of the wheels' angle: the view follows the cart with a slight delay

    Quaternion _steeringWheelRestRotation;
    float _hornBlend = 0; // of the right hand: 0 on the wheel, 1 on the horn

    // On the driver's peer
    Vector2 _lastSentInput;
    bool _lastSentAbsolute = false, _lastSentHorn = false;
    bool _hornArmed = false; // a jump held while getting in doesn't count
};
