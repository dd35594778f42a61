#include "game/shop/ShopDispenser.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/MeshRenderer.h"
#include "game/day/NightOrder.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/notices/HudWaypoints.h"

COMPONENT_CLASS(ShopDispenser) {
    PRIVATE_FIELDS(leftDoor, rightDoor, openDuration, closeDuration, openEase, closeEase, spawnPoint,
                   spawnSpread, pushSpeed, randomizeRotation, chargeDuration, openHoldBeforeDrop,
                   interItemDelay, holdBeforeClose, resetDuration, bulbRenderer, bulbFillProperty, openSound,
                   closeSound, conveyorLoopSound, conveyorStartDelay, conveyorTailDuration);
    FIELDS(waypoint, doorId);
    RPC(RpcShowWaypoint);
    RPC(RpcCharge);
    RPC(RpcOpen);
    RPC(RpcClose);
    RPC(RpcResetBulb);
    RPC(RpcStartConveyor);
    RPC(RpcStopConveyor);
}

// The night saves the world, including everything that was paid for.
static NightHook s_dropAll(NightStep::CloseDay, "ShopDispenser", [] {
    for (ShopDispenser* dispenser : GameObject::FindAll<ShopDispenser>()) dispenser->ServerDropAll();
});

void ShopDispenser::Awake() {
    _leaves[0].door = _leftDoor;
    _leaves[1].door = _rightDoor;
    for (Leaf& leaf : _leaves)
        if (leaf.door) leaf.closed = leaf.door->transform.LocalRotation();
    SetBulb(0);
    if (!waypoint) LogError("ShopDispenser '{}': 'waypoint' is not assigned", gameObject.name);
}

// The server

void ShopDispenser::ServerDispense(GameObject* original, std::function<void(GameObject&)> configure,
                                   bool guide) {
    SERVER_ONLY();
    if (!original) return;
    if (!IsServer())
        return LogError("ShopDispenser '{}': dispense '{}' requested before it spawned on server",
                        gameObject.name, original->name);
    _pending.push_back({original, std::move(configure)});
    if (!_routine.IsRunning()) _routine = StartRoutine(Dispense());
    if (guide && !std::exchange(_guided, true)) ServerLeadHere();
}

void ShopDispenser::ServerLeadHere() {
    SERVER_ONLY();
    if (DailyTaskManager* orders = DailyTaskManager::Instance()) orders->ServerGrantHardshipDoor(doorId);
    Send<&ShopDispenser::RpcShowWaypoint>();
    _leadsHere = true;
    _leadEnd.Cancel();
    _leadEnd =
        CallLater(gameObject, waypoint ? waypoint->clearAfterSeconds : 0, [this] { _leadsHere = false; });
}

Routine ShopDispenser::Dispense() {
    _conveyorStart =
        CallLater(gameObject, _conveyorStartDelay, [this] { Send<&ShopDispenser::RpcStartConveyor>(); });
    while (!_pending.empty()) {
        _bulbFull = true;
        Send<&ShopDispenser::RpcCharge>();
        co_await Seconds{double(_chargeDuration)};
        _isOpen = true;
        Send<&ShopDispenser::RpcOpen>();
        co_await Seconds{double(_openDuration + _openHoldBeforeDrop)};
        SpawnNext();
        while (!_pending.empty()) {
            co_await Seconds{double(_interItemDelay)};
            SpawnNext();
        }
        co_await Seconds{double(_holdBeforeClose)};
        _isOpen = false;
        Send<&ShopDispenser::RpcClose>();
        co_await Seconds{double(_closeDuration)};
        _bulbFull = false;
        Send<&ShopDispenser::RpcResetBulb>();
        co_await Seconds{double(_resetDuration)};
    }
    if (_conveyorStart.IsRunning())
        _conveyorStart.Cancel();
    else
        Send<&ShopDispenser::RpcStopConveyor>(_conveyorTailDuration);
    _guided = false;
}

void ShopDispenser::ServerDropAll() {
    SERVER_ONLY();
    while (!_pending.empty()) SpawnNext();
}

void ShopDispenser::SpawnNext() {
    if (_pending.empty()) return;
    PendingItem item = std::move(_pending.front());
    _pending.pop_front();
    if (!item.original) return;
    Random& random = Dice();
    const Transform& point = _spawnPoint ? _spawnPoint->transform : transform;
    Vector3 aside;
    aside.x = random.Float(-_spawnSpread, _spawnSpread);
    aside.z = random.Float(-_spawnSpread, _spawnSpread);
    Quaternion rotation = _randomizeRotation ? Quaternion::LookRotation(random.OnSphere(), random.OnSphere())
                                             : point.Rotation();
    GameObject& object = Instantiate(*item.original, point.Position() + aside, rotation);
    if (auto* body = object.Get<Rigidbody>()) body->SetVelocity(point.Forward() * _pushSpeed);
    if (item.configure) item.configure(object);
    NetworkServer::Spawn(object);
}

// Picture and sound

void ShopDispenser::OnClientStart() {
    for (Leaf& leaf : _leaves) Turn(leaf, _isOpen ? leaf.openAngle : 0);
    SetBulb(_bulbFull);
    if (_leadsHere && !IsServer()) RpcShowWaypoint();
}

void ShopDispenser::RpcShowWaypoint() {
    if (waypoint) HudWaypoints::Show(*waypoint);
}

void ShopDispenser::RpcOpen() { Swing(true); }
void ShopDispenser::RpcClose() { Swing(false); }

void ShopDispenser::Swing(bool open) {
    SoundFX::PlayAt(open ? _openSound : _closeSound, transform.Position());
    for (Leaf& leaf : _leaves) {
        leaf.swing.Cancel();
        leaf.swing = StartTween(
            gameObject, leaf.angle, open ? leaf.openAngle : 0, open ? _openDuration : _closeDuration,
            [this, &leaf](float angle) { Turn(leaf, angle); }, {.ease = open ? _openEase : _closeEase});
    }
}

void ShopDispenser::Turn(Leaf& leaf, float angle) {
    leaf.angle = angle;
    if (leaf.door)
        leaf.door->transform.SetLocalRotation(leaf.closed * Quaternion::AngleAxis(angle, Vector3::Right()));
}

void ShopDispenser::RpcCharge() {
    _bulb.Cancel();
    _bulb = StartTween(gameObject, _chargeDuration, [this](float fill) { SetBulb(fill); });
}

void ShopDispenser::RpcResetBulb() {
    _bulb.Cancel();
    _bulb = StartTween(gameObject, _resetDuration, [this](float emptied) { SetBulb(1 - emptied); });
}

void ShopDispenser::SetBulb(float fill) {
    if (_bulbRenderer) _bulbRenderer->Overrides().Set(_bulbFillProperty, fill);
}

void ShopDispenser::RpcStartConveyor() {
    _conveyorStop.Cancel();
    if (!_conveyorLoop.IsPlaying()) _conveyorLoop = SoundFX::PlayLoopAttached(_conveyorLoopSound, transform);
}

void ShopDispenser::RpcStopConveyor(float delay) {
    _conveyorStop.Cancel();
    _conveyorStop = CallLater(gameObject, delay, [this] { std::exchange(_conveyorLoop, {}).Stop(0.3f); });
}

void ShopDispenser::OnDestroy() { _conveyorLoop.Stop(); }
