#include "game/menus/PingSystem.h"

#include "engine/net/NetworkClock.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "game/economy/ResourceTypeNames.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/Tips.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/body/CoatColors.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/terrain/TerrainType.h"
#include "game/tools/TerrainTypeInfo.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(PingSystem) {
    FIELDS(range, lifetimeSeconds, cooldownSeconds, pingSound);
    COMMAND(CmdPing);
    RPC(RpcPing, ExcludeOwner);
}

void PingSystem::Awake() { _player = gameObject.Get<Player>(); }

void PingSystem::Update() {
    if (!IsOwner() || !_player->IsInputReady() || !_player->GameplayInput()->Ping.WasPressed()) return;
    RaycastHit hit;
    if (Time::Unscaled() < _nextPing || !_player->ViewCamera() || !Aim(hit)) return;
    _nextPing = Time::Unscaled() + double(cooldownSeconds);
    Ping ping = Describe(hit);
    Show(ping);
    Send<&PingSystem::CmdPing>(ping.point, ping.kind, ping.objectId, ping.resource);
    Tips::MarkSeenQuietly("Tip_Ping");
}

// Ignores the player's own body and what they are holding.
bool PingSystem::Aim(RaycastHit& hit) const {
    auto isOthers = [&](const RaycastHit& each) {
        const GameObject& object = each.collider->gameObject;
        const auto* item = object.GetInParents<HeldItem>();
        return !object.transform.IsUnder(transform) &&
               !(item && item->holder && item->holder->GetPlayer() == _player);
    };
    const Transform& eye = _player->ViewCamera()->transform;
    return Physics::Raycast(eye.Position(), eye.Forward(), hit, range, Physics::UsualLayers,
                            Physics::Triggers::Ignore, isOthers);
}

PingSystem::Ping PingSystem::Describe(const RaycastHit& hit) {
    Ping ping{.point = hit.point};
    const GameObject& object = hit.collider->gameObject;
    const auto* identity = object.GetInParents<NetworkIdentity>();
    if (object.GetInParents<IWorldInfo>() && identity && identity->NetId() != 0) {
        ping.kind = PingKind::Object;
        ping.objectId = identity->NetId();
    } else if (const auto* terrain = object.GetInParents<IDiggableTerrain>()) {
        constexpr float Depth = 0.05f; // under the surface
        const TerrainType* type = terrain->TypeAt(hit.point - hit.normal * Depth);
        if (type && !TerrainTypeInfo::IsSecret(*type))
            ping.kind = PingKind::Layer, ping.resource = type->resourceType;
    }
    return ping;
}

void PingSystem::Show(const Ping& ping) {
    std::string label;
    Transform* follow = nullptr;
    if (ping.kind == PingKind::Layer)
        label = LocalizationManager::Get(ResourceTypeNames::NameKey(ping.resource));
    if (NetworkIdentity* object =
            ping.kind == PingKind::Object ? GameManager::GetIdentityFromNetId(ping.objectId) : nullptr) {
        follow = &object->transform;
        if (const auto* info = object->gameObject.GetInChildren<IWorldInfo>()) label = info->GetInfoTitle();
    }
    const PlayerController* who = _player->playerController.Get();
    HudWaypoints::ShowPing(fmt::format("ping:{}", NetId()), follow, follow ? follow->Position() : ping.point,
                           who ? CoatColors::Of(who->steamId) : Color(), label, lifetimeSeconds);
    SoundFX::Play(pingSound);
}

void PingSystem::CmdPing(Vector3 point, PingKind kind, uint32_t objectId, ResourceType resource) {
    bool isKnown =
        kind <= PingKind::Object && resource >= ResourceType::EggShell && resource <= ResourceType::Stone;
    if (!isKnown || Network::Time() < _serverNextPing) return;
    _serverNextPing = Network::Time() + double(cooldownSeconds);
    Send<&PingSystem::RpcPing>(point, kind, objectId, resource);
}

void PingSystem::RpcPing(Vector3 point, PingKind kind, uint32_t objectId, ResourceType resource) {
    Show({point, kind, objectId, resource});
}
