#include "game/audio/SoundFXNetworker.h"

#include "engine/audio/AudioListener.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"

#include <doctest/doctest.h>

namespace {

// A host and two clients with one long networked sound.
struct Hall {
    TestContent content{
        {"Prefabs/Sounds", R"({"components": {"NetworkIdentity": {"loose": true}, "SoundFXNetworker": {}}})"},
        {"Sounds/Hum", R"({"length": 60, "layers": [{"tone": 100}]})"},
        {"SoundFX/Hum", R"({"clips": ["Sounds/Hum"], "maxDistance": 20})"},
        {"SoundFXRegistry", "{}"}};
    Crew<> crew{3, content.path};

    Hall() {
        crew.Host().Do([] { NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Sounds"))); });
        crew.Run(0.1);
        for (size_t i = 0; i < 3; ++i)
            crew[i].Do([i] {
                auto& ears = GameObject::Create("ears").Add<AudioListener>();
                ears.transform.SetPosition({float(10 * i), 0, 0});
            });
    }
    // How many sounds each peer is playing.
    std::string Heard() {
        std::string heard;
        for (size_t i = 0; i < 3; ++i)
            heard += std::to_string(crew[i].Do([] {
                         int playing = 0;
                         for (AudioSource* source : GameObject::FindAll<AudioSource>())
                             playing += source->IsPlaying();
                         return playing;
                     })) +
                     " ";
        return heard;
    }
};

Sound Hum() { return Assets::Load<SoundDefinition>("SoundFX/Hum"); }
}

TEST_CASE("a sound that one peer asks for is heard by everyone near enough") {
    Hall room;
    room.crew[2].Do([] { SoundFX::PlayNetworkedAt(Hum(), {-5, 0, 0}); });
    room.crew.Run(0.1);
    CHECK(room.Heard() == "1 1 0 ");
    room.crew.Host().Do([] { SoundFX::PlayNetworked(Hum()); });
    room.crew.Run(0.1);
    CHECK(room.Heard() == "2 2 1 ");

    GameObject& target =
        room.crew[1].Do([] { return std::ref(GameObject::Find<SoundFXNetworker>()->gameObject); });
    room.crew[1].Do([&] { SoundFX::PlayNetworkedAttached(Hum(), target); });
    room.crew.Run(0.1);
    CHECK(room.Heard() == "3 3 2 ");
    room.crew.Host().Do([] {
        auto unknown = std::make_shared<SoundDefinition>();
        unknown->name = "Unknown";
        SoundFX::PlayNetworked(unknown);
    });
    CHECK(room.crew.Host().Logged("[SoundFX] 'Unknown' has no registry id"));
}

TEST_CASE("a client can't drown the others in sounds, or send sounds to impossible places") {
    Hall room;
    room.crew[1].Do([] {
        for (int i = 0; i < 1000; ++i) SoundFX::PlayNetworked(Hum());
    });
    room.crew[2].Do([] { SoundFX::PlayNetworked(Hum()); }); // a sound from somebody else is still heard
    room.crew.Run(0.2);
    CHECK(room.Heard() == "21 21 21 ");
    room.crew[2].Do([] { SoundFX::PlayNetworkedAt(Hum(), {NAN, 0, 0}); });
    room.crew.Run(0.2);
    CHECK(room.Heard() == "21 21 21 ");
}
