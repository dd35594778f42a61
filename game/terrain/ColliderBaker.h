// Gives colliders the meshes that the game builds while it runs. All that were asked for since the last time
// are cooked together on the workers, before each physics step and after LateUpdate; until then a collider
// keeps its old shape. A mesh must not change between the request and then.
#pragma once

#include <memory>

class Mesh;
class MeshCollider;

namespace ColliderBaker {
// Also applies a mesh that the collider already has and that was built anew. The last request for a collider
// counts; one without a usable mesh takes effect at once. A mesh that somebody else gives the collider
// meanwhile stays.
void Bake(MeshCollider* collider, std::shared_ptr<Mesh> mesh);

int LastFlushCount(); // how many colliders got their mesh the last time
}
