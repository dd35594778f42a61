// Pills, from the hand to their effects.
#include "game/tools/Pill.h"

#include "engine/audio/AudioSource.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/render/PostVolume.h"
#include "game/hud/PillEffectUI.h"
#include "game/player/Player.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/pills/PlayerPillEffects.h"
#include "game/player/testing/TakePicture.h"
#include "game/tools/SwingItem.h"

#include <algorithm>
#include <doctest/doctest.h>

namespace {
constexpr Vector3 Place{-30, 0, 5};

bool IsHeard(const char* name) {
    auto sound = Assets::Load<SoundDefinition>(name);
    for (AudioSource* source : GameObject::FindAll<AudioSource>())
        if (source->IsPlaying() && std::ranges::count(sound->clips, source->clip)) return true;
    return false;
}

// The second member of a crew, who swallows things.
struct Taster {
    int springs = 0; // frames in which the friend hears the jumps
    PlayerCrew crew{2};
    PlayingMember &host = crew.Host(), &taster = crew[1];

    Taster() {
        taster.Stand(Place, Place + Vector3{5, 1.6f, 0});
        host.Stand(Place + Vector3{2, 0, 0.8f}, Place + Vector3{0, 1.5f, 0});
        crew.Run(1);
    }
    void Give(PillEffect effect) {
        host.Do([&] {
            GameObject& pill = Instantiate(*Assets::LoadTemplate("Prefabs/Items/Pill"), Place, {});
            pill.Get<Pill>()->ServerSetEffect(effect);
            NetworkServer::Spawn(pill);
            host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerPutInHands(pill.Get<Pill>());
        });
        crew.Run(0.5);
    }
    void Swallow(PillEffect effect) {
        Give(effect);
        taster.Click();
        crew.Run(0.6);
    }
    std::optional<PillEffect> Active(PlayingMember& by) {
        return by.Do([&] { return by.Body(1)->GetPillEffects()->Active(); });
    }
    float JumpHeight() {
        float highest = 0;
        taster.Tap(Key::Space);
        for (int i = 0; i < 80; ++i) {
            crew.Frame();
            highest = Max(highest, taster.Body()->WorldPosition().y);
            springs += host.Do([] { return IsHeard("SoundFX/Player/PillJump"); });
        }
        return highest;
    }
};
}

TEST_CASE("a swallowed pill is gone for everyone, and works until it wears off or another one is swallowed") {
    Taster at;
    float usual = at.JumpHeight();
    at.Give(PillEffect::Jump);
    at.taster.Click();
    for (int i = 0; i < 8; ++i) {
        at.crew.Run(0.07);
        for (PlayingMember* each : {&at.host, &at.taster})
            CHECK_FALSE(each->Do([] { return IsHeard("SoundFX/Items/Drop"); }));
        TakePicture(at.crew, at.host, fmt::format("pill-friend-{}", i));
        TakePicture(at.crew, at.taster, fmt::format("pill-own-{}", i));
    }
    at.crew.Run(1);
    for (PlayingMember* each : {&at.host, &at.taster}) {
        CHECK(at.Active(*each) == PillEffect::Jump);
        CHECK(each->Do([] { return GameObject::FindAll<Pill>().empty(); }));
        CHECK(!each->Do([&] { return each->Body(1)->GetItemHolder()->IsHoldingItem(); }));
    }
    CHECK(at.springs == 0);
    CHECK(at.JumpHeight() > usual * 1.8f);
    CHECK(at.springs > 10);
    CHECK(at.taster.Do([] {
        return *GameObject::Find<PillEffectUI>()->nameText->gameObject.Get<UiText>()->text;
    }) == "Springs");

    at.Swallow(PillEffect::Impaired);
    at.crew.Run(1);
    TakePicture(at.crew, at.taster, "pill-impaired");
    CHECK(at.Active(at.taster) == PillEffect::Impaired);
    CHECK(at.JumpHeight() < usual * 1.1f);
    at.crew.frameSeconds = 0.2;
    at.crew.Run(44);
    CHECK(!at.Active(at.taster));
    CHECK(!at.Active(at.host));
}

TEST_CASE("pills make legs and arms faster") {
    Taster at;
    auto metres = [&] { // that the taster runs in a second
        Vector3 start{-34, 0, 1};
        at.taster.Stand(start, start + Vector3{10, 1.6f, 0});
        at.crew.Run(0.6);
        at.taster.Hold(Key::W), at.taster.Hold(Key::LeftShift);
        at.crew.Run(1);
        at.taster.Release(Key::W), at.taster.Release(Key::LeftShift);
        return Distance(at.taster.Body()->WorldPosition(), start);
    };
    float usual = metres();
    at.Swallow(PillEffect::Sprint);
    CHECK(metres() > usual * 1.25f);

    SwingItem& pickaxe = at.host.Do([&]() -> SwingItem& {
        GameObject& made = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Pickaxe"), Place, {});
        NetworkServer::Spawn(made);
        return *made.Get<SwingItem>();
    });
    auto swings = [&] { // in ten seconds
        at.host.Do([&] { at.host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(&pickaxe); });
        at.crew.Run(0.6);
        int count = 0;
        bool isSwinging = false;
        at.taster.HoldButton();
        for (double end = at.crew.Now() + 10; at.crew.Now() < end; at.crew.Frame()) {
            bool was = std::exchange(isSwinging, at.host.Do([&] { return pickaxe.IsSwinging(); }));
            count += isSwinging && !was;
        }
        at.taster.HoldButton("leftButton", false);
        at.host.Do([&] { at.host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerTakeItem(&pickaxe); });
        return count;
    };
    int before = swings();
    CHECK(before > 10);
    at.Swallow(PillEffect::SwingSpeed);
    CHECK(swings() > before * 1.15f);
}

TEST_CASE("a saved pill does what it would have done") {
    PlayerCrew crew(1);
    crew.Host().Do([] {
        auto make = [] {
            GameObject& object = Instantiate(*Assets::LoadTemplate("Prefabs/Items/Pill"), Place, {});
            NetworkServer::Spawn(object);
            return object.Get<Pill>();
        };
        Pill &first = *make(), &second = *make();
        first.ServerSetEffect(PillEffect::Acid);
        first.ServerSetVariant(3);
        second.ApplyItemSaveData(first.GetItemSaveData());
        CHECK(second.Effect() == PillEffect::Acid);
        CHECK(second.GetItemSaveData() == first.GetItemSaveData());
        second.ApplyItemSaveData({{"pillEffect", "Courage"}, {"pillVariant", "blue"}});
        CHECK(second.GetItemSaveData() == first.GetItemSaveData());
    });
}
