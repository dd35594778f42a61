#include "engine/audio/AudioSource.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/character/CharacterMotor.h"
#include "engine/render/MeshRenderer.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

// On the server
static GameObject& PutLoose(const std::string& path, Vector3 place, Quaternion rotation) {
    GameObject& thing = Instantiate(*Assets::LoadTemplate("Prefabs/" + path), place, rotation);
    NetworkServer::Spawn(thing);
    thing.Get<Rigidbody>()->SetKinematic(false); // deposits: somebody has dug them free
    return thing;
}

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
        host.Do([&] { thing = &PutLoose(path, place + Vector3(0, 1.8f, 0), {}); });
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

TEST_CASE("what lies flat on the floor holds nobody up, not even the host") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    constexpr Vector3 Place{-30, 0, 2};
    for (const char* path : {"Tools/Hammer", "Tools/Wrench", "Tools/Dynamite", "Items/Pill"}) {
        CAPTURE(path);
        host.Stand(Place + Vector3(0, 0, 2.5f), Place);
        GameObject& thing = host.Do([&]() -> GameObject& {
            return PutLoose(path, Place + Vector3(0, 0.15f, 0), Quaternion::Euler(0, 90, 90));
        });
        crew.Run(2);
        host.Hold(Key::W);
        crew.Run(1.1);
        CHECK(host.Body()->transform.Position().z < Place.z - 0.9f); // 1.1 m past the place without it
        host.Release(Key::W);
        host.Do([&] { Destroy(thing); });
    }
}

TEST_CASE("a heap of tools doesn't make the host any faster") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    constexpr Vector3 Place{-30, 0, 2};
    for (int heap = 0; heap < 12; ++heap) {
        CAPTURE(heap);
        host.Stand(Place + Vector3(0, 0, 2.5f), Place);
        std::vector<Ref<GameObject>> chisels;
        host.Do([&] {
            for (int i = 0; i < 15; ++i) {
                Vector3 offset{float(i % 5 - 2) * 0.14f + float(heap) * 0.02f, 0.1f + float(i) * 0.02f,
                               float(i / 5) * -0.45f};
                Quaternion turn = Quaternion::Euler(0, float(heap * 47 + i * 61), heap % 2 ? 90 : 0);
                chisels.push_back(&PutLoose("Tools/Chisel", Place + offset, turn));
            }
        });
        crew.Run(1.6);
        host.Hold(Key::W);
        host.Hold(Key::LeftShift);
        float fastest = 0;
        for (double end = crew.Now() + 1.4; crew.Now() < end;) {
            crew.Frame();
            fastest = Max(fastest, host.Body()->gameObject.Get<CharacterMotor>()->Velocity().Length());
        }
        host.Release(Key::W);
        host.Release(Key::LeftShift);
        CHECK(fastest < 7); // they run at 4.8
        host.Do([&] {
            for (const Ref<GameObject>& each : chisels) Destroy(*each);
        });
        crew.Run(0.3);
    }
}

TEST_CASE("an egg underfoot doesn't throw the host back") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    constexpr Vector3 Place{-30, 0, 2};
    float back = 0;
    for (float start : {2.5f, 2.52f, 2.54f, 2.56f, 2.58f, 2.6f}) {
        host.Stand(Place + Vector3(0, 0, start), Place + Vector3(0, 1.6f, 0));
        GameObject& egg = host.Do([&]() -> GameObject& {
            return PutLoose("Items/Egg", Place + Vector3(0, 0.25f, 0), Quaternion::Euler(0, 0, 90));
        });
        crew.Run(1.2);
        host.Hold(Key::W);
        host.Hold(Key::LeftShift);
        float farthest = 100;
        for (double end = crew.Now() + 1.2; crew.Now() < end;) {
            crew.Frame();
            float z = host.Body()->transform.Position().z;
            farthest = Min(farthest, z);
            back = Max(back, z - farthest);
        }
        host.Release(Key::W);
        host.Release(Key::LeftShift);
        host.Do([&] { Destroy(egg); });
        crew.Run(0.1);
    }
    CHECK(back < 0.05f);
}

TEST_CASE("nothing falls to where nobody can fetch it") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    std::vector<GameObject*> wrenches;
    host.Do([&] {
        // Behind the deposit machine's belts, the shop's crates, a sofa and a bed.
        for (Vector3 above :
             {Vector3(-17.93f, 0.9f, 5), Vector3(-17.93f, 0.9f, 8.4f), Vector3(-17.7f, 1.2f, -27.9f),
              Vector3(-16.5f, 1.2f, -27.95f), Vector3(5.4f, 1.2f, -17.93f), Vector3(9.9f, 0.8f, -23.43f)}) {
            GameObject& wrench = PutLoose("Tools/Wrench", above, Quaternion::Euler(0, 90, 0));
            wrenches.push_back(&wrench);
        }
    });
    crew.Run(2);
    for (const GameObject* wrench : wrenches) CHECK(wrench->transform.Position().y > 0.4f);

    // There is room behind the tanks in the plant room.
    host.Stand({10.2f, 0, 23.9f}, {10.2f, 1.6f, 30});
    crew.Run(0.5);
    host.Hold(Key::W);
    crew.Run(2);
    host.LookAt({0, 1.6f, 26.64f});
    crew.Run(1);
    host.Release(Key::W);
    Vector3 place = host.Body()->WorldPosition();
    CHECK(place.x < 9);
    CHECK(place.z > 26);
}
