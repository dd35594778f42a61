/*
 * Finds blend shapes by name, sets their weights within 0 to 100, and builds curves from points.
 */
#include "game/creatures/shapes/BlendShapes.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/render/SkinnedMeshRenderer.h"

int BlendShapes::Resolve(const SkinnedMeshRenderer& renderer, std::string_view wanted, const char* owner) {
    if (wanted.empty()) return -1;
    int index = renderer.FindShape(wanted);
    if (index < 0) LogError("{} on '{}': no blend shape named '{}'", owner, renderer.gameObject.name, wanted);
    return index;
}

void BlendShapes::Apply(SkinnedMeshRenderer& renderer, int shape, float weight) {
    renderer.SetShape(shape, Clamp(weight, 0.0f, 100.0f));
}

Curve BlendShapes::Smooth(std::initializer_list<Vector2> points) {
    Curve curve;
    // Nothing sorts the keys here, so the points should be given in ascending order of x.
    for (Vector2 point : points) curve.keys.push_back({point.x, point.y});
    return curve;
}
