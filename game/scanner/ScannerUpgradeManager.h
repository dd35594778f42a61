// How far the crew has improved the scanner. Shops take the money, then they call ServerBuy.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Singleton.h"
#include "game/scanner/ScannerUpgrade.h"
#include "game/words/ResourceType.h"

class ScannerShopApp;

struct ScannerUpgradeSaveData {
    int depthLevel = 0, spreadLevel = 0, durationLevel = 0, cooldownLevel = 0, sensitivityLevel = 0;
    RECORD(ScannerUpgradeSaveData);
};

class ScannerUpgradeManager : public NetworkComponent, public Singleton<ScannerUpgradeManager> {
    COMPONENT(ScannerUpgradeManager, NetworkComponent);

public:
    struct Track {
        std::vector<float> tierValues; // at each level
        std::vector<int> stepPrices;   // cents, from each level to the next
        RECORD(Track);
    };
    struct SensitivityTrack {
        std::vector<std::vector<ResourceType>> tiers; // what each level adds
        std::vector<int> stepPrices;
        RECORD(SensitivityTrack);
    };

    // On any peer.
    int CurrentLevel(ScannerUpgrade upgrade) const;
    int MaxLevel(ScannerUpgrade upgrade) const;
    bool IsMaxed(ScannerUpgrade upgrade) const { return CurrentLevel(upgrade) >= MaxLevel(upgrade); }
    int NextPrice(ScannerUpgrade upgrade) const;               // cents; 0 at the end
    std::string NextEffectLabel(ScannerUpgrade upgrade) const; // what the next level brings; empty at the end
    int LevelsBought() const;                                  // all together
    int LevelsLeft() const;                                    // of everything the shop sells
    float ValueOf(ScannerUpgrade upgrade) const;               // except the sensitivity
    int UnlockedTypeMask() const { return TypesUpTo(CurrentLevel(ScannerUpgrade::Sensitivity)); }
    bool IsTypeUnlocked(ResourceType type) const;   // the scanner finds it
    bool IsTypeUnlockable(ResourceType type) const; // or will, after upgrades
    Event<> UpgradesChanged;

    // On the server.
    bool ServerBuy(ScannerUpgrade upgrade); // false at the end
    ScannerUpgradeSaveData GetSaveData() const { return _levels; }
    void LoadSaveData(const ScannerUpgradeSaveData& data);

protected:
    void Awake() override;
    void OnServerStart() override;

private:
    const Track& TrackFor(ScannerUpgrade upgrade) const;
    int TypesUpTo(int level) const;
    float EffectOf(ScannerUpgrade upgrade, size_t level) const;
    std::string NextTypes() const;
    void ServerApply() const;
    void CheckTiers() const;

    // Set in the scene.
    Ref<ScannerShopApp> shopPrefab;
    Track depth{{0.6f, 0.7f, 0.8f, 0.9f, 1}, {5000, 10000, 20000, 40000}}; // as a share of what is possible
    Track spread{{0.6f, 0.7f, 0.8f, 0.9f, 1}, {5000, 10000, 20000, 40000}};
    Track duration{{120, 180, 240, 300, 360}, {5000, 10000, 20000, 40000}}; // seconds
    Track cooldown{{60, 40, 25, 13, 5}, {5000, 10000, 20000, 40000}};
    SensitivityTrack sensitivity{{{ResourceType::EggCalcifiedNodule},
                                  {ResourceType::EggChalaziteCrystal},
                                  {ResourceType::EggMembrane},
                                  {ResourceType::EggContainmentSac}},
                                 {5000, 10000, 20000}};

    Sync<ScannerUpgradeSaveData> _levels{this, &ScannerUpgradeManager::RaiseChanged};
    void RaiseChanged() { UpgradesChanged.Raise(); }
};
