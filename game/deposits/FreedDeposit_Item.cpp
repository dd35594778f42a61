// A deposit as an item: its value, and what saves keep of it
#include "engine/data/Format.h"
#include "engine/objects/GameObject.h"
#include "game/deposits/BotUpgradeItem.h"
#include "game/deposits/FreedDeposit.h"
#include "game/economy/ResourceData.h"
#include "game/economy/ResourcePricing.h"
#include "game/words/LocalizationManager.h"
#include "game/words/Money.h"

#include <algorithm>

std::shared_ptr<Sprite> FreedDeposit::GetIcon() const {
    const ResourceData* data = icon ? nullptr : ResourceData::Find(Resource);
    return data ? data->icon : icon;
}

int FreedDeposit::BaseScrapValue() const {
    const ResourceData* data = ResourceData::Find(Resource);
    return data ? Money::Limit(int64_t(Units) * data->centsPerUnit) : 0;
}

int FreedDeposit::ScrapValue() const { return ResourcePricing::Apply(Resource, BaseScrapValue()); }

Transform* FreedDeposit::InfoAnchor() { return infoAnchor ? &infoAnchor->transform : nullptr; }

void FreedDeposit::GetInfoAttributes(std::vector<ItemAttribute>& attributes) const {
    int cents = ScrapValue();
    if (const auto* lesson = gameObject.Get<BotUpgradeItem>())
        attributes.push_back(ItemAttribute::Plain(
            LocalizationManager::Get("Item_Use_BotUpgrade", {lesson->levels, Money::Exact(cents)})));
    else if (cents >= 1)
        attributes.push_back(
            ItemAttribute::Plain(LocalizationManager::Get("Item_Use_Shred", {Money::Exact(cents)})));
}

// Saves

namespace {
// Names in older saves
constexpr std::pair<std::string_view, ResourceType> OldNames[] = {
    {"EggShellChunk", ResourceType::EggShell},
    {"EggFlesh", ResourceType::EggTissue},
    {"CalciumDeposit", ResourceType::EggCalcifiedNodule},
    {"EggCenter", ResourceType::EggPrimeTissue},
    {"Crystal", ResourceType::EggChalaziteCrystal},
    {"Yolk", ResourceType::EggContainmentSac},
    {"Grub", ResourceType::EggParasite},
    {"Bone", ResourceType::EggBone},
    {"ArterySack", ResourceType::EggArterySack},
    {"Infection", ResourceType::EggBlight},
    {"Rock", ResourceType::EggHatchite},
    {"Calcite", ResourceType::EggCalcite},
    {"Shield", ResourceType::EggContainmentPlating},
    {"Gold", ResourceType::EggGold},
    {"Clay", ResourceType::Gravel}};

template <class Enum>
std::optional<Enum> ReadEnum(const std::string& text) {
    auto names = TypeOf<Enum>().Names();
    int value = Parse<int>(text).value_or(int(std::ranges::find(names, text) - names.begin()));
    return value >= 0 && value < int(names.size()) ? std::optional(Enum(value)) : std::nullopt;
}

std::optional<ResourceType> ReadResource(const std::string& text) {
    auto old = std::ranges::find(OldNames, text, [](auto& entry) { return entry.first; });
    return old != std::end(OldNames) ? old->second : ReadEnum<ResourceType>(text);
}

// A single number stands for all three axes.
Vector3 ReadScale(const std::string& text) {
    std::vector<float> numbers;
    for (size_t begin = 0; begin <= text.size();) {
        size_t end = std::min(text.find(',', begin), text.size());
        auto number = Parse<float>(text.substr(begin, end - begin));
        if (!number) return {};
        numbers.push_back(*number);
        begin = end + 1;
    }
    if (numbers.size() == 1 && numbers[0] > 0) return Vector3::One() * numbers[0];
    return numbers.size() == 3 ? Vector3{numbers[0], numbers[1], numbers[2]} : Vector3();
}
}

HeldItem::SaveData FreedDeposit::GetItemSaveData() const {
    SaveData data = Super::GetItemSaveData();
    Vector3 scale = transform.LocalScale();
    data["depositId"] = std::to_string(DepositId);
    data["baseUnits"] = std::to_string(Units);
    data["resourceType"] = std::to_string(int(Resource.Get()));
    data["phase"] = TypeOf<Phase>().Names()[size_t(_phase.Get())];
    data["scale"] = FormatText("{0},{1},{2}", {scale.x, scale.y, scale.z});
    return data;
}

void FreedDeposit::ApplyItemSaveData(const SaveData& data) {
    Super::ApplyItemSaveData(data);
    auto read = [&](const char* key, auto parse, auto use) {
        auto entry = data.find(key);
        if (entry == data.end()) return;
        if (auto value = parse(entry->second)) use(*value);
    };
    read("depositId", Parse<int>, [this](int id) { DepositId = id; });
    read("baseUnits", Parse<int>, [this](int units) { Units = units; });
    read("resourceType", ReadResource, [this](ResourceType resource) { Resource = resource; });
    read(
        "scale", [](auto& text) { return std::optional(ReadScale(text)); },
        [this](Vector3 scale) {
            if (!IsFinite(scale) || scale == Vector3()) return;
            _restoredScale = scale;
            ApplyRestoredScale();
        });
    read("phase", ReadEnum<Phase>, [this](Phase phase) { SetPhase(phase); });
}
