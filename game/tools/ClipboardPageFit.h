// Shrinks the text on the same object until it fits its own rectangle, whatever language it is in.
#pragma once

#include "engine/objects/Component.h"

class UiText;

class ClipboardPageFit : public Component {
    COMPONENT(ClipboardPageFit, Component);

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    void Fit();

    float minScale = 0.6f;
    Ref<UiText> _text;
    float _fullSize = 0; // the original font size
    std::string _fitted; // the text that fits
};
