// Renders players' numbers, names and pictures for their backs. One rig in the scene, away from everything else,
// serves everyone.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/objects/Singleton.h"

#include <string>

class Camera;
class RawImage;
class Texture;
class UiText;

class JerseyTextBaker : public Component, public Singleton<JerseyTextBaker> {
    COMPONENT(JerseyTextBaker, Component);

public:
    Ref<Camera> bakeCamera;
    Ref<RawImage> avatarQuad;
    Ref<UiText> numberText, nameText;
    int resolution = 512; // width and height

    // Null without a graphics device.
    std::shared_ptr<Texture> Bake(int oneBasedNumber, const std::string& playerName,
                                  const std::shared_ptr<Texture>& avatar);

protected:
    void Awake() override;
};
