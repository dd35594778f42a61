// The lines of a bill: what, and how much.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class OrderSummary : public Component {
    COMPONENT(OrderSummary, Component);

public:
    struct Line {
        std::string label, value;
        bool operator==(const Line&) const = default;
    };
    void Show(std::vector<Line> lines);

private:
    Ref<GameObject> rowPrefab; // has texts named Name and Value; copies go beside it
    std::vector<Line> _shown;
    std::vector<Ref<GameObject>> _made;
};
