// A slice of pizza: each bite leaves less of it.
#pragma once

#include "game/tools/EdibleItem.h"

class PizzaSlice : public EdibleItem {
    COMPONENT(PizzaSlice, EdibleItem);

public:
    struct SliceVariant {
        Ref<GameObject> root;
        std::vector<Ref<GameObject>> meshStages; // the whole one first
        RECORD(SliceVariant);
    };

    int VariantCount() const { return int(variants.size()); }
    void ServerSetVariant(int now); // works even before it is spawned

    void GetItemAttributes(std::vector<ItemAttribute>& attributes) const override;
    SaveData GetItemSaveData() const override;
    void ApplyItemSaveData(const SaveData& data) override;

protected:
    void OnClientStart() override { ShowBites(); }
    void ShowBites() override;

private:
    std::vector<SliceVariant> variants; // set by the template

    Sync<int> variant{this, &PizzaSlice::ShowBites};
};
