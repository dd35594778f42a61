#include "game/daycycle/ShiftSummaryManager.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"

COMPONENT_CLASS(ShiftSummaryManager) {}

ShiftSummaryManager* ShiftSummaryManager::Instance() { return nullptr; }

void ShiftSummaryManager::ServerReportWork(uint64_t /*player*/, WorkCategory, float /*amount*/) {
    SERVER_ONLY();
    NOT_BUILT("work in the shift's summary");
}

void ShiftSummaryManager::ServerReportWork(const Connection* /*worker*/, WorkCategory, float /*amount*/) {
    SERVER_ONLY();
    NOT_BUILT("work in the shift's summary");
}

void ShiftSummaryManager::ServerReportWork(const NetworkIdentity* /*worker*/, WorkCategory,
                                           float /*amount*/) {
    SERVER_ONLY();
    NOT_BUILT("work in the shift's summary");
}

void ShiftSummaryManager::ServerReportHit(uint64_t /*player*/) {
    SERVER_ONLY();
    NOT_BUILT("hits in the shift's summary");
}

void ShiftSummaryManager::ServerReportHit(const Connection* /*worker*/) {
    SERVER_ONLY();
    NOT_BUILT("hits in the shift's summary");
}

void ShiftSummaryManager::ServerReportShopSpend(uint64_t /*player*/, int /*cents*/) {
    SERVER_ONLY();
    NOT_BUILT("spending in the shift's summary");
}

float ShiftSummaryManager::GetActivity(uint64_t /*player*/) {
    NOT_BUILT("how busy players are");
    return 0;
}
