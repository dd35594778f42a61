#include "game/pickups/RobotCargo.h"

#include "engine/base/OrderedMap.h"
#include "engine/base/OrderedSet.h"
#include "engine/objects/Component.h"
#include "engine/objects/Peer.h"

namespace {
using Thing = Ref<const Component>;
using Owners = OrderedMap<Thing, Thing>;

struct Registry {
    Owners claims, carried; // by what is claimed or carried
    OrderedSet<Thing> abandoned, givenUp;
};
PeerLocal<Registry> s_registry;

constexpr size_t PruneAbove = 64; // entries

const Component* OwnerOf(const Owners& owners, const Component& target) {
    const Thing* owner = target.IsAlive() ? owners.Find(target) : nullptr;
    return owner ? owner->Get() : nullptr;
}

void Enter(Owners& owners, const Component& target, const Component& owner) {
    if (!target.IsAlive() || !owner.IsAlive()) return;
    owners[target] = owner;
    if (owners.Size() > PruneAbove) RobotCargo::Prune();
}

void Leave(Owners& owners, const Component& target, const Component& owner) {
    if (OwnerOf(owners, target) == &owner) owners.Erase(target);
}

void LeaveAll(Owners& owners, const Component& owner) {
    for (auto& [target, each] : owners)
        if (each == &owner) owners.Erase(target);
}

void Prune(Owners& owners) {
    for (auto& [target, owner] : owners)
        if (!target || !owner) owners.Erase(target);
}

void Prune(OrderedSet<Thing>& marked) {
    for (const Thing& target : marked)
        if (!target) marked.Erase(target);
}
}

namespace RobotCargo {

bool TryClaim(const Component& target, const Component& claimant) {
    if (!target.IsAlive() || !claimant.IsAlive() || IsClaimedByOther(target, claimant)) return false;
    Enter(s_registry->claims, target, claimant);
    return true;
}

void ForceClaim(const Component& target, const Component& claimant) {
    Enter(s_registry->claims, target, claimant);
}

const Component* ClaimantOf(const Component& target) { return OwnerOf(s_registry->claims, target); }
bool IsClaimed(const Component& target) { return ClaimantOf(target); }

bool IsClaimedByOther(const Component& target, const Component& claimant) {
    const Component* owner = ClaimantOf(target);
    return owner && owner != &claimant;
}

void Release(const Component& target, const Component& claimant) {
    Leave(s_registry->claims, target, claimant);
}

void ReleaseAll(const Component& claimant) {
    LeaveAll(s_registry->claims, claimant);
    LeaveAll(s_registry->carried, claimant);
}

void SetCarried(const Component& target, const Component& carrier) {
    Enter(s_registry->carried, target, carrier);
}
void ClearCarried(const Component& target, const Component& carrier) {
    Leave(s_registry->carried, target, carrier);
}
bool IsCarried(const Component& target) { return OwnerOf(s_registry->carried, target); }

void MarkAbandoned(const Component& target) { s_registry->abandoned.Add(target); }
bool IsAbandoned(const Component& target) {
    return target.IsAlive() && s_registry->abandoned.Contains(target);
}
void ClearAbandoned(const Component& target) { s_registry->abandoned.Erase(target); }

void MarkGivenUp(const Component& target) { s_registry->givenUp.Add(target); }
bool IsGivenUp(const Component& target) { return target.IsAlive() && s_registry->givenUp.Contains(target); }

void Prune() {
    ::Prune(s_registry->claims);
    ::Prune(s_registry->carried);
    ::Prune(s_registry->abandoned);
    ::Prune(s_registry->givenUp);
}
}
