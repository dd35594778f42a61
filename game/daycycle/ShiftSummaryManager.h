// Who did how much in this shift, and in the whole run: income, spending, hits, and work of each kind. The
// server counts; whatever is work reports it here.
//
//     ShiftSummaryManager::ServerReportWork(Identity(), WorkCategory::Scaffold, 1);
#pragma once

#include "engine/net/NetworkComponent.h"
#include "game/daycycle/WorkCategory.h"

class ShiftSummaryManager : public NetworkComponent {
    COMPONENT(ShiftSummaryManager, NetworkComponent);

public:
    static ShiftSummaryManager* Instance();

    // On the server. The worker is a player's id, a client, or an object: a player, its character, or what
    // belongs to one. Nothing counts between shifts.
    static void ServerReportWork(uint64_t player, WorkCategory category, float amount);
    static void ServerReportWork(const Connection* worker, WorkCategory category, float amount);
    static void ServerReportWork(const NetworkIdentity* worker, WorkCategory category, float amount);
    static void ServerReportHit(uint64_t player);
    static void ServerReportHit(const Connection* worker);
    static void ServerReportShopSpend(uint64_t player, int cents);

    static float GetActivity(uint64_t player); // on any peer, 0 to 1: how busy they are at the moment
};
