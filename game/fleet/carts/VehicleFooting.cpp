#include "game/fleet/carts/VehicleFooting.h"

#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "game/fleet/carts/VehicleRiderGhost.h"
#include "game/player/motor/PlayerCharacter.h"

COMPONENT_CLASS(VehicleFooting) {
    type.order = -101; // the player's hands and nameplate follow
    COMMAND(CmdStand, Unreliable);
    RPC(RpcStand, ExcludeOwner | Unreliable);
}

void VehicleFooting::Awake() { _character = gameObject.Get<PlayerCharacter>(); }

void VehicleFooting::LateUpdate() { IsOwner() ? TellWhereIStand() : StandThere(); }

void VehicleFooting::TellWhereIStand() {
    constexpr double Interval = 1.0 / 20;
    const Collider* ground = _character->GroundedCollider();
    auto* ghost = ground ? ground->gameObject.GetInParents<VehicleRiderGhost>() : nullptr;
    auto* vehicle = ghost && ghost->Vehicle() ? ghost->Vehicle()->Get<NetworkIdentity>() : nullptr;
    if (!vehicle || Time::Unscaled() < _nextTold) return;
    _nextTold = Time::Unscaled() + Interval;
    Send<&VehicleFooting::CmdStand>(vehicle->NetId(), vehicle->transform.ToLocalPoint(transform.Position()));
}

void VehicleFooting::CmdStand(uint32_t vehicleNetId, Vector3 place) {
    constexpr float Farthest = 5; // no vehicle is that long
    if (place.Length() < Farthest) Send<&VehicleFooting::RpcStand>(vehicleNetId, place);
}

void VehicleFooting::RpcStand(uint32_t vehicleNetId, Vector3 place) {
    if (_vehicleNetId != vehicleNetId || _share == 0) _shownPlace = place;
    _vehicleNetId = vehicleNetId;
    _place = place;
    _heard = Time::Unscaled();
}

void VehicleFooting::StandThere() {
    constexpr double Memory = 0.3; // seconds: some news is lost
    constexpr float BlendTime = 0.2f, FollowSpeed = 12;
    bool stands = _heard >= 0 && Time::Unscaled() - _heard < Memory;
    _share = MoveTowards(_share, stands ? 1 : 0, Time::UnscaledDelta() / BlendTime);
    const NetworkIdentity* vehicle = _share > 0 ? NetworkClient::Find(_vehicleNetId) : nullptr;
    if (!vehicle) return;
    _shownPlace = Lerp(_shownPlace, _place, FollowSpeed * Time::UnscaledDelta());
    transform.SetPosition(Lerp(transform.Position(), vehicle->transform.ToWorldPoint(_shownPlace), _share));
}
