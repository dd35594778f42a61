// Gives colliders the meshes that the game builds while it runs. All meshes requested since the last time are cooked
// together on the workers, before each physics step and after LateUpdate; until then a collider keeps its old shape. A
// mesh mustn't change between the request and then.
#pragma once

#include <memory>

class Mesh;
class MeshCollider;

namespace ColliderBaker {
// Also applies a mesh that the collider already has, if it was rebuilt. The last request for a collider counts; one
// without a usable mesh takes effect at once. If somebody else gives the collider a mesh in the meantime, that one
// stays.
void Bake(MeshCollider* collider, std::shared_ptr<Mesh> mesh);

int LastFlushCount(); // how many colliders got their mesh last time
}
