// Moves things out of terrain. A point is inside if rays from it hit the terrain's surface from behind, and never
// from the front.
#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "game/facility/RigidbodyFallProtection.h"
#include "game/player/items/HeldItem.h"
#include "game/save/SaveManager.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/IDiggableTerrain.h"
#include "game/tunnel/TunnelTerrain.h"

namespace {
// The body must be found inside in two checks in a row before it is moved out.
constexpr int StrikesToAct = 2;
constexpr float ProbeDistance = 60;
constexpr double LoadSettleSeconds = 3;
constexpr float LowestEjection = 3, EjectionClearance = 1;
constexpr float StepSlackFactor = 2, StepSlackMargin = 0.1f;

struct LoadWatch {
    // Lies so far back that a peer which hasn't loaded anything yet doesn't count as just having
    // done so.
    double lastBusy = -1e9; // in real time
};
PeerLocal<LoadWatch> s_load;

// While a world is loading, its terrain and the things in it appear one after the other.
bool LoadSettling() {
    // Each call during a load moves the mark forward, so the answer stays true until 3 s after the
    // last such call. The first 3 s of a scene count as settling too.
    if (SaveManager::LoadInProgress()) s_load->lastBusy = Time::Unscaled();
    return Time::Unscaled() - s_load->lastBusy < LoadSettleSeconds || Time::SinceScene() < LoadSettleSeconds;
}

// The current surface might not be the final one.
bool TerrainSettling(const Collider& collider) {
    if (auto* egg = collider.gameObject.GetInParents<EggTerrain>()) return egg->MeshesSettling();
    auto* tunnel = collider.gameObject.GetInParents<TunnelTerrain>();
    return tunnel && tunnel->MeshesSettling();
}
}

// Starts the grace period anew and forgets the last step, so the next movement isn't measured from
// a place where the body was before it was held or moved.
void RigidbodyFallProtection::ResetInside() {
    _insideTimer = 0;
    _insideStrikes = 0;
    _looseSince = Time::Now();
    _hasLastCentre = _letGoByPlayer = _restJudged = false;
}

// Crossing a surface

// If a player has just released it, the step began where the player could see it.
Vector3 RigidbodyFallProtection::LastStepFrom(Vector3 centre, float speed, float& fastest) {
    // Returns where the step began and stores the present centre and speed for the next call, so
    // it has to run once per step. With neither a previous centre nor a drop sight, the step
    // begins at the centre itself and has no length, which CrossSurface ignores. The greater of
    // the two speeds is reported because a collision may have slowed the body within the step.
    Vector3 from = _lastCentre;
    fastest = Max(speed, _lastSpeed);
    if (!_hasLastCentre) {
        std::optional<Vector3> sight = _item ? _item->TakeDropSight() : std::nullopt;
        _letGoByPlayer = sight.has_value();
        from = sight.value_or(centre);
        fastest = speed;
    }
    _lastCentre = centre;
    _lastSpeed = speed;
    _hasLastCentre = true;
    return from;
}

bool RigidbodyFallProtection::CrossSurface() {
    Vector3 centre = _rb->CenterOfMass();
    float fastest;
    Vector3 from = LastStepFrom(centre, _rb->Velocity().Length(), fastest);
    // Taken and cleared at once, so that a release counts for one step only, even if the next line
    // returns early.
    bool letGo = std::exchange(_letGoByPlayer, false);
    if (LoadSettling() || (!letGo && Time::Now() - _looseSince < double(_insideGraceSeconds))) return false;

    Vector3 way = centre - from;
    float length = way.Length();
    // A step much longer than the speed allows was a jump, not a movement through the surface. At
    // 5 m/s and a step of 0.02 s, up to 5 * 0.02 * 2 + 0.1 = 0.3 m passes as movement. A release
    // is exempt, since its step starts at the drop sight.
    bool teleported = length > fastest * Time::FixedDelta * StepSlackFactor + StepSlackMargin;
    if (length < 1e-3f || (teleported && !letGo)) return false;
    RaycastHit hit;
    // Only a surface whose normal points against the movement counts, which is one crossed from
    // outside. Coming out of the terrain is left alone.
    if (!FindTerrain(from, way / length, length, hit) || Dot(way, hit.normal) >= 0 ||
        TerrainSettling(*hit.collider))
        return false;
    // After a release the start may be far from the surface, so the body goes to the hit point
    // instead, its fit radius and 0.02 in front of it.
    if (letGo)
        MoveCentre(hit.point + hit.normal * (FitRadius() + 0.02f), centre,
                   "the player's side of the surface it was let go through");
    else
        MoveCentre(from, centre, "where it was a step before it went through the surface");
    return true;
}

// Being inside

bool RigidbodyFallProtection::LeaveTerrain() {
    // Strikes from before a load say nothing about the terrain after it.
    if (LoadSettling()) _insideStrikes = 0;
    if (LoadSettling() || Time::Now() - _looseSince < double(_insideGraceSeconds)) return false;
    bool sleeps = _rb->IsSleeping();
    // Waking up cancels the verdict, so a body that has been stirred is examined again.
    _restJudged &= sleeps;
    if (_restJudged) return false;
    _insideTimer += Time::FixedDelta;
    // Above 1 m/s it is checked more often. With the defaults, two strikes take about 0.5 s when
    // moving and 2 s when resting.
    bool moves = _rb->Velocity().SqrLength() > 1;
    if (_insideTimer < (moves ? _insideCheckIntervalMoving : _insideCheckInterval)) return false;
    _insideTimer = 0;

    Vector3 centre = _rb->CenterOfMass();
    const Collider* terrain = FindTerrainAround(centre);
    // Only a sleeping body outside terrain is judged for good. One that is still awake may yet
    // roll or sink into something.
    if (!terrain) _restJudged = sleeps;
    if (!terrain || TerrainSettling(*terrain)) {
        _insideStrikes = 0;
        return false;
    }
    if (++_insideStrikes < StrikesToAct) return false;
    _insideStrikes = 0;
    EjectFrom(*terrain, centre);
    return true;
}

// Acts at the first finding, without the strikes and the grace period of LeaveTerrain. It also
// returns true while the surrounding terrain is still settling, but leaves the body where it is
// then.
bool RigidbodyFallProtection::HoldOffSettling() {
    if (!_rb || !MovesHere() || _rb->IsKinematic() || LoadSettling()) return false;
    Vector3 centre = _rb->CenterOfMass();
    const Collider* terrain = FindTerrainAround(centre);
    if (terrain && !TerrainSettling(*terrain)) EjectFrom(*terrain, centre);
    return terrain;
}

// Sends a ray along each of the six axis directions. One front face is enough to be outside. Up to
// three rays may hit nothing, as terrain can be open at some sides: three misses and three back
// faces still mean inside, a fourth miss means outside. So at the end of the loop at least three
// rays have hit, and the result isn't null.
const Collider* RigidbodyFallProtection::FindTerrainAround(Vector3 point) const {
    static constexpr Vector3 Axes[] = {{0, 1, 0}, {0, -1, 0}, {-1, 0, 0}, {1, 0, 0}, {0, 0, 1}, {0, 0, -1}};
    Physics::HitBackFaces both;
    const Collider* terrain = nullptr;
    int free = 0;
    for (Vector3 axis : Axes) {
        RaycastHit hit;
        if (!FindTerrain(point, axis, ProbeDistance, hit)) {
            if (++free > 3) return nullptr;
            continue;
        }
        if (Dot(axis, hit.normal) <= 0) return nullptr;
        if (!terrain) terrain = hit.collider;
    }
    return terrain;
}

// Passes over whatever isn't part of diggable terrain, and terrain beneath this object itself, so
// that a body can't be found inside its own parts.
bool RigidbodyFallProtection::FindTerrain(Vector3 origin, Vector3 direction, float distance,
                                          RaycastHit& hit) const {
    static const uint32_t ground = Layers::Mask({"Default", "Ground"});
    return Physics::Raycast(origin, direction, hit, distance, ground, Physics::Triggers::Ignore,
                            [&](const RaycastHit& each) {
                                const GameObject& object = each.collider->gameObject;
                                return object.GetInParents<IDiggableTerrain>() &&
                                       !object.transform.IsUnder(transform);
                            });
}

// Getting out

void RigidbodyFallProtection::EjectFrom(const Collider& terrain, Vector3 centre) {
    bool isEgg = terrain.gameObject.GetInParents<EggTerrain>();
    Vector3 place;
    if (isEgg && FindPlaceOutsideEgg(terrain, centre, place)) {
        MoveCentre(place, centre, "outside the egg");
    } else {
        std::string at = FormatText("'{0}' inside terrain at {1:F2}", {gameObject.name, centre});
        LogWarning("[RigidbodyFallProtection] {}, {}, sending to KillBox respawn", at,
                   isEgg ? "no point outside the egg found" : "not the egg's");
        if (!RecoverToKillBox())
            LogError("[RigidbodyFallProtection] {}",
                     FormatText("'{0}' is stuck inside terrain at {1:F2}", {gameObject.name, centre}));
    }
    // Also done when no way out was found, so the next attempt has to wait for the grace period
    // and two new strikes.
    ResetInside();
}

// On the side where it came loose, as whoever dug it out will look for it there.
bool RigidbodyFallProtection::FindPlaceOutsideEgg(const Collider& terrain, Vector3 centre,
                                                  Vector3& place) const {
    const EggTerrain& owner = *terrain.gameObject.GetInParents<EggTerrain>();
    const EggMeshGenerator* egg = owner.EggMesh();
    if (!egg) {
        LogError("[RigidbodyFallProtection] '{}' has no EggMesh to put '{}' outside of",
                 owner.gameObject.name, gameObject.name);
        return false;
    }
    // Takes the side from where it came loose but the height from where it is now, raised to at
    // least 3 in the world.
    Vector3 local = egg->transform.ToLocalPoint({_looseFrom.x, Max(centre.y, LowestEjection), _looseFrom.z});
    Vector3 outward = local.Flat();
    // Straight above or below the egg's origin there is no direction to normalize, so the x axis
    // stands in.
    outward = outward.SqrLength() > 1e-6f ? outward.Normalized() : Vector3{1, 0, 0};
    float reach = (egg->Height() + egg->Radius()) * 2;
    Vector3 hit;
    // The ray starts well outside and runs inwards to the axis, so it meets the outer surface from
    // the front, whatever has been dug inside.
    if (!egg->RaycastOuter(outward * reach + Vector3{0, local.y, 0}, -outward, reach, hit)) return false;
    place = egg->transform.ToWorldPoint(hit + outward * (FitRadius() + EjectionClearance));
    return true;
}

// Half the thinnest side of the box around all solid colliders, between 0.05 and 0.5. A box of 2 x
// 0.4 x 0.2 gives 0.1. Triggers and disabled colliders don't count, as they would make the body
// seem larger than it is.
float RigidbodyFallProtection::FitRadius() const {
    std::optional<Bounds> all;
    for (const Collider* collider : gameObject.GetAllInChildren<Collider>()) {
        if (!collider->IsEnabled() || collider->IsTrigger()) continue;
        Bounds box = collider->GetBounds();
        if (all) box.Encapsulate(*all);
        all = box;
    }
    if (!all) return 0.1f;
    Vector3 half = all->Size() / 2;
    return Clamp(Min(Min(half.x, half.y), half.z), 0.05f, 0.5f);
}

void RigidbodyFallProtection::MoveCentre(Vector3 to, Vector3 from, const char* where) {
    // Shifts the object by the way its centre has to go, because the centre of mass needn't be at
    // the object's origin.
    Vector3 position = transform.Position() + to - from;
    if (NetworkServer::IsActive() && _item)
        _item->ServerRecoverTo(position, transform.Rotation());
    else
        PlaceAt(position, transform.Rotation());
    _rb->WakeUp();
    LogInfo("[RigidbodyFallProtection] {}{}",
            FormatText("'{0}' inside terrain at {1:F2}, moved {2:0.00}m to {3} at {4:F2}",
                       {gameObject.name, from, Distance(from, to), where, to}),
            DropNote());
    // Has to come before the next lines, since it clears _hasLastCentre. With the new centre set,
    // the next step is measured from there and isn't taken for a release.
    ResetInside();
    _lastCentre = _looseFrom = to;
    _lastSpeed = 0;
    _hasLastCentre = true;
    Recovered.Raise();
}
