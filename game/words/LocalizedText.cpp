#include "game/words/LocalizedText.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/words/FontGlyphFallback.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(LocalizedText) { FIELDS(id, autoSetText); }

static StartUp s_refresh(StartUp::Reset, "LocalizedText", [] {
    LocalizationManager::LanguageChanged().AddStatic(&s_refresh, [] {
        for (LocalizedText* text : GameObject::FindAll<LocalizedText>())
            if (text->IsActive()) text->UpdateText();
    });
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
    NOT_BUILT("the pictures of keys inside texts");
    shown->text = manager->ApplyPalette(LocalizationManager::Get(id, _formatArgs));
}

std::string LocalizedText::GetText() const { return LocalizationManager::Get(id); }
