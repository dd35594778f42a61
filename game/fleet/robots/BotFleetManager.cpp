/*
 * Works out prices and supplies by counting unlocked terminals among the pads, so there is no
 * separate tally of robots that could get out of step. Terminals ask it for a price, and work
 * orders ask it how many robots are owned and how many can still be bought.
 */
#include "game/fleet/robots/BotFleetManager.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/daycycle/WorkOrderSupply.h"
#include "game/fleet/garage/GarageTerminal.h"

DESCRIBE_RECORD(BotFleetManager::Pad, terminal, type)
COMPONENT_CLASS(BotFleetManager) { FIELDS(pads, collectorPrices, dronePrices); }

void BotFleetManager::Awake() {
    // A second manager removes itself before it can replace the first one.
    if (Instance()) return Destroy(*this);
    *s_instance = this;
    if (pads.empty()) return LogError("[BotFleetManager] no pads assigned");
    for (size_t i = 0; i < pads.size(); ++i)
        if (!pads[i].terminal) LogError("[BotFleetManager] Pad {} has no terminal assigned", i);
    if (collectorPrices.empty()) LogError("[BotFleetManager] no collector prices set");
    if (dronePrices.empty()) LogError("[BotFleetManager] no drone prices set");
}

static bool IsAskedFor(const WorkOrderStep& step, BotType type) {
    // Uses the enum value as an index, so the names must be in the order of the values.
    return step.AcceptsSubject(TypeOf<BotType>().Names()[size_t(type)]);
}
static int RobotsLeft(const WorkOrderStep& step) {
    const BotFleetManager* fleet = BotFleetManager::Instance();
    // Without a manager the answer is -1, which differs from the 0 of a garage that is sold out.
    return fleet ? fleet->UnboughtCount([&](BotType type) { return IsAskedFor(step, type); }) : -1;
}
static int RobotsOwned(const WorkOrderStep& step) {
    const BotFleetManager* fleet = BotFleetManager::Instance();
    int owned = 0;
    for (BotType type : {BotType::Collector, BotType::Drone})
        if (fleet && IsAskedFor(step, type)) owned += fleet->OwnedCount(type);
    return owned;
}
// Built at program start, before a manager exists, so both functions have to cope without one.
static WorkOrderSupply s_robots(WorkOrderVerb::BuyRobots, {&RobotsLeft, &RobotsOwned});

const BotFleetManager::Pad* BotFleetManager::PadOf(const GarageTerminal& terminal) const {
    for (const Pad& pad : pads)
        if (pad.terminal == &terminal) return &pad;
    return nullptr;
}

std::optional<BotType> BotFleetManager::TryGetBotType(const GarageTerminal& terminal) {
    const Pad* pad = Instance() ? Instance()->PadOf(terminal) : nullptr;
    return pad ? std::optional(pad->type) : std::nullopt;
}

const std::vector<int>& BotFleetManager::PricesFor(BotType type) const {
    return type == BotType::Drone ? dronePrices : collectorPrices;
}

int BotFleetManager::GetUnlockCost(const GarageTerminal& terminal) const {
    const Pad* pad = PadOf(terminal);
    // Terminals that aren't pads cost 0 here. The check for an empty list also protects the size()
    // - 1 below, which would wrap around.
    if (!pad || PricesFor(pad->type).empty()) return 0;
    const std::vector<int>& prices = PricesFor(pad->type);
    // The number owned is the index of the next price: with two collectors it is 800000 cents, and
    // with five it stays at the last entry, 1400000.
    return prices[std::min(size_t(OwnedCount(pad->type)), prices.size() - 1)];
}

int BotFleetManager::OwnedCount(BotType type) const {
    return int(std::ranges::count_if(pads, [&](const Pad& pad) {
        // Pads without a terminal are reported in Awake but stay in the list, so each count that
        // looks at terminals has to skip them.
        return pad.type == type && pad.terminal && pad.terminal->IsUnlocked();
    }));
}

int BotFleetManager::PadCount(BotType type) const { return int(std::ranges::count(pads, type, &Pad::type)); }

int BotFleetManager::UnboughtCount(const std::function<bool(BotType)>& accepts) const {
    return int(std::ranges::count_if(pads, [&](const Pad& pad) {
        // Pads held back by a work order can't be bought yet, so they don't count as supply.
        return pad.terminal && !pad.terminal->IsUnlocked() && !pad.terminal->IsWorkOrderGated() &&
               accepts(pad.type);
    }));
}
