#include "game/events/treats/PizzaSlice.h"

#include "engine/objects/GameObject.h"

DESCRIBE_RECORD(PizzaSlice::SliceVariant, root, meshStages)

COMPONENT_CLASS(PizzaSlice) { FIELDS(variants); }

void PizzaSlice::ServerSetVariant(int now) { variant = Clamp(now, 0, std::max(0, VariantCount() - 1)); }

void PizzaSlice::ShowBites() {
    for (int i = 0; i < VariantCount(); ++i) {
        const auto& [root, stages] = variants[size_t(i)];
        if (root) root->SetActive(i == variant && Bites() < biteCount);
        ShowStage(stages);
    }
}

void PizzaSlice::GetItemAttributes(std::vector<ItemAttribute>& attributes) const {
    Super::GetItemAttributes(attributes);
    attributes.push_back(ItemAttribute::Meter("Attr_BitesLeft", biteCount - Bites(), biteCount));
}

HeldItem::SaveData PizzaSlice::GetItemSaveData() const {
    SaveData data = Super::GetItemSaveData();
    data["pizzaBites"] = std::to_string(Bites());
    data["pizzaVariant"] = std::to_string(variant);
    return data;
}

void PizzaSlice::ApplyItemSaveData(const SaveData& data) {
    Super::ApplyItemSaveData(data);
    if (auto saved = SavedNumber(data, "pizzaVariant")) ServerSetVariant(*saved);
    if (auto saved = SavedNumber(data, "pizzaBites")) SetBites(*saved);
}
