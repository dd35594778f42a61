#include "game/player/items/PlayerItemHolder.h"

#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "game/audio/SoundFX.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/body/PlayerHandIK.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PickupDiag.h"
#include "game/player/items/ThrownAttach.h"
#include "game/player/motor/PlayerCharacter.h"

COMPONENT_CLASS(PlayerItemHolder) {
    FIELDS(handIK, motorTransform, modelTransform, networkSync, playerCharacter, holdHeight, holdForward,
           wallCheckOriginHeight, crouchOffset, crouchBlendTime, interactRange, dropTossSpeed, upwardBias,
           throwChargeTime, throwMaxSpeed, tapMaxDuration, throwUpwardArc, dropSound, dropPitchRange,
           dropVolumeRange, scrollSettleSeconds, pickupBlendSpeed, reachFraction);
}

void PlayerItemHolder::SetPlayer(Player& player) { _player = player; }

// Every frame

void PlayerItemHolder::UpdateHolder(Quaternion cameraRotation, Vector3 cameraPosition, const Input& given) {
    Input input = given;
    _aim.rotation = cameraRotation;
    _aim.origin = cameraPosition;
    TakeUses(input);
    if (!_currentItem && (input.usePressed || input.secondaryUsePressed || input.drop))
        _vainKeyTime = Time::Now();

    UpdateHotbarInput(input);
    _scroll = input.scroll;
    UpdateThrowCharge(input);
    if (input.interact) {
        AimTarget target = _aim.FindPressed();
        if (!target.IsOfUse()) {
            _vainKeyTime = Time::Now();
            PickupDiag::CheckRefusedBucket(*this, target.thing.Get());
            _aim.ExplainRefusal(target);
        }
        Perform(target);
    }
    DispatchItemUse();
    DriveHeldItem();
    UpdateInteractionHand();
}

void PlayerItemHolder::UpdateHolderRemote(Quaternion cameraRotation) {
    _aim.rotation = cameraRotation;
    DriveHeldItem();
    ShowEffort();
    UpdateInteractionHand();
}

void PlayerItemHolder::UpdateSeated(Quaternion cameraRotation, Vector3 cameraPosition, const Input& input) {
    _aim.rotation = cameraRotation;
    _aim.origin = cameraPosition;
    TakeUses(input);
    CancelCharge();
    DispatchItemUse();
    DriveHeldItem();
    UpdateInteractionHand();
}

// On slow machines, a button can be released and pressed again between two frames. A press isn't over until the item
// has reacted to it.
void PlayerItemHolder::TakeUses(const Input& input) {
    const bool waits = _use && !_wasUsing, waitsToo = _secondaryUse && !_wasSecondaryUsing;
    if (input.usePressed && std::exchange(_wasUsing, false) && _currentItem) _currentItem->OnUseStop();
    if (input.secondaryUsePressed && std::exchange(_wasSecondaryUsing, false) && _currentItem)
        _currentItem->OnSecondaryUseStop();
    _use = input.use || waits;
    _secondaryUse = input.secondaryUse || waitsToo;
}

// An item that was just taken reacts once the server has given it to the player.
void PlayerItemHolder::DispatchItemUse() {
    if (_currentItem && !_currentItem->IsOwner()) return;
    // A hook can drop the item, so each call checks again.
    if (_currentItem && _use) _wasUsing ? _currentItem->OnUseHeld() : _currentItem->OnUseStart();
    if (_currentItem && !_use && _wasUsing) _currentItem->OnUseStop();
    if (_currentItem && _secondaryUse)
        _wasSecondaryUsing ? _currentItem->OnSecondaryUseHeld() : _currentItem->OnSecondaryUseStart();
    if (_currentItem && !_secondaryUse && _wasSecondaryUsing) _currentItem->OnSecondaryUseStop();
    _wasUsing = _use;
    _wasSecondaryUsing = _secondaryUse;
}

void PlayerItemHolder::StopUses() {
    if (_currentItem && std::exchange(_wasUsing, false)) _currentItem->OnUseStop();
    if (_currentItem && std::exchange(_wasSecondaryUsing, false)) _currentItem->OnSecondaryUseStop();
    _wasUsing = _wasSecondaryUsing = false;
}

// Interacting

void PlayerItemHolder::Perform(const AimTarget& target) {
    if (target.IsOfUse()) Tips::Withdraw("Info_OutOfReach");
    if (target.kind == InteractTarget::Pickup) {
        const int slot = _selectedSlot;
        if (!EmptyHands() && target.item->IsUrgent()) Drop();
        if (_currentItem) return;
        PickUp(*target.item);
        if (networkSync) networkSync->RequestPickUp(*target.item, slot);
    } else if (target.kind == InteractTarget::Interactable) {
        Ref<Interactable> used = target.interactable;
        used->Interact(*this);
        if (used) Reach(*used);
    } else if (target.kind == InteractTarget::Station) {
        if (_currentItem && !target.station->AllowsHeldItem(_currentItem.Get()) && !PutAwayForStation())
            Drop();
        target.station->RequestEnter(*_player);
    }
}

bool PlayerItemHolder::TryInteract() {
    AimTarget target = _aim.Target();
    if (target.station || !_aim.IsStillThere(target)) return false;
    Perform(target);
    return true;
}

void PlayerItemHolder::PickUp(HeldItem& item) {
    if (_currentItem == &item && item.holder == this) return;
    if (int slot = PocketSlotOf(&item); slot >= 0) {
        _pocketItems[size_t(slot)] = nullptr;
        item.TakeOutOfPocket();
    }
    if (_currentItem && _currentItem != &item) Drop(GetDropVelocity());
    item.PickUp(*this);
    TakeIntoHands(item);
}

// Throwing and dropping

// Layers on which things can be put: not on each other, or on somebody.
static uint32_t ShelfLayers() {
    static const uint32_t passed =
        Layers::Mask({"IgnoreRaycast", "Items", "Player", "IgnorePlayer", "Ragdoll", "RagdollCollision",
                      "VehicleGhost", "Soul", "Debris"});
    return ~passed;
}

void PlayerItemHolder::CancelCharge() {
    _chargingThrow = false;
    _throwChargeTimer = 0;
}

void PlayerItemHolder::UpdateThrowCharge(const Input& input) {
    if (_chargingThrow && (!_currentItem || (_player && _player->CurrentStation()))) CancelCharge();
    if (_chargingThrow) {
        // The last frame counts, too, or slow machines would throw less far. But a tap stays a tap.
        bool isOver = !input.dropHeld || input.dropReleased;
        if (!isOver || _throwChargeTimer > tapMaxDuration) _throwChargeTimer += Time::Delta();
        if (isOver) ReleaseThrow();
    } else if (input.drop && _currentItem) {
        _chargingThrow = true;
        _throwChargeTimer = 0;
    }
}

float PlayerItemHolder::ThrowCharge01() const {
    float span = throwChargeTime - tapMaxDuration, time = _throwChargeTimer - tapMaxDuration;
    return !_chargingThrow ? 0 : span <= 0 ? float(time > 0) : Clamp01(time / span);
}

// A tap drops it ahead, or onto what the player is looking at; holding the button longer throws it.
void PlayerItemHolder::ReleaseThrow() {
    if (!_currentItem || !_currentItem->CanPlayerDrop()) return CancelCharge();
    _aim.NoteLetGo(*_currentItem);
    if (_throwChargeTimer > tapMaxDuration)
        Drop(_currentItem->ModifyDropVelocity(GetThrowVelocity()));
    else if (std::optional<Vector3> velocity = GetVelocityOntoAim())
        Drop(*velocity);
    else
        Drop(_currentItem->ModifyDropVelocity(GetDropVelocity()));
}

static Vector3 OwnSpeed(const Ref<PlayerCharacter>& character) {
    return character ? character->GetVelocity() * 0.5f : Vector3();
}

Vector3 PlayerItemHolder::GetDropVelocity() const {
    return _aim.rotation * Vector3{0, upwardBias, 1}.Normalized() * dropTossSpeed + OwnSpeed(playerCharacter);
}

// Belts, desks and shelves within reach: it flies there in a low arc.
std::optional<Vector3> PlayerItemHolder::GetVelocityOntoAim() const {
    constexpr float LowestShelf = 0.3f, Steepest = 0.7f, Inwards = 0.25f, Higher = 0.5f;
    constexpr float Clearance = 0.1f, Speed = 3.5f;
    RaycastHit hit;
    if (!motorTransform || !Physics::Raycast(_aim.origin, _aim.rotation.Forward(), hit, interactRange,
                                             ShelfLayers(), Physics::Triggers::Ignore))
        return {};
    if (hit.normal.y < Steepest) { // its side: look for the top instead
        Vector3 above = hit.point - ProjectOnPlane(hit.normal, Vector3::Up()).Normalized() * Inwards +
                        Vector3::Up() * Higher;
        if (!Physics::Raycast(above, -Vector3::Up(), hit, Higher, ShelfLayers(), Physics::Triggers::Ignore))
            return {};
    }
    bool isShelf =
        hit.normal.y >= Steepest && hit.point.y > motorTransform->transform.Position().y + LowestShelf;
    if (!isShelf) return {};
    Vector3 way = hit.point + Vector3::Up() * Clearance - _currentItem->transform.Position();
    float seconds = Clamp(way.Length() / Speed, 0.25f, 0.7f);
    return way / seconds - Physics::Gravity() * (seconds / 2);
}

// The hand is below and beside the eyes, and throws at what they see: higher by the distance that the item will fall
// on its way, unless that is too far.
Vector3 PlayerItemHolder::GetThrowVelocity() const {
    constexpr float Thin = 0.05f, Nearest = 0.8f, Farthest = 20;
    const float speed = Lerp(dropTossSpeed, throwMaxSpeed, ThrowCharge01());
    const Vector3 sight = _aim.rotation.Forward();
    RaycastHit hit;
    bool hits = ThrownAttach::Sweep(*_currentItem, _player.Get(), _aim.origin, sight, Farthest, Thin,
                                    Layers::TouchedBy(_currentItem->gameObject.Layer()), hit);
    float distance = hits ? Max(hit.distance, Nearest) : Farthest;
    Vector3 way = _aim.origin + sight * distance - _currentItem->transform.Position();
    float flight = _currentItem->ModifyDropVelocity(way.Normalized() * speed).SqrLength(); // some are slower
    float fall = Physics::Gravity().Length() * way.Length() / (2 * flight);                // for each metre
    Vector3 direction = (way.Normalized() + Vector3::Up() * Min(fall, throwUpwardArc)).Normalized();
    return direction * speed + OwnSpeed(playerCharacter);
}

void PlayerItemHolder::Drop(Vector3 velocity) {
    Ref<HeldItem> item = _currentItem;
    if (!item) return;
    DropLocal(velocity);
    if (networkSync && item) networkSync->RequestDrop(*item, velocity);
}

void PlayerItemHolder::PutDown(Vector3 place) {
    if (!_currentItem || !_currentItem->CanPlayerDrop()) return;
    _currentItem->transform.SetPose(place, Quaternion::Euler(0, _aim.rotation.EulerAngles().y, 0));
    _sightFrame = -10; // a corner in between isn't a wall that it was stuck in
    Drop();
}

void PlayerItemHolder::DropLocal(Vector3 velocity) {
    if (_currentItem) PlayDropSound(velocity.Length(), _currentItem->transform.Position());
    LetFall(velocity);
}

void PlayerItemHolder::LetFall(Vector3 velocity) {
    Ref<HeldItem> item = _currentItem;
    if (!item) return;
    CancelCharge();
    StopUses();
    if (!item) return;
    _currentItem = nullptr;
    if (item->holder != this) return; // somebody else was quicker, and the server hasn't refused it yet
    item->Drop(velocity);
}

void PlayerItemHolder::ForceDropLocal() {
    DropLocal({});
    _currentItem = nullptr;
}

void PlayerItemHolder::PlayDropSound(float speed, Vector3 position) const {
    float share = throwMaxSpeed > dropTossSpeed
                      ? Clamp01((speed - dropTossSpeed) / (throwMaxSpeed - dropTossSpeed))
                      : 0;
    SoundFX::PlayAt(dropSound, position, Lerp(dropPitchRange.x, dropPitchRange.y, share),
                    Lerp(dropVolumeRange.x, dropVolumeRange.y, share));
}
