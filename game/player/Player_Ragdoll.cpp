// A player who goes limp, falls, and gets up again on the spot. The owner's peer decides; NetworkRagdollSync shows it
// to the others.
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTransform.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/notices/EyelidUI.h"
#include "game/notices/HudWaypoints.h"
#include "game/player/Player.h"
#include "game/player/body/PlayerCharacterModel.h"
#include "game/player/camera/PlayerCamera.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/ItemPickupWaypoint.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/pills/PlayerPillEffects.h"
#include "game/player/ragdoll/NetworkRagdollSync.h"
#include "game/player/ragdoll/RagdollStateController.h"

namespace {
constexpr double FallRagdollMaxDuration = 15; // how many seconds a body waits for the ground
constexpr double FallRagdollRecoveryGrace = 3;
constexpr float HipsHeight = 0.95f;
constexpr float TentacleBlinkClose = 0.12f, TentacleBlinkOpen = 0.35f; // seconds
}

bool Player::IsRagdolled() const {
    return _ragdoll && (_ragdoll->IsRagdolled() || _ragdoll->IsBlendingFromRagdoll());
}

void Player::LetGo(bool keepsThings) {
    RequestExitStation();
    if (!_itemHolder) return;
    if (HeldItem* held = _itemHolder->CurrentItem()) StartRoutine(LeadToLost(held, 180));
    _itemHolder->Drop();
    if (!keepsThings) _itemHolder->DropStationItem();
}

void Player::ServerLeadToLost(const HeldItem& item) {
    SERVER_ONLY();
    if (Owner()) Send<&Player::TargetLeadToLost>(*Owner(), item.NetId());
}

// Players who have their own tools don't need those that are provided for newcomers.
void Player::TargetLeadToLost(Connection&, uint32_t itemNetId) {
    const NetworkIdentity* item = NetworkClient::Find(itemNetId);
    if (!item) return;
    for (ItemPickupWaypoint* way : GameObject::FindAll<ItemPickupWaypoint>()) way->Cancel();
    StartRoutine(LeadToLost(item->gameObject.Get<HeldItem>(), 600)); // it could be far away
}

// A blow throws players far from what they were holding. It is marked until somebody has it.
Routine Player::LeadToLost(Ref<HeldItem> item, float seconds) {
    constexpr float AtHand = 0.1f;
    std::string mark = ItemPickupWaypoint::MarkOfLost(*item);
    auto isLost = [&] { return item && item->IsFree() && !item->IsUrgent(); };
    co_await NextFrame{};
    co_await Until{[&] { return !IsRagdolled(); }};
    if (!isLost()) co_return;
    HudWaypoints::Show(mark, item->transform,
                       {.labelKey = item->itemNameKey, .arriveRadius = AtHand, .clearAfterSeconds = seconds});
    co_await Until{[&] { return !isLost() || !HudWaypoints::IsShowing(mark); }};
    HudWaypoints::Clear(mark);
}

void Player::GoRagdollLocal(bool fromRest, bool keepsThings) {
    _fall.Stop();
    _recovery.Stop();
    LetGo(keepsThings);
    _waitingForRecovery = false;
    PlayerCharacterModel* model = _character->GetModel();
    model->UnlockRotation();
    _character->UnlockRotation();
    _ragdoll->GoRagdoll(fromRest);
    _character->SetRagdoll();
    _ragdollSync->NotifyGoRagdoll();
    _camera->SetTorsoConstraint(model->transform.EulerAngles().y);
    _camera->SetRagdollLock(model->GetHeadBone());
}

void Player::ApplyRecovery() {
    if (!_ragdoll->IsRagdolled()) return;
    Quaternion view = _camera->transform.Rotation();
    _ragdoll->ForceRecover(); // turns the player at once, while the body only begins to get up
    _camera->transform.SetRotation(view);
    _character->ClearRagdoll();
    _character->LockRotation();
    _camera->SetTorsoConstraint({});
    _character->GetModel()->SetLowerBodyYaw(_ragdoll->RecoveryYaw());
    _ragdollSync->NotifyRecover();
    _waitingForRecovery = true;
}

// Gives the view back once the body is standing.
void Player::FinishRecovery() {
    if (!_waitingForRecovery) return;
    _camera->SetRagdollRecovering(_ragdoll->RecoveryYaw(), _ragdoll->RecoveryProgress());
    if (_ragdoll->IsBlendingFromRagdoll()) return;
    _waitingForRecovery = false;
    _camera->ClearRagdollLock();
    _character->UnlockRotation();
    _character->GetModel()->UnlockRotation();
}

Routine Player::RecoverAfterDelay(float delay) {
    co_await Seconds{double(delay)};
    ApplyRecovery();
}

// Falls

void Player::CheckFall() {
    const CharacterState& state = _character->GetState();
    bool falls = !_character->FlyMode() && Time::Now() >= _fallSuppressedUntil && !IsRagdolled() &&
                 !_pillEffects->SuppressFallRagdoll() &&
                 (state.stance == Stance::Stand || state.stance == Stance::Crouch) && !state.grounded &&
                 state.velocity.y < -fallRagdollMinFallSpeed;
    _fallingTimer = falls ? _fallingTimer + Time::Delta() : 0;
    if (_fallingTimer >= fallRagdollTime) FallOver();
}

void Player::FallOver() {
    if (!_initialized || IsRagdolled()) return;
    _fallingTimer = 0;
    GoRagdollLocal();
    // Head over heels, as nobody falls like a post.
    if (const Transform* head = _ragdoll->Head())
        _ragdoll->ApplyImpulseAtPoint(transform.Forward() * 20, head->Position());
    _fall = StartRoutine(LieAfterFall());
}

Routine Player::LieAfterFall() {
    double start = Time::Now();
    while (Time::Now() - start < FallRagdollMaxDuration && !_ragdoll->HasRagdollHitGround())
        co_await NextFrame{};
    co_await Seconds{double(fallRagdollGroundTime)};
    ApplyRecovery();
}

static PeerLocal<Event<const Connection*>> s_fell;
Event<const Connection*>& Player::ServerFell() { return *s_fell; }

void Player::ServerRagdoll(float duration, Vector3 impulse, Vector3 impulseWorldPoint) {
    SERVER_ONLY();
    if (duration <= 0 || _isAsleepServer || !Owner()) return;
    Send<&Player::TargetRagdoll>(*Owner(), duration, impulse, impulseWorldPoint);
    ServerFell().Raise(Owner());
}

void Player::TargetRagdoll(Connection&, float duration, Vector3 impulse, Vector3 impulseWorldPoint) {
    if (!_initialized || _isAsleepServer) return;
    GoRagdollLocal();
    _ragdoll->ApplyImpulseAtPoint(impulse, impulseWorldPoint);
    _recovery = StartRoutine(RecoverAfterDelay(duration));
}

// Held by a creature

void Player::BeginTentacleHold(GameObject& captorTip, bool passThroughWorld) {
    if (!_initialized) return;
    GoRagdollLocal();
    _ragdoll->BeginHold(captorTip, passThroughWorld);
}

bool Player::RetargetTentacleHold(GameObject& captorTip) { return _ragdoll->RetargetHold(captorTip); }

void Player::TentacleBlindAfter(float delay) {
    _blinding.Stop();
    _blinding = StartRoutine(Blind(delay));
}

Routine Player::Blind(float delay) {
    if (delay > 0) co_await Seconds{double(delay)};
    if (EyelidUI* eyelids = EyelidUI::Instance()) eyelids->Close(TentacleBlinkClose);
}

void Player::EndTentacleHold(Vector3 velocity, float recoverDelay) {
    _blinding.Stop();
    EyelidUI* eyelids = EyelidUI::Instance();
    if (eyelids && !_isAsleepServer) eyelids->Open(TentacleBlinkOpen);
    _ragdoll->EndHold();
    _ragdoll->LaunchRagdoll(velocity, 0.6f * velocity.Length());
    _recovery.Stop();
    if (!_isAsleepServer) _recovery = StartRoutine(RecoverAfterDelay(Max(recoverDelay, 0)));
}

// Teleporting

void Player::ServerTeleport(Vector3 position, Quaternion rotation) {
    SERVER_ONLY();
    // The others' copies of the body jump too, instead of flying there.
    if (auto* pose = gameObject.Get<NetworkTransform>()) pose->Teleport(position, rotation);
    if (Owner()) Send<&Player::TargetTeleport>(*Owner(), position, rotation);
}

void Player::ServerPlace(const std::vector<Player*>& players, const std::vector<Ref<GameObject>>& places) {
    for (size_t i = 0; i < std::min(players.size(), places.size()); ++i)
        players[i]->ServerTeleport(places[i]->transform.Position(), places[i]->transform.Rotation());
}

void Player::TargetTeleport(Connection&, Vector3 position, Quaternion rotation) {
    if (_character) PlaceLocal(position, rotation);
}

// A limp body moves along, and stays limp.
void Player::PlaceLocal(Vector3 position, Quaternion rotation) {
    _gasFall.reset();
    RequestExitStation();
    _character->SetPositionAndRotation(position, rotation, true);
    if (_camera) _camera->SetEulerAngles({0, rotation.EulerAngles().y, 0}); // the body follows the view
    if (_ragdoll) _ragdoll->MoveRagdoll(position + Vector3(0, HipsHeight, 0));
    Placed.Raise();
}

void Player::ServerRecoverTo(Vector3 position, Quaternion rotation) {
    SERVER_ONLY();
    if (auto* pose = gameObject.Get<NetworkTransform>()) pose->Teleport(position, rotation);
    if (Owner()) Send<&Player::TargetRecoverTo>(*Owner(), position, rotation);
}

void Player::TargetRecoverTo(Connection&, Vector3 position, Quaternion rotation) {
    if (!_initialized) return;
    _fall.Stop();
    _recovery.Stop();
    if (!_isAsleepServer) ApplyRecovery();
    PlaceLocal(position, rotation);
    _fallingTimer = 0;
    _fallSuppressedUntil = Time::Now() + FallRagdollRecoveryGrace;
}
