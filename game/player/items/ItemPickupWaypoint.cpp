#include "game/player/items/ItemPickupWaypoint.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/PlayerItemHolder.h"

DESCRIBE_ENUM(ItemPickupWaypoint::ClearWhen, AnyItemTaken, AllItemsTaken)
DESCRIBE_ENUM(ItemPickupWaypoint::CountsFor, LocalPlayer, AnyPlayer)
COMPONENT_CLASS(ItemPickupWaypoint) { FIELDS(target, items, clearWhen, countsFor, checkInterval, tipKey); }

std::string ItemPickupWaypoint::MarkOfLost(const HeldItem& item) {
    return fmt::format("lost:{}", item.NetId());
}

void ItemPickupWaypoint::OnEnable() {
    if (!target || items.empty()) {
        LogError("[ItemPickupWaypoint] '{}' has {}", gameObject.name,
                 target ? "an empty item list" : "no WaypointTarget");
        return SetEnabled(false);
    }
    _key = target->Key();
    _taken.resize(items.size());
    for (size_t i = 0; i < items.size(); ++i)
        if (!items[i]) LogError("[ItemPickupWaypoint] '{}' has nothing in item slot {}", gameObject.name, i);
}

void ItemPickupWaypoint::Update() {
    if (_finished) return;
    _timer -= Time::Delta();
    if (_timer > 0) return;
    _timer = checkInterval;
    if (CheckTaken()) Answer();
}

// Something that was picked up once counts as taken.
bool ItemPickupWaypoint::CheckTaken() {
    const Player* local = Player::Local();
    const PlayerItemHolder* hands = local ? local->GetItemHolder() : nullptr;
    for (size_t i = 0; i < items.size(); ++i) {
        const HeldItem* item = items[i].Get();
        bool isTaken =
            countsFor == CountsFor::AnyPlayer ? item && item->holder : hands && hands->CurrentItem() == item;
        if (!item || isTaken) _taken[i] = true;
    }
    auto isSet = [](bool taken) { return taken; };
    return clearWhen == ClearWhen::AllItemsTaken ? std::all_of(_taken.begin(), _taken.end(), isSet)
                                                 : std::any_of(_taken.begin(), _taken.end(), isSet);
}

void ItemPickupWaypoint::Answer() {
    _finished = true;
    if (!std::exchange(_raised, false)) return;
    countsFor == CountsFor::AnyPlayer ? HudWaypoints::MarkDone(_key) : HudWaypoints::Clear(_key);
}

void ItemPickupWaypoint::Raise() {
    if (_raised || _finished || !IsActive() || _key.empty()) return;
    if (CheckTaken()) return void(_finished = true);
    _raised = true;
    WaypointOptions options = *target;
    options.stickyUntilDone = true;
    HudWaypoints::Show(_key, target->transform, options);
    if (!tipKey.empty()) Tips::Show(tipKey);
}

void ItemPickupWaypoint::Drop() {
    if (!std::exchange(_raised, false)) return;
    HudWaypoints::Clear(_key);
    HudWaypoints::ClearDone(_key);
}

void ItemPickupWaypoint::Cancel() {
    _finished = true;
    Drop();
}
