// Rows of panels that show what an item tells about itself, one for each ItemAttributeKind.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "game/player/items/ItemAttribute.h"

#include <array>
#include <vector>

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
    void Set(const std::string& label, float fill, const std::string& value, bool warns);

protected:
    void Awake() override;

private:
    Color warningColor{1, 0, 0, 1};
    Color _fillColor, _valueColor; // as long as it does not warn
};

class ItemAttributePlainRow : public Component {
    COMPONENT(ItemAttributePlainRow, Component);

public:
    Ref<UiText> text;
    void Set(const std::string& value);
};

// The rows of one panel, which are kept and used again.
class ItemAttributeRows {
public:
    using Originals = std::array<const GameObject*, 3>; // by kind; none: such attributes are not shown
    void Show(const std::vector<ItemAttribute>& attributes, GameObject& content, const Originals& originals);

private:
    std::array<std::vector<Ref<GameObject>>, 3> _rows;
};
