// A place that the screen can lead the player to, by its id.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

struct WaypointOptions {
    std::string labelKey;   // the words of the mark
    float arriveRadius = 0; // 0: the usual one
    Color tint;
    bool stickyUntilDone = false;
    float clearAfterSeconds = 0; // 0: it stays
    bool atNight = false;        // shown even after the bell, when the day's marks are hidden
};

class WaypointTarget : public Component, public WaypointOptions {
    COMPONENT(WaypointTarget, Component);

public:
    std::string id;

    const std::string& Key();                         // the id, or one that only this target has
    static WaypointTarget* Find(std::string_view id); // null if there is none

protected:
    void OnEnable() override;
    void OnDisable() override;

private:
    std::string _instanceKey;
};
