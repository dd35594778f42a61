#include "game/player/items/ItemAttributeRows.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(ItemAttributeTextRow) { FIELDS(labelText, valueText); }
COMPONENT_CLASS(ItemAttributeMeterRow) { FIELDS(labelText, valueText, fillImage, warningColor); }
COMPONENT_CLASS(ItemAttributePlainRow) { FIELDS(text); }

static void Show(const Ref<UiText>& element, const std::string& text) {
    if (element) element->text = text;
}

void ItemAttributeTextRow::Set(const std::string& label, const std::string& value) {
    Show(labelText, label);
    Show(valueText, value);
}

void ItemAttributeMeterRow::Awake() {
    if (fillImage) _fillColor = fillImage->color;
    if (valueText) _valueColor = valueText->color;
}

// Near the end the bar is almost gone, so its number blinks.
void ItemAttributeMeterRow::Set(const std::string& label, float fill, const std::string& value, bool warns) {
    Show(labelText, label);
    Show(valueText, value);
    bool blinks = warns && Repeat(float(Time::Unscaled()), 1) < 0.5f;
    if (valueText) valueText->color = blinks ? warningColor : _valueColor;
    if (!fillImage) return;
    fillImage->fillAmount = fill;
    fillImage->color = warns ? warningColor : _fillColor;
}

void ItemAttributePlainRow::Set(const std::string& value) { Show(text, value); }

static void Fill(GameObject& row, const ItemAttribute& attribute) {
    if (attribute.kind == ItemAttributeKind::Plain)
        return row.Get<ItemAttributePlainRow>()->Set(attribute.valueText);
    std::string label = LocalizationManager::Get(attribute.labelKey);
    if (attribute.kind == ItemAttributeKind::Meter)
        row.Get<ItemAttributeMeterRow>()->Set(label, attribute.fill, attribute.valueText, attribute.warns);
    else
        row.Get<ItemAttributeTextRow>()->Set(label, attribute.valueText);
}

void ItemAttributeRows::Show(const std::vector<ItemAttribute>& attributes, GameObject& content,
                             const Originals& originals) {
    size_t used[3] = {}, place = 0;
    for (const ItemAttribute& attribute : attributes) {
        auto kind = size_t(attribute.kind);
        if (!originals[kind]) continue;
        if (used[kind] == _rows[kind].size())
            _rows[kind].emplace_back(Instantiate(*originals[kind], &content.transform));
        GameObject& row = *_rows[kind][used[kind]++];
        if (!row.IsActiveSelf()) row.SetActive(true);
        if (row.transform.SiblingIndex() != place) row.transform.SetSiblingIndex(place);
        ++place;
        Fill(row, attribute);
    }
    for (size_t kind = 0; kind < 3; ++kind)
        for (size_t i = used[kind]; i < _rows[kind].size(); ++i)
            if (_rows[kind][i]->IsActiveSelf()) _rows[kind][i]->SetActive(false);
}
