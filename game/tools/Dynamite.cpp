#include "game/tools/Dynamite.h"

#include "engine/effects/ParticleSystem.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/render/Light.h"
#include "game/day/GamePause.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/terrain/TerrainType.h"
#include "game/tools/TerrainTypeInfo.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(Dynamite) {
    FIELDS(fuseParticles, fuseLoopSound, fuseDuration, fuse, fuseLength, explosionObject, visualMesh, flash,
           despawnDelay, dropIgniteChance, minStickSpeed, heatDigs, explosionRadius, explosionForce,
           explosionUpwardModifier, terrainDamageWeight, terrainDamageRadius, maxPickupVolume,
           breakableTerrainTypes, shellHitThreshold, shellDamageRadius, maxShellSplits, shellSplitsPerFrame,
           knockOutDuration, scaffoldLoosenAmount, scaffoldRadius, shakeRadius, shakeMagnitude);
    COMMAND(CmdLand);
    COMMAND(CmdStick, AnyClient);
    RPC(RpcPlayShake);
    TARGET(TargetRefusedTip);
}

void Dynamite::Awake() {
    Super::Awake();
    for (Collider* collider : gameObject.GetAllInChildren<Collider>(true))
        if (!collider->IsTrigger()) _solids.emplace_back(collider);
    if (fuse) _fuseRest = fuse->transform.LocalPosition();
}

void Dynamite::OnDestroy() { _hiss.Stop(); }

// The fuse

void Dynamite::Ignite(uint64_t creditSteamId) {
    SERVER_ONLY();
    if (isLit || _hasExploded || IsPocketed()) return;
    _creditSteamId = creditSteamId != 0 ? creditSteamId : _lastHolderSteamId;
    _fuseEndTime = GameTime::Now() + double(fuseDuration);
    isLit = true;
}

void Dynamite::OnIsLitChanged() {
    if (!isLit || _hasExploded) return;
    if (fuseParticles) fuseParticles->Play();
    if (!_hiss.IsPlaying()) _hiss = SoundFX::PlayLoopAttached(fuseLoopSound, transform);
}

void Dynamite::Update() {
    if (!isLit || _hasExploded) return;
    double left = _fuseEndTime - GameTime::Now();
    if (fuse) {
        float burnt = 1 - Clamp01(float(left) / fuseDuration);
        fuse->transform.SetLocalPosition(_fuseRest - Vector3{0, fuseLength * burnt, 0});
    }
    if (IsServer() && left <= 0) Explode();
}

// Holders

void Dynamite::OnPickUp() {
    _inFlight = _mayGoOff = false;
    _thrower = nullptr;
    _pendingStick = {};
    if (IsServer()) {
        _stick = {};
        const Player* player = holder->GetPlayer();
        if (player && player->playerController) _lastHolderSteamId = player->playerController->steamId;
    }
    LetGo();
}

void Dynamite::OnDrop() {
    _inFlight = _mayGoOff = true;
    _thrower = holder ? holder->GetPlayer() : nullptr;
    _throwTime = Time::Now();
    _lastPosition = transform.Position();
    _lastVelocity = {};
}

// The peer that moves the stick notices the landing, and the server decides at random, once for each drop.
void Dynamite::CmdLand() {
    if (!std::exchange(_mayGoOff, false) || holder || _hasExploded) return;
    if (Dice().Float(0, 1) >= dropIgniteChance) return;
    _creditSteamId = _lastHolderSteamId;
    Explode();
}

void Dynamite::OnPocketRefused() { Tips::Explain("Tip_PocketLitDynamite"); }

// Descriptions

void Dynamite::GetInfoAttributes(std::vector<ItemAttribute>& attributes) const {
    Super::GetInfoAttributes(attributes);
    TerrainTypeInfo::AddDeepestLayerRow(attributes, breakableTerrainTypes);
}

void Dynamite::GetShopDescription(std::vector<std::string>& lines) const {
    Super::GetShopDescription(lines);
    lines.push_back(LocalizationManager::Get("Item_Stat_Fuse", {fuseDuration}));
}
