// Takes pictures of goods for the shop's screens, far from everything else.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <map>
#include <memory>

class Camera;
class RenderTexture;

class GoodsStudio : public Component {
    COMPONENT(GoodsStudio, Component);

public:
    // Of a template. Null without a graphics device.
    static std::shared_ptr<RenderTexture> PictureOf(const GameObject& original);

protected:
    void Awake() override;

private:
    std::shared_ptr<RenderTexture> Take(const GameObject& original);

    Ref<Camera> eye;
    int resolution = 320;
    std::map<const GameObject*, std::shared_ptr<RenderTexture>> _taken;
};
