// Shows the game's version.
#pragma once

#include "engine/objects/Component.h"

class VersionText : public Component {
    COMPONENT(VersionText, Component);

public:
    std::string prefix = "v";

protected:
    void Awake() override;
};
