#include "game/economy/ResourcePricing.h"

#include "engine/math/Scalar.h"
#include "engine/objects/Peer.h"
#include "game/economy/Money.h"
#include "game/events/EventHistory.h"

namespace {
struct Boost {
    bool active = false;
    ResourceType type = ResourceType::EggShell;
    float multiplier = 1;
    Event<int> bonusPaid;
};
PeerLocal<Boost> s_boost;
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
    return Money::Limit(int64_t(Round(s_boost->multiplier * float(cents))));
}

void ResourcePricing::ServerRecordSold(ResourceType type) { EventHistory::RecordSold(type); }

void ResourcePricing::ServerReportPayout(int baseCents, int paid) {
    if (paid > baseCents) ServerBonusPaid().Raise(paid - baseCents);
}

Event<int>& ResourcePricing::ServerBonusPaid() { return s_boost->bonusPaid; }
