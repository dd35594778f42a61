// A mark that fades and then removes its own object.
#pragma once

#include "engine/objects/Component.h"

class Decal;

class FadingDecal : public Component {
    COMPONENT(FadingDecal, Component);

public:
    float delay = 0, fadeDuration = 2; // seconds
    float startOpacity = 1;

protected:
    void Awake() override;
    void Update() override;

private:
    Ref<Decal> _decal;
    float _age = 0;
};
