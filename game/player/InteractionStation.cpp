#include "game/player/InteractionStation.h"

#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkClock.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/effects/HoverOutlineTarget.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/items/ClientHands.h"
#include "game/player/items/HeldItem.h"

DESCRIBE_ENUM(AllowedHeldItems, None, OneHanded, Any)
COMPONENT_CLASS(InteractionStation) {
    FIELDS(handle, seatPoint, cameraPoint, exitPoint, lookAngleLimit, lookSensitivityMultiplier, screenLens,
           allowedHeldItems, rangeOverride, prompt, bodyRotationWeight, stationLookBodyWeight,
           stationLookHeadWeight, stationLookEyesWeight, stationLookClampWeight);
    COMMAND(CmdRequestEnter, AnyClient);
    COMMAND(CmdRequestExit, AnyClient);
    RPC(RpcPlayerEntered);
    RPC(RpcPlayerExited);
    TARGET(TargetRejectEnter);
}
COMPONENT_CLASS(Chair) { FIELDS(moveTip); }

void Chair::UpdateStation(Player&, const StationInput& input, float) {
    if (input.movePressed != 0 && !moveTip.empty()) Tips::Explain(moveTip);
}

InteractionStation* InteractionStation::At(const GameObject& object) {
    if (auto* station = object.Get<InteractionStation>()) return station;
    auto* station = object.GetInParents<InteractionStation>();
    return station && station->handle.Get() == &object ? station : nullptr;
}

bool InteractionStation::AllowsHeldItem(const HeldItem* item) const {
    return !item || allowedHeldItems == AllowedHeldItems::Any ||
           (allowedHeldItems == AllowedHeldItems::OneHanded && !item->HasSecondaryGrip());
}

static Transform* Place(const Ref<GameObject>& point) { return point ? &point->transform : nullptr; }
Transform* InteractionStation::SeatPoint() const { return Place(seatPoint); }
Transform* InteractionStation::CameraPoint() const { return Place(cameraPoint); }
Transform* InteractionStation::ExitPoint() const { return Place(exitPoint); }

std::optional<InteractionStation::Pose> InteractionStation::PoseOf(const Ref<GameObject>& handTarget,
                                                                   bool isHandle) {
    if (!handTarget) return {};
    return Pose{handTarget->transform.Position(), handTarget->transform.Rotation(), isHandle};
}

Vector3 InteractionStation::GetLookDirection() const {
    const Transform* view = CameraPoint() ? CameraPoint() : SeatPoint();
    return (view ? *view : transform).Forward();
}

void InteractionStation::Awake() { HoverOutlineTarget::EnsureOn(gameObject); }

void InteractionStation::Update() {
    if (IsServer() && _occupantNetId != 0u && !NetworkServer::Find(_occupantNetId)) ForceExit();
}

// Occupant

Player* InteractionStation::FindPlayer(uint32_t netId) const {
    NetworkIdentity* identity = NetworkClient::IsActive() ? NetworkClient::Find(netId) : nullptr;
    if (!identity && IsServer()) identity = NetworkServer::Find(netId);
    return identity ? identity->gameObject.Get<Player>() : nullptr;
}

Player* InteractionStation::Occupant() const { return FindPlayer(_occupantNetId); }

bool InteractionStation::IsOccupiedBy(const Connection& client) const {
    const NetworkIdentity* occupant = NetworkServer::Find(_occupantNetId);
    return occupant && occupant->Owner() == &client;
}

bool InteractionStation::IsHere(const Player* player) const {
    return player && player->CurrentStation() == this;
}

bool InteractionStation::IsLocalOccupant() const { return IsHere(Player::Local()); }

bool InteractionStation::CanEnter(Player& player) {
    return !IsOccupied() && !player.CurrentStation() && !player.IsRagdolled() && PassesEntryGate() &&
           OnCanEnter(player);
}

void InteractionStation::Enter(Player& player) {
    // Over a slow connection, the message about entering can arrive after the player has left again.
    if (IsHere(&player) || player.NetId() == _leavingNetId) return;
    if (InteractionStation* former = player.CurrentStation()) former->Leave(player);
    player.OnStationEntered(*this);
    OnPlayerEnter(player);
}

void InteractionStation::Leave(Player& player) {
    if (!IsHere(&player)) return;
    OnPlayerExit(player);
    player.OnStationExited(*this);
}

// On the peer of the player who enters or leaves

void InteractionStation::RequestEnter(Player& player) {
    if (!CanEnter(player)) return;
    _pendingLocalEntry = true;
    Send<&InteractionStation::CmdRequestEnter>(player.NetId(), Network::Time()); // even if entering fails
    Enter(player);
}

void InteractionStation::RequestExit(Player& player) {
    if (IsHere(&player)) _leavingNetId = player.NetId();
    Leave(player);
    Send<&InteractionStation::CmdRequestExit>(player.NetId());
}

// If the station disappears, its occupant is on foot again.
void InteractionStation::OnClientStop() {
    _pendingLocalEntry = false;
    if (Player* player = Player::Local(); IsHere(player)) Leave(*player);
}

// On the server

void InteractionStation::Refuse(Connection& sender, uint32_t playerNetId) {
    Send<&InteractionStation::TargetRejectEnter>(sender, playerNetId);
}

void InteractionStation::CmdRequestEnter(Connection& sender, uint32_t playerNetId, double requestTime) {
    requestTime = Network::RequestTime(requestTime);
    NetworkIdentity* identity = NetworkServer::Find(playerNetId);
    Player* player = identity && identity->Owner() == &sender ? identity->gameObject.Get<Player>() : nullptr;
    bool sitsElsewhere = player && player->CurrentStation() && player->CurrentStation() != this;
    Vector3 place = SeatPoint() ? SeatPoint()->Position() : transform.Position();
    if (!player || sitsElsewhere || !PassesEntryGate() || !ClientHands::Reach(sender, place))
        return Refuse(sender, playerNetId);

    if (uint32_t former = _occupantNetId; former != 0 && former != playerNetId) {
        if (requestTime >= _occupantRequestTime) return Refuse(sender, playerNetId);
        // The player who pressed first gets the seat, even if their request arrived second.
        if (NetworkIdentity* loser = NetworkServer::Find(former); loser && loser->Owner())
            Refuse(*loser->Owner(), former);
        Send<&InteractionStation::RpcPlayerExited>(former);
    }
    _occupantNetId = playerNetId;
    _occupantRequestTime = requestTime;
    Send<&InteractionStation::RpcPlayerEntered>(playerNetId);
}

void InteractionStation::CmdRequestExit(Connection& sender, uint32_t playerNetId) {
    NetworkIdentity* identity = NetworkServer::Find(playerNetId);
    if (playerNetId == 0 || playerNetId != _occupantNetId || !identity || identity->Owner() != &sender)
        return;
    _occupantNetId = 0;
    _occupantRequestTime = 0;
    Send<&InteractionStation::RpcPlayerExited>(playerNetId);
}

void InteractionStation::ForceExit() {
    uint32_t former = _occupantNetId;
    if (!NetworkServer::IsActive() || former == 0) return;
    _occupantNetId = 0;
    _occupantRequestTime = 0;
    OnServerOccupantReleased();
    Send<&InteractionStation::RpcPlayerExited>(former);
}

// On every client. The calls, the synchronised field and the prediction can arrive in any order; the first one
// counts.

void InteractionStation::RpcPlayerEntered(uint32_t playerNetId) {
    Player* player = FindPlayer(playerNetId);
    if (!player) return;
    if (player == Player::Local()) _pendingLocalEntry = false;
    Enter(*player);
}

void InteractionStation::RpcPlayerExited(uint32_t playerNetId) {
    if (playerNetId == _leavingNetId) _leavingNetId = 0;
    if (Player* player = FindPlayer(playerNetId)) Leave(*player);
}

void InteractionStation::TargetRejectEnter(Connection&, uint32_t playerNetId) {
    _pendingLocalEntry = false;
    RpcPlayerExited(playerNetId);
    Tips::Explain(WhyNot());
}

void InteractionStation::OnOccupantChanged(uint32_t before, uint32_t now) {
    if (before != 0 && before != now) RpcPlayerExited(before);
    if (Player* player = now != 0 ? FindPlayer(now) : nullptr) Enter(*player);
}
