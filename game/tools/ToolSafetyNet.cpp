#include "game/tools/ToolSafetyNet.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/broadcast/PADirector.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/QuartersRoom.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"
#include "game/player/items/HeldItem.h"
#include "game/save/SaveManager.h"
#include "game/shop/ShopApp.h"
#include "game/shop/ShopDispenser.h"

DESCRIBE_RECORD(ToolSafetyNet::Loadout, label, tools)
COMPONENT_CLASS(ToolSafetyNet) { FIELDS(loadouts, dispenser, shop, dispenserDoorIds, announcement); }

namespace {
// Nobody can get at things in an absent player's room, or in the break room before noon.
bool IsLockedAway(Vector3 position) {
    return QuartersRoom::WayOutOfDeserted(position) || BreakManager::IsInShutBreakRoom(position);
}

bool HasUsable(const ShopItemData& tool) {
    const Class& kind = tool.spawnPrefab->Get<HeldItem>()->GetClass();
    return std::ranges::any_of(GameObject::FindAll<HeldItem>(), [&](const HeldItem* item) {
        return &item->GetClass() == &kind && !item->IsBroken() &&
               (item->holder || !IsLockedAway(item->transform.Position()));
    });
}

int RichestBalance() {
    int most = 0;
    for (const PlayerController* player : GameManager::GetAllPlayerControllers())
        if (const PlayerAccount* account = FinanceManager::GetAccount(player->steamId))
            most = std::max(most, account->balance);
    return most;
}
}

bool ToolSafetyNet::IsWorldReady() const {
    return !SaveManager::LoadInProgress() && DailyTaskManager::Instance() && FinanceManager::Instance() &&
           dispenser && dispenser->IsServer() && BreakManager::IsWorkPhase();
}

void ToolSafetyNet::Update() {
    constexpr double Interval = 2, Grace = 10;
    double now = Time::Now();
    if (!NetworkServer::IsActive() || now < _nextCheck) return;
    _nextCheck = now + Interval;
    if (!IsWorldReady())
        _readySince = -1;
    else if (_readySince < 0)
        _readySince = now;
    else if (now - _readySince >= Grace)
        ServerCheck();
}

void ToolSafetyNet::ServerCheck() {
    const Loadout* cheapest = nullptr;
    int64_t least = 0;
    std::vector<Loadout> missing = loadouts;
    for (Loadout& loadout : missing) {
        std::erase_if(loadout.tools, [](const auto& tool) { return HasUsable(*tool); });
        if (loadout.tools.empty()) return;
        int64_t cost = shop->ComputeCartBreakdown(loadout.tools).total;
        if (cheapest && cost >= least) continue;
        cheapest = &loadout;
        least = cost;
    }
    for (const std::string& door : dispenserDoorIds)
        DailyTaskManager::Instance()->ServerGrantHardshipDoor(door);
    bool waits = dispenser->IsBusy(); // what is missing might be on its way
    if (cheapest && !waits && RichestBalance() < least) ServerDispenseKit(*cheapest, least);
}

void ToolSafetyNet::ServerDispenseKit(const Loadout& missing, int64_t cost) {
    auto makeWorthless = [](GameObject& tool) { tool.Get<HeldItem>()->MakeWorthless(); };
    for (const auto& tool : missing.tools)
        dispenser->ServerDispense(tool->spawnPrefab.Get(), makeWorthless, true);
    if (PADirector* announcer = PADirector::Instance()) announcer->ServerAnnounce(announcement);
    LogInfo(
        "[ToolSafetyNet] softlock detected, no working loadout and richest player can't afford {}c for '{}', "
        "dispensed {}",
        cost, missing.label, missing.tools.size());
}
