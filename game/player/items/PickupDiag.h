// Explains in the log why somebody can't take a thing: once for each thing and reason. What a bad line explains is a
// warning; locks and holders that got stuck are errors, which reports tell of.
#pragma once

#include <cstdint>

class Collider;
class HeldItem;
class PlayerItemHolder;

namespace PickupDiag {
void HostRefused(const HeldItem& item, const char* reason);
void HostRefusedMissing(uint32_t netId);
void ClientRejected(const HeldItem& item);
// The player wants to take something, and nothing happens.
void CheckRefusedBucket(const PlayerItemHolder& hands, const Collider* aimedAt);

bool IsStale(const HeldItem& item); // it names a holder who hasn't got it

// Machines that lock what they work on enter themselves here.
struct LockingMachine {
    explicit LockingMachine(bool (*has)(uint32_t itemNetId));
};
}
