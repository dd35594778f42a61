// Rows for panels that show items' descriptions of themselves, one class for each ItemAttributeKind.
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
    Color _fillColor, _valueColor; // while it doesn't warn
};

class ItemAttributePlainRow : public Component {
    COMPONENT(ItemAttributePlainRow, Component);

public:
    Ref<UiText> text;
    void Set(const std::string& value);
};

// A panel's rows, which are kept and reused.
class ItemAttributeRows {
public:
    using Originals = std::array<const GameObject*, 3>; // by kind; null: such attributes aren't shown
    void Show(const std::vector<ItemAttribute>& attributes, GameObject& content, const Originals& originals);

private:
    std::array<std::vector<Ref<GameObject>>, 3> _rows;
};
