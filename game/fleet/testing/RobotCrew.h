// A crew on a working day, with robots.
#pragma once

#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "game/facility/testing/Doors.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/fleet/robots/CollectorBot.h"
#include "game/pickups/GenericPickup.h"
#include "game/player/Player.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/tools/Bucket.h"

struct RobotCrew {
    PlayerCrew crew;
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});

    explicit RobotCrew(bool hasDoors = false) : crew(1) {
        crew.frameSeconds = 0.04;
        crew.RunUntil([&] { return guest.InWorld(); }, 30);
        if (!hasDoors) host.Do(&TakeDoorsOut);
        host.BeginShift();
        crew.Run(0.5);
    }

    // The object with that id in the scene, on the member's peer
    template <class T>
    static T& Find(PlayingMember& member, const std::string& id) {
        return member.Do([&]() -> T& {
            if (GameObject* found = GameObject::FindById(id)) return *found->Get<T>();
            throw std::runtime_error("no " + id);
        });
    }

    void Own(const std::string& terminalId) {
        host.Do([&] {
            for (GarageTerminal* terminal : GameObject::FindAll<GarageTerminal>())
                if (terminal->TerminalId() == terminalId) terminal->ServerForceUnlock();
        });
    }

    Bucket& AddBucket(Vector3 place) {
        return host.Do([&]() -> Bucket& {
            GameObject& bucket = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Bucket"), place, {});
            NetworkServer::Spawn(bucket);
            return *bucket.Get<Bucket>();
        });
    }

    // Into the guest's hands
    void Give(const std::string& tool) {
        host.Do([&] {
            GameObject& item = Instantiate(*Assets::LoadTemplate(tool), {0, 1, -16}, {});
            NetworkServer::Spawn(item);
            host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(item.Get<HeldItem>());
        });
    }

    void DropCrystals(int count, Vector3 place, float apart = 0.5f) {
        host.Do([&] {
            const GameObject* crystal = Assets::LoadTemplate("Prefabs/Pickups/Crystal");
            for (int i = 0; i < count; ++i)
                GenericPickup::ServerSpawn(
                    crystal, place + Vector3{float(i % 4) * apart, 0.3f, float(i / 4) * apart}, {}, {}, 0);
        });
    }
};
