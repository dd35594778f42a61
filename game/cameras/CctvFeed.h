// A fixed camera whose picture is shown on the office's wall. It draws only when the wall asks it to, into a small
// texture of its own.
#pragma once

#include "engine/objects/Component.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"

#include <memory>
#include <string>
#include <vector>

class RenderTexture;

class CctvFeed : public Component {
    COMPONENT(CctvFeed, Component);

public:
    std::vector<Ref<Renderer>> screens; // that show it; the wall deals them out

    Camera& GetCamera() const { return *_camera; }
    RenderTexture* Target() const { return _target.get(); } // null until Setup

    void AddScreen(Renderer* screen);
    bool AnyScreenVisible() const; // to any camera in the last frame

    // Makes the texture, filled with one colour, and shows it on the screens: in one of their materials, or in all if
    // `materialIndex` is below 0.
    void Setup(Vector2Int resolution, const std::string& textureProperty, int materialIndex, Color blank);

protected:
    void Awake() override;
    void OnDestroy() override;

private:
    Ref<Camera> _camera;
    std::shared_ptr<RenderTexture> _target;
};
