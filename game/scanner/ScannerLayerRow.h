// One kind of flesh or earth on the hand scanner's little screen.
#pragma once

#include "engine/objects/Component.h"

class UiText;

class ScannerLayerRow : public Component {
    COMPONENT(ScannerLayerRow, Component);

public:
    void Set(const std::string& layerName, float share, Color color);

private:
    Ref<UiText> label, percent;
};
