// The crew's work orders, one after the other. Whatever an order may ask for is reported here on the server;
// whether it counts is decided here too.
//
//     DailyTaskManager::ServerReport(WorkOrderVerb::PlaceScaffold, 1);
#pragma once

#include "engine/net/NetworkComponent.h"
#include "game/daycycle/WorkOrderVerb.h"
#include "game/economy/ResourceType.h"

#include <span>

class DailyTaskManager : public NetworkComponent {
    COMPONENT(DailyTaskManager, NetworkComponent);

public:
    static DailyTaskManager* Instance();

    // On the server.
    static void ServerReport(WorkOrderVerb verb, int amount);
    static void ServerReportResource(WorkOrderVerb verb, ResourceType resource, int amount);
    static void ServerReportSubject(WorkOrderVerb verb, const std::string& subjectId, int amount);
    static void ServerReportResources(WorkOrderVerb verb, std::span<const ResourceType> resources,
                                      int amount); // counts once, for the first that is asked for

    // On any peer.
    static bool AsksFor(WorkOrderVerb verb);                     // the present order does
    static bool IsGarageUnlocked(const std::string& terminalId); // or a door with that id
    static bool IsGarageGated(const std::string& terminalId);    // some order opens it
};
