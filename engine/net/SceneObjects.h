// Networked objects that stand in scene files. Their scene ids come from the scene's name and the object's id
// there, or the names on the way to it from the next id above, so they are the same on all peers and in saves,
// whatever stands beside them. A scene in which two would get the same id does not load. On a client they
// wait, inactive, until the server spawns them.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

class GameObject;
class NetworkIdentity;
class Scene;

struct SceneObjects {
    static void GiveIds(std::string_view scene, const std::vector<GameObject*>& roots);
    static void Hide(Scene& scene);                 // on a client
    static NetworkIdentity* Wake(uint64_t sceneId); // one that waits; none if there is none
    static void WakeTheRest();          // of what belongs to the scene, though the server has left it out
    static void SpawnAll(Scene& scene); // on the server
};
