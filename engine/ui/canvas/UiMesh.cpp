#include "engine/ui/canvas/UiMesh.h"

#include <algorithm>

void UiMesh::Use(const std::shared_ptr<Texture>& texture) {
    if (parts.empty() || parts.back().texture != texture)
        parts.push_back({texture, uint32_t(triangles.size())});
}

void UiMesh::AddQuad(const Vector2 corners[4], const Vector2 uv[4], Color color, UiVertex::Kind kind) {
    auto first = uint32_t(vertices.size());
    for (int i = 0; i < 4; ++i) vertices.push_back({corners[i], color, uv[i], kind, {}, {}});
    for (uint32_t corner : {0, 1, 2, 0, 2, 3}) triangles.push_back(first + corner);
}

// A ribbon that is cut at each point at right angles to the line between its neighbours.
void UiMesh::AddLine(const std::vector<Vector2>& points, float width, Color color) {
    if (points.size() < 2) return;
    constexpr float AsLongAsAny = 1e4f; // only its sides are edges
    auto first = uint32_t(vertices.size());
    for (size_t i = 0; i < points.size(); ++i) {
        Vector2 way = (points[std::min(i + 1, points.size() - 1)] - points[i > 0 ? i - 1 : 0]).Normalized();
        for (float side : {width / 2, -width / 2})
            vertices.push_back({points[i] + Vector2(-way.y, way.x) * side,
                                color,
                                {0, side},
                                UiVertex::Shape,
                                {AsLongAsAny, width / 2, 0, 0},
                                {}});
        uint32_t at = first + uint32_t(i) * 2;
        if (i > 0)
            for (uint32_t corner : {at - 2, at, at + 1, at + 1, at - 1, at - 2}) triangles.push_back(corner);
    }
}

void UiMesh::AddPicture(Rect r, Vector2 uvMin, Vector2 uvMax, Color color) {
    Vector2 max(r.x + r.width, r.y + r.height);
    const Vector2 corners[] = {{r.x, r.y}, {r.x, max.y}, max, {max.x, r.y}};
    const Vector2 uv[] = {uvMin, {uvMin.x, uvMax.y}, uvMax, {uvMax.x, uvMin.y}};
    AddQuad(corners, uv, color);
}

void UiMesh::AddBox(Rect r, const BoxLook& look) {
    Vector2 half = r.Size() * 0.5f;
    AddPicture(r, -half, half, look.color);
    for (size_t i = vertices.size() - 4; i < vertices.size(); ++i) {
        vertices[i].kind = UiVertex::Shape;
        vertices[i].box = {half.x, half.y, Min(look.radius, Min(half.x, half.y)), look.borderWidth};
        vertices[i].border = look.borderColor;
    }
}
