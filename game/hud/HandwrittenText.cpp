#include "game/hud/HandwrittenText.h"

#include "engine/objects/GameObject.h"

COMPONENT_CLASS(HandwrittenText) {
    FIELDS(seed, positionJitter, rotationJitter, scaleJitter, aspectJitter, slantJitter);
    type.Requires<UiText>();
}

void HandwrittenText::OnEnable() {
    UiText::Changed().Add(this, [this](UiText& text) {
        if (&text.gameObject == &gameObject) MoveLetters(text.Letters());
    });
    gameObject.Get<UiText>()->Rebuild();
}

void HandwrittenText::OnDisable() {
    UiText::Changed().Remove(this);
    gameObject.Get<UiText>()->Rebuild();
}

float HandwrittenText::Jitter(int letter, uint32_t channel) const {
    uint32_t hash = uint32_t(letter) * 2246822519u ^ channel * 3266489917u ^ uint32_t(seed) * 2654435761u;
    hash = (hash ^ hash >> 15) * 739982445u;
    hash = (hash ^ hash >> 12) * 695872825u;
    hash ^= hash >> 15;
    return float(double(hash) / 4294967296.0 * 2 - 1);
}

void HandwrittenText::MoveLetters(TextLayout& letters) const {
    for (int i = 0; i < int(letters.characters.size()); ++i) {
        TextCharacter& letter = letters.characters[size_t(i)];
        const TextLine& line = letters.lines[size_t(letter.line)];
        Vector2 middle = (letter.corners[0] + letter.corners[2]) * 0.5f;
        Vector2 shift = Vector2(positionJitter.x * Jitter(i, 0), positionJitter.y * Jitter(i, 1)) *
                        (line.ascent + line.descent);
        float angle = rotationJitter * Jitter(i, 2) * DegToRad, cos = Cos(angle), sin = Sin(angle);
        float size = 1 + scaleJitter * Jitter(i, 3), slant = slantJitter * Jitter(i, 6);
        float width = (1 + aspectJitter * Jitter(i, 4)) * size,
              height = (1 + aspectJitter * Jitter(i, 5)) * size;
        for (Vector2& corner : letter.corners) {
            Vector2 out = corner - middle;
            out = {(out.x + slant * out.y) * width, out.y * height};
            corner = middle + shift + Vector2(out.x * cos - out.y * sin, out.x * sin + out.y * cos);
        }
    }
}
