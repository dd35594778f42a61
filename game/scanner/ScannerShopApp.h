// Sells the scanner's upgrades, a level at a time.
#pragma once

#include "game/scanner/ScannerUpgrade.h"
#include "game/shop/PackageShopApp.h"

class ScannerShopApp : public PackageShopApp {
    COMPONENT(ScannerShopApp, PackageShopApp);

public:
    struct UpgradePackage {
        std::string nameKey, detailsKey;
        ScannerUpgrade track = ScannerUpgrade::Depth;
        RECORD(UpgradePackage);
    };
    // The place in this list is the index that Describe and SelectedPackage use.
    // ScannerUpgradeManager::LevelsLeft reads the list from the shop prefab, so a track without a
    // package here does not count as left to buy.
    std::vector<UpgradePackage> packages;

protected:
    Terms GetTerms() const override {
        return {"scanner", "Reason_Scanner_Upgrade", "ScannerShop_Result_UpgradeComplete"};
    }
    int64_t Price() const override;
    void ServerDeliver(const PlayerController& buyer, int charge, bool discounted) override;

    int PackageCount() const override { return int(packages.size()); }
    Offer Describe(int index) const override;
    void OnClientStart() override;
    void Refresh() override;

private:
    // at() throws if no package stands at the selected index, as with an empty list.
    ScannerUpgrade Selected() const { return packages.at(size_t(SelectedPackage())).track; }
};
