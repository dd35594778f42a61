#include "game/facility/Door.h"

#include "engine/net/NetworkServer.h"
#include "game/daycycle/DailyTaskManager.h"

COMPONENT_CLASS(Door) { PRIVATE_FIELDS(doorId); }

void Door::ServerToggle(bool explicitOpen) {
    SERVER_ONLY();
    if (!IsOpen())
        ServerOpen();
    else if (!explicitOpen)
        ServerClose();
}

void Door::OnServerStart() {
    DailyTaskManager::ServerOnDoors().Add(this, [this] { ServerFollowWorkOrders(); });
    ServerFollowWorkOrders();
}

void Door::ServerFollowWorkOrders() {
    _follow.Stop();
    std::optional<bool> open = DailyTaskManager::ServerWantsDoorOpen(_doorId);
    if (open == true) ServerOpen();
    if (open == false && IsOpen() && !ServerClose()) _follow = StartRoutine(FollowLater());
}

// Somebody is in the way.
Routine Door::FollowLater() {
    co_await Seconds{1};
    ServerFollowWorkOrders();
}
