#include "game/computer/handbook/Redaction.h"

#include "engine/base/Log.h"
#include "engine/data/Colors.h"
#include "engine/data/Format.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/computer/handbook/HandbookClearance.h"

DESCRIBE_ENUM(Redaction::Clearance, Layer, Event, ScannerSensitivity)
COMPONENT_CLASS(Redaction) { FIELDS(clearance, layer, eventId, sensitivityLevel); }
COMPONENT_CLASS(RedactedText) { type.Requires<UiText>(); }
COMPONENT_CLASS(RedactedImage) {
    FIELDS(revealed, redacted);
    type.Requires<UiImage>();
}

bool Redaction::IsCleared() const {
    if (clearance == ScannerSensitivity) {
        NOT_BUILT("scanner upgrades that open the handbook's entries");
        return sensitivityLevel <= 1;
    }
    const HandbookClearance* handbook = HandbookClearance::Instance();
    if (!handbook) return false;
    return clearance == Event ? handbook->IsEventCleared(eventId) : handbook->IsLayerCleared(layer);
}

namespace {
// In the colour of the letters, which vanish in it.
struct Bar : TextPreprocessor {
    std::string color;
    explicit Bar(Color ink) : color("#") {
        for (float light : {ink.r, ink.g, ink.b})
            color += FormatValue(RoundToInt(ToEncoded(light) * 255), "X2");
    }
    std::string PreprocessText(const std::string& text) override {
        return "<mark=" + color + ">" + text + "</mark>";
    }
};
}

void RedactedText::LateUpdate() {
    auto& text = *gameObject.Get<UiText>();
    bool isBarred = *text.preprocessor != nullptr;
    if (isBarred == IsCleared()) text.preprocessor = isBarred ? nullptr : std::make_shared<Bar>(text.color);
}

void RedactedImage::LateUpdate() { gameObject.Get<UiImage>()->sprite = IsCleared() ? revealed : redacted; }
