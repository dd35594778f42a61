// Small creatures, and what people throw at each other.
#include "engine/audio/AudioSource.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "game/creatures/Egg.h"
#include "game/creatures/Grub.h"
#include "game/creatures/SoundAnalyzer.h"
#include "game/creatures/YolkSplat.h"
#include "game/creatures/chicken/Chicken.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/player/Player.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/testing/TakePicture.h"
#include "game/words/LocalizationManager.h"

#include <doctest/doctest.h>

namespace {
struct Pair {
    PlayerCrew crew{1};
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});
    Pair() {
        crew.AwaitWorlds();
        host.Stand({-30, 0, 5}, {-30, 1.6f, 2});
        guest.Stand({-30, 0, 2}, {-30, 1.6f, 5});
        crew.Run(1);
    }
    template <class T>
    T* Give(const char* path) {
        T* item = host.Do([&] {
            GameObject& made = Instantiate(*Assets::LoadTemplate(path), Vector3(-30, 1, 3), {});
            NetworkServer::Spawn(made);
            return made.Get<T>();
        });
        crew.Run(0.2);
        host.Do([&] { host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(item); });
        crew.Run(0.6);
        return item;
    }
};
}

TEST_CASE("a thrown egg sticks to the same face on every peer") {
    Pair pair;
    pair.Give<Egg>("Prefabs/Items/Egg");
    pair.guest.Hold(Key::Q);
    pair.crew.Run(1);
    pair.guest.Release(Key::Q);
    pair.crew.Run(1.5);
    auto splat = [](PlayingMember& member) {
        return member.Do([] {
            auto* yolk = GameObject::Find<YolkSplat>();
            return yolk ? yolk->transform.Position() : Vector3(0, -99, 0);
        });
    };
    TakePicture(pair.crew, pair.guest, "egged", {-30, 1.7f, 3.7f}, {-30, 1.5f, 5});
    CHECK(splat(pair.host).y > 0);
    CHECK(Distance(splat(pair.host), splat(pair.guest)) < 0.15f);
    CHECK(pair.host.Do([] {
        for (Egg* egg : GameObject::FindAll<Egg>())
            if (Distance(egg->transform.Position(), {-30, 1, 3}) < 6) return false;
        return true;
    }));
}

TEST_CASE("nobody catches an egg that its thrower has already seen break") {
    Pair pair;
    Ref<Egg> egg = pair.Give<Egg>("Prefabs/Items/Egg");
    pair.guest.LookAt({-30, 1.6f, 5}); // the host's face
    pair.guest.Hold(Key::Q);
    pair.crew.Run(0.7);
    pair.guest.Release(Key::Q);
    pair.crew.RunUntil([&] { return pair.guest.Do([] { return GameObject::Find<YolkSplat>(); }); }, 3);
    REQUIRE(egg);
    pair.host.LookAt(egg->transform.Position());
    pair.crew.Frame();
    pair.host.Tap(Key::E);
    pair.crew.Frame();
    CHECK(egg->holder);
    pair.crew.Run(1);
    CHECK_FALSE(egg);
}

TEST_CASE("a grub that is held too long throws its holder") {
    Pair pair;
    Grub* grub = pair.Give<Grub>("Prefabs/Deposits/Grub");
    pair.host.Do([&] { grub->ActivateStatic(); });
    pair.crew.Run(1);
    CHECK(pair.guest.Do([] {
        for (Grub* each : GameObject::FindAll<Grub>())
            if (each->IsTicking()) return true;
        return false;
    }));
    TakePicture(pair.crew, pair.host, "grub");
    pair.crew.Run(33);
    TakePicture(pair.crew, pair.host, "grub-late");
    pair.crew.RunUntil([&] { return pair.guest.Body()->IsRagdolled(); }, 25);
    pair.crew.Run(0.5);
    CHECK(pair.guest.Do([] {
        for (Grub* each : GameObject::FindAll<Grub>())
            if (each->IsTicking()) return false;
        return true;
    }));
}

TEST_CASE("players hear where grubs are buried") {
    Pair pair;
    pair.guest.Stand({0, -1.4f, -4}, {0, 3, 0});
    auto findHeard = [] { // the grub nearest to the sound
        float nearest = 99;
        const auto& egg = *GameObject::Find<TerrainDepositManager>();
        for (const AudioSource* source : GameObject::FindAll<AudioSource>()) {
            if (!source->IsPlaying() || !source->clip || !source->clip->name.starts_with("GrubChatter"))
                continue;
            for (const Deposit& deposit : egg.Deposits())
                if (egg.KindOf(deposit).resourceType == ResourceType::EggParasite)
                    nearest = Min(nearest, Distance(egg.ToWorld(deposit), source->transform.Position()));
        }
        return nearest;
    };
    pair.crew.RunUntil([&] { return pair.guest.Do(findHeard) < 99; }, 15);
    CHECK(pair.guest.Do(findHeard) < 0.1f);
    CHECK(pair.host.Do(findHeard) == 99); // too far away
}

TEST_CASE("the analyzer shows what the egg says, word by word, on every peer") {
    Pair pair;
    SoundAnalyzer* analyzer = pair.Give<SoundAnalyzer>("Prefabs/Tools/Analyzer");
    auto screen = [](PlayingMember& member) {
        return member.Do([] {
            for (SoundAnalyzer* each : GameObject::FindAll<SoundAnalyzer>())
                if (each->holder) return std::string(each->gameObject.GetInChildren<UiText>()->text);
            return std::string("nobody holds one");
        });
    };
    CHECK(screen(pair.guest) == "");
    for (PlayingMember* each : {&pair.host, &pair.guest}) // a language without spaces
        each->Do([] { LocalizationManager::Instance()->SetLanguage("JAPANESE"); });
    pair.host.Do([] { CreatureVoice::ServerCalled().Raise(CreatureCall::Reaction, Vector3(0, 3, 0)); });
    pair.crew.Run(1);
    CHECK(screen(pair.guest).find("...") != std::string::npos);
    pair.crew.Run(2);
    CHECK(screen(pair.guest) == screen(pair.host));
    TakePicture(pair.crew, pair.guest, "analyzer");
    CHECK(analyzer);
}
