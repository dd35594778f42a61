// Ground where robots don't work, stroll or break down: an upright cylinder around its object.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Component.h"
#include "engine/objects/Listed.h"

class BotExclusionZone : public Component, public Listed<BotExclusionZone> {
    COMPONENT(BotExclusionZone, Component);

public:
    static bool Contains(Vector3 worldPos); // in any of them
    bool ContainsPoint(Vector3 worldPos) const;

    float radius = 3, height = 2;

protected:
    void OnEnable() override;
    void OnDisable() override;
};
