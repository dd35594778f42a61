// Ground that is separate from the rest: with their masks, agents can keep to some areas or avoid them. In a
// doorway it also notices whether the door is shut: no path leads through while something on the given layers
// is in its middle.
#pragma once

#include "engine/navigation/NavigationMesh.h"
#include "engine/objects/Component.h"

class NavigationArea : public Component {
    COMPONENT(NavigationArea, Component);

public:
    uint32_t area = 0; // 0 to 15; all other ground is 0
    bool isGround = true; // otherwise nobody walks there at all, as on roofs
    Vector3 center, size{1, 1, 1};
    std::vector<std::string> shutBy;

    NavigationVolume Volume() const;
    bool IsShut() const { return !_open; }

protected:
    void Update() override;

private:
    double _nextLook = 0;
    bool _open = true;
};
