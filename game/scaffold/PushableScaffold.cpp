#include "game/scaffold/PushableScaffold.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/character/Mover.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/flight/FlightVolume.h"
#include "game/input/InputPromptHelper.h"
#include "game/player/Player.h"
#include "game/scaffold/ScaffoldDeploy.h"

DESCRIBE_RECORD(PushableScaffoldSaveData, scaffoldId, angle)
COMPONENT_CLASS(PushableScaffold) {
    FIELDS(scaffoldId, deploy, terminalId, pushSpeed, rotationAxis, angleSmoothTime, leftHandTarget,
           rightHandTarget, pushLoopSound, pushLoopEmitPoint, pushLoopMaxVolume, pushLoopFadeSpeed,
           pushLoopMotionGrace, frontProbe, backProbe, probeDistance, probeRadius, blockerLayers,
           carryBoundsBox, syncedAngle);
    COMMAND(CmdSetPushInput, AnyClient);
    RPC(RpcSnapToAngle);
}

static constexpr double LoadMotionSuppression = 0.5; // seconds during which a jump doesn't count as a push
static constexpr double LongestSilence = 1;          // seconds; a dead connection must not keep pushing

PushableScaffold* PushableScaffold::Find(uint32_t netId) {
    auto found = std::ranges::find(*s_all, netId, &PushableScaffold::NetId);
    return found == s_all->end() ? nullptr : *found;
}

void PushableScaffold::Awake() {
    Super::Awake();
    _baseRotation = transform.Rotation();
    _anchorPosition = transform.Position();
    _mover = gameObject.GetInChildren<Mover>(true);
    _mover->controller = this;
    _blockerMask = blockerLayers.empty() ? Layers::All : Layers::Mask(blockerLayers);
    if (carryBoundsBox) carryBoundsBox->SetEnabled(false); // only its shape is used
    s_all->push_back(this);

    if (!carryBoundsBox) LogError("[PushableScaffold] '{}' has no Carry Bounds Box", gameObject.name);
    if (!deploy && gameObject.Get<ScaffoldDeploy>())
        LogError("[PushableScaffold] '{}' has a ScaffoldDeploy but its Deploy field is empty",
                 gameObject.name);
}

void PushableScaffold::OnDestroy() {
    std::erase(*s_all, this);
    _pushLoop.Stop();
}

void PushableScaffold::Start() {
    for (const Collider* collider : gameObject.GetAllInChildren<Collider>(true))
        if (!collider->IsTrigger() && collider != carryBoundsBox.Get())
            _carryLayerMask |= 1u << collider->gameObject.Layer();
    if (_carryLayerMask == 0)
        LogError("[PushableScaffold] '{}' has no non-trigger colliders", gameObject.name);
    if (deploy) _mover->Place(Pivot(), RotationAt(_currentAngle));
}

void PushableScaffold::OnClientStart() {
    _currentAngle = syncedAngle;
    _mover->Place(Pivot(), RotationAt(_currentAngle));
}

bool PushableScaffold::IsReady() const { return !deploy || deploy->IsReady(); }
Tips::Tip PushableScaffold::WhyNot() const {
    if (!deploy || deploy->IsOpen()) return Super::WhyNot();
    return {"Tip_TowerLocked", std::to_string(DailyTaskManager::OrdersUntil(terminalId))};
}

Vector3 PushableScaffold::Pivot() const {
    return deploy ? deploy->PivotPosition(_anchorPosition) : _anchorPosition;
}
Quaternion PushableScaffold::RotationAt(float angle) const {
    return Quaternion::AngleAxis(angle, rotationAxis) * _baseRotation;
}

// The pusher

void PushableScaffold::AddPrompts(std::vector<std::string>& prompts) const {
    Player* player = Player::Local();
    if (!player || !player->GameplayInput()) return;
    std::string keys = InputPromptHelper::GetPartsGlyph(player->GameplayInput()->Move, "up", "down");
    prompts.push_back(InputPromptHelper::Prompt(std::span(&keys, 1), "Prompt_Push"));
}

void PushableScaffold::UpdateStation(Player&, const StationInput& input, float) {
    if (_reports.IsDue()) Send<&PushableScaffold::CmdSetPushInput>(Clamp(input.move.y, -1.0f, 1.0f));
}

void PushableScaffold::CmdSetPushInput(Connection& sender, float push) {
    const Player* occupant = Occupant();
    if (!occupant || occupant->Owner() != &sender) return;
    _serverPushInput = Clamp(push, -1.0f, 1.0f);
    _pushedAt = Time::Unscaled();
}

void PushableScaffold::OnPlayerExit(Player&) {
    if (IsServer()) OnServerOccupantReleased();
}

std::optional<InteractionStation::Pose> PushableScaffold::GetLeftHandTarget() const {
    return PoseOf(leftHandTarget, true);
}
std::optional<InteractionStation::Pose> PushableScaffold::GetRightHandTarget() const {
    return PoseOf(rightHandTarget, true);
}

// Movement

void PushableScaffold::UpdateMovement(Vector3& goalPosition, Quaternion& goalRotation, float deltaTime) {
    if (IsServer() && OccupantNetId() != 0) {
        if (!IsReady())
            ForceExit();
        else if (Abs(_serverPushInput) > 0.001f && Time::Unscaled() - _pushedAt < LongestSilence)
            ServerPush(_serverPushInput * pushSpeed * deltaTime);
    }
    if (deploy && deploy->IsStowing())
        _currentAngle = deploy->StowAngle(), _turnSpeed = 0;
    else
        _currentAngle = SmoothDampAngle(_currentAngle, syncedAngle, _turnSpeed, angleSmoothTime, deltaTime);
    goalPosition = Pivot();
    goalRotation = RotationAt(_currentAngle);
    if (deltaTime > 0) CarryLooseItems(goalPosition, goalRotation, deltaTime);
}

void PushableScaffold::SnapToAngle(float angle) {
    _currentAngle = angle, _turnSpeed = 0;
    _mover->Place(Pivot(), RotationAt(angle));
    _suppressMotionUntil = Time::Unscaled() + LoadMotionSuppression;
}

float PushableScaffold::ServerStow() {
    SERVER_ONLY(0);
    float angle = syncedAngle;
    _serverPushInput = 0;
    syncedAngle = 0;
    return angle;
}

void PushableScaffold::ServerApplySaveData(const PushableScaffoldSaveData& data) {
    SERVER_ONLY();
    if (!IsFinite(data.angle)) return;
    SnapToAngle(data.angle);
    syncedAngle = data.angle;
    _serverPushInput = 0;
    Send<&PushableScaffold::RpcSnapToAngle>(data.angle);
}

void PushableScaffold::RpcSnapToAngle(float angle) {
    if (!IsServer()) SnapToAngle(angle);
}

// Sounds

void PushableScaffold::OnSyncedAngleChanged(float before, float now) {
    if (Time::Unscaled() >= _suppressMotionUntil && !Approximately(before, now))
        _lastMotionTime = Time::Unscaled();
}

void PushableScaffold::Update() {
    Super::Update();
    UpdatePushLoop();
    if (IsServer()) RefreshFlightVolume();
}

// Drones fly around it, wherever it is now.
void PushableScaffold::RefreshFlightVolume() {
    FlightVolume* air = FlightVolume::Instance();
    if (!air || Time::Now() < _nextRefresh) return;
    constexpr double interval = 1;
    _nextRefresh = Time::Now() + interval;
    std::optional<Bounds> place;
    for (const Collider* collider : gameObject.GetAllInChildren<Collider>()) {
        if (collider->IsTrigger() || collider == carryBoundsBox.Get()) continue;
        if (!place) place = collider->GetBounds();
        place->Encapsulate(collider->GetBounds());
    }
    constexpr float least = 0.05f; // metres
    if (!place || (_placeInFlightVolume && Distance(place->min, _placeInFlightVolume->min) < least &&
                   Distance(place->max, _placeInFlightVolume->max) < least))
        return;
    if (_placeInFlightVolume) air->Rebuild(*_placeInFlightVolume);
    air->Rebuild(*place);
    _placeInFlightVolume = place;
}

void PushableScaffold::UpdatePushLoop() {
    bool moves =
        Time::Unscaled() - _lastMotionTime < double(pushLoopMotionGrace) || (deploy && deploy->IsSliding());
    _pushLoopVolume = MoveTowards(_pushLoopVolume, moves ? pushLoopMaxVolume : 0,
                                  pushLoopFadeSpeed * Time::UnscaledDelta());
    if (_pushLoopVolume <= 0.001f) {
        _pushLoop.Stop();
        _pushLoop = {};
        return;
    }
    if (!_pushLoop.IsPlaying())
        _pushLoop = SoundFX::PlayLoopAttached(pushLoopSound,
                                              pushLoopEmitPoint ? pushLoopEmitPoint->transform : transform);
    _pushLoop.SetVolume(_pushLoopVolume);
}
