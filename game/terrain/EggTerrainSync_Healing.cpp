#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/day/NightOrder.h"
#include "game/pickups/PhysicsPickup.h"
#include "game/pickups/PickupSettler.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/HeldItem.h"
#include "game/terrain/EggContents.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/TerrainSpike.h"

#include <algorithm>

namespace {
PeerLocal<std::vector<Ref<TerrainSpike>>> s_spikes;

constexpr size_t MaxProtectSpheres = 128, MaxPockets = 1024;

// Cuts long lists, and logs that.
template <class T>
void Limit(std::vector<T>& list, size_t most, const char* complaint) {
    if (list.size() <= most) return;
    LogError(fmt::runtime(complaint), list.size(), most);
    list.resize(most);
}

Routine HealTonight() {
    if (EggTerrainSync* egg = GameObject::Find<EggTerrainSync>()) co_await egg->ServerHealOvernight();
}
NightHook s_night(NightStep::HealFlesh, "EggTerrainSync", &HealTonight);
}

void EggTerrainSync::Register(TerrainSpike& spike) {
    if (std::find(s_spikes->begin(), s_spikes->end(), &spike) == s_spikes->end()) s_spikes->push_back(spike);
}
void EggTerrainSync::Unregister(TerrainSpike& spike) {
    std::erase_if(*s_spikes, [&](auto& listed) { return !listed || listed == &spike; });
}

std::vector<Vector4> EggTerrainSync::GatherProtectSpheres() {
    constexpr float PlayerProtectRadius = 1, PlayerProtectCentreHeight = 0.9f;
    std::vector<Vector4> spheres;
    for (auto& spike : *s_spikes)
        if (spike && spike->IsEmbedded()) spheres.push_back(spike->ProtectSphere());
    for (Player* player : GameManager::GetAllPlayerCharacters())
        spheres.push_back(
            {player->WorldPosition() + Vector3::Up() * PlayerProtectCentreHeight, PlayerProtectRadius});
    Limit(spheres, MaxProtectSpheres, "[EggTerrainSync] {} protect spheres, over cap {}");
    return spheres;
}

std::vector<CarvePrimitive> EggTerrainSync::ServerGatherPockets(Vector3 worldCentre,
                                                                float worldRadius) const {
    if (!_depositManager) return {};
    constexpr float BrushSlack = 1;
    float radius = worldRadius > 0 ? transform.ToLocalVector({worldRadius + BrushSlack, 0, 0}).Length() : 0;
    auto pockets = _depositManager->PocketsNear(transform.ToLocalPoint(worldCentre), radius);
    Limit(pockets, MaxPockets, "[EggTerrainSync] heal touches {} pocket prims, over cap {}");
    return pockets;
}

bool EggTerrainSync::ServerHealBusy() const {
    return _terrain->IsHealing() || _healSequenceActive || ServerWorldBusy();
}

Routine EggTerrainSync::ServerHealOvernight() {
    if (!NetworkServer::Require(__PRETTY_FUNCTION__)) co_return;
    co_await ServerHeal(_overnightHeal * (1 - Clamp01(survivalFactor01)), true, {}, 0, true, 0, 0);
    if (_overnightHeal > 0) co_await ServerSweepBuried(false);
}

Routine EggTerrainSync::ServerHealTick(float amount, bool settle) {
    if (!NetworkServer::Require(__PRETTY_FUNCTION__)) co_return;
    co_await ServerHeal(amount, settle, {}, 0, true, 0, 0);
}

Routine EggTerrainSync::ServerHealDebug(float amount) {
    if (!NetworkServer::Require(__PRETTY_FUNCTION__)) co_return;
    co_await ServerHeal(amount, true, {}, 0, true, 0, 0);
}

Routine EggTerrainSync::ServerHealAt(Vector3 worldCentre, float worldRadius, float amount, bool settle,
                                     bool respectShoring, float duration, float growthMetres) {
    if (!NetworkServer::Require(__PRETTY_FUNCTION__) || worldRadius <= 0) co_return;
    co_await ServerHeal(amount, settle, worldCentre, worldRadius, respectShoring, duration, growthMetres);
}

Routine EggTerrainSync::ServerHeal(float amount, bool settle, Vector3 worldCentre, float worldRadius,
                                   bool protects, float duration, float growthMetres) {
    constexpr float MaxWaitForHeal = 30;
    if ((amount <= 0 && growthMetres <= 0 && !settle) || ServerWorldBusy()) co_return;
    for (float waited = 0; _terrain->IsHealing() || _healSequenceActive; waited += Time::Delta()) {
        if (waited >= MaxWaitForHeal) {
            LogError("[EggTerrainSync] heal still in flight after {:.3g}s, skipping this heal",
                     MaxWaitForHeal);
            co_return;
        }
        co_await NextFrame{};
    }
    if (ServerWorldBusy()) co_return;

    // Players who are near when the heal begins stay free until its end.
    auto [steps, seconds] = _terrain->BuildHealSteps(amount, duration);
    bool narrows = growthMetres > 0;
    TerraformOp heal{.point = worldCentre, .radius = worldRadius, .isHeal = true};
    if (protects) heal.protect = GatherProtectSpheres();
    if (amount > 0 || narrows) heal.pockets = ServerGatherPockets(worldCentre, worldRadius);
    heal.growth = narrows ? growthMetres / float(steps.size()) : 0;

    struct Sequence { // also ends when the routine is stopped
        bool& active;
        ~Sequence() { active = false; }
    } sequence{_healSequenceActive};
    _healSequenceActive = steps.size() > 1;
    for (size_t i = 0; i < steps.size(); ++i) {
        bool last = i + 1 == steps.size();
        heal.weight = narrows ? 1 : steps[i];
        heal.settle = last && settle;
        Send<&EggTerrainSync::RpcHeal>(heal.weight, heal.settle, worldCentre, worldRadius, heal.protect,
                                       heal.growth, heal.pockets);
        co_await HealLocal(heal);
        if (last) break;
        if (ServerWorldBusy()) {
            LogWarning("[EggTerrainSync] gradual heal abandoned, world went busy mid-sequence");
            break;
        }
        co_await Seconds{seconds};
    }
}

Routine EggTerrainSync::HealLocal(TerraformOp heal) {
    if (heal.radius > 0)
        return _terrain->HealAt(heal.point, heal.radius, heal.weight, heal.settle, {},
                                std::move(heal.protect), heal.growth, std::move(heal.pockets));
    return _terrain->HealAsync(heal.weight, heal.settle, std::move(heal.protect), {},
                               std::move(heal.pockets));
}

void EggTerrainSync::RpcHeal(float amount, bool settle, Vector3 worldCentre, float worldRadius,
                             std::vector<Vector4> protect, float growthMetres,
                             std::vector<CarvePrimitive> pockets) {
    if (IsServer() || protect.size() > MaxProtectSpheres || pockets.size() > MaxPockets) return;
    ClientApply({.point = worldCentre,
                 .weight = amount,
                 .radius = worldRadius,
                 .isHeal = true,
                 .settle = settle,
                 .protect = std::move(protect),
                 .growth = growthMetres,
                 .pockets = std::move(pockets)});
}

// Once the flesh has changed and its meshes are there, spikes check whether they still hold.
void EggTerrainSync::CheckSpikeAnchors() {
    constexpr double PostLoadSettleSeconds = 2, SpikeCheckInterval = 0.5;
    int version = _terrain->DensityVersion();
    double now = Time::Now();
    if (ServerWorldBusy()) {
        _lastSpikeCheckVersion = version;
        _nextSpikeCheck = now + PostLoadSettleSeconds;
        return;
    }
    if (now < _nextSpikeCheck || version == _lastSpikeCheckVersion) return;
    if (_terrain->MeshesSettling() || _lastChunkBuiltFrame == Time::FrameNumber()) return;
    _nextSpikeCheck = now + SpikeCheckInterval;
    _lastSpikeCheckVersion = version;
    for (size_t i = s_spikes->size(); i-- > 0;)
        if (i < s_spikes->size() && (*s_spikes)[i]) (*s_spikes)[i]->ServerTickAnchor();
}

Routine EggTerrainSync::ServerSweepBuried(bool playersOnly) {
    if (!NetworkServer::Require(__PRETTY_FUNCTION__)) co_return;
    auto answered = std::make_shared<bool>(false); // outlives this routine, which may be stopped first
    _terrain->RequestDensityReadback(
        [this, answered, playersOnly](std::vector<float>* field, Vector3Int size) {
            *answered = true;
            if (field) SweepBuried(*field, size, playersOnly);
        });
    co_await Until{[&] { return *answered; }};
}

void EggTerrainSync::SweepBuried(std::span<const float> field, Vector3Int size, bool playersOnly) {
    constexpr float ObjectBurialClearance = 0.35f, PlayerBurialClearance = 1;
    auto isBuried = [&](Vector3 point, float clearance) {
        return _terrain->IsSolidAt(point, field, size) &&
               _terrain->IsSolidAt(point + Vector3::Up() * clearance, field, size);
    };
    int lost = 0, rescued = 0;
    if (!playersOnly) {
        auto sweep = [&](NetworkComponent& thing) {
            if (!isBuried(thing.transform.Position(), ObjectBurialClearance)) return;
            // A pickup that was still settling is removed for everyone, even for joiners, who have it beside the body.
            auto* pickup = thing.gameObject.Get<PickupSettler>()
                               ? thing.gameObject.GetInChildren<ResourcePickup>()
                               : nullptr;
            if (pickup && ResourcePickupManager::Instance())
                ResourcePickupManager::Instance()->Collect(pickup->Id);
            Destroy(thing.gameObject);
            ++lost;
        };
        for (PhysicsPickup* piece : GameObject::FindAll<PhysicsPickup>()) sweep(*piece);
        for (HeldItem* item : GameObject::FindAll<HeldItem>()) {
            if (!item->holder && !item->HeldInPlace()) sweep(*item);
        }
    }

    GameManager* game = GameManager::Instance();
    for (PlayerController* controller : GameManager::GetAllPlayerControllers()) {
        if (!game || !controller->player) continue;
        if (!isBuried(controller->player->WorldPosition(), PlayerBurialClearance)) continue;
        auto [position, rotation] = game->GetSpawnPoint(std::max<int>(controller->index, 0));
        controller->player->ServerRecoverTo(position, rotation);
        ++rescued;
    }
    if (lost > 0 || rescued > 0)
        LogInfo("[EggTerrainSync] flesh closed over {} object(s), dug out {} player(s)", lost, rescued);
}
