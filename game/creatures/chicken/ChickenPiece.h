// A piece of the cooked chicken. If it is served in pieces, the story ends when the last one is eaten.
#pragma once

#include "game/tools/EdibleItem.h"

class ChickenPiece : public EdibleItem {
    COMPONENT(ChickenPiece, EdibleItem);

public:
    bool SavePersisted() const override { return false; }
    void GetItemAttributes(std::vector<ItemAttribute>&) const override {}

protected:
    void Awake() override;
    void OnServerStart() override;
    void ShowBites() override { ShowStage(meshStages); }
    void ServerOnEaten() override;

private:
    std::vector<Ref<GameObject>> meshStages; // set by the template
};
