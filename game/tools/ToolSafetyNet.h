// Keeps a crew from getting stuck. While it has no complete set of tools to earn money with, the shop opens before
// its work order; and a crew that can't even afford the cheapest set gets the missing tools from the dispenser. The
// shredder pays nothing for those, so that nobody can live on them.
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
    Ref<ShopApp> shop; // whose prices are used
    std::vector<std::string> dispenserDoorIds{"shop"};
    std::string announcement = "ToolRescue";

    double _nextCheck = 0, _readySince = -1;
};
