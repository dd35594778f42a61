// An event that content binds to components' operations:
//
//     "onPressed": [{"target": "#garage-door", "operation": "Open"}]
//
// The operation is one that the component's class lists with OPERATION. Unknown names are skipped.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <string>
#include <vector>

struct BoundOperation {
    Ref<GameObject> target;
    std::string operation;
    RECORD(BoundOperation);
};

struct SceneEvent {
    std::vector<BoundOperation> bindings;

    void Raise() const;
};

inline const Type& DescribeType(const SceneEvent*) { return TypeOf<std::vector<BoundOperation>>(); }
