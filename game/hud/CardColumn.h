// The cards at the screen's left edge, one below the other: the work order, when the gas comes, what an event asks for,
// when the power returns, what a pill does. Beside a computer's screen they are only as wide as the room there.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <vector>

class RectTransform;

class CardColumn : public Component {
    COMPONENT(CardColumn, Component);

public:
    std::vector<Ref<RectTransform>> cards; // from the top
    float margin = 16, gap = 12, widthAtScreen = 232;
    float closeUpSpeed = 600; // when one above has gone

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    struct Place {
        float usualWidth = 0, top = 0;
    };
    std::vector<Place> _places;
};
