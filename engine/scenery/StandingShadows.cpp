#include "engine/scenery/StandingShadows.h"

#include "engine/geometry/Mesh.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/Shader.h"

COMPONENT_CLASS(StandingShadows) { FIELDS(strength, largest, ignoredLayers); }

// Where a point is, and how far the thing itself reaches to the sides; the shadow fades over a length of 1.
static const Shader s_shadow("Standing shadow", R"glsl(
uniform float _Strength = 0;
void Describe(inout Surface s) {
    s.albedo = s.emission = vec3(0);
    s.alpha = _Strength * smoothstep(1, 0, length(max(abs(s.uv.xy) - s.uv.zw, 0)));
}
)glsl",
                             {.blend = Blend::Transparent, .isLit = false});

void StandingShadows::Start() {
    auto shadows = std::make_shared<Mesh>();
    shadows->name = "StandingShadows";
    uint32_t ignored = Layers::Mask(ignoredLayers);
    for (const MeshRenderer* thing : GameObject::FindAll<MeshRenderer>())
        if (thing->GetMesh() && thing->gameObject.Get<Collider>() &&
            !(ignored >> thing->gameObject.Layer() & 1))
            LayUnder(*thing, *shadows);
    if (shadows->indices.empty()) return;
    shadows->Changed();
    auto material = std::make_shared<Material>("Standing shadow");
    material->Set("_Strength", strength);
    auto& renderer = GameObject::Create("Shadows").Add<MeshRenderer>();
    renderer.mesh = shadows;
    renderer.materials = {material};
    renderer.castShadows = false;
}

void StandingShadows::LayUnder(const MeshRenderer& thing, Mesh& shadows) const {
    constexpr float above = 0.02f;    // higher than markings on the floor
    constexpr float thinnest = 0.05f; // anything thinner hangs on a wall
    const Transform& place = thing.transform;
    if (place.Up().y < 0.99f || thing.gameObject.GetInParents<Rigidbody>()) return;
    const Bounds& box = thing.GetMesh()->GetBounds();
    Vector3 size = box.Size() * place.WorldScale(), center = box.Center();
    Vector3 foot = place.ToWorldPoint({center.x, box.min.y, center.z});
    RaycastHit floor;
    if (Max(size.x, size.z) > largest || Min(size.x, size.z) < thinnest || size.y < 0.2f ||
        !Physics::Raycast(foot + Vector3{0, 0.05f, 0}, {0, -1, 0}, floor, 0.15f, Physics::UsualLayers,
                          Physics::Triggers::Ignore))
        return;

    float fade = Clamp(size.y * 0.4f, 0.15f, 0.45f);
    Quaternion turn = Quaternion::LookRotation(place.Forward());
    Vector2 half{size.x / 2, size.z / 2};
    uint32_t first = uint32_t(shadows.positions.size());
    for (auto [x, z] : {Vector2{-1, -1}, {-1, 1}, {1, 1}, {1, -1}}) {
        Vector2 corner{x * (half.x + fade), z * (half.y + fade)};
        shadows.positions.push_back(floor.point + turn * Vector3{corner.x, above, corner.y});
        shadows.normals.push_back(Vector3::Up());
        shadows.uv[0].push_back({corner.x / fade, corner.y / fade, half.x / fade, half.y / fade});
    }
    for (uint32_t corner : {0, 1, 2, 0, 2, 3}) shadows.indices.push_back(first + corner);
}
