// Makes a text look handwritten: each letter sits a little differently. The same text always looks the same.
#pragma once

#include "engine/ui/canvas/UiText.h"

class HandwrittenText : public Component {
    COMPONENT(HandwrittenText, Component);

public:
    int seed = 1;
    Vector2 positionJitter{0.02f, 0.04f}; // at most, as shares of a letter's height
    float rotationJitter = 4;             // degrees
    float scaleJitter = 0.08f, aspectJitter = 0.04f, slantJitter = 0.06f;

protected:
    void OnEnable() override;
    void OnDisable() override;

private:
    void MoveLetters(TextLayout& letters) const;
    float Jitter(int letter, uint32_t channel) const; // from −1 to 1
};
