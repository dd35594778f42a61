#include "game/apps/handbook/Redaction.h"

#include "engine/data/Colors.h"
#include "engine/data/Format.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/apps/handbook/HandbookClearance.h"
#include "game/scanner/ScannerUpgradeManager.h"

DESCRIBE_ENUM(Redaction::Clearance, Layer, Event, ScannerSensitivity)
COMPONENT_CLASS(Redaction) { FIELDS(clearance, layer, eventId, sensitivityLevel); }
COMPONENT_CLASS(RedactedText) { type.Requires<UiText>(); }
COMPONENT_CLASS(RedactedImage) {
    FIELDS(revealed, redacted);
    type.Requires<UiImage>();
}

bool Redaction::IsCleared() const {
    if (clearance == ScannerSensitivity) {
        const auto* scanner = ScannerUpgradeManager::Instance();
        return sensitivityLevel <= (scanner ? scanner->CurrentLevel(ScannerUpgrade::Sensitivity) : 0) + 1;
    }
    const HandbookClearance* handbook = HandbookClearance::Instance();
    if (!handbook) return false;
    return clearance == Event ? handbook->IsEventCleared(eventId) : handbook->IsLayerCleared(layer);
}

// In the colour of the letters, so that they vanish in it.
void RedactedText::Awake() {
    Color ink = gameObject.Get<UiText>()->color;
    _open = "<mark=#";
    for (float light : {ink.r, ink.g, ink.b}) _open += FormatValue(RoundToInt(ToEncoded(light) * 255), "X2");
    _open += ">";
}

// The bar's tags are in the text itself, which can be replaced at any time, such as when the language changes.
void RedactedText::LateUpdate() {
    constexpr std::string_view close = "</mark>";
    auto& text = gameObject.Get<UiText>()->text;
    bool isBarred = text->starts_with(_open) && text->ends_with(close);
    if (isBarred != IsCleared()) return;
    text = isBarred ? text->substr(_open.size(), text->size() - _open.size() - close.size())
                    : _open + *text + std::string(close);
}

void RedactedImage::LateUpdate() { gameObject.Get<UiImage>()->sprite = IsCleared() ? revealed : redacted; }
