// Swaps an image's sprite with the language.
#pragma once

#include "engine/ui/canvas/UiImage.h"

struct LanguageSprite {
    std::string language;
    std::shared_ptr<Sprite> sprite;
    RECORD(LanguageSprite);
};

class LocalizedSprite : public Component {
    COMPONENT(LocalizedSprite, Component);

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    void Refresh();

    Ref<UiImage> _image;
    std::vector<LanguageSprite> _sprites;
    std::shared_ptr<Sprite> _default; // as the scene has it
};
