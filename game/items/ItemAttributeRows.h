// Rows of panels that show what an item tells about itself, one for each ItemAttributeKind.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <string>

class UiImage;
class UiText;

class ItemAttributeTextRow : public Component {
    COMPONENT(ItemAttributeTextRow, Component);

public:
    Ref<UiText> labelText, valueText;
    void Set(const std::string& label, const std::string& value);
};

class ItemAttributeMeterRow : public Component {
    COMPONENT(ItemAttributeMeterRow, Component);

public:
    Ref<UiText> labelText, valueText;
    Ref<UiImage> fillImage;
    void Set(const std::string& label, float fill, const std::string& value);
};

class ItemAttributePlainRow : public Component {
    COMPONENT(ItemAttributePlainRow, Component);

public:
    Ref<UiText> text;
    void Set(const std::string& value);
};
