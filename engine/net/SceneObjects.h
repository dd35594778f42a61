// Networked objects that stand in scene files. Their scene ids come from the scene's name and the object's id
// there, or its path, so they are the same on all peers and in saves. On a client they wait, inactive, until
// the server spawns them.
#pragma once

#include <cstdint>

class NetworkIdentity;
class Scene;

struct SceneObjects {
    static void Prepare(Scene& scene);              // its objects exist, and none is awake yet
    static void Hide(Scene& scene);                 // on a client
    static NetworkIdentity* Take(uint64_t sceneId); // one that waits; none if there is none
    static void SpawnAll(Scene& scene);             // on the server
};
