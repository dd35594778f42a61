/*
 * Offers each package in the list as one upgrade track and sells that track's next level. The
 * selected index picks the track, and ScannerUpgradeManager supplies its level, price and effect.
 * A purchase raises the level there, on the server. The shop keeps no levels itself and hears of
 * changes through UpgradesChanged, which it joins when the client starts.
 */
#include "game/scanner/ScannerShopApp.h"

#include "engine/ui/canvas/UiText.h"
#include "game/devtools/PlaytestReport.h"
#include "game/player/PlayerController.h"
#include "game/scanner/ScannerUpgradeManager.h"
#include "game/words/LocalizationManager.h"
#include "game/words/Money.h"

DESCRIBE_RECORD(ScannerShopApp::UpgradePackage, nameKey, detailsKey, track)
COMPONENT_CLASS(ScannerShopApp) { FIELDS(packages); }

int64_t ScannerShopApp::Price() const { return ScannerUpgradeManager::Instance()->NextPrice(Selected()); }

void ScannerShopApp::ServerDeliver(const PlayerController& buyer, int charge, bool) {
    ScannerUpgrade track = Selected();
    ScannerUpgradeManager& upgrades = *ScannerUpgradeManager::Instance();
    upgrades.ServerBuy(track);
    // The level is read after ServerBuy, so the report names the one just reached: a purchase at
    // level 1 is reported as L2.
    PlaytestReport::Purchased(
        "scanner",
        fmt::format("{} L{}", packages[size_t(SelectedPackage())].nameKey, upgrades.CurrentLevel(track)), 1,
        charge, buyer.steamId);
}

void ScannerShopApp::OnClientStart() {
    Super::OnClientStart();
    ScannerUpgradeManager::Instance()->UpgradesChanged.Add(this, [this] { Changed(); });
}

PackageShopApp::Offer ScannerShopApp::Describe(int index) const {
    const ScannerUpgradeManager& upgrades = *ScannerUpgradeManager::Instance();
    const UpgradePackage& package = packages[size_t(index)];
    std::string level = LocalizationManager::Get(
        "ScannerShop_Pkg_Level", {upgrades.CurrentLevel(package.track), upgrades.MaxLevel(package.track)});
    std::string effect = upgrades.NextEffectLabel(package.track);
    return {LocalizationManager::Get(package.nameKey), effect.empty() ? level : effect + "  ·  " + level,
            upgrades.IsMaxed(package.track) ? LocalizationManager::Get("Common_Max")
                                            : Money::Exact(upgrades.NextPrice(package.track)),
            LocalizationManager::Get(package.detailsKey)};
}

void ScannerShopApp::Refresh() {
    Super::Refresh();
    // NextPrice gives 0 on a maxed track, so the total then shows the word for that instead of an
    // amount.
    if (Price() < 1) totalText->text = LocalizationManager::Get("Common_Max");
}
