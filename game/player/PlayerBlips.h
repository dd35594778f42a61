// Marks on a model of the egg that show where the crew is around the real one. The model's object represents the
// egg's, at a smaller scale.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <vector>

class PlayerBlips : public Component {
    COMPONENT(PlayerBlips, Component);

public:
    Ref<GameObject> egg, blipTemplate;
    float showDistance = 12; // from the middle of the hall
    float headOffset = 1.5f;
    std::vector<Color> playerColors{{0, 1, 1}, {1, 0, 0}, {0.4f, 1, 0.4f}, {1, 0.92f, 0.016f}};
    float refreshInterval = 0.25f;

protected:
    void Update() override;

private:
    void Rebuild();

    std::vector<Ref<GameObject>> _pool;
    float _timer = 0;
};
