#include "game/shop/OrderSummary.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"

COMPONENT_CLASS(OrderSummary) { FIELDS(rowPrefab); }

void OrderSummary::Show(std::vector<Line> lines) {
    if (lines == _shown) return;
    for (const Ref<GameObject>& row : std::exchange(_made, {})) Destroy(*row);
    for (const Line& line : lines) {
        GameObject& row = Instantiate(*rowPrefab, rowPrefab->transform.Parent());
        row.SetActive(true);
        row.transform.FindChild("Name")->gameObject.Get<UiText>()->text = line.label;
        row.transform.FindChild("Value")->gameObject.Get<UiText>()->text = line.value;
        _made.emplace_back(row);
    }
    _shown = std::move(lines);
}
