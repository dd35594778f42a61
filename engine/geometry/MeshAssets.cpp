/*
 * Loads a mesh through the shared assets: the callback builds it with ReadShapes and names it, and
 * the untyped result is cast back to Mesh.
 */
#include "engine/data/Json.h"
#include "engine/geometry/ShapeReader.h"
#include "engine/objects/Assets.h"

std::shared_ptr<Mesh> LoadAsset(const Json& source, const Mesh*) {
    return std::static_pointer_cast<Mesh>(
        Assets::LoadShared(source, "mesh", [](const Json& json, std::string name) -> std::shared_ptr<void> {
            std::shared_ptr<Mesh> mesh = ReadShapes(json);
            mesh->name = std::move(name);
            return mesh;
        }));
}
