// A crew member in front of the egg, holding a tool, in a session hosted by somebody else.
#pragma once

#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/shell/PeeledChunk.h"

// The ids are those that this member's own world holds as peelable, so host and worker can differ
// until the network has caught up.
inline std::vector<int> LooseShell(PlayingMember& member) {
    std::vector<int> pieces;
    member.Do([&] { GameObject::Find<EggShellManager>()->CollectPeelableChunkIds(pieces); });
    return pieces;
}

// Loosens a piece of shell where tools would hit it. Returns its position.
inline Vector3 CrackShell(CrewBase& crew, PlayingMember& host, float height = 0.8f) {
    Vector3 place = host.Do([&] {
        RaycastHit hit;
        // The ray runs from z = -9 to the middle, and the first thing it meets must be a shell
        // chunk, as its id is used directly.
        Physics::Raycast({0, height, -9}, {0, 0, 1}, hit, 9);
        int chunk = hit.collider->gameObject.Get<EggShellChunk>()->ChunkId();
        GameObject::Find<EggShellSync>()->RequestHitChunk(chunk, 100);
        return hit.point;
    });
    // Gives the split time to happen and to reach the other members.
    crew.Run(0.5);
    return place;
}

// Removes that piece completely.
inline Vector3 OpenTheEgg(CrewBase& crew, PlayingMember& host, float height = 0.8f) {
    Vector3 place = CrackShell(crew, host, height);
    host.Do([&] {
        for (int chunk : LooseShell(host))
            GameObject::Find<EggShellSync>()->RequestPeelHit(chunk, 1000, nullptr);
        // Peeled pieces become objects of their own, which would otherwise lie in front of the
        // opening.
        for (PeeledChunk* piece : GameObject::FindAll<PeeledChunk>()) Destroy(piece->gameObject);
    });
    return place;
}

template <class Kind>
struct AtTheEgg {
    PlayerCrew crew;
    // Members are initialised in the order of their declaration, so `crew` has to stay above the
    // two references taken from it.
    PlayingMember &worker, &host = crew.Host();
    Vector3 target;

    explicit AtTheEgg(const std::string& tool, float distance = 1.7f, const Link& line = {})
        : worker(crew.Join(line)) {
        crew.AwaitWorlds();
        target = host.Do([] {
            RaycastHit hit;
            // This is the same ray as CrackShell's at its default height, so the piece loosened
            // there is the one the worker faces.
            Physics::Raycast({0, 0.8f, -9}, {0, 0, 1}, hit, 9);
            return hit.point;
        });
        worker.Stand(target + Vector3{0.1f, -2.3f, -distance}, target);
        crew.Run(1);
        host.Do([&] {
            GameObject& item =
                Instantiate(*Assets::LoadTemplate("Prefabs/Tools/" + tool), target - Vector3{0, 0, 2}, {});
            NetworkServer::Spawn(item);
            // The item is given on the host, to the host's copy of the worker's hands.
            Hands(host).ServerGiveItem(item.Get<HeldItem>());
        });
        crew.Run(0.5);
    }
    // Finds the worker by net id in the given member's world, so the result is that member's view
    // of the same hands.
    NetworkItemSync& Hands(PlayingMember& member) {
        uint32_t id = worker.Body()->NetId();
        return member.Do(
            [&] { return std::ref(*NetworkClient::Find(id)->gameObject.Get<NetworkItemSync>()); });
    }
    // The cast isn't checked: Kind must fit the prefab named in the constructor, and the worker
    // must be holding it.
    Kind& Tool(PlayingMember& member) { return static_cast<Kind&>(*Hands(member).itemHolder->CurrentItem()); }
};
