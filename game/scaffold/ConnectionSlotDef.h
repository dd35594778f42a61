// A place on a piece where others meet it: a point of its frame, or a bolt.
#pragma once

#include "engine/math/Vector.h"

#include <algorithm>
#include <vector>

enum class ConnectionSlotType { Bolted, Structural };

struct ConnectionSlotDef {
    ConnectionSlotType slotType = ConnectionSlotType::Bolted;
    Vector3 localOffset; // from the piece's anchor, in multiples of 1.5 m along each axis
    // For points of the frame
    Vector3 connectionAxis, connectionAxis2;
    int connectionTag = -1;
    // For bolts
    std::vector<int> acceptTags;

    bool AcceptsTag(int tag) const {
        return acceptTags.empty() || std::ranges::find(acceptTags, tag) != acceptTags.end();
    }
};
