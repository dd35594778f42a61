#include "game/menus/ending/EndStatRows.h"

#include "engine/objects/GameObject.h"

COMPONENT_CLASS(EndTeamStatRow) { FIELDS(title, value); }
COMPONENT_CLASS(EndStatSlot) { FIELDS(playerName, value); }
COMPONENT_CLASS(EndPlayerStatRow) { FIELDS(title, lineTemplate, slotTemplate); }

void EndTeamStatRow::Set(std::string titleText, std::string valueText) {
    if (title) title->text = std::move(titleText);
    if (value) value->text = std::move(valueText);
}

void EndStatSlot::Set(std::string name, std::string valueText) {
    if (playerName) playerName->text = std::move(name);
    if (value) value->text = std::move(valueText);
}

void EndPlayerStatRow::Set(std::string titleText, const std::vector<std::string>& names,
                           const std::vector<std::string>& values) {
    if (title) title->text = std::move(titleText);
    if (!lineTemplate || !slotTemplate) return;
    constexpr size_t MostInLine = 4;
    size_t lines = (names.size() + MostInLine - 1) / MostInLine;
    for (size_t i = 0, line = 1; line <= lines; ++line) {
        GameObject& slots = Instantiate(*lineTemplate, lineTemplate->transform.Parent());
        for (; i < names.size() * line / lines; ++i) {
            GameObject& slot = Instantiate(*slotTemplate, &slots.transform);
            slot.Get<EndStatSlot>()->Set(names[i], values[i]);
            slot.SetActive(true);
        }
        slots.SetActive(true);
    }
}
