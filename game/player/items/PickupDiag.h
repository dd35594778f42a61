// Explains in the log why somebody can't take a thing, once for each thing and reason. Anything that a bad connection
// explains is a warning; stuck locks and holders are errors, which reports include.
#pragma once

#include <cstdint>

class Collider;
class HeldItem;
class PlayerItemHolder;

namespace PickupDiag {
void HostRefused(const HeldItem& item, const char* reason);
void HostRefusedMissing(uint32_t netId);
void ClientRejected(const HeldItem& item);
// The player tried to take something, and nothing happened.
void CheckRefusedBucket(const PlayerItemHolder& hands, const Collider* aimedAt);

bool IsStale(const HeldItem& item); // the item names a holder who doesn't have it

// Machines that lock the items they work on register here.
struct LockingMachine {
    explicit LockingMachine(bool (*has)(uint32_t itemNetId));
};
}
