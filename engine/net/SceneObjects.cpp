#include "engine/net/SceneObjects.h"

#include "engine/base/Hash.h"
#include "engine/base/Log.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"

#include <unordered_map>

namespace {

PeerLocal<std::unordered_map<uint64_t, Ref<NetworkIdentity>>> s_waiting;

// An id is unique in its file, but two copies of a template have the same ones.
std::string PathOf(const GameObject& object) {
    const Transform* parent = object.transform.Parent();
    std::string above = parent ? PathOf(parent->gameObject) : "";
    if (!object.id.empty()) return above + "#" + object.id;
    return fmt::format("{}/{}:{}", above, object.transform.SiblingIndex(), object.name);
}

std::vector<NetworkIdentity*> AllIn(const Scene& scene) {
    std::vector<NetworkIdentity*> all;
    for (Transform* root : scene.Roots())
        for (NetworkIdentity* identity : root->gameObject.GetAllInChildren<NetworkIdentity>(true))
            all.push_back(identity);
    return all;
}

const bool s_prepare = (Scenes::BeforeWaking(&SceneObjects::Prepare), true);
}

void SceneObjects::Prepare(Scene& scene) {
    for (NetworkIdentity* identity : AllIn(scene))
        identity->_sceneId = Fnv1a64(scene.name + PathOf(identity->gameObject));
    if (NetworkClient::IsActive() && !NetworkServer::IsActive()) Hide(scene);
}

void SceneObjects::Hide(Scene& scene) {
    std::erase_if(*s_waiting, [](const auto& each) { return !each.second; }); // of earlier scenes
    for (NetworkIdentity* identity : AllIn(scene)) {
        Ref<NetworkIdentity>& waiting = (*s_waiting)[identity->_sceneId];
        if (!waiting)
            waiting = identity;
        else if (waiting != identity)
            LogError("[SceneObjects] '{}' has the same scene id as another object",
                     identity->gameObject.name);
        identity->gameObject.SetActive(false);
    }
}

NetworkIdentity* SceneObjects::Take(uint64_t sceneId) {
    auto found = s_waiting->find(sceneId);
    return found == s_waiting->end() ? nullptr : found->second.Get();
}

void SceneObjects::SpawnAll(Scene& scene) {
    std::vector<Ref<NetworkIdentity>> all;
    for (NetworkIdentity* identity : AllIn(scene)) all.push_back(identity);
    for (const Ref<NetworkIdentity>& identity : all) // their hooks may destroy others
        if (identity && identity->SceneId() && !identity->_spawned)
            NetworkServer::Spawn(identity->gameObject);
}
