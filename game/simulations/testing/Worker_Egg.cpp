// Work at the egg: its shell is broken and peeled, its flesh dug, and what falls off gathered and sold.
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/facility/BadgeReader.h"
#include "game/items/PlayerItemHolder.h"
#include "game/machines/DepositMachine.h"
#include "game/pickups/ResourcePickup.h"
#include "game/player/Player.h"
#include "game/shell/EggShellManager.h"
#include "game/simulations/testing/Worker.h"
#include "game/terrain/EggTerrain.h"
#include "game/tools/Bucket.h"
#include "game/tools/Chisel.h"
#include "game/tools/Maddock.h"
#include "game/tools/Pickaxe.h"
#include "game/tools/Shovel.h"

// Within reach from the pit's floor, at first where the worker was before.
bool Worker::FindSpot(bool ofShell, Vector3& target) {
    for (int tries = 0; tries < 24; ++tries) {
        if (tries == 12) _side = _random.Float(0, 360);
        Vector3 outward = Quaternion::Euler(0, _side + _random.Float(-6, 6), 0).Forward();
        RaycastHit hit;
        if (!Physics::Raycast(outward * 10 + Vector3(0, _random.Float(0.2f, 1.2f), 0), -outward, hit, 10))
            continue;
        bool isShell = hit.collider->gameObject.Get<EggShellChunk>();
        if (ofShell != isShell || (!isShell && !hit.collider->gameObject.GetInParents<EggTerrain>()))
            continue;
        target = hit.point;
        return true;
    }
    return false;
}

Routine Worker::WalkToEgg(Vector3 target, bool& isNear) {
    Vector3 outward = Vector3(target.x, 0, target.z).Normalized();
    co_await WalkTo(Vector3(target.x, -1.5f, target.z) + outward * 1.6f);
    isNear = Distance(Eyes(), target) < 2.5f;
}

// Keeps the button down for so long, and the eyes on the place.
Routine Worker::Strike(Vector3 target, std::string button, float seconds) {
    _mouse->Set(button, 1);
    for (double end = Time::Now() + double(seconds); Time::Now() < end && IsFit();) {
        TurnTo(target);
        co_await NextFrame{};
    }
    _mouse->Set(button, 0);
    co_await Seconds{0.6};
}

Routine Worker::BreakShell() {
    bool isReady = false;
    Vector3 target;
    if (!FindSpot(true, target)) co_return;
    Note("fetches a pickaxe");
    co_await Take([](HeldItem& item) { return dynamic_cast<Pickaxe*>(&item); }, isReady);
    if (!isReady) co_return;
    Note("breaks shell");
    co_await WalkToEgg(target, isReady);
    if (isReady) co_await Strike(target, "leftButton", _random.Float(4, 12));
}

Routine Worker::PeelShell() {
    auto& shell = *GameObject::Find<EggShellManager>();
    std::vector<int> loose;
    shell.CollectPeelableChunkIds(loose);
    std::erase_if(loose, [&](int id) {
        float height = shell.PeelableChunk(id)->WorldCenter().y;
        return height > 1.8f || height < -0.3f;
    });
    if (loose.empty()) co_return;
    bool isReady = false;
    Note("fetches a tool to peel");
    co_await Take(
        [](HeldItem& item) { return dynamic_cast<Chisel*>(&item) || dynamic_cast<Maddock*>(&item); },
        isReady);
    const EggShellChunk* chunk = shell.PeelableChunk(loose[size_t(_random.Int(0, int(loose.size())))]);
    if (!isReady || !chunk) co_return;
    Vector3 target = chunk->WorldCenter();
    Note("peels shell");
    co_await WalkToEgg(target, isReady);
    const HeldItem* tool = Player::Local()->GetItemHolder()->CurrentItem();
    if (isReady && tool)
        co_await Strike(target, dynamic_cast<const Maddock*>(tool) ? "rightButton" : "leftButton", 5);
}

Routine Worker::Dig() {
    bool isReady = false;
    Vector3 target;
    if (!FindSpot(false, target)) co_return;
    Note("fetches a shovel");
    co_await Take([](HeldItem& item) { return dynamic_cast<Shovel*>(&item); }, isReady);
    if (!isReady) co_return;
    Note("digs");
    co_await WalkToEgg(target, isReady);
    if (isReady) co_await Strike(target, "leftButton", _random.Float(4, 10));
}

// The nearest piece on the ground that the bucket takes.
static ResourcePickup* FindPiece(const Bucket* bucket, Vector3 from) {
    ResourcePickup* nearest = nullptr;
    auto distance = [&](const ResourcePickup* piece) { return Distance(from, piece->transform.Position()); };
    for (ResourcePickup* piece : GameObject::FindAll<ResourcePickup>()) {
        bool fits = !bucket || !bucket->LockedType() || piece->Type == *bucket->LockedType();
        if (piece->Id < 0 || !fits || piece->transform.Position().y > 1) continue;
        if (!nearest || distance(piece) < distance(nearest)) nearest = piece;
    }
    return nearest;
}

Routine Worker::FillBucket() {
    if (!FindPiece(nullptr, {})) co_return;
    bool isReady = false;
    Note("fetches a bucket");
    co_await Take([](HeldItem& item) { return dynamic_cast<Bucket*>(&item); }, isReady);
    if (isReady) Note("gathers");
    for (int pieces = 0; pieces < 8 && isReady; ++pieces) {
        auto* bucket = dynamic_cast<Bucket*>(Player::Local()->GetItemHolder()->CurrentItem());
        ResourcePickup* piece = bucket && !bucket->IsFull() ? FindPiece(bucket, Feet()) : nullptr;
        if (!piece) co_return;
        Vector3 place = piece->GetWorldBounds().Center();
        co_await WalkTo(place, 1.4f);
        co_await Strike(place, "leftButton", 1);
    }
}

// The badge tells the machine whom to pay; both come back.
Routine Worker::SellBucket() {
    bool isReady = false;
    Note("fetches a full bucket");
    co_await Take(
        [](HeldItem& item) {
            auto* bucket = dynamic_cast<Bucket*>(&item);
            return bucket && bucket->CurrentUnits() > 0;
        },
        isReady);
    auto* machine = GameObject::Find<DepositMachine>();
    auto* reader = machine->gameObject.GetInChildren<BadgeReader>();
    if (!isReady || reader->HasBadge()) co_return;
    Note("sells a bucket");
    co_await WalkTo(machine->transform.ToWorldPoint({-0.74f, 0, 2.4f}));
    co_await Use(reader, isReady);
    if (!isReady) co_return;
    co_await Seconds{0.8};
    co_await WalkTo(machine->transform.ToWorldPoint({-1.9f, 0, 2.1f}));
    co_await LookAt(machine->transform.ToWorldPoint({-1.9f, 0.9f, 0.62f}));
    co_await Tap(Key::Q);
    co_await Seconds{double(_random.Float(2, 12))};
    co_await WalkTo(machine->transform.ToWorldPoint({-0.74f, 0, 2.4f}));
    if (reader->HasBadge()) co_await Use(reader, isReady);
}
