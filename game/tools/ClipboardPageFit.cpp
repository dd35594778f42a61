#include "game/tools/ClipboardPageFit.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(ClipboardPageFit) { FIELDS(minScale); }

void ClipboardPageFit::Awake() {
    _text = gameObject.Get<UiText>();
    if (_text) _fullSize = _text->size;
}

void ClipboardPageFit::LateUpdate() {
    if (_text && *_text->text != _fitted) Fit();
}

void ClipboardPageFit::Fit() {
    _fitted = _text->text;
    Vector2 room = gameObject.Get<RectTransform>()->Size();
    float scale = 1;
    for (int tries = 0; tries < 4; ++tries) {
        _text->size = _fullSize * scale;
        float height = _text->PreferredSize(room.x).y;
        if (height <= room.y * 1.001f) break;
        scale = Max(minScale, scale * room.y / height);
        if (scale > minScale) continue;
        _text->size = _fullSize * minScale;
        return LogWarning("[ClipboardPageFit] '{}' still overflows at the minimum scale {} in this language",
                          gameObject.name, minScale);
    }
    if (const auto* words = LocalizationManager::Instance(); words && scale < 0.999f)
        LogWarning("[ClipboardPageFit] '{}' shrunk to {:.2f} in {}, below Steam Deck minimum",
                   gameObject.name, scale, words->CurrentLanguage());
}
