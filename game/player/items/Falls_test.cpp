#include "engine/audio/AudioSource.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/MeshRenderer.h"
#include "game/player/items/HeldItem.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

TEST_CASE("things that fall to the floor can be heard") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.RunUntil([&] { return host.InWorld(); }, 60);
    Vector3 place(2, 0, -13.5f);
    host.Stand(place + Vector3(1.5f, 0, 0), place);
    crew.Run(2);
    std::string silent;
    for (const char* path :
         {"Tools/Pickaxe", "Tools/Blowtorch", "Tools/Megaphone", "Tools/Analyzer", "Items/Satchel",
          "Deposits/Nodule", "Deposits/Crystal", "Deposits/Bone", "Deposits/Geode"}) {
        Ref<GameObject> thing;
        host.Do([&] {
            thing = &Instantiate(*Assets::LoadTemplate(std::string("Prefabs/") + path),
                                 place + Vector3(0, 1.8f, 0), {});
            NetworkServer::Spawn(*thing);
            thing->Get<Rigidbody>()->SetKinematic(false); // deposits: somebody has dug them free
        });
        bool isHeard = false;
        for (int i = 0; i < 30; ++i) {
            crew.Run(0.05);
            isHeard |= host.Do([&] {
                return std::ranges::any_of(
                    GameObject::FindAll<AudioSource>(), [&](const AudioSource* source) {
                        return source->IsPlaying() && Distance(source->transform.Position(), place) < 1.2f;
                    });
            });
        }
        if (!isHeard) silent += std::string(path) + "\n";
        host.Do([&] { Destroy(*thing); });
        crew.Run(0.5);
    }
    CHECK(silent == "");
}

TEST_CASE("a tool that lands on its end falls over") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.RunUntil([&] { return host.InWorld(); }, 60);
    std::vector<std::pair<std::string, GameObject*>> tools;
    host.Do([&] {
        Vector3 place(0, 0, -13.5f);
        for (const char* name : {"Pickaxe", "Maddock", "Hammer", "Wrench"}) {
            GameObject& tool = Instantiate(*Assets::LoadTemplate(std::string("Prefabs/Tools/") + name), place,
                                           Quaternion::Euler(4, 0, 0));
            float low = tool.Get<MeshRenderer>()->WorldBounds().min.y;
            tool.transform.SetPosition(place + Vector3(0, 0.01f - low, 0));
            NetworkServer::Spawn(tool);
            tool.Get<Rigidbody>()->SetKinematic(false);
            tools.emplace_back(name, &tool);
            place.x += 1.5f;
        }
    });
    crew.Run(4);
    for (auto& [name, tool] : tools) {
        CAPTURE(name);
        CHECK(Abs(tool->transform.Up().y) < 0.5f);
    }
}
