#include "game/menus/ending/EndCredits.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "game/words/LocalizationManager.h"

DESCRIBE_RECORD(EndCredits::Section, headingKey, names)
COMPONENT_CLASS(EndCredits) { FIELDS(headingTemplate, namesTemplate, sections); }

void EndCredits::Build() {
    if (!headingTemplate || !namesTemplate || std::exchange(_built, true)) return;
    for (const Section& section : sections) {
        if (!section.headingKey.empty()) {
            if (!LocalizationManager::Has(section.headingKey))
                LogError("[EndCredits] heading '{}' has no lang.csv row", section.headingKey);
            AddLine(*headingTemplate, LocalizationManager::Get(section.headingKey));
        }
        if (section.names.find_first_not_of(" \n") != std::string::npos)
            AddLine(*namesTemplate, LocalizationManager::Get(section.names));
    }
}

void EndCredits::AddLine(const GameObject& original, std::string text) {
    GameObject& line = Instantiate(original, &transform);
    line.Get<UiText>()->text = std::move(text);
    line.SetActive(true);
}
