#include "game/menus/ShatterEffect.h"

#include "engine/math/Matrix.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/menus/ShardPattern.h"

COMPONENT_CLASS(ShatterEffect) {}

void ShatterEffect::Play(const RectTransform& element, const ShardPattern& pattern,
                         std::optional<Vector2> hitPixel) {
    constexpr float Impulse = 900, ImpulseJitter = 0.4f, UpKick = 350, Spin = 540 * DegToRad;
    auto& effect = GameObject::Create("Shards").Add<ShatterEffect>();
    effect.raycastTarget = false;
    Matrix4 fromWorld = PlaceOver(element, effect.gameObject);
    auto toLocal = [&](Vector3 world) {
        Vector3 place = fromWorld.Point(world);
        return Vector2(place.x, place.y);
    };
    Vector3 corners[4];
    element.WorldCorners(corners);
    Vector2 corner = toLocal(corners[0]), size = toLocal(corners[2]) - corner;
    Vector2 hit = corner + size * 0.5f;
    if (hitPixel) hit = effect.rect.FromScreen(*hitPixel).value_or(hit);

    Random& dice = Dice();
    for (std::span<const ShardPattern::Shard> shards : pattern.Pieces()) {
        Vector2 middle;
        size_t corners = 0;
        UiMesh piece;
        for (const ShardPattern::Shard& shard : shards) {
            std::vector<Vector2> outline;
            for (Vector2 point : shard) {
                outline.push_back(corner + Vector2(point.x * size.x, point.y * size.y));
                middle += outline.back();
            }
            corners += shard.size();
            for (const Graphic* graphic : element.gameObject.GetAllInChildren<Graphic>())
                if (graphic->IsActive()) effect.Cut(*graphic, outline, fromWorld, piece);
        }
        middle *= 1 / float(corners);
        for (UiVertex& vertex : piece.vertices) vertex.position -= middle;

        Vector2 away = middle - hit;
        if (away.Length() < 0.01f) away = dice.OnCircle();
        float speed = Impulse * (1 + dice.Float(-ImpulseJitter, ImpulseJitter));
        effect._parts.push_back({.position = middle,
                                 .velocity = away.Normalized() * speed + Vector2(0, UpKick),
                                 .spin = dice.Float(-Spin, Spin)});
        effect._pieces.push_back(std::move(piece));
    }
}

// The part of a graphic's triangles inside a convex outline. All vertex attributes are interpolated, so the cut
// pieces are as sharp as the graphic.
void ShatterEffect::Cut(const Graphic& graphic, const std::vector<Vector2>& outline, const Matrix4& fromWorld,
                        UiMesh& piece) {
    const UiMesh& whole = graphic.FilledMesh();
    Matrix4 pose = fromWorld * graphic.transform.LocalToWorld();
    std::vector<UiVertex> polygon, cut;
    for (size_t part = 0; part < whole.parts.size(); ++part) {
        piece.Use(whole.parts[part].texture);
        size_t end =
            part + 1 < whole.parts.size() ? whole.parts[part + 1].firstIndex : whole.triangles.size();
        for (size_t i = whole.parts[part].firstIndex; i < end; i += 3) {
            polygon.clear();
            for (size_t k = i; k < i + 3; ++k) {
                UiVertex vertex = whole.vertices[whole.triangles[k]];
                Vector3 place = pose.Point({vertex.position.x, vertex.position.y, 0});
                vertex.position = {place.x, place.y};
                polygon.push_back(vertex);
            }
            for (size_t side = 0; side < outline.size() && !polygon.empty(); ++side) {
                Vector2 from = outline[side], along = outline[(side + 1) % outline.size()] - from;
                auto inside = [&](const UiVertex& vertex) {
                    Vector2 way = vertex.position - from;
                    return along.x * way.y - along.y * way.x;
                };
                cut.clear();
                for (size_t k = 0; k < polygon.size(); ++k) {
                    const UiVertex &a = polygon[k], &b = polygon[(k + 1) % polygon.size()];
                    float inA = inside(a), inB = inside(b);
                    if (inA >= 0) cut.push_back(a);
                    if ((inA >= 0) == (inB >= 0)) continue;
                    float share = inA / (inA - inB);
                    cut.push_back(a);
                    cut.back().position = Lerp(a.position, b.position, share);
                    cut.back().uv = Lerp(a.uv, b.uv, share);
                    cut.back().color = Lerp(a.color, b.color, share);
                }
                polygon.swap(cut);
            }
            auto first = uint32_t(piece.vertices.size());
            for (uint32_t k = 2; k < polygon.size(); ++k)
                for (uint32_t corner : {0u, k - 1, k}) piece.triangles.push_back(first + corner);
            piece.vertices.insert(piece.vertices.end(), polygon.begin(), polygon.end());
        }
    }
}

void ShatterEffect::Fill(UiMesh& mesh) {
    for (size_t i = 0; i < _parts.size(); ++i) {
        const UiMesh& piece = _pieces[i];
        auto first = uint32_t(mesh.vertices.size());
        for (UiVertex vertex : piece.vertices) {
            vertex.position = _parts[i].Place(vertex.position);
            vertex.color.a *= Opacity(_parts[i]);
            mesh.vertices.push_back(vertex);
        }
        for (size_t part = 0; part < piece.parts.size(); ++part) {
            mesh.Use(piece.parts[part].texture);
            size_t end =
                part + 1 < piece.parts.size() ? piece.parts[part + 1].firstIndex : piece.triangles.size();
            for (size_t k = piece.parts[part].firstIndex; k < end; ++k)
                mesh.triangles.push_back(first + piece.triangles[k]);
        }
    }
}
