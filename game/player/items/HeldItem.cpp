#include "game/player/items/HeldItem.h"

#include "engine/audio/AudioSource.h"
#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTransform.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"
#include "engine/ui/canvas/Sprite.h"
#include "game/effects/HoverOutlineTarget.h"
#include "game/effects/LyingShadow.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/ClientHands.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(HeldItem) {
    FIELDS(itemNameKey, icon, scrapValue, shredColors, primaryHand, primaryGrip, secondaryGrip, gripRadius,
           rackPoint, breakEffect, throwVelocityMultiplier, tumbleSpinPerSpeed, maxTumbleSpin,
           itemMaxDepenetrationSpeed, maxDurability, breakSound, worldInfoKey, holdTip, holdOffset,
           holdRotation, verticalPitchInfluence, lookInfluence, springStrength, springDamper,
           rotationSpringStrength, rotationSpringDamper, wallAvoidance, wallCheckPoints, wallCheckRadius,
           wallCorrectionSmoothing);
    COMMAND(CmdUseDurability);
    RPC(RpcReleasedToWorld);
    RPC(RpcEnsureNetworkTransform);
    RPC(RpcPlayBreakEffect);
    TARGET(TargetPutBack);
}

namespace {
constexpr double DropSightSeconds = 0.25;
PeerLocal<Event<HeldItem&, bool, Vector3>> s_localEffectiveUse;
PeerLocal<ClientHands::WorkTime> s_work; // that wears out tools
}

Event<HeldItem&, bool, Vector3>& HeldItem::LocalEffectiveUse() { return *s_localEffectiveUse; }

void HeldItem::RaiseLocalEffectiveUse(bool alt, Vector3 point) {
    NoteWork();
    LocalEffectiveUse().Raise(*this, alt, point);
}

void HeldItem::NoteWork() { _workedAt = Time::Now(); }
bool HeldItem::HasJustWorked(double seconds) const { return Time::Now() < _workedAt + seconds; }

void HeldItem::Awake() {
    itemRigidbody = gameObject.Get<Rigidbody>();
    if (itemRigidbody) {
        _authoredInterpolation = itemRigidbody->interpolate;
        itemRigidbody->maxDepenetrationSpeed = itemMaxDepenetrationSpeed;
    }
    _mover = gameObject.Get<NetworkTransform>();
    _durability = maxDurability;
    CacheGrips();
    HoverOutlineTarget::EnsureOn(gameObject);
    gameObject.Add<LyingShadow>();
}

bool HeldItem::IsUntouchedScenePlacement() const { return Identity().SceneId() != 0 && !_everHeld; }

void HeldItem::OnPickupLockedChanged(bool, bool) { PickupLockSince = Time::Unscaled(); }

// Picked up, pocketed, dropped

void HeldItem::PickUp(PlayerItemHolder& newHolder) {
    // The host is told twice about what it did itself, as server and as client.
    if (holder == &newHolder && !_pocketed) return;
    Ref<PlayerItemHolder> before = holder;
    TakeOutOfPocket();
    if (before && before != &newHolder) before->ForgetItem(*this);
    holder = newHolder;
    if (NetworkServer::IsActive()) _everHeld = true;
    _reclaim.Stop();
    _touchAgain.Stop();
    SetPassesPlayers(true);
    if (itemRigidbody) itemRigidbody->SetKinematic(true);
    SuspendInterpolation();
    if (_mover) _mover->SetEnabled(false);
    _lags = _checks = false;
    OnPickUp();
}

void HeldItem::PutInPocket() {
    if (std::exchange(_pocketed, true)) return;
    OnPocket();
    SwitchParts(false);
}

void HeldItem::TakeOutOfPocket() {
    if (!std::exchange(_pocketed, false)) return;
    SwitchParts(true);
    _lags = _checks = false;
    OnUnpocket();
}

// In a pocket it can't be seen, heard or touched. Only parts that were switched off for the pocket are switched on
// again.
void HeldItem::SwitchParts(bool shown) {
    std::vector<Ref<Component>> parts = std::exchange(_hidden, {});
    if (!shown)
        for (Component* part : gameObject.GetAllInChildren<Component>(true)) parts.emplace_back(part);
    for (const Ref<Component>& part : parts) {
        if (!part) continue;
        bool changes = false;
        if (auto* renderer = dynamic_cast<Renderer*>(part.Get())) {
            changes = renderer->forcedOff == shown;
            renderer->forcedOff = !shown;
        } else if (auto* source = dynamic_cast<AudioSource*>(part.Get())) {
            changes = source->mute == shown;
            source->mute = !shown;
        } else if (dynamic_cast<Collider*>(part.Get()) || dynamic_cast<Light*>(part.Get())) {
            changes = part->IsEnabled() != shown;
            part->SetEnabled(shown);
        }
        if (changes && !shown) _hidden.push_back(part);
    }
}

void HeldItem::Drop(Vector3 velocity) {
    TakeOutOfPocket();
    Ref<Player> player = holder ? holder->GetPlayer() : nullptr;
    const PlayerController* controller = player ? player->playerController.Get() : nullptr;
    bool hasName = controller && !controller->steamName->empty();
    _lastDrop = {.by = hasName  ? controller->steamName.Get()
                       : holder ? holder->gameObject.name
                                : "nobody",
                 .position = transform.Position(),
                 .velocity = velocity,
                 .time = Time::Now()};
    if (holder && !ReleasedIntoTerrain()) _lastDrop.sight = holder->GetSightOrigin(*this);
    OnDrop();
    holder = nullptr;
    _touchAgain.Stop();
    _touchAgain = StartRoutine(TouchPlayersAgain(player));

    RestoreInterpolation();
    if (_mover) _mover->SetEnabled(true);
    if (!itemRigidbody || !DropsWithPhysics()) return;
    if (_lastDrop.sight) ComeOutOfWall(*_lastDrop.sight);
    itemRigidbody->SetKinematic(false);
    itemRigidbody->SetVelocity(velocity);
    float speed = velocity.Length();
    if (speed <= 0.01f || tumbleSpinPerSpeed <= 0) return;
    Random& random = Dice();
    float spin = Min(tumbleSpinPerSpeed * speed, maxTumbleSpin) * random.Float(0.5f, 1) * DegToRad;
    itemRigidbody->SetAngularVelocity(random.OnSphere() * spin);
}

// Carried items pass through players. After a drop this continues until the item has left the dropper's body, but not
// for long. Other players nearby can be hit.

void HeldItem::SetPassesPlayers(bool passes) {
    Collider::SetLayers(gameObject, Layers::Number(passes ? "IgnorePlayer" : "Items"));
}

Routine HeldItem::TouchPlayersAgain(Ref<Player> dropper) {
    static constexpr uint32_t bodies = 1u << Layers::Player | 1u << Layers::Ragdoll;
    auto touchesDropper = [&] {
        for (Collider* collider : gameObject.GetAllInChildren<Collider>()) {
            Collider* found[32];
            Bounds box = collider->GetBounds();
            size_t count = Physics::OverlapBox(box.Center(), box.Size() / 2, {}, found, bodies,
                                               Physics::Triggers::Ignore);
            for (const Collider* body : std::span(found, count))
                if (body->gameObject.GetInParents<Player>() == dropper) return true;
        }
        return false;
    };
    for (float elapsed = 0; elapsed < 1 && dropper && touchesDropper(); elapsed += Time::Delta())
        co_await PhysicsStep{};
    SetPassesPlayers(false);
}

std::optional<Vector3> HeldItem::TakeDropSight() {
    std::optional<Vector3> sight = std::exchange(_lastDrop.sight, {});
    return sight && Time::Now() - _lastDrop.time <= DropSightSeconds ? sight : std::nullopt;
}

std::string HeldItem::DescribeLastDrop() const {
    if (_lastDrop.time < 0) return "never dropped this session";
    return FormatText("last dropped by {0} at {1:F2}, {2:0}s ago",
                      {_lastDrop.by, _lastDrop.position, Time::Now() - _lastDrop.time});
}

// Taken away by the server

void HeldItem::ServerTakeFromHolder() {
    SERVER_ONLY();
    if (!holder) return;
    if (auto* sync = holder->gameObject.GetInParents<NetworkItemSync>())
        sync->ServerTakeItem(this);
    else
        ServerReleaseToWorld();
}

void HeldItem::ServerReleaseToWorld() {
    SERVER_ONLY();
    if (!holder) return;
    Vector3 position = transform.Position();
    Quaternion rotation = transform.Rotation();
    LetGoLocally();
    EnableNetworkTransform(position, rotation);
    ServerGiveToHost();
    Send<&HeldItem::RpcReleasedToWorld>(position, rotation);
}

void HeldItem::RpcReleasedToWorld(Vector3 position, Quaternion rotation) {
    if (IsServer()) return;
    LetGoLocally();
    EnableNetworkTransform(position, rotation);
}

void HeldItem::LetGoLocally() {
    Ref<PlayerItemHolder> before = holder;
    if (!before) return;
    before->ReleaseItemLocal(*this);
    if (holder == before) Drop({});
}

// Wear

void HeldItem::UseDurability(int amount) {
    if (!HasDurability() || _durability <= 0) return;
    if (IsServer())
        ServerUseDurability(amount);
    else
        Send<&HeldItem::CmdUseDurability>(amount);
}

// One use at a time, and no faster than by working, so that no client can wear out a tool at once, or one that it
// isn't holding.
void HeldItem::CmdUseDurability(Connection& sender, int amount) {
    if (holder && s_work->Take(sender, SecondsPerUse())) ServerUseDurability(std::min(amount, 1));
}

void HeldItem::ServerUseDurability(int amount) {
    SERVER_ONLY();
    if (amount < 1 || !HasDurability() || _durability < 1) return;
    _durability = std::max(0, int(_durability) - std::min(amount, maxDurability));
    if (_durability < 1) ServerBreak();
}

void HeldItem::ServerSetDurabilityFraction(float fraction) {
    SERVER_ONLY();
    if (HasDurability())
        _durability = std::clamp(RoundToInt(float(maxDurability) * fraction), 1, maxDurability);
}

void HeldItem::ServerBreak() {
    Vector3 point = transform.Position();
    const Player* player = holder ? holder->GetPlayer() : nullptr;
    uint32_t breaker = player ? player->NetId() : 0;
    ServerTakeFromHolder();
    Send<&HeldItem::RpcPlayBreakEffect>(breaker);
    PlayBreakEffect(point, breaker);
    Destroy(gameObject);
}

void HeldItem::RpcPlayBreakEffect(uint32_t breakerNetId) {
    PlayBreakEffect(transform.Position(), breakerNetId);
}

void HeldItem::PlayBreakEffect(Vector3 point, uint32_t breakerNetId) {
    if (std::exchange(_breakEffectPlayed, true)) return;
    const Player* local = Player::Local();
    if (local && breakerNetId != 0 && local->NetId() == breakerNetId) Tips::Explain("Tip_ToolBroke");
    SoundFX::PlayAt(breakSound, point);
    if (!breakEffect) return;
    breakEffect->transform.SetParent(nullptr);
    breakEffect->SetActive(true);
}

// Descriptions

std::string HeldItem::GetDisplayName() const {
    return itemNameKey.empty() ? gameObject.name : LocalizationManager::Get(itemNameKey);
}

std::optional<ItemAttribute> HeldItem::DurabilityMeter() const {
    if (!HasDurability()) return {};
    constexpr float LastOfIt = 0.1f;
    auto meter = ItemAttribute::Meter("Attr_Durability", _durability, maxDurability);
    meter.warns = meter.fill <= LastOfIt;
    return meter;
}

void HeldItem::GetItemAttributes(std::vector<ItemAttribute>& attributes) const {
    if (auto meter = DurabilityMeter()) attributes.push_back(*meter);
}

bool HeldItem::ShowInfo() const { return !worldInfoKey.empty() && IsFree(); }

void HeldItem::GetInfoAttributes(std::vector<ItemAttribute>& attributes) const {
    if (!worldInfoKey.empty())
        attributes.push_back(ItemAttribute::Plain(LocalizationManager::Get(worldInfoKey)));
    if (auto meter = DurabilityMeter()) attributes.push_back(*meter);
}

void HeldItem::GetShopDescription(std::vector<std::string>& lines) const {
    if (HasDurability()) lines.push_back(LocalizationManager::Get("Item_Stat_Durability", {maxDurability}));
}

// Saving

void HeldItem::ServerExemptFromSave() {
    SERVER_ONLY();
    _saveExempt = true;
}

void HeldItem::ServerRestoreEverHeld(bool everHeld) {
    SERVER_ONLY();
    _everHeld = everHeld;
}

HeldItem::SaveData HeldItem::GetItemSaveData() const {
    SaveData data;
    if (HasDurability()) data["durability"] = std::to_string(_durability);
    if (_isWorthless) data["worthless"] = "1";
    return data;
}

std::optional<int> HeldItem::SavedNumber(const SaveData& data, const std::string& key) {
    auto saved = data.find(key);
    return saved == data.end() ? std::nullopt : Parse<int>(saved->second);
}

void HeldItem::ApplyItemSaveData(const SaveData& data) {
    SERVER_ONLY();
    if (auto saved = SavedNumber(data, "durability")) _durability = *saved;
    if (data.contains("worthless")) MakeWorthless();
}
