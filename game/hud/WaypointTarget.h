// A place that the screen can lead the player to, by its id.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class WaypointTarget : public Component {
    COMPONENT(WaypointTarget, Component);

public:
    std::string id;
    float arriveRadius = 3;
    Color tint;
    bool stickyUntilDone = false;
    float clearAfterSeconds = 0;

    const std::string& Key() const { return id; }
    static WaypointTarget* Find(std::string_view id); // none if there is none
};
