// The colours of the players' coats, for code that shows them. A higher layer stores the coats; until then they are
// white.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Event.h"

class CoatColors {
public:
    static Color Of(uint64_t player);     // by account id
    static Event<uint64_t>& AnyChanged(); // 0: possibly everyone's
    static void DressNewcomers();         // on the server: gives them coats that tell them apart

    virtual ~CoatColors() = default;
    virtual Color GetEquippedColor(uint64_t player) const = 0;
    virtual void ServerDressNewcomers() = 0;
};
