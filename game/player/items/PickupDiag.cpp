#include "game/player/items/PickupDiag.h"

#include "engine/base/Log.h"
#include "engine/base/OrderedSet.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/PlayerItemHolder.h"

#include <algorithm>
#include <fmt/format.h>
#include <vector>

namespace {
constexpr double StuckLockSeconds = 30;

PeerLocal<OrderedSet<std::string>> s_logged;

// Limited, as a modified guest could ask for anything.
bool IsNew(const char* side, const std::string& reason, uint32_t netId) {
    constexpr size_t MostLines = 200;
    return s_logged->Size() < MostLines && s_logged->Add(fmt::format("{}|{}|{}", side, reason, netId));
}

void Tell(LogLevel level, const char* side, const HeldItem& item, const std::string& reason) {
    if (!IsNew(side, reason, item.NetId())) return;
    const PlayerItemHolder* holder = item.holder.Get();
    const HeldItem* held = holder ? holder->CurrentItem() : nullptr;
    const auto* body = item.gameObject.Get<Rigidbody>();
    Vector3 at = item.transform.Position();
    LogLine(level,
            fmt::format("[PickupDiag] {}: refused {}, {}\n  '{}' netId {} at ({:.1f}, {:.1f}, {:.1f})\n"
                        "  holder {} (holding {}), locked {}, broken {}, "
                        "owned by this peer {}, kinematic {}",
                        side, item.GetClass().name, reason, item.gameObject.name, item.NetId(), at.x, at.y,
                        at.z, holder ? holder->gameObject.name : "none",
                        held ? held->gameObject.name : "nothing", item.PickupLocked.Get(), item.IsBroken(),
                        item.IsOwner(), body && body->IsKinematic()));
}

std::vector<bool (*)(uint32_t)>& Machines() {
    static std::vector<bool (*)(uint32_t)> machines;
    return machines;
}
const char* Side() { return NetworkServer::IsActive() ? "host player" : "client"; }
}

PickupDiag::LockingMachine::LockingMachine(bool (*has)(uint32_t)) { Machines().push_back(has); }

bool PickupDiag::IsStale(const HeldItem& item) {
    const PlayerItemHolder* holder = item.holder.Get();
    return holder && holder->CurrentItem() != &item && holder->PocketSlotOf(&item) < 0;
}

void PickupDiag::HostRefused(const HeldItem& item, const char* reason) {
    bool isStale = IsStale(item);
    Tell(isStale ? LogLevel::Error : LogLevel::Warning, "host", item,
         isStale ? "marked held on the host, but its holder isn't holding it (stale holder)" : reason);
}

void PickupDiag::HostRefusedMissing(uint32_t netId) {
    const char* reason = "not spawned on the host (client sees a ghost)";
    if (IsNew("host", reason, netId))
        LogWarning("[PickupDiag] host: refused item, {}\n  netId {}", reason, netId);
}

void PickupDiag::ClientRejected(const HeldItem& item) {
    Tell(LogLevel::Warning, Side(), item, "host turned the pickup down");
}

void PickupDiag::CheckRefusedBucket(const PlayerItemHolder& hands, const Collider* aimedAt) {
    if (const HeldItem* held = hands.CurrentItem()) {
        if (held->NetId() != 0 && NetworkClient::IsActive() && !NetworkClient::Find(held->NetId()))
            Tell(LogLevel::Error, Side(), *held,
                 "holding an item the network no longer has (hands stuck full)");
        return;
    }
    const auto* item = aimedAt ? aimedAt->gameObject.GetInParents<HeldItem>() : nullptr;
    if (!item || item->IsBroken()) return;
    if (!item->PickupLocked) {
        if (IsStale(*item))
            Tell(LogLevel::Error, Side(), *item,
                 "marked held, but its holder isn't holding it (stale holder)");
    } else if (item->MayBeTaken() && Time::Unscaled() - item->PickupLockSince >= StuckLockSeconds) {
        bool isQueued = std::ranges::any_of(Machines(), [&](auto has) { return has(item->NetId()); });
        Tell(LogLevel::Error, Side(), *item,
             fmt::format("still locked {:.0f}s+ after the first try (stuck lock, {})", StuckLockSeconds,
                         isQueued ? "in a deposit queue" : "no machine has it"));
    }
}
