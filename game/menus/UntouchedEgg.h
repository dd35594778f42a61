// The egg as it was when laid, just to look at.
#pragma once

#include "engine/objects/Component.h"

class UntouchedEgg : public Component {
    COMPONENT(UntouchedEgg, Component);

protected:
    void Awake() override;
};
