#include "game/deposits/FreedDeposit.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Rigidbody.h"
#include "game/deposits/DepositField.h"
#include "game/effects/HitEffectsManager.h"
#include "game/effects/JiggleWobble.h"
#include "game/player/items/ClientHands.h"
#include "game/save/SaveManager.h"
#include "game/terrain/DepositCarveShape.h"
#include "game/terrain/EggTerrain.h"

DESCRIBE_ENUM(FreedDeposit::Phase, Dormant, FreedStatic, FreedPhysics)
COMPONENT_CLASS(FreedDeposit) {
    FIELDS(infoAnchor, freedEffect, freedSound);
    COMMAND(CmdWobble, AnyClient);
    RPC(RpcWobble);
}

DepositField* FreedDeposit::Field() const { return DepositId < 0 ? nullptr : DepositField::Owner(DepositId); }

void FreedDeposit::GetDepositShape(int, std::vector<CarvePrimitive>& into) const {
    if (auto* shape = gameObject.Get<DepositCarveShape>())
        into.insert(into.end(), shape->primitives.begin(), shape->primitives.end());
}

float FreedDeposit::CarvePadding() const {
    auto* shape = gameObject.Get<DepositCarveShape>();
    return shape ? shape->padding : 0;
}

// Phases

void FreedDeposit::Awake() {
    Super::Awake();
    _jiggle = gameObject.GetInChildren<JiggleWobble>(true);
    ApplyPhase();
}

void FreedDeposit::OnServerStart() {
    Super::OnServerStart();
    ApplyPhase();
}

void FreedDeposit::OnClientStart() {
    if (IsServer()) return;
    ApplyRestoredScale();
    OnPhaseChanged(_phase, _phase);
}

void FreedDeposit::ApplyPhase() {
    if (itemRigidbody && !holder) itemRigidbody->SetKinematic(HeldInPlace());
    bool isLoose = !IsDormant() || _grabbable;
    PickupLocked = !isLoose || !CanBeCarried();
}

void FreedDeposit::OnPhaseChanged(Phase before, Phase now) {
    ApplyPhase();
    if (before == Phase::Dormant && now != before && !SaveManager::LoadInProgress()) {
        SoundFX::PlayAt(freedSound, transform.Position());
        if (HitEffectsManager* effects = HitEffectsManager::Instance())
            effects->Play(freedEffect.Get(), transform.Position(), Vector3::Up());
    }
    if (IsServer() || now == Phase::Dormant) return;
    if (DepositField* field = Field()) field->OnDepositFreedClient(DepositId);
}

void FreedDeposit::SetPhase(Phase phase) {
    _phase = phase;
    ApplyPhase();
}

void FreedDeposit::ApplyRestoredScale() {
    constexpr float Largest = 20; // a host can send anything, and giants would touch the whole world
    float size = _restoredScale->Length();
    if (size >= 1e-5f && size < Largest) transform.SetLocalScale(_restoredScale);
}

void FreedDeposit::SetData(int depositId, Vector3 outward, int units, ResourceType resource) {
    SERVER_ONLY();
    DepositId = depositId;
    _outward = outward;
    Units = units;
    Resource = resource;
    SetPhase(Phase::Dormant);
}

void FreedDeposit::Activate(float force) {
    SERVER_ONLY();
    StartRoutine(FallOut(force));
    StopManagerChecks();
    ServerOnFreed(_outward, force);
}

// It takes a few frames until the hole is open. A body that moves earlier would be pushed into the flesh.
Routine FreedDeposit::FallOut(float force) {
    constexpr double Longest = 1;
    auto* flesh = holder ? nullptr : GameObject::Find<EggTerrain>();
    const double until = Time::Now() + Longest;
    _awaitsHole = flesh && flesh->MeshesSettling();
    SetPhase(Phase::FreedPhysics);
    if (_awaitsHole) co_await Until{[&] { return !flesh->MeshesSettling() || Time::Now() > until; }};
    _awaitsHole = false;
    ApplyPhase();
    if (itemRigidbody && !holder) itemRigidbody->SetVelocity(_outward * force);
}

void FreedDeposit::ActivateStatic() {
    SERVER_ONLY();
    SetPhase(Phase::FreedStatic);
    StopManagerChecks();
    ServerOnFreed(_outward, 0);
}

void FreedDeposit::StopManagerChecks() {
    if (DepositField* field = Field()) field->OnDepositCollected(DepositId);
}

void FreedDeposit::ServerSetGrabbable(bool grabbable) {
    SERVER_ONLY();
    _grabbable = grabbable && CanGrabWhileEmbedded() && CanBeCarried();
    ApplyPhase();
}

// Pulling it out of the wall frees it; its field opens the hole.
void FreedDeposit::OnPickUp() {
    Super::OnPickUp();
    if (!IsServer() || _phase == Phase::FreedPhysics) return;
    if (!IsDormant()) return SetPhase(Phase::FreedPhysics);
    _grabbable = false;
    DepositField* field = Field();
    if (!field || !field->ServerFreeForGrab(DepositId)) Activate(0);
}

FreedDeposit* FreedDeposit::ServerSpawnLoose(const TerrainDepositType* type, Vector3 position,
                                             Quaternion rotation, Vector3 outward, float force,
                                             float unitsScale) {
    SERVER_ONLY(nullptr);
    if (!type || !type->freedDepositPrefab) {
        LogError("[FreedDeposit] type '{}' has no freedDepositPrefab", type ? type->name : "null");
        return nullptr;
    }
    auto* deposit = Instantiate(type->freedDepositPrefab->gameObject, position, rotation).Get<FreedDeposit>();
    deposit->SetData(-1, outward, type->UnitsAt(unitsScale), type->resourceType);
    NetworkServer::Spawn(deposit->gameObject);
    deposit->Activate(force);
    return deposit;
}

// Strikes

void FreedDeposit::RequestWobble(Vector3 worldHitDirection, Vector3 worldHitPoint, SwingToolKind tool) {
    if (!_jiggle && !WantsStrikeEvents()) return;
    if (IsServer())
        ServerStrike({worldHitDirection, worldHitPoint, tool, NetworkServer::OwnClient()});
    else
        Send<&FreedDeposit::CmdWobble>(worldHitDirection, worldHitPoint, int(tool));
}

void FreedDeposit::CmdWobble(Connection& sender, Vector3 worldHitDirection, Vector3 worldHitPoint, int tool) {
    Strike strike{worldHitDirection, worldHitPoint, SwingToolKind(tool), &sender};
    if (ClientHands::Strike(sender, {strike.tool}, transform.Position()) &&
        ClientHands::Reach(sender, strike.point))
        ServerStrike(strike);
}

void FreedDeposit::ServerStrike(const Strike& strike) {
    if (WantsStrikeEvents() && !SaveManager::LoadInProgress()) ServerOnStruck(strike);
    Send<&FreedDeposit::RpcWobble>(strike.direction);
}

void FreedDeposit::RpcWobble(Vector3 worldHitDirection) {
    if (_jiggle) _jiggle->Impulse(worldHitDirection, 1);
}
