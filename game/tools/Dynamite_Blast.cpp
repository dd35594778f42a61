// The explosion: everything happens on the server, once.
#include "engine/effects/CameraShaker.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/Light.h"
#include "game/agitation/AgitationManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/deposits/Geode.h"
#include "game/notices/Tips.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/scaffold/ScaffoldBoltVisual.h"
#include "game/scaffold/ScaffoldSync.h"
#include "game/scaffold/ScaffoldVisual.h"
#include "game/services/Achievements.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/TerrainDigging.h"
#include "game/terrain/TerrainType.h"
#include "game/tools/Dynamite.h"
#include "game/tunnel/TunnelTerrain.h"

namespace {
PeerLocal<double> s_faded; // when the last flash has, on this peer

uint32_t Walls() {
    static const uint32_t layers = Layers::Mask({"Default", "Ground", "Doors", "OpenDoors"});
    return layers;
}

// All things of a kind around a place, without duplicates.
template <class Part>
std::vector<Part*> Around(Vector3 centre, float radius,
                          Physics::Triggers triggers = Physics::Triggers::Ignore) {
    std::vector<Collider*> found;
    size_t count = 0;
    while (count == found.size()) { // a big heap has many
        found.resize(2 * count + 256);
        count = Physics::OverlapSphere(centre, radius, found, ~0u, triggers);
    }
    std::vector<Part*> parts;
    for (Collider* collider : std::span(found).first(count)) {
        Part* part = collider->gameObject.GetInParents<Part>();
        if (part && std::ranges::find(parts, part) == parts.end()) parts.push_back(part);
    }
    return parts;
}
}

void Dynamite::Explode() {
    SERVER_ONLY();
    if (_hasExploded) return;
    Vector3 centre = transform.Position();
    ServerTakeFromHolder();
    PickupLocked = true;
    _hasExploded = true;
    _stick = {};
    Send<&Dynamite::RpcPlayShake>(centre);
    StartRoutine(Vanish());

    DailyTaskManager::ServerReport(WorkOrderVerb::Detonate, 1);
    ShiftSummaryManager::ServerReportWork(_creditSteamId, WorkCategory::Detonate, 1);
    const EggDrainField* egg = EggTerrainSync::Drain();
    if (egg && egg->IsInsideEgg(centre, terrainDamageRadius))
        AgitationManager::ServerAddDigs(centre, float(heatDigs - 1));

    for (IDiggableTerrain* terrain : {static_cast<IDiggableTerrain*>(GameObject::Find<EggTerrainSync>()),
                                      static_cast<IDiggableTerrain*>(TunnelTerrain::Instance())})
        if (terrain)
            terrain->ServerExplode(centre, terrainDamageWeight, terrainDamageRadius, maxPickupVolume,
                                   breakableTerrainTypes, _creditSteamId);
    ShowRefusedTip(centre);
    if (auto* shell = GameObject::Find<EggShellSync>()) StartRoutine(BreakShell(shell, centre));
    for (Geode* geode : Around<Geode>(centre, terrainDamageRadius))
        geode->ServerBlast(centre, terrainDamageRadius);
    ThrowBodies(centre);
    KnockOutPlayers(centre);
    LoosenBolts(centre);
    LightOthers(centre);
}

// Walls protect what is behind them. A bolt's own piece doesn't.
bool Dynamite::IsInSight(Vector3 from, Vector3 to, const ScaffoldBoltVisual* bolt) const {
    constexpr float Start = 0.1f;
    Vector3 way = to - from;
    float distance = way.Length();
    if (distance < Start) return true;
    const auto* piece = bolt ? bolt->gameObject.GetInParents<ScaffoldVisual>() : nullptr;
    auto shields = [&](const RaycastHit& hit) {
        return !piece || hit.collider->gameObject.GetInParents<ScaffoldVisual>() != piece;
    };
    return !Physics::Linecast(from + way * (Start / distance), to, Walls(), Physics::Triggers::Ignore,
                              shields);
}

// Tells the player who set it off what it can't break.
void Dynamite::ShowRefusedTip(Vector3 centre) {
    const PlayerController* player = GameManager::GetPlayerControllerFromSteamId(_creditSteamId);
    if (!player || !player->Owner() || breakableTerrainTypes.empty()) return;
    auto refusal = [&](const RaycastHit& hit) {
        const TerrainType* type = TerrainDigging::StruckType(hit);
        bool breaks =
            std::ranges::any_of(breakableTerrainTypes, [&](const auto& each) { return each.get() == type; });
        return type && !breaks ? type->refusedTip : "";
    };
    for (int x = -1; x <= 1; ++x)
        for (int y = -1; y <= 1; ++y)
            for (int z = -1; z <= 1; ++z) {
                if ((x + y + z) % 2 == 0) continue; // only the sides and corners of a cube
                RaycastHit hit;
                if (Physics::Raycast(centre, {float(x), float(y), float(z)}, hit, terrainDamageRadius, ~0u,
                                     Physics::Triggers::Ignore,
                                     [&](const RaycastHit& each) { return !refusal(each).empty(); }))
                    return Send<&Dynamite::TargetRefusedTip>(*player->Owner(), refusal(hit));
            }
}

void Dynamite::ThrowBodies(Vector3 centre) {
    if (auto* pieces = ResourcePickupManager::Instance())
        pieces->UnsupportPickupsNear(centre, terrainDamageRadius); // resting ones have no body
    for (Rigidbody* body : Around<Rigidbody>(centre, explosionRadius))
        if (body != itemRigidbody && !body->IsKinematic() && IsInSight(centre, body->CenterOfMass()))
            body->AddExplosion(explosionForce, centre, explosionRadius, explosionUpwardModifier);
}

void Dynamite::KnockOutPlayers(Vector3 centre) const {
    constexpr float ImpulsePerForce = 2.5f;
    for (const PlayerController* controller : GameManager::GetAllPlayerControllers()) {
        Player* player = controller->player.Get();
        if (!player || !player->GetCharacter()) continue;
        Vector3 chest = player->WorldPosition() + Vector3::Up(), way = chest - centre;
        float distance = way.Length();
        if (distance > explosionRadius || !IsInSight(centre, chest)) continue;
        float share = distance / explosionRadius;
        Vector3 direction = distance > 0.001f ? way / distance : Vector3::Up();
        Vector3 impulse = (direction + Vector3::Up() * explosionUpwardModifier) *
                          ((1 - share) * explosionForce * ImpulsePerForce);
        player->ServerKnockOut(Lerp(knockOutDuration.x, knockOutDuration.y, share), impulse, chest);
        if (_creditSteamId != 0 && controller->steamId == _creditSteamId)
            Achievements::ServerGrant(_creditSteamId, "OWN_GOAL");
    }
}

void Dynamite::LoosenBolts(Vector3 centre) const {
    auto* scaffold = GameObject::Find<ScaffoldSync>();
    if (!scaffold || scaffoldRadius <= 0) return;
    struct Blow {
        int piece, bolt;
        float amount;
    };
    std::vector<Blow> blows; // collected first, as they can bring pieces down
    for (const ScaffoldBoltVisual* bolt : ScaffoldBoltVisual::Active()) {
        Vector3 place = bolt->transform.Position();
        float amount = Clamp01((1 - Distance(place, centre) / scaffoldRadius) * scaffoldLoosenAmount);
        if (amount > 0.01f && IsInSight(centre, place, bolt))
            blows.push_back({bolt->PieceId(), bolt->BoltIndex(), amount});
    }
    for (const Blow& blow : blows) scaffold->RequestLoosenBolt(blow.piece, blow.bolt, blow.amount);
}

// Sticks that are attached to something, or in a cart, are triggers.
void Dynamite::LightOthers(Vector3 centre) const {
    for (Dynamite* other : Around<Dynamite>(centre, explosionRadius, Physics::Triggers::Hit))
        if (other != this) other->Ignite(_creditSteamId);
}

// Always the nearest piece, so the parts that it splits into come next. Anything that comes off is credited to the
// player who set off the blast.
Routine Dynamite::BreakShell(Ref<EggShellSync> shell, Vector3 centre) {
    for (int count = 0; count < maxShellSplits && shell; ++count) {
        EggShellChunk* nearest = nullptr;
        float least = shellDamageRadius * shellDamageRadius;
        for (EggShellChunk* chunk : Around<EggShellChunk>(centre, shellDamageRadius)) {
            const auto* collider = chunk->gameObject.Get<Collider>();
            if (!chunk->Manager() || !collider) continue;
            float distance = (collider->GetBounds().ClosestPoint(centre) - centre).SqrLength();
            if (distance >= least) continue;
            least = distance;
            nearest = chunk;
        }
        if (!nearest) co_return;
        const PlayerController* player = GameManager::GetPlayerControllerFromSteamId(_creditSteamId);
        if (nearest->CanBePeeled())
            shell->RequestPeelChunk(nearest->ChunkId(), player ? &player->Identity() : nullptr);
        else
            shell->ServerBlastChunk(nearest->ChunkId(), shellHitThreshold); // heatDigs covers all of it
        if ((count + 1) % shellSplitsPerFrame == 0) co_await NextFrame{};
    }
}

Routine Dynamite::Vanish() {
    co_await Seconds{despawnDelay};
    Destroy(gameObject);
}

// Effects that everyone sees and feels

void Dynamite::OnHasExplodedChanged() {
    if (!_hasExploded) return;
    if (fuseParticles) fuseParticles->Stop(), fuseParticles->Clear();
    _hiss.Stop();
    if (visualMesh) visualMesh->SetActive(false);
    itemRigidbody->SetKinematic(true);
    for (Collider* collider : gameObject.GetAllInChildren<Collider>(true)) collider->SetEnabled(false);
    if (!explosionObject) return;
    explosionObject->transform.SetRotation({});
    explosionObject->SetActive(true);
    if (flash) Flash();
}

// Blasts that follow each other quickly share a flash: more than three a second can cause seizures.
void Dynamite::Flash() {
    constexpr float FadeTime = 0.5f;
    if (Time::Now() < *s_faded) return flash->gameObject.SetActive(false);
    *s_faded = Time::Now() + double(FadeTime);
    StartTween(gameObject, flash->intensity, 0, FadeTime, [this](float left) { flash->intensity = left; });
}

void Dynamite::RpcPlayShake(Vector3 centre) {
    CameraShaker* shaker = CameraShaker::Current();
    if (!shaker) return;
    float share = 1 - Distance(shaker->transform.Position(), centre) / shakeRadius;
    if (share > 0) shaker->Shake(share * shakeMagnitude, 6, 0.05f, 1.2f);
}

void Dynamite::TargetRefusedTip(Connection&, std::string key) { Tips::ShowRepeating(key, 60); }
