#include "game/words/LocalizedSprite.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/words/Languages.h"
#include "game/words/LocalizationManager.h"

DESCRIBE_RECORD(LanguageSprite, language, sprite)
COMPONENT_CLASS(LocalizedSprite) { FIELDS(_image, _sprites); }

void LocalizedSprite::Awake() {
    const std::string& name = gameObject.name;
    if (!_image) return LogError("[LocalizedSprite] '{}' has no Image", name);
    _default = _image->sprite;
    for (const LanguageSprite& entry : _sprites) {
        if (!Language::Find(entry.language) || entry.language == PseudoLanguage)
            LogError("[LocalizedSprite] '{}' lists '{}', which isn't a shipped language", name,
                     entry.language);
        if (!entry.sprite) LogError("[LocalizedSprite] '{}' has no sprite for '{}'", name, entry.language);
    }
}

void LocalizedSprite::OnEnable() {
    LocalizationManager::LanguageChanged().Add(this, [this] { Refresh(); });
    Refresh();
}

void LocalizedSprite::OnDisable() { LocalizationManager::LanguageChanged().Remove(this); }

void LocalizedSprite::Refresh() {
    LocalizationManager* manager = LocalizationManager::Instance();
    if (!_image || !manager) return;
    std::shared_ptr<Sprite> sprite = _default;
    for (const LanguageSprite& entry : _sprites)
        if (entry.language == manager->CurrentLanguage() && entry.sprite) {
            sprite = entry.sprite;
            break;
        }
    _image->sprite = sprite;
}
