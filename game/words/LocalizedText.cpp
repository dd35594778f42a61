#include "game/words/LocalizedText.h"

#include "engine/objects/GameObject.h"
#include "game/input/ActiveInput.h"
#include "game/input/ControlGlyphs.h"
#include "game/words/FontGlyphFallback.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(LocalizedText) { FIELDS(id, autoSetText); }

static StartUp s_refresh(StartUp::Reset, "LocalizedText", [] {
    auto refresh = [] {
        for (LocalizedText* text : GameObject::FindAll<LocalizedText>())
            if (text->IsActive()) text->UpdateText();
    };
    LocalizationManager::LanguageChanged().AddStatic(&s_refresh, refresh);
    ActiveInput::Changed().AddStatic(&s_refresh, refresh); // the pictures of controls change
});

void LocalizedText::SetKey(std::string key, std::vector<FormatArgument> arguments) {
    id = std::move(key);
    SetArgs(std::move(arguments));
}

void LocalizedText::SetArgs(std::vector<FormatArgument> arguments) {
    _formatArgs = std::move(arguments);
    UpdateText();
}

void LocalizedText::UpdateText() {
    LocalizationManager* manager = LocalizationManager::Instance();
    UiText* shown = gameObject.Get<UiText>();
    if (!manager || !shown) return;
    FontGlyphFallback::Attach(*shown);
    if (id.empty() || !autoSetText) return;
    std::string text = manager->ApplyPalette(LocalizationManager::Get(id, _formatArgs));
    shown->text = ControlGlyphs::Substitute(text, true);
}

std::string LocalizedText::GetText() const { return LocalizationManager::Get(id); }
