// Today's prices: a shortage makes one resource worth more. Every peer knows them, and the server pays by them.
//
//     int paid = ResourcePricing::Apply(type, base);
//     if (paid > 0) ResourcePricing::ServerRecordSold(type);
//     ResourcePricing::ServerReportPayout(base, paid);
#pragma once

#include "engine/objects/Event.h"
#include "game/words/ResourceType.h"

namespace ResourcePricing {
void Set(ResourceType boosted, float multiplier);
void Clear();
bool IsBoosted(ResourceType type);
int Apply(ResourceType type, int cents);

// On the server, at each sale.
void ServerRecordSold(ResourceType type);
void ServerReportPayout(int baseCents, int paid);
Event<ResourceType>& ServerSold();
Event<int>& ServerBonusPaid(); // the cents that a boost added
}
