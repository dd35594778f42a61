// Names the item in the local player's hands, and shows its description of itself and what can be done with it.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/objects/Tween.h"
#include "game/player/items/ItemAttributeRows.h"

#include <optional>

class CanvasGroup;
class HeldItem;
class HudPromptRow;
class UiText;

class ItemUI : public Component {
    COMPONENT(ItemUI, Component);

public:
    Ref<CanvasGroup> canvasGroup;
    float fadeDuration = 0.25f;
    Ref<UiText> nameText;
    Ref<GameObject> attributeContent, promptContent;
    Ref<GameObject> textRowPrefab, meterRowPrefab, promptRowPrefab;

protected:
    void LateUpdate() override;

private:
    void ShowPrompts(const HeldItem& item);
    void ApplyVisibility(bool visible);

    Ref<HeldItem> _shown;
    std::vector<ItemAttribute> _attributes;
    std::vector<std::string> _prompts;
    ItemAttributeRows _rows;
    std::vector<Ref<HudPromptRow>> _promptRows;
    std::optional<bool> _visible; // empty at first, so that nothing fades
    Tween _fade;
};
