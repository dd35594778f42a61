/*
 * Lists the current world's objects by walking down from the roots, first the persistent ones,
 * then those of each scene.
 */
#include "engine/objects/Census.h"

#include "engine/objects/World.h"

static void Collect(Transform& transform, std::vector<GameObject*>& objects) {
    objects.push_back(&transform.gameObject);
    // Depth first: an object comes before its children, and a child's whole subtree before the
    // next child.
    for (Transform* child : transform.Children()) Collect(*child, objects);
}

std::vector<GameObject*> AllObjects() {
    World& world = World::Current();
    std::vector<GameObject*> objects;
    for (Transform* root : world.persistent.Roots()) Collect(*root, objects);
    for (const auto& scene : world.scenes)
        for (Transform* root : scene->Roots()) Collect(*root, objects);
    return objects;
}
