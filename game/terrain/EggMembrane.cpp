#include "game/terrain/EggMembrane.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/render/MeshRenderer.h"
#include "game/terrain/EggMeshGenerator.h"

COMPONENT_CLASS(EggMembrane) { PRIVATE_FIELDS(material, resolution); }

void EggMembrane::Generate(const EggMeshGenerator& eggShape, float surfacePadding, float terrainThickness) {
    float radius = eggShape.Radius() - surfacePadding - terrainThickness;
    float height = eggShape.Height() - surfacePadding - terrainThickness;
    if (radius <= 0 || height <= 0) return LogWarning("[EggMembrane] inner dimensions <= 0");

    GameObject& object = GameObject::Create("EggMembrane", &transform);
    auto& renderer = object.Add<MeshRenderer>();
    renderer.mesh = BuildMesh(eggShape, radius, height);
    renderer.materials = {_material};
    renderer.castShadows = false;
    _membraneGO = object;
}

std::shared_ptr<Mesh> EggMembrane::BuildMesh(const EggMeshGenerator& eggShape, float innerRadius,
                                             float innerHeight) const {
    auto mesh = std::make_shared<Mesh>();
    mesh->name = "EggMembrane";
    int res = _resolution, row = res + 1;
    for (int face = 0; face < 6; ++face) {
        for (int j = 0; j <= res; ++j) {
            for (int k = 0; k <= res; ++k) {
                Vector3 d = EggMeshGenerator::CubePoint(face, k, j, res).Normalized();
                Vector2 uv = eggShape.GetEqualAreaUV(d);
                float sharpness = eggShape.Sharpness();
                mesh->positions.push_back(eggShape.EggDeform(d, innerRadius, innerHeight));
                mesh->normals.push_back(
                    EggMeshGenerator::SurfaceNormal(d, innerRadius, innerHeight, sharpness));
                mesh->uv[0].push_back({uv.x, uv.y, 0, 0});
            }
        }
        for (int j = 0; j < res; ++j) {
            for (int k = 0; k < res; ++k) {
                uint32_t a = uint32_t((face * row + j) * row + k), above = a + uint32_t(row);
                for (uint32_t corner : {a, above, a + 1, a + 1, above, above + 1})
                    mesh->indices.push_back(corner);
            }
        }
    }
    mesh->Changed();
    return mesh;
}
