// A line in a list of things to choose one from: upgrades, refills, coats.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class Button;
class CanvasGroup;
class UiImage;
class UiText;

class PackageRow : public Component {
    COMPONENT(PackageRow, Component);

public:
    Ref<UiText> nameText, descriptionText, priceText;
    Ref<UiImage> swatch; // only for coats
    Ref<CanvasGroup> highlight;
    Ref<Button> button;

    void SetChosen(bool chosen);

private:
    bool _isChosen = false;
};
