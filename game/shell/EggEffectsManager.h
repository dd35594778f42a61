// What players see and hear when the shell breaks. Points are local to the egg, sounds' places in the world.
#pragma once

#include "engine/base/Log.h"
#include "engine/objects/Component.h"

#include <array>
#include <utility>
#include <vector>

class EggEffectsManager : public Component {
    COMPONENT(EggEffectsManager, Component);

public:
    using Segments = std::vector<std::pair<Vector3, Vector3>>;
    using Quads = std::vector<std::array<Vector3, 4>>;

    void EmitAlongSeams(const Segments&) { NOT_BUILT("effects of the shell"); }
    void EmitOnFaces(const Quads&, float /*area*/) { NOT_BUILT("effects of the shell"); }
    void EmitPeelable(const Quads&, float /*area*/, Vector3 /*place*/) { NOT_BUILT("effects of the shell"); }
    void EmitPeel(const Segments&, Vector3 /*place*/) { NOT_BUILT("effects of the shell"); }
    void EmitPeelRelease(const Segments&, Vector3 /*place*/) { NOT_BUILT("effects of the shell"); }
};
