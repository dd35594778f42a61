/*
 * Sends a rider's place, measured from the deck, from the owning peer through the server to the
 * other peers, which draw the player there. They keep the last place heard and turn it back into a
 * world position with the deck as they see it themselves, so both ends must measure from DeckOf.
 */
#include "game/fleet/carts/VehicleFooting.h"

#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/character/Mover.h"
#include "game/fleet/carts/VehicleRiderGhost.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/scaffold/PushableScaffold.h"

COMPONENT_CLASS(VehicleFooting) {
    type.order = -101; // the player's hands and nameplate follow
    COMMAND(CmdStand, Unreliable);
    RPC(RpcStand, ExcludeOwner | Unreliable);
}

// The ghost is detached from its vehicle, so the way back leads through Vehicle(), not through
// parents. Null on other ground, and for a ghost whose vehicle is gone.
static NetworkIdentity* VehicleUnder(const Collider* ground) {
    if (!ground) return nullptr;
    if (auto* tower = ground->gameObject.GetInParents<PushableScaffold>()) return &tower->Identity();
    auto* ghost = ground->gameObject.GetInParents<VehicleRiderGhost>();
    return ghost && ghost->Vehicle() ? ghost->Vehicle()->Get<NetworkIdentity>() : nullptr;
}

// Towers themselves stay in place, and move their bodies.
static const Transform& DeckOf(const NetworkIdentity& vehicle) {
    auto* tower = vehicle.gameObject.Get<PushableScaffold>();
    return tower ? tower->Body().transform : vehicle.transform;
}

void VehicleFooting::Awake() { _character = gameObject.Get<PlayerCharacter>(); }

void VehicleFooting::LateUpdate() { IsOwner() ? TellWhereIStand() : StandThere(); }

void VehicleFooting::TellWhereIStand() {
    constexpr double Interval = 1.0 / 20;
    const NetworkIdentity* vehicle = VehicleUnder(_character->GroundedCollider());
    // Stepping off sends nothing; the other peers tell it by the silence.
    if (!vehicle || Time::Unscaled() < _nextTold) return;
    _nextTold = Time::Unscaled() + Interval;
    Send<&VehicleFooting::CmdStand>(vehicle->NetId(), DeckOf(*vehicle).ToLocalPoint(transform.Position()));
}

void VehicleFooting::CmdStand(uint32_t vehicleNetId, Vector3 place) {
    constexpr float Farthest = 15; // towers turn about the egg
    if (place.Length() < Farthest) Send<&VehicleFooting::RpcStand>(vehicleNetId, place);
}

void VehicleFooting::RpcStand(uint32_t vehicleNetId, Vector3 place) {
    // A place on one deck means nothing on another, so the shown place jumps; on the same deck
    // StandThere glides on from it.
    if (_vehicleNetId != vehicleNetId || _share == 0) _shownPlace = place;
    _vehicleNetId = vehicleNetId;
    _place = place;
    _heard = Time::Unscaled();
}

void VehicleFooting::StandThere() {
    constexpr double Memory = 0.3; // seconds: some updates get lost
    constexpr float BlendTime = 0.2f, FollowSpeed = 12;
    // Six sending intervals of 0.05 fit into Memory. A negative _heard means that nothing has come
    // yet.
    bool stands = _heard >= 0 && Time::Unscaled() - _heard < Memory;
    // A frame of 0.02 s moves the share by 0.1, so getting on or off takes ten such frames.
    _share = MoveTowards(_share, stands ? 1 : 0, Time::UnscaledDelta() / BlendTime);
    const NetworkIdentity* vehicle = _share > 0 ? NetworkClient::Find(_vehicleNetId) : nullptr;
    if (!vehicle) return;
    _shownPlace = Lerp(_shownPlace, _place, FollowSpeed * Time::UnscaledDelta());
    transform.SetPosition(Lerp(transform.Position(), DeckOf(*vehicle).ToWorldPoint(_shownPlace), _share));
}
