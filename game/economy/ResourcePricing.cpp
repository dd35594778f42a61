#include "game/economy/ResourcePricing.h"

#include "engine/math/Scalar.h"
#include "engine/objects/Peer.h"
#include "game/session/SessionOrder.h"
#include "game/words/Money.h"

namespace {
struct Boost {
    bool active = false;
    ResourceType type = ResourceType::EggShell;
    float multiplier = 1;
    Event<ResourceType> sold;
    Event<int> bonusPaid;
};
PeerLocal<Boost> s_boost;
SessionHook s_reset(SessionStep::ServerReset, "ResourcePricing", &ResourcePricing::Clear);
}

void ResourcePricing::Set(ResourceType boosted, float multiplier) {
    s_boost->active = true;
    s_boost->type = boosted;
    s_boost->multiplier = multiplier;
}

void ResourcePricing::Clear() { s_boost->active = false; }

bool ResourcePricing::IsBoosted(ResourceType type) { return s_boost->active && s_boost->type == type; }

int ResourcePricing::Apply(ResourceType type, int cents) {
    if (!IsBoosted(type)) return cents;
    constexpr float Most = 1e18f; // the most that the next step can hold
    return Money::Limit(int64_t(Clamp(Round(s_boost->multiplier * float(cents)), -Most, Most)));
}

void ResourcePricing::ServerRecordSold(ResourceType type) { ServerSold().Raise(type); }

void ResourcePricing::ServerReportPayout(int baseCents, int paid) {
    if (paid > baseCents) ServerBonusPaid().Raise(paid - baseCents);
}

Event<ResourceType>& ResourcePricing::ServerSold() { return s_boost->sold; }

Event<int>& ResourcePricing::ServerBonusPaid() { return s_boost->bonusPaid; }
