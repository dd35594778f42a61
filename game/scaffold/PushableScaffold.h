// A rolling tower that moves around the egg. One player at a time takes hold of it and pushes it forwards or
// backwards; towers in its way are pushed along, anything else stops it. Loose things on it ride along, and so do
// players standing there.
//
// Its object is on the axis that it turns around, and stays there; a child with a Mover is what moves.
//
//     PushableScaffold.cpp        the station, and how it moves
//     PushableScaffold_Push.cpp   what is in its way
//     PushableScaffold_Cargo.cpp  what rides along
#pragma once

#include "engine/math/Shapes.h"
#include "engine/objects/Listed.h"
#include "engine/physics/character/MoverController.h"
#include "game/audio/SoundFX.h"
#include "game/player/InteractionStation.h"
#include "game/player/ReportPace.h"

#include <vector>

class BoxCollider;
class Collider;
class Mover;
class ScaffoldDeploy;

struct PushableScaffoldSaveData {
    std::string scaffoldId;
    float angle = 0; // degrees
    RECORD(PushableScaffoldSaveData);
};

class PushableScaffold : public InteractionStation, public MoverController, public Listed<PushableScaffold> {
    COMPONENT(PushableScaffold, InteractionStation);

public:
    static PushableScaffold* Find(uint32_t netId);

    const std::string& ScaffoldId() const { return scaffoldId; }
    const Mover& Body() const { return *_mover; }
    bool IsReady() const; // neither stowed nor on its way
    float SyncedAngle() const { return syncedAngle; }

    uint32_t CarryLayerMask() const { return _carryLayerMask; } // of what can be on it
    bool CarryBoxOverlaps(const Bounds& bounds) const;

    // On the server.
    float ServerStow(); // releases it, and returns its angle
    PushableScaffoldSaveData GetSaveData() const { return {scaffoldId, syncedAngle}; }
    void ServerApplySaveData(const PushableScaffoldSaveData& data);

    bool AllowFootIK() const override { return true; }
    void AddPrompts(std::vector<std::string>& prompts) const override;
    void UpdateStation(Player& player, const StationInput& input, float deltaTime) override;
    std::optional<Pose> GetLeftHandTarget() const override;
    std::optional<Pose> GetRightHandTarget() const override;

    void UpdateMovement(Vector3& goalPosition, Quaternion& goalRotation, float deltaTime) override;

protected:
    void Awake() override;
    void Start() override;
    void Update() override;
    void OnClientStart() override;
    void OnDestroy() override;
    bool OnCanEnter(Player&) override { return IsReady(); }
    Tips::Tip WhyNot() const override;
    void OnPlayerExit(Player& player) override;
    void OnServerOccupantReleased() override { _serverPushInput = 0; }

private:
    void CmdSetPushInput(Connection& sender, float push);
    void RpcSnapToAngle(float angle);
    void OnSyncedAngleChanged(float before, float now);
    void SnapToAngle(float angle);
    Vector3 Pivot() const;
    Quaternion RotationAt(float angle) const;
    void UpdatePushLoop();
    void RefreshFlightVolume();

    enum class Way { Free, Tower, Blocked };
    Way ServerProbe(bool forwards, PushableScaffold*& tower) const;
    void ServerPush(float degrees);

    // The whole tower's motion in one physics step.
    struct Motion {
        Vector3 from, to;
        Quaternion turn;
        bool IsStill() const {
            return Distance(from, to) < 1e-5f && Vector3{turn.x, turn.y, turn.z}.Length() < 1e-6f;
        }
        Vector3 WayOf(Vector3 point) const { return to + turn * (point - from) - point; }
        Vector3 Back(Vector3 point) const { return from + turn.Inverse() * (point - to); }
    };
    void CarryLooseItems(Vector3 goalPosition, Quaternion goalRotation, float deltaTime);

    // Set in the scene.
    std::string scaffoldId;
    Ref<ScaffoldDeploy> deploy;
    std::string terminalId; // of the terminal whose work order unlocks it
    float pushSpeed = 30;   // degrees per second
    Vector3 rotationAxis{0, 1, 0};
    float angleSmoothTime = 0.12f; // seconds; hosts with few frames turn it in jerks
    Ref<GameObject> leftHandTarget, rightHandTarget;
    Sound pushLoopSound;
    Ref<GameObject> pushLoopEmitPoint;
    float pushLoopMaxVolume = 1, pushLoopFadeSpeed = 4, pushLoopMotionGrace = 0.2f;
    Ref<GameObject> frontProbe, backProbe;
    float probeDistance = 0.5f, probeRadius = 0.9f;
    std::vector<std::string> blockerLayers; // that stop it; if empty, all do
    Ref<BoxCollider> carryBoundsBox;

    Sync<float> syncedAngle{this, 0, &PushableScaffold::OnSyncedAngleChanged};

    Ref<Mover> _mover;
    Vector3 _anchorPosition; // where it is when it isn't stowed
    Quaternion _baseRotation;
    float _currentAngle = 0, _turnSpeed = 0; // as shown here
    ReportPace _reports;
    float _serverPushInput = 0;
    double _pushedAt = 0; // real time of the pusher's last message
    Motion _motion;       // in the last step
    uint32_t _blockerMask = 0, _carryLayerMask = 0;
    std::optional<Bounds> _placeInFlightVolume;
    double _nextRefresh = 0;
    double _lastMotionTime = -1e9, _suppressMotionUntil = 0; // real time
    SoundHandle _pushLoop;
    float _pushLoopVolume = 0;
};
