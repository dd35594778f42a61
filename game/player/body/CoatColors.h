// The colours of the players' coats, for those who show them. Who keeps the coats stands above: white until then.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Event.h"

class CoatColors {
public:
    static Color Of(uint64_t player);     // by the id of an account
    static Event<uint64_t>& AnyChanged(); // 0: perhaps everybody's
    static void DressNewcomers();         // on the server: in coats that tell them apart

    virtual ~CoatColors() = default;
    virtual Color GetEquippedColor(uint64_t player) const = 0;
    virtual void ServerDressNewcomers() = 0;
};
