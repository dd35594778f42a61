#include "game/daycycle/DailyTaskManager.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"

COMPONENT_CLASS(DailyTaskManager) {}

DailyTaskManager* DailyTaskManager::Instance() { return nullptr; }

void DailyTaskManager::ServerReport(WorkOrderVerb, int /*amount*/) {
    SERVER_ONLY();
    NOT_BUILT("work orders");
}

void DailyTaskManager::ServerReportResource(WorkOrderVerb, ResourceType, int /*amount*/) {
    SERVER_ONLY();
    NOT_BUILT("work orders");
}

void DailyTaskManager::ServerReportSubject(WorkOrderVerb, const std::string& /*subjectId*/, int /*amount*/) {
    SERVER_ONLY();
    NOT_BUILT("work orders");
}

void DailyTaskManager::ServerReportResources(WorkOrderVerb, std::span<const ResourceType>, int /*amount*/) {
    SERVER_ONLY();
    NOT_BUILT("work orders");
}

bool DailyTaskManager::AsksFor(WorkOrderVerb) {
    NOT_BUILT("work orders");
    return false;
}

bool DailyTaskManager::IsGarageUnlocked(const std::string& /*terminalId*/) {
    NOT_BUILT("work orders: doors open by hand");
    return false;
}

bool DailyTaskManager::IsGarageGated(const std::string& /*terminalId*/) {
    NOT_BUILT("work orders: doors open by hand");
    return false;
}
