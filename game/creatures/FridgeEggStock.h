// Puts eggs into the fridge: on a world's first day, and again every night. The old ones vanish, wherever they are.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <vector>

class Egg;

class FridgeEggStock : public Component {
    COMPONENT(FridgeEggStock, Component);

public:
    void ServerRestock();
    static void ServerClearEggs();

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    std::vector<GameObject*> SpawnPoints() const;

    // Set in the scene
    Ref<Egg> _eggPrefab;
    std::vector<Ref<GameObject>> _spawnPoints;
    int _minEggs = 4, _maxEggs = 7;
};
