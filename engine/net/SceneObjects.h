// Networked objects in scene files. Their scene ids are made from the scene's name and the object's id there,
// or the names that lead to it from the nearest id above. So they are the same on all peers and in saves,
// whatever else is in the scene. A scene in which two would get the same id doesn't load. On a client these
// objects wait, inactive, until the server spawns them.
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
    static NetworkIdentity* Wake(uint64_t sceneId); // one that is waiting; null if there is none
    static void WakeTheRest();          // those that belong to the scene, but were left out by the server
    static void SpawnAll(Scene& scene); // on the server
};
