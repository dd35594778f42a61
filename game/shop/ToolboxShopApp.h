// Sells pieces of scaffold for empty toolboxes; the machine beside the desk puts them in. The shop opens when the crew
// has bought a toolbox, or puts one there.
#pragma once

#include "game/shop/PackageShopApp.h"

class ToolboxShopApp : public PackageShopApp {
    COMPONENT(ToolboxShopApp, PackageShopApp);

public:
    struct RefillPackage {
        std::string nameKey, descriptionKey;
        int fillAmount = 0; // pieces for each toolbox in the machine
        int priceCents = 0;
        RECORD(RefillPackage);
    };

protected:
    Terms GetTerms() const override {
        return {"toolbox", "Reason_Toolbox_Refill", "ToolboxShop_Result_RefillComplete"};
    }
    int64_t Price() const override { return Selected().priceCents; }
    std::string ServerObjection() override;
    void ServerDeliver(const PlayerController& buyer, int charge, bool discounted) override;

    int PackageCount() const override { return int(packages.size()); }
    Offer Describe(int index) const override;
    void Update() override;

private:
    const RefillPackage& Selected() const { return packages.at(size_t(SelectedPackage())); }

    std::vector<RefillPackage> packages;
    std::string detailsKey = "ToolboxShop_Details", noToolboxKey = "ToolboxShop_NoToolbox",
                lockedKey = "Door_Locked";
    Sync<bool> _isMachineEmpty{this, &ToolboxShopApp::Changed};
};
