#include "game/deposits/Geode.h"

#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Collider.h"
#include "engine/render/MeshRenderer.h"
#include "game/broadcast/PADirector.h"
#include "game/effects/HitEffectsManager.h"
#include "game/pickups/GenericPickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/services/Achievements.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/TerrainTypeRegistry.h"

#include <algorithm>
#include <limits>

COMPONENT_CLASS(Geode) {
    FIELDS(pickup, parts, strikeTipId, foundAnnouncementId, strikesPerPart, pickupFill, maxPickupsPerPart,
           burstSpeed, burstSpread, burstSpawnSpread, shakeAmount, shakeDuration, partBreakEffect,
           partHitSound, partBreakSound);
    RPC(RpcPartHit);
    RPC(RpcPartBroke);
}

void Geode::Awake() {
    Super::Awake();
    if (parts.empty() || !pickup)
        LogError("Geode '{}' has no {}", gameObject.name, pickup ? "parts" : "pickup assigned");
    parts.resize(std::min(parts.size(), MaxParts));
    _hits.resize(parts.size());
    _jolts.resize(parts.size());
    for (auto& part : parts) _rest.push_back(part ? part->transform.LocalPosition() : Vector3());
}

void Geode::OnClientStart() {
    Super::OnClientStart();
    ApplyMask();
}

void Geode::ApplyMask() {
    for (size_t i = 0; i < parts.size(); ++i)
        if (parts[i]) parts[i]->gameObject.SetActive(IsWhole(i));
}

bool Geode::IsEmpty() const {
    for (size_t i = 0; i < parts.size(); ++i)
        if (IsWhole(i)) return false;
    return true;
}

// Finding the part

float Geode::DistanceTo(size_t part, Vector3 point) const {
    const auto* collider = parts[part]->gameObject.Get<Collider>();
    return Distance(point, collider ? collider->ClosestPoint(point) : parts[part]->WorldBounds().Center());
}

std::optional<size_t> Geode::NearestPart(Vector3 point) const {
    std::optional<size_t> nearest;
    float best = std::numeric_limits<float>::max();
    for (size_t i = 0; i < parts.size(); ++i) {
        float distance = IsWhole(i) ? DistanceTo(i, point) : best;
        if (distance < best) best = distance, nearest = i;
    }
    return nearest;
}

// Strikes and blasts

void Geode::ServerOnStruck(const Strike& strike) {
    std::optional<size_t> part = NearestPart(strike.point);
    if (strike.tool != SwingToolKind::Pickaxe || !part) return;
    if (++_hits[*part] < strikesPerPart)
        return Send<&Geode::RpcPartHit>(uint8_t(*part), strike.direction, strike.point);
    ServerBreakPart(*part);
    if (Resource == ResourceType::EggGold) Achievements::ServerGrant(strike.striker, "STRUCK_GOLD");
}

void Geode::ServerBlast(Vector3 centre, float radius) {
    SERVER_ONLY();
    for (size_t i = 0; i < parts.size(); ++i)
        if (IsWhole(i) && DistanceTo(i, centre) <= radius) ServerBreakPart(i);
}

void Geode::ServerBreakPart(size_t part) {
    Bounds bounds = parts[part]->WorldBounds();
    Vector3 away = bounds.Center() - transform.Position();
    Vector3 outward = away.Length() < 0.01f ? Dice().OnSphere() : away.Normalized();
    if (_brokenMask == uint64_t(0)) {
        StopManagerChecks();
        PADirector::ServerAnnounceOnce(foundAnnouncementId);
        ServerCountAsMined();
    }
    _brokenMask = _brokenMask | uint64_t(1) << part;
    ApplyMask();
    if (ResourcePickupManager* pickups = ResourcePickupManager::Instance())
        pickups->UnsupportPickupsNear(bounds.Center(), bounds.Extents().Length() + 0.1f);
    ServerBurst(*parts[part], outward);
    Send<&Geode::RpcPartBroke>(uint8_t(part), bounds.Center(), outward);
    if (IsEmpty()) StartRoutine(ServerDestroyEmpty());
}

// Not every egg has a vein of this resource, so breaking a geode counts as mining one.
void Geode::ServerCountAsMined() const {
    const auto* layers = GameObject::Find<TerrainTypeRegistry>();
    for (int id = 0; layers && id < layers->TypeCount(); ++id)
        if (const auto& layer = layers->GetType(id); layer && layer->resourceType == Resource)
            return EggTerrainSync::ServerMinedLayer().Raise(id, transform.Position());
}

void Geode::ServerBurst(const MeshRenderer& part, Vector3 outward) const {
    if (!pickup) return;
    Random& random = Dice();
    Bounds box = part.LocalBounds();
    Vector3 size = box.Size() * part.transform.WorldScale();
    float typical = Max(pickup->TypicalVolume(), 1e-9f);
    int count = std::clamp(int(Abs(size.x * size.y * size.z) * pickupFill / typical), 1, maxPickupsPerPart);
    for (int i = 0; i < count; ++i) {
        auto draw = [&] { return random.Float(-burstSpawnSpread, burstSpawnSpread); };
        float x = draw(), y = draw(), z = draw();
        Vector3 place = part.transform.ToWorldPoint(box.Center() + box.Extents() * Vector3{x, y, z});
        Vector3 aside = random.OnSphere();
        if (Dot(aside, outward) < 0) aside = -aside;
        Quaternion rotation = Quaternion::LookRotation(random.OnSphere(), random.OnSphere());
        GenericPickup::ServerSpawn(&pickup->gameObject, place, rotation,
                                   Slerp(outward, aside, burstSpread).Normalized(), burstSpeed);
    }
}

Routine Geode::ServerDestroyEmpty() {
    co_await Seconds{0.1}; // so that clients still get the message about the last part
    Destroy(gameObject);
}

void Geode::RpcPartHit(uint8_t index, Vector3 worldHitDirection, Vector3 at) {
    SoundFX::PlayAt(partHitSound, at);
    if (index >= parts.size() || !parts[index]) return;
    Transform& part = parts[index]->transform;
    Vector3 rest = _rest[index],
            way = transform.ToLocalDirection(worldHitDirection).Normalized() * shakeAmount;
    _jolts[index].Cancel();
    _jolts[index] = StartTween(part.gameObject, shakeDuration,
                               [&part, rest, way](float out) { part.SetLocalPosition(rest + way * out); },
                               {.ease = Ease::Punch, .done = [&part, rest] { part.SetLocalPosition(rest); }});
}

void Geode::RpcPartBroke(uint8_t, Vector3 at, Vector3 outward) {
    SoundFX::PlayAt(partBreakSound, at);
    if (HitEffectsManager* effects = HitEffectsManager::Instance())
        effects->Play(partBreakEffect.Get(), at, outward);
}

// Saves

HeldItem::SaveData Geode::GetItemSaveData() const {
    SaveData data = Super::GetItemSaveData();
    data["geodeBroken"] = std::to_string(_brokenMask);
    return data;
}

void Geode::ApplyItemSaveData(const SaveData& data) {
    Super::ApplyItemSaveData(data);
    auto saved = data.find("geodeBroken");
    if (saved == data.end()) return;
    _brokenMask = Parse<uint64_t>(saved->second).value_or(_brokenMask);
    ApplyMask();
}
