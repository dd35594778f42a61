#include "game/items/ItemAttributeRows.h"

#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"

COMPONENT_CLASS(ItemAttributeTextRow) { FIELDS(labelText, valueText); }
COMPONENT_CLASS(ItemAttributeMeterRow) { FIELDS(labelText, valueText, fillImage); }
COMPONENT_CLASS(ItemAttributePlainRow) { FIELDS(text); }

static void Show(const Ref<UiText>& element, const std::string& text) {
    if (element) element->text = text;
}

void ItemAttributeTextRow::Set(const std::string& label, const std::string& value) {
    Show(labelText, label);
    Show(valueText, value);
}

void ItemAttributeMeterRow::Set(const std::string& label, float fill, const std::string& value) {
    Show(labelText, label);
    Show(valueText, value);
    if (fillImage) fillImage->fillAmount = fill;
}

void ItemAttributePlainRow::Set(const std::string& value) { Show(text, value); }
