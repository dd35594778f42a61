/*
 * Takes the owner through a trip: Begin leaves a limp copy of the body behind, Wake returns the
 * player to it when the effect ends, and Release breaks off when the player falls asleep. The
 * detached flag stays set until Wake is through, so no second trip can begin halfway.
 */
#include "game/player/pills/PlayerAcidTrip.h"

#include "engine/objects/GameObject.h"
#include "game/notices/EyelidUI.h"
#include "game/player/Player.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/ragdoll/NetworkRagdollSync.h"
#include "game/player/ragdoll/RagdollCorpseClone.h"

COMPONENT_CLASS(PlayerAcidTrip) { FIELDS(eyesClosedHold, wakeSettleDelay); }

void PlayerAcidTrip::Awake() {
    _player = gameObject.Get<Player>();
    _corpse = gameObject.Get<RagdollCorpseClone>();
}

void PlayerAcidTrip::Update() {
    if (!_player->IsOwner()) return;
    if (_player->IsAsleep()) return Release();
    bool acts = _player->IsOutOfBody();
    // A player who is limp already starts the trip later, in the first frame on their feet.
    if (acts && !_detached && !_player->IsRagdolled()) Begin();
    if (!acts && _detached && !_waking.IsRunning()) _waking = StartRoutine(Wake());
}

void PlayerAcidTrip::Begin() {
    _detached = true;
    _player->RequestExitStation();
    _player->GetItemHolder()->Drop();
    PlayerCharacter& soul = *_player->GetCharacter();
    _corpse->Build(soul.GetVelocity());
    gameObject.Get<NetworkRagdollSync>()->NotifyGoRagdoll();
    soul.SetCapsuleLayer("Soul");
}

void PlayerAcidTrip::ReturnToBody() {
    _corpse->Clear();
    _player->GetCharacter()->SetCapsuleLayer("");
}

Routine PlayerAcidTrip::Wake() {
    _player->GoRagdollLocal();
    EyelidUI* eyelids = EyelidUI::Instance();
    if (eyelids) eyelids->Close();
    co_await Seconds{double(eyesClosedHold)};
    // The player takes over the pose of the copy, so this has to come before ReturnToBody clears
    // it.
    _corpse->ApplyPoseToSource();
    ReturnToBody();
    co_await Seconds{double(wakeSettleDelay)};
    _player->ApplyRecovery();
    if (EyelidUI* lids = EyelidUI::Instance()) lids->Open();
    _detached = false;
}

// Sleep ends it at once, wherever the player is.
void PlayerAcidTrip::Release() {
    // Update calls this in each frame of sleep, but only the first call after a trip does
    // anything.
    if (!std::exchange(_detached, false)) return;
    _waking.Stop();
    ReturnToBody();
    if (!_player->IsRagdolled()) gameObject.Get<NetworkRagdollSync>()->NotifyRecover();
}

void PlayerAcidTrip::OnDestroy() {
    // The eyelids don't belong to this object and would stay closed if it vanished while waking.
    EyelidUI* eyelids = EyelidUI::Instance();
    if (_waking.IsRunning() && eyelids) eyelids->Open();
}
