// A place that the screen can lead the player to, by its id.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class WaypointTarget : public Component {
    COMPONENT(WaypointTarget, Component);

public:
    std::string id;
    std::string labelKey;   // what stands under its mark
    float arriveRadius = 0; // 0: the usual one
    Color tint;
    bool stickyUntilDone = false;
    float clearAfterSeconds = 0; // 0: it stays

    const std::string& Key();                         // the id, or one that only this target has
    static WaypointTarget* Find(std::string_view id); // none if there is none

protected:
    void OnEnable() override;
    void OnDisable() override;

private:
    std::string _instanceKey;
};
