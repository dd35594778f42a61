// Where a cart belongs, and how it gets back there: when it is on its roof, has left the world, blocks a doorway, or is
// called. Its home is where it was in the scene; carts that replace it have the same id, and so the same home.
#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTransform.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "game/fleet/carts/CartCargoBed.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"

#include <algorithm>

namespace {
PeerLocal<OrderedMap<std::string, GolfCart::Pose>> s_homeById; // for as long as the program runs

// The search for a clear spot, in metres.
constexpr float LandingSlack = 0.05f, LandingRingStep = 1.5f;
constexpr int LandingRings = 4, LandingDirections = 12;
constexpr float LandingFloorReach = 1.5f, LandingFloorClearance = 0.25f;

uint32_t LandingMask() {
    uint32_t mask = 0;
    for (const char* name : {"Vehicle", "VehicleGhost"})
        if (int layer = Layers::Number(name); layer >= 0) mask |= Layers::TouchedBy(layer);
    return mask;
}
}

// Home

// Guests don't: their host may have moved it anywhere, and their own games would then use that place as its home for
// good.
void GolfCart::RegisterHome() {
    _ownStartPose = {transform.Position(), transform.Rotation()};
    bool isInScene = Identity().SceneId() != 0 && !cartId->empty();
    if (isInScene && NetworkServer::IsActive()) s_homeById->Add(CartId(), _ownStartPose);
}

GolfCart::Pose GolfCart::HomePose() const {
    const Pose* home = s_homeById->Find(CartId());
    return home ? *home : _ownStartPose;
}

void GolfCart::ServerReturnHome(const std::string& reason) {
    SERVER_ONLY();
    ServerEjectRiders();
    Pose home = HomePose();
    Vector3 spot = ServerLandingSpotNear(home, nullptr);
    if (spot == home.position)
        LogInfo("[GolfCart] '{}' sent home to {}: {}", gameObject.name, FormatValue(spot, "F2"), reason);
    else
        LogWarning("[GolfCart] home blocked, cart placed beside it\n  '{}' to {}, home {}: {}", cartId.Get(),
                   FormatValue(spot, "F2"), FormatValue(home.position, "F2"), reason);
    ServerTeleportTo(spot, home.rotation);
    for (CartCargoBed* bed : _beds) bed->ServerSnapCargoAfterTeleport();
    _flippedFor = 0;
}

void GolfCart::ServerTeleportTo(Vector3 position, Quaternion rotation) {
    SERVER_ONLY();
    if (_netTransform && IsServer())
        _netTransform->Teleport(position, rotation);
    else
        transform.SetPose(position, rotation);
    _body->Teleport(position, rotation);
    _body->SetVelocity({});
    _body->SetAngularVelocity({});
    ServerSetInput(0, 0, false);
    ServerSetHorn(false);
}

void GolfCart::ServerWatchForFlip(float deltaTime) {
    bool isFlipped = Dot(transform.Up(), Vector3::Up()) < flippedUpDot;
    bool rests = _body->Velocity().Length() < flippedRestSpeed;
    _flippedFor = isFlipped && rests && !AnySeatOccupied() ? _flippedFor + deltaTime : 0;
    if (_flippedFor >= flippedRecoverSeconds) ServerReturnHome("it was flipped over");
}

// Riders

void GolfCart::ServerEjectRiders() {
    SERVER_ONLY();
    for (InteractionStation* seat : Seats()) seat->ForceExit();
}

void GolfCart::ServerCollectRiders(std::vector<Player*>& into) const {
    SERVER_ONLY();
    for (const InteractionStation* seat : Seats())
        if (Player* rider = seat->Occupant(); rider && std::ranges::find(into, rider) == into.end())
            into.push_back(rider);
}

// Finding room for it. The box encloses all its solid parts, in the cart's space.

const std::optional<Bounds>& GolfCart::LocalBody() const {
    if (std::exchange(_measured, true)) return _localBody;
    int layer = Layers::Number("Vehicle");
    for (const BoxCollider* box : gameObject.GetAllInChildren<BoxCollider>(true)) {
        if (box->IsTrigger() || box->gameObject.Layer() != layer) continue;
        for (int corner = 0; corner < 8; ++corner) {
            Vector3 half = box->Size() * 0.5f;
            Vector3 side{corner & 1 ? half.x : -half.x, corner & 2 ? half.y : -half.y,
                         corner & 4 ? half.z : -half.z};
            Vector3 point = transform.ToLocalPoint(box->transform.ToWorldPoint(box->Center() + side));
            if (!_localBody) _localBody = Bounds{point, point};
            _localBody->Encapsulate(point);
        }
    }
    return _localBody;
}

Vector3 GolfCart::ServerLandingSpotNear(const Pose& home, const GolfCart* replacing) const {
    SERVER_ONLY({});
    const std::optional<Bounds>& body = LocalBody();
    if (!body) {
        LogError("[GolfCart] '{}' has no Vehicle-layer box colliders to measure, sending home unchecked",
                 gameObject.name);
        return home.position;
    }
    if (LandingClear(home, *body, false, replacing)) return home.position;
    for (int ring = 1; ring <= LandingRings; ++ring)
        for (int i = 0; i < LandingDirections; ++i) {
            Vector3 way = Quaternion::AngleAxis(float(i) * 360 / LandingDirections, Vector3::Up()) *
                          home.rotation.Forward();
            Vector3 spot = home.position + way * (float(ring) * LandingRingStep);
            if (LandingClear({spot, home.rotation}, *body, true, replacing)) return spot;
        }
    LogWarning("[GolfCart] '{}': home {} blocked, nothing clear within {}m, sending home anyway",
               gameObject.name, FormatValue(home.position, "F2"), LandingRings * LandingRingStep);
    return home.position;
}

bool GolfCart::LandingClear(const Pose& pose, const Bounds& body, bool checkFloor,
                            const GolfCart* alsoIgnore) const {
    Bounds box = body;
    box.min.y += Min(box.Extents().y, LandingFloorClearance);
    Vector3 half = Max(box.Extents() - Vector3::One() * LandingSlack, Vector3());
    Collider* found[128];
    size_t count = Physics::OverlapBox(pose.position + pose.rotation * box.Center(), half, pose.rotation,
                                       found, LandingMask(), Physics::Triggers::Ignore);
    bool isClear = count < std::size(found) && std::all_of(found, found + count, [&](Collider* each) {
                       auto* cart = each->gameObject.GetInParents<GolfCart>();
                       return cart && (cart == this || cart == alsoIgnore);
                   });
    if (!isClear || !checkFloor) return isClear;
    constexpr float Above = 0.1f;
    Vector3 below{body.Center().x, body.min.y, body.Center().z};
    return Physics::Raycast(pose.position + pose.rotation * below + Vector3::Up() * Above, -Vector3::Up(),
                            LandingFloorReach + Above, Layers::All, Physics::Triggers::Ignore);
}

// What it blocks

bool GolfCart::Overlaps(const Collider& volume) const {
    Bounds bounds = volume.GetBounds();
    std::vector<Collider*> parts = gameObject.GetAllInChildren<Collider>();
    return std::any_of(parts.begin(), parts.end(), [&](const Collider* part) {
        Vector3 way;
        float distance;
        return part->IsEnabled() && !part->IsTrigger() && part->GetBounds().Intersects(bounds) &&
               Physics::ComputePenetration(volume, volume.transform.Position(), volume.transform.Rotation(),
                                           *part, part->transform.Position(), part->transform.Rotation(), way,
                                           distance);
    });
}

bool GolfCart::AnyOverlapping(const Collider& volume) {
    return std::any_of(All().begin(), All().end(),
                       [&](const GolfCart* cart) { return cart->Overlaps(volume); });
}

void GolfCart::ServerClearFrom(const Collider& volume, const std::string& reason) {
    SERVER_ONLY();
    for (GolfCart* cart : std::vector(All()))
        if (cart->IsServer() && cart->Overlaps(volume)) cart->ServerReturnHome(reason);
}

// Saved worlds, and upgrades

VehicleSaveData GolfCart::GetSaveData() const {
    return {cartId, _tier, transform.Position(), transform.Rotation()};
}

void GolfCart::ServerApplySaveData(const VehicleSaveData& data) {
    SERVER_ONLY();
    if (IsFinite(data.position) && IsFinite(data.rotation))
        ServerTeleportTo(data.position, data.rotation.Normalized());
}

void GolfCart::ServerInitAsUpgrade(const std::string& id, int tier) {
    SERVER_ONLY();
    cartId = id;
    _tier = tier;
}

void GolfCart::ServerPlayUpgradeFanfare() {
    SERVER_ONLY();
    SoundFX::PlayNetworkedAttached(upgradeSound, gameObject);
    Send<&GolfCart::RpcPlayUpgradeEffect>();
}

void GolfCart::RpcPlayUpgradeEffect() {
    if (upgradeEffect) upgradeEffect->Play();
}
