#include "engine/render/Picture.h"

#include "engine/objects/GameObject.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/Quality.h"
#include "engine/render/Texture.h"

Image RenderPicture(const Viewpoint& viewpoint, int width, int height) {
    Graphics::Loan device;
    GameObject& object = GameObject::Create("Picture");
    Camera& camera = object.Add<Camera>();
    camera.SetEnabled(false);
    camera.fieldOfView = viewpoint.fieldOfView;
    object.transform.SetPose(viewpoint.transform.Position(), viewpoint.transform.Rotation());

    Quality::Settings usual = Quality::Current();
    Quality::Current().samples = 4;
    RenderTexture texture(width, height);
    camera.Render(texture);
    Quality::Current() = usual;
    DestroyNow(object);
    return texture.Read();
}

const Viewpoint* FindViewpoint(std::string_view name) {
    for (const Viewpoint* viewpoint : GameObject::FindAll<Viewpoint>())
        if (viewpoint->gameObject.name == name) return viewpoint;
    return nullptr;
}
