// Keeps a crew from being stranded. While there is no set of tools with which it can earn, the shop opens ahead
// of its order; and who could not even pay for the cheapest set gets what is missing from the dispenser, once.
#pragma once

#include "engine/objects/Component.h"
#include "game/player/items/ShopItemData.h"

class ShopApp;
class ShopDispenser;

class ToolSafetyNet : public Component {
    COMPONENT(ToolSafetyNet, Component);

public:
    struct Loadout { // tools that earn money together
        std::string label;
        std::vector<std::shared_ptr<ShopItemData>> tools;
        RECORD(Loadout);
    };

protected:
    void Update() override;

private:
    bool IsWorldReady() const;
    void ServerCheck();
    void ServerDispenseKit(const Loadout& missing, int64_t cost);

    // Set in content
    std::vector<Loadout> loadouts;
    Ref<ShopDispenser> dispenser;
    Ref<ShopApp> shop; // as whose prices count
    std::vector<std::string> dispenserDoorIds{"shop"};
    std::string announcement = "ToolRescue";

    double _nextCheck = 0, _readySince = -1;
    bool _dispensed = false; // since the last time that a set was whole
};
