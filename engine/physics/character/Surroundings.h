// The solid things near a character, split into convex pieces once per step, so that its many small sweeps
// needn't search the world.
#pragma once

#include "engine/physics/shapes/Shape.h"

#include <span>
#include <vector>

class CharacterMotor;
class Collider;

class Surroundings {
public:
    struct Hit : Touch {
        Collider* collider = nullptr;
    };

    // Collects everything in the box that the motor could bump into, unless that is already known.
    void Look(const CharacterMotor& motor, const Bounds& region);
    void Forget() { _known = false; }
    void Remove(const Collider* collider); // until they are forgotten

    // The first thing in the way; `ignored` is passed through.
    bool Sweep(const Convex& body, Vector3 direction, float distance, Hit& hit,
               const Collider* ignored = nullptr) const;
    // The directions away from everything within reach, as many as there is room for.
    size_t Touching(const Convex& body, float reach, std::span<Vector3> normals) const;
    // The deepest overlap, if any.
    bool Overlap(const Convex& body, Separation& way, Collider*& collider) const;

private:
    struct Piece {
        Collider* collider;
        const Convex* solid; // null for a triangle
        Vector3 corners[3];
        Vector3 face; // a triangle's front
        Bounds bounds;
        Convex AsConvex() const { return solid ? *solid : Convex::Triangle(corners); }
    };
    static float HeightOver(const Piece& piece, const Convex& body);

    std::vector<Collider*> _near;
    std::vector<Piece> _pieces;
    Bounds _region;
    bool _known = false;
};
