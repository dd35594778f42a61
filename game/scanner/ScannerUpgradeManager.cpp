/*
 * Holds the crew's level on each scanner track, prices the next level and puts the effects into
 * force. The levels live in one synced struct that the server writes, either by a purchase or by
 * loading a save, and each write is followed by ServerApply, which hands the values to the rig and
 * the reveal manager. Readers go through CurrentLevel, which clamps to what the tracks allow.
 * Sensitivity stands apart: its tiers hold resource types, not numbers, and are read as a bit
 * mask.
 */
#include "game/scanner/ScannerUpgradeManager.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/WorkOrderSupply.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/economy/ResourceTypeNames.h"
#include "game/save/SavePart.h"
#include "game/scanner/ScanRevealManager.h"
#include "game/scanner/ScannerRig.h"
#include "game/scanner/ScannerShopApp.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedFormat.h"

#include <algorithm>

DESCRIBE_ENUM(ScannerUpgrade, Depth, Spread, RevealDuration, Cooldown, Sensitivity)
DESCRIBE_RECORD(ScannerUpgradeSaveData, depthLevel, spreadLevel, durationLevel, cooldownLevel,
                sensitivityLevel)
DESCRIBE_RECORD(ScannerUpgradeManager::Track, tierValues, stepPrices)
DESCRIBE_RECORD(ScannerUpgradeManager::SensitivityTrack, tiers, stepPrices)
COMPONENT_CLASS(ScannerUpgradeManager) { FIELDS(shopPrefab, depth, spread, duration, cooldown, sensitivity); }

void ScannerUpgradeManager::Awake() {
    *s_instance = this;
    if (!shopPrefab) LogError("[ScannerUpgradeManager] no Shop Prefab assigned");
}

void ScannerUpgradeManager::OnServerStart() {
    ServerApply();
    CheckTiers();
}

// Work orders get -1 when the number is unknown, because there is no manager or no shop prefab; 0
// means that nothing is left.
static int LevelsLeft(const WorkOrderStep&) {
    const auto* upgrades = ScannerUpgradeManager::Instance();
    return upgrades ? upgrades->LevelsLeft() : -1;
}
static int LevelsBought(const WorkOrderStep&) {
    const auto* upgrades = ScannerUpgradeManager::Instance();
    return upgrades ? upgrades->LevelsBought() : -1;
}
// Both registrations run while statics are initialised, before a manager exists, so they take
// functions to call later and not an object.
static WorkOrderSupply s_supply(WorkOrderVerb::UpgradeScanner, {&LevelsLeft, &LevelsBought});
static SavePart s_save(SaveMember::scannerUpgrades, &ScannerUpgradeManager::Instance);

static constexpr ScannerUpgrade AllUpgrades[] = {ScannerUpgrade::Depth, ScannerUpgrade::Spread,
                                                 ScannerUpgrade::RevealDuration, ScannerUpgrade::Cooldown,
                                                 ScannerUpgrade::Sensitivity};
static int& LevelIn(ScannerUpgradeSaveData& levels, ScannerUpgrade upgrade) {
    // Indexed by the enum's value, so the entries must keep the order of ScannerUpgrade. A new
    // upgrade needs an entry here and one in AllUpgrades.
    static constexpr int ScannerUpgradeSaveData::*fields[] = {
        &ScannerUpgradeSaveData::depthLevel, &ScannerUpgradeSaveData::spreadLevel,
        &ScannerUpgradeSaveData::durationLevel, &ScannerUpgradeSaveData::cooldownLevel,
        &ScannerUpgradeSaveData::sensitivityLevel};
    return levels.*fields[size_t(upgrade)];
}

// Levels and prices

// Clamped, whatever a host says.
int ScannerUpgradeManager::CurrentLevel(ScannerUpgrade upgrade) const {
    // LevelIn needs something it can modify, so this const method reads from a copy.
    ScannerUpgradeSaveData levels = _levels;
    return Clamp(LevelIn(levels, upgrade), 0, MaxLevel(upgrade));
}

// Sensitivity has no Track and would fall into the default, the duration. That is why MaxLevel,
// NextPrice and NextEffectLabel branch off for it first.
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
    // A level needs both a value and a price that leads to it, so the shorter list decides: 5
    // values and 4 prices give level 4, 5 values and 2 prices give level 2. With no values, -1
    // becomes 0.
    return std::max(0, std::min(int(tiers) - 1, int(steps)));
}

int ScannerUpgradeManager::NextPrice(ScannerUpgrade upgrade) const {
    if (IsMaxed(upgrade)) return 0;
    const auto& prices =
        upgrade == ScannerUpgrade::Sensitivity ? sensitivity.stepPrices : TrackFor(upgrade).stepPrices;
    // In range because a track that is not maxed has a level below MaxLevel, which is at most the
    // number of prices.
    return prices[size_t(CurrentLevel(upgrade))];
}

int ScannerUpgradeManager::LevelsBought() const {
    int bought = 0;
    for (ScannerUpgrade upgrade : AllUpgrades) bought += CurrentLevel(upgrade);
    return bought;
}

int ScannerUpgradeManager::LevelsLeft() const {
    if (!shopPrefab) return -1;
    int left = 0;
    // A track counts once, however many packages sell it, and not at all if none does.
    for (ScannerUpgrade upgrade : AllUpgrades)
        if (std::ranges::count(shopPrefab->packages, upgrade, &ScannerShopApp::UpgradePackage::track))
            left += MaxLevel(upgrade) - CurrentLevel(upgrade);
    return left;
}

float ScannerUpgradeManager::ValueOf(ScannerUpgrade upgrade) const {
    const auto& values = TrackFor(upgrade).tierValues;
    // Even an empty track counts as level 0, so emptiness is checked first; size() - 1 would wrap
    // around otherwise.
    return values.empty() ? 0 : values[std::min(size_t(CurrentLevel(upgrade)), values.size() - 1)];
}

// Tiers add up: level 2 joins the types of tiers 0, 1 and 2. A negative level gives an empty mask,
// and one past the end gives all tiers.
int ScannerUpgradeManager::TypesUpTo(int level) const {
    int mask = 0;
    for (size_t i = 0; i < sensitivity.tiers.size() && int(i) <= level; ++i)
        for (ResourceType type : sensitivity.tiers[i]) mask |= ScanRevealManager::TypeBit(type);
    return mask;
}

bool ScannerUpgradeManager::IsTypeUnlocked(ResourceType type) const {
    return UnlockedTypeMask() & ScanRevealManager::TypeBit(type);
}

bool ScannerUpgradeManager::IsTypeUnlockable(ResourceType type) const {
    return TypesUpTo(MaxLevel(ScannerUpgrade::Sensitivity)) & ScanRevealManager::TypeBit(type);
}

// In degrees, metres or seconds.
float ScannerUpgradeManager::EffectOf(ScannerUpgrade upgrade, size_t level) const {
    float value = TrackFor(upgrade).tierValues[level];
    const ScannerRig* rig = ScannerRig::Instance();
    if (rig && upgrade == ScannerUpgrade::Spread) return rig->SpreadDegrees(value);
    if (rig && upgrade == ScannerUpgrade::Depth) return rig->DepthMeters(value);
    return value;
}

std::string ScannerUpgradeManager::NextEffectLabel(ScannerUpgrade upgrade) const {
    if (IsMaxed(upgrade)) return "";
    if (upgrade == ScannerUpgrade::Sensitivity) return NextTypes();
    size_t level = size_t(CurrentLevel(upgrade));
    // The label shows the change, not the new value. With the default cooldown, level 0 to 1 is 40
    // - 60 = -20, which brings its own minus sign; the duration's 180 - 120 = 60 needs the plus
    // added.
    float more = EffectOf(upgrade, level + 1) - EffectOf(upgrade, level);
    auto format = upgrade == ScannerUpgrade::Spread  ? &LocalizedFormat::Degrees
                  : upgrade == ScannerUpgrade::Depth ? &LocalizedFormat::Meters
                                                     : &LocalizedFormat::Seconds;
    return (more < 0 ? "" : "+") + format(more, "0.#");
}

std::string ScannerUpgradeManager::NextTypes() const {
    std::vector<std::string> names;
    // Level + 1 exists only while the track is not maxed, which NextEffectLabel has checked before
    // it calls this.
    for (ResourceType type : sensitivity.tiers[size_t(CurrentLevel(ScannerUpgrade::Sensitivity)) + 1])
        names.push_back(LocalizationManager::Get(ResourceTypeNames::NameKey(type)));
    return LocalizedFormat::List(names);
}

// On the server

bool ScannerUpgradeManager::ServerBuy(ScannerUpgrade upgrade) {
    SERVER_ONLY(false);
    if (IsMaxed(upgrade)) return false;
    // The level is raised in a copy and written back whole, so the synced value changes in one
    // assignment. ServerApply must come after it, since it reads the levels from _levels.
    ScannerUpgradeSaveData levels = _levels;
    ++LevelIn(levels, upgrade);
    _levels = levels;
    ServerApply();
    DailyTaskManager::ServerReport(WorkOrderVerb::UpgradeScanner, 1);
    return true;
}

void ScannerUpgradeManager::LoadSaveData(const ScannerUpgradeSaveData& data) {
    SERVER_ONLY();
    ScannerUpgradeSaveData levels = data;
    // A save may hold levels that the present tracks lack: a stored 7 on a track that ends at 4
    // becomes 4. Clamping on reading would not be enough, because ServerBuy counts up from the
    // stored number; from -3, the first purchases would change nothing.
    for (ScannerUpgrade upgrade : AllUpgrades)
        LevelIn(levels, upgrade) = Clamp(LevelIn(levels, upgrade), 0, MaxLevel(upgrade));
    _levels = levels;
    ServerApply();
}

// Runs at server start, after loading and after each purchase; a rig or reveal manager that is
// absent is passed over. Sensitivity is not handed on here, as scans ask for UnlockedTypeMask.
void ScannerUpgradeManager::ServerApply() const {
    if (auto* rig = ScannerRig::Instance()) {
        rig->SetMaxDepth(ValueOf(ScannerUpgrade::Depth));
        rig->SetMaxSpread(ValueOf(ScannerUpgrade::Spread));
        rig->SetScanCooldown(ValueOf(ScannerUpgrade::Cooldown));
    }
    if (auto* reveal = ScanRevealManager::Instance())
        reveal->SetRevealDuration(ValueOf(ScannerUpgrade::RevealDuration));
}

// A resource that no level unlocks could never be found.
void ScannerUpgradeManager::CheckTiers() const {
    // Tier 0 is what the scanner finds before any purchase, so an empty one would leave a new crew
    // with nothing to find.
    if (TypesUpTo(0) == 0) LogError("[ScannerUpgradeManager] Sensitivity tier 0 is empty");
    const auto* egg = GameObject::Find<TerrainDepositManager>(true);
    if (!egg) return;
    for (const auto& type : egg->depositTypes)
        if (type->scannable && !IsTypeUnlockable(type->resourceType))
            LogError("[ScannerUpgradeManager] '{}' can be scanned, but no sensitivity tier unlocks it",
                     type->name);
}
