// The shape of the egg, in the local space of its object. The shell, the flesh and everything that aims at the egg use
// it.
//
// The egg is a sphere stretched along y and slimmed toward the top. So a direction from the centre identifies a point
// on the surface, though the point isn't exactly in that direction: SphereDirOf converts back. Directions can have any
// length; a zero one stands for the equator at +x.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Component.h"

#include <array>
#include <mutex>

class EggMeshGenerator : public Component {
    COMPONENT(EggMeshGenerator, Component);

public:
    float Height() const { return _height; } // half of the total, from the centre to a pole
    float Radius() const { return _radius; } // at the equator
    float Sharpness() const { return _sharpness; }
    float ShellThickness() const { return _shellThickness; }
    int Resolution() const { return _resolution; } // cells along an edge of each face of the cube grid

    Vector3 GetOuterPoint(Vector3 direction) const;
    float SurfaceHeight(Vector3 direction) const;   // in world space, above the lower pole
    Vector3 GetInnerPoint(Vector3 direction) const; // on the shell's inner side
    Vector3 GetSurfaceNormal(Vector3 direction) const;
    Vector3 SphereDirOf(Vector3 localPoint) const; // the direction whose outer point is on the ray through this point
    bool IsInsideOuter(Vector3 localPoint) const;
    bool RaycastOuter(Vector3 localOrigin, Vector3 localDirection, float maxDistance,
                      Vector3& localHit) const;

    // Texture coordinates of the surface: the top is the middle of a disc, the bottom its rim. Safe to call from any
    // thread.
    Vector2 GetEqualAreaUV(Vector3 direction) const;

    // The same egg in other sizes. The direction must have length 1, or 0.
    Vector3 EggDeform(Vector3 direction, float radius, float height) const {
        return EggDeform(direction, radius, height, _sharpness);
    }
    static Vector3 EggDeform(Vector3 direction, float radius, float height, float sharpness);
    static Vector3 SurfaceNormal(Vector3 direction, float radius, float height, float sharpness);

    // The cube that the sphere is made from: point (i, j) of a face with res x res cells, and a key that is the same
    // for a point shared by several faces
    static Vector3 CubePoint(int face, int i, int j, int res);
    static int VertexKey(Vector3 cubePoint, int res);

private:
    static constexpr int ArcTableSize = 256;
    void EnsureArcLengthTable() const;

    float _height = 7, _radius = 5, _sharpness = 0.2f;
    float _shellThickness = 0.3f;
    float _uvBias = 1; // above 1, textures get finer toward the top
    int _resolution = 20;

    // The distance along the surface up to the top, at equally spaced latitudes, as a share of the whole
    mutable std::array<float, ArcTableSize + 1> _arcFractionTable{};
    mutable std::once_flag _arcFractionsMade;
};
