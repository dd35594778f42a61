#include "game/deposits/scanner/ScannerUpgradeManager.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/WorkOrderSupply.h"
#include "game/economy/ResourceTypeNames.h"
#include "game/save/SavePart.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedFormat.h"

#include <algorithm>

DESCRIBE_ENUM(ScannerUpgrade, Depth, Spread, RevealDuration, Cooldown, Sensitivity)
DESCRIBE_RECORD(ScannerUpgradeSaveData, depthLevel, spreadLevel, durationLevel, cooldownLevel,
                sensitivityLevel)
DESCRIBE_RECORD(ScannerUpgradeManager::Track, tierValues, stepPrices)
DESCRIBE_RECORD(ScannerUpgradeManager::SensitivityTrack, tiers, stepPrices)
COMPONENT_CLASS(ScannerUpgradeManager) { FIELDS(depth, spread, duration, cooldown, sensitivity); }

static PeerLocal<Ref<ScannerUpgradeManager>> s_instance;
ScannerUpgradeManager* ScannerUpgradeManager::Instance() { return s_instance->Get(); }
void ScannerUpgradeManager::Awake() { *s_instance = this; }

static WorkOrderSupply s_supply(WorkOrderVerb::UpgradeScanner, [](const WorkOrderStep&) {
    const auto* upgrades = ScannerUpgradeManager::Instance();
    return upgrades ? upgrades->LevelsLeft() : -1;
});
static SavePart s_save(SaveMember::scannerUpgrades, &ScannerUpgradeManager::Instance);

static constexpr ScannerUpgrade AllUpgrades[] = {ScannerUpgrade::Depth, ScannerUpgrade::Spread,
                                                 ScannerUpgrade::RevealDuration, ScannerUpgrade::Cooldown,
                                                 ScannerUpgrade::Sensitivity};
static int& LevelIn(ScannerUpgradeSaveData& levels, ScannerUpgrade upgrade) {
    static constexpr int ScannerUpgradeSaveData::*fields[] = {
        &ScannerUpgradeSaveData::depthLevel, &ScannerUpgradeSaveData::spreadLevel,
        &ScannerUpgradeSaveData::durationLevel, &ScannerUpgradeSaveData::cooldownLevel,
        &ScannerUpgradeSaveData::sensitivityLevel};
    return levels.*fields[size_t(upgrade)];
}

// Levels and prices

int ScannerUpgradeManager::CurrentLevel(ScannerUpgrade upgrade) const {
    ScannerUpgradeSaveData levels = _levels;
    return LevelIn(levels, upgrade);
}

const ScannerUpgradeManager::Track& ScannerUpgradeManager::TrackFor(ScannerUpgrade upgrade) const {
    switch (upgrade) {
    case ScannerUpgrade::Depth: return depth;
    case ScannerUpgrade::Spread: return spread;
    case ScannerUpgrade::Cooldown: return cooldown;
    default: return duration;
    }
}

int ScannerUpgradeManager::MaxLevel(ScannerUpgrade upgrade) const {
    bool isSensitivity = upgrade == ScannerUpgrade::Sensitivity;
    size_t tiers = isSensitivity ? sensitivity.tiers.size() : TrackFor(upgrade).tierValues.size();
    size_t steps = isSensitivity ? sensitivity.stepPrices.size() : TrackFor(upgrade).stepPrices.size();
    return std::max(0, std::min(int(tiers) - 1, int(steps)));
}

int ScannerUpgradeManager::NextPrice(ScannerUpgrade upgrade) const {
    if (IsMaxed(upgrade)) return 0;
    const auto& prices =
        upgrade == ScannerUpgrade::Sensitivity ? sensitivity.stepPrices : TrackFor(upgrade).stepPrices;
    return prices[size_t(CurrentLevel(upgrade))];
}

int ScannerUpgradeManager::LevelsLeft() const {
    int left = 0;
    for (ScannerUpgrade upgrade : AllUpgrades) left += MaxLevel(upgrade) - CurrentLevel(upgrade);
    return left;
}

float ScannerUpgradeManager::ValueOf(ScannerUpgrade upgrade) const {
    const auto& values = TrackFor(upgrade).tierValues;
    return values.empty() ? 0 : values[std::min(size_t(CurrentLevel(upgrade)), values.size() - 1)];
}

bool ScannerUpgradeManager::IsTypeUnlocked(ResourceType type) const {
    for (size_t i = 0; i < sensitivity.tiers.size() && int(i) <= _levels->sensitivityLevel; ++i)
        if (std::ranges::count(sensitivity.tiers[i], type)) return true;
    return false;
}

std::string ScannerUpgradeManager::NextEffectLabel(ScannerUpgrade upgrade) const {
    if (IsMaxed(upgrade)) return "";
    if (upgrade == ScannerUpgrade::Sensitivity) return NextTypes();
    const auto& values = TrackFor(upgrade).tierValues;
    size_t level = size_t(CurrentLevel(upgrade));
    float more = values[level + 1] - values[level];
    bool isShare = upgrade == ScannerUpgrade::Depth || upgrade == ScannerUpgrade::Spread;
    return (more < 0 ? "" : "+") +
           (isShare ? LocalizedFormat::Percent(more * 100) : LocalizedFormat::Seconds(more, "0.#"));
}

std::string ScannerUpgradeManager::NextTypes() const {
    std::vector<std::string> names;
    for (ResourceType type : sensitivity.tiers[size_t(_levels->sensitivityLevel) + 1])
        names.push_back(LocalizationManager::Get(ResourceTypeNames::NameKey(type)));
    return LocalizedFormat::List(names);
}

// On the server

bool ScannerUpgradeManager::ServerBuy(ScannerUpgrade upgrade) {
    SERVER_ONLY(false);
    if (IsMaxed(upgrade)) return false;
    ScannerUpgradeSaveData levels = _levels;
    ++LevelIn(levels, upgrade);
    _levels = levels;
    Apply();
    DailyTaskManager::ServerReport(WorkOrderVerb::UpgradeScanner, 1);
    return true;
}

void ScannerUpgradeManager::LoadSaveData(const ScannerUpgradeSaveData& data) {
    SERVER_ONLY();
    ScannerUpgradeSaveData levels = data;
    for (ScannerUpgrade upgrade : AllUpgrades)
        LevelIn(levels, upgrade) = Clamp(LevelIn(levels, upgrade), 0, MaxLevel(upgrade));
    _levels = levels;
    Apply();
}

void ScannerUpgradeManager::Apply() const { NOT_BUILT("the scanner: its upgrades wait for it"); }
