#include "game/shop/GoodsStudio.h"

#include "engine/objects/GameObject.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/Texture.h"

#include <optional>

COMPONENT_CLASS(GoodsStudio) { FIELDS(eye, resolution); }

void GoodsStudio::Awake() {
    eye->SetEnabled(false); // it only draws when asked
    eye->background = {0, 0, 0, 0};
}

std::shared_ptr<RenderTexture> GoodsStudio::PictureOf(const GameObject& original) {
    auto* studio = GameObject::Find<GoodsStudio>();
    if (!studio || !Graphics::IsOpen()) return nullptr;
    auto& picture = studio->_taken[&original];
    if (!picture) picture = studio->Take(original);
    return picture;
}

// Slender things lean, the others stand upright; all fill the picture.
static Quaternion TurnOf(Vector3 size) {
    bool isTall = size.y > Max(size.x, size.z) && Min(size.x, size.z) < 0.6f * size.y;
    if (isTall || size.z > 2.2f * Max(size.x, size.y)) {
        Quaternion upright = isTall ? Quaternion() : Quaternion::Euler(-90, 0, 0);
        return Quaternion::Euler(0, 0, -35) * Quaternion::Euler(0, 60, 0) * upright;
    }
    return Quaternion::Euler(-22, 0, 0) * Quaternion::Euler(0, 150, 0);
}

std::shared_ptr<RenderTexture> GoodsStudio::Take(const GameObject& original) {
    GameObject& model = GameObject::Create("Model", &transform);
    std::optional<Bounds> bounds;
    for (Renderer* part : original.GetAllInChildren<Renderer>(false)) {
        if (!part->GetMesh()) continue;
        GameObject& copy = GameObject::Create("Part", &model.transform);
        auto& renderer = copy.Add<MeshRenderer>();
        renderer.mesh = part->GetMesh();
        renderer.materials = part->materials;
        copy.transform.SetLocalPose(original.transform.ToLocalPoint(part->transform.Position()),
                                    original.transform.Rotation().Inverse() * part->transform.Rotation());
        if (!bounds) bounds = renderer.WorldBounds();
        bounds->Encapsulate(renderer.WorldBounds());
    }
    if (!bounds) return nullptr;
    Quaternion pose = TurnOf(bounds->Size());
    model.transform.SetLocalPose(pose * (transform.Position() - bounds->Center()), pose);
    eye->orthographicSize = bounds->Size().Length() * 0.44f;
    auto picture = std::make_shared<RenderTexture>(resolution, resolution);
    eye->Render(*picture);
    model.SetActive(false);
    Destroy(model);
    return picture;
}
