/*
 * Gives the networked objects of a scene their ids, and keeps them inactive on a client until the
 * server's spawn wakes them. Ids are set when a scene is read. Just before it wakes, a peer that
 * is only a client hides the objects in a table of its own, where Wake finds them by id and
 * WakeTheRest deals with those still waiting. A server uses SpawnAll instead.
 */
#include "engine/net/SceneObjects.h"

#include "engine/base/Hash.h"
#include "engine/base/Log.h"
#include "engine/data/Json.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"

#include <map>
#include <unordered_map>
#include <unordered_set>

namespace {

// By scene id. Entries stay after waking; a Ref turns null once its object is destroyed, and the
// next Hide removes it.
PeerLocal<std::unordered_map<uint64_t, Ref<NetworkIdentity>>> s_asleep;

// An id ends the climb: "Bulb" below an object with the id "lamp" gives "#lamp/Bulb", while
// without ids it is "/Room/Lamp/Bulb". Renaming or moving an object without an id therefore
// changes its scene id.
std::string PathOf(const GameObject& object) {
    if (!object.id.empty()) return "#" + object.id;
    const Transform* parent = object.transform.Parent();
    return (parent ? PathOf(parent->gameObject) : "") + "/" + object.name;
}

std::vector<NetworkIdentity*> AllIn(const Scene& scene) {
    std::vector<NetworkIdentity*> all;
    for (Transform* root : scene.Roots())
        for (NetworkIdentity* identity : root->gameObject.GetAllInChildren<NetworkIdentity>(true))
            all.push_back(identity);
    return all;
}

// Exists only so that its initializer registers the callbacks. A host is a client too, but its
// objects must stay awake for SpawnAll, hence the second test.
const bool s_enter = [] {
    Scenes::WhenRead(&SceneObjects::GiveIds);
    Scenes::BeforeWaking([](Scene& scene) {
        if (NetworkClient::IsActive() && !NetworkServer::IsActive()) SceneObjects::Hide(scene);
    });
    return true;
}();
}

void SceneObjects::GiveIds(std::string_view scene, const std::vector<GameObject*>& roots) {
    std::unordered_set<uint64_t> given;
    for (GameObject* root : roots)
        for (NetworkIdentity* identity : root->GetAllInChildren<NetworkIdentity>(true)) {
            std::string path = PathOf(identity->gameObject);
            identity->_sceneId = Fnv1a64(std::string(scene) + path);
            if (!given.insert(identity->_sceneId).second)
                throw JsonError(fmt::format("scene '{}' has two networked objects '{}': give them ids or "
                                            "names of their own",
                                            scene, path));
        }
}

void SceneObjects::Hide(Scene& scene) {
    std::erase_if(*s_asleep, [](const auto& each) { return !each.second; }); // of earlier scenes
    for (NetworkIdentity* identity : AllIn(scene)) {
        (*s_asleep)[identity->_sceneId] = identity;
        // Must be read before the next line clears it; Wake restores it.
        identity->_activeInScene = identity->gameObject.IsActiveSelf();
        identity->gameObject.SetActive(false);
    }
}

// As it is in the scene's file.
NetworkIdentity* SceneObjects::Wake(uint64_t sceneId) {
    auto found = s_asleep->find(sceneId);
    if (found == s_asleep->end() || !found->second) return nullptr;
    Ref<NetworkIdentity> identity = found->second;
    identity->gameObject.SetActive(identity->_activeInScene);
    return identity.Get(); // its Awake may have destroyed it
}

void SceneObjects::WakeTheRest() {
    // Goes through a sorted copy, because waking runs game code that may change the table.
    for (const auto& [id, waiting] : std::map(s_asleep->begin(), s_asleep->end())) {
        // A loose object may rightly have been destroyed on the server, so it stays asleep without
        // a warning.
        if (!waiting || waiting->_spawned || waiting->IsLoose()) continue;
        LogWarning("[NetworkClient] the server has left out '{}'", waiting->gameObject.name);
        if (NetworkIdentity* identity = Wake(id)) identity->WakeAll();
    }
}

void SceneObjects::SpawnAll(Scene& scene) {
    std::vector<Ref<NetworkIdentity>> all;
    for (NetworkIdentity* identity : AllIn(scene)) all.push_back(identity);
    for (const Ref<NetworkIdentity>& identity : all) // their hooks can destroy others
        if (identity && identity->SceneId() && !identity->_spawned)
            NetworkServer::Spawn(identity->gameObject);
}
