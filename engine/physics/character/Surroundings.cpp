#include "engine/physics/character/Surroundings.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Simulation.h"
#include "engine/physics/character/CharacterMotor.h"

void Surroundings::Look(const CharacterMotor& motor, const Bounds& region) {
    if (_known && _region.Contains(region.min) && _region.Contains(region.max)) return;
    _region = region;
    _region.Expand(0.1f); // the next query can reach a little farther
    _known = true;
    _pieces.clear();
    _near.clear();
    Simulation& simulation = Simulation::Current();
    simulation.Sync();
    simulation.InBox(_region, [&](Collider& collider) { _near.push_back(&collider); });
    for (Collider* collider : _near) { // the motor calls game code, which can change the world
        const Shape& shape = Simulation::ShapeOf(*collider);
        if (!shape.bounds.Intersects(_region) || !collider->IsAlive() || !motor.Minds(*collider)) continue;
        if (shape.IsSolid()) {
            _pieces.push_back({collider, &shape.convex, {}, {}, shape.bounds});
            continue;
        }
        auto take = [&](const Vector3* corners) {
            Piece piece{
                collider, nullptr, {corners[0], corners[1], corners[2]}, {}, {corners[0], corners[0]}};
            piece.face = Cross(corners[1] - corners[0], corners[2] - corners[0]).Normalized();
            piece.bounds.Encapsulate(corners[1]);
            piece.bounds.Encapsulate(corners[2]);
            if (piece.bounds.Intersects(_region)) _pieces.push_back(piece);
        };
        ForEachTriangle(shape, _region, std::ref(take));
    }
}

void Surroundings::Remove(const Collider* collider) {
    std::erase_if(_pieces, [&](const Piece& piece) { return piece.collider == collider; });
}

// How far the body's lowest point is above a triangle's plane.
float Surroundings::HeightOver(const Piece& piece, const Convex& body) {
    return Dot(body.origin + body.Support(-piece.face) - piece.corners[0], piece.face) - body.radius;
}

bool Surroundings::Sweep(const Convex& body, Vector3 direction, float distance, Hit& hit,
                         const Collider* ignored) const {
    Bounds path = body.GetBounds(), end = path;
    end.min += direction * distance, end.max += direction * distance;
    path.Encapsulate(end);
    hit.collider = nullptr;
    for (const Piece& piece : _pieces) {
        if (piece.collider == ignored || !piece.bounds.Intersects(path)) continue;
        if (!piece.solid) {
            // From behind, or if the way doesn't lead down to the plane, there is nothing to hit.
            float closing = -Dot(piece.face, direction), height = HeightOver(piece, body);
            if (closing <= 0 || height > closing * distance || height < -2 * body.radius) continue;
        }
        if (!::Sweep(body, direction, distance, piece.AsConvex(), hit)) continue;
        hit.collider = piece.collider;
        distance = hit.distance;
    }
    return hit.collider != nullptr;
}

size_t Surroundings::Touching(const Convex& body, float reach, std::span<Vector3> normals) const {
    Bounds bounds = body.GetBounds();
    bounds.Expand(2 * reach);
    size_t count = 0;
    for (const Piece& piece : _pieces) {
        if (count == normals.size() || !piece.bounds.Intersects(bounds)) continue;
        Separation way = Separate(body, piece.AsConvex());
        if (way.distance < reach && (piece.solid || Dot(way.normal, piece.face) > 0))
            normals[count++] = way.normal;
    }
    return count;
}

bool Surroundings::Overlap(const Convex& body, Separation& way, Collider*& collider) const {
    Bounds bounds = body.GetBounds();
    way.distance = 0;
    collider = nullptr;
    for (const Piece& piece : _pieces) {
        if (!piece.bounds.Intersects(bounds)) continue;
        if (!piece.solid) {
            float height = HeightOver(piece, body);
            if (height >= way.distance || height < -2 * body.radius) continue;
        }
        Separation found = Separate(body, piece.AsConvex());
        if (found.distance >= way.distance) continue;
        if (!piece.solid && Dot(found.normal, piece.face) < -0.01f) {
            found.normal = piece.face; // out to the front
            found.distance = HeightOver(piece, body);
        }
        way = found;
        collider = piece.collider;
    }
    return collider != nullptr;
}
