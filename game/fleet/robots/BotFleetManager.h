// The pads in the garage that sell robots. Each robot the crew owns makes the next one of its kind more expensive.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Singleton.h"
#include "game/fleet/garage/GarageTerminalPlugins.h"
#include "game/fleet/robots/IFleetBot.h"

#include <optional>
#include <vector>

class BotFleetManager : public Component, public IUnlockPriceProvider, public Singleton<BotFleetManager> {
    COMPONENT(BotFleetManager, Component);

public:
    struct Pad {
        Ref<GarageTerminal> terminal;
        BotType type = BotType::Collector;
        RECORD(Pad);
    };

    static std::optional<BotType> TryGetBotType(const GarageTerminal& terminal); // empty if it sells no robot

    int GetUnlockCost(const GarageTerminal& terminal) const override;
    const std::vector<int>& PricesFor(BotType type) const;
    int OwnedCount(BotType type) const;
    int PadCount(BotType type) const;
    int UnboughtCount(const std::function<bool(BotType)>& accepts) const; // those for sale

protected:
    void Awake() override;

private:
    const Pad* PadOf(const GarageTerminal& terminal) const;

    std::vector<Pad> pads;
    // In cents, for the first, the second, and so on. The last price applies to all further ones.
    std::vector<int> collectorPrices{250000, 450000, 800000, 1400000};
    std::vector<int> dronePrices{400000, 700000, 1200000, 2000000};
};
