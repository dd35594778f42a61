#include "game/notices/HudPromptRow.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"

COMPONENT_CLASS(HudPromptRow) { FIELDS(text); }

void HudPromptRow::Set(const std::string& value) {
    if (text) text->text = value;
}

void HudPromptRow::ShowAll(std::vector<Ref<HudPromptRow>>& rows, std::span<const std::string> lines,
                           const GameObject* original, GameObject* content) {
    while (rows.size() < lines.size() && original && content)
        rows.emplace_back(Instantiate(*original, &content->transform).Get<HudPromptRow>());
    for (size_t i = 0; i < rows.size(); ++i) {
        if (!rows[i]) continue;
        bool shows = i < lines.size();
        if (shows) rows[i]->Set(lines[i]);
        if (rows[i]->gameObject.IsActiveSelf() != shows) rows[i]->gameObject.SetActive(shows);
    }
}
