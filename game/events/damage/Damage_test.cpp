// The facility in trouble: without light, and with more water than it should have
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/render/Light.h"
#include "game/agitation/EggShakeEvent.h"
#include "game/daycycle/BreakManager.h"
#include "game/effects/testing/Flashes.h"
#include "game/events/damage/BurstPipe.h"
#include "game/events/damage/FloodSlips.h"
#include "game/events/damage/LabFlood.h"
#include "game/events/damage/PipeLeak.h"
#include "game/events/damage/PowerCutController.h"
#include "game/notices/HudWaypoints.h"
#include "game/player/Player.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/TakePicture.h"
#include "game/save/SavePart.h"
#include "game/terrain/TerrainSpike.h"
#include "game/tools/Bucket.h"

#include <doctest/doctest.h>

#include <set>

namespace {
BurstPipe& PipeOf(PlayingMember& member, const char* id) {
    return member.Do([&]() -> BurstPipe& {
        for (BurstPipe* pipe : BurstPipe::All())
            if (pipe->SaveId() == id) return *pipe;
        throw std::runtime_error("no such pipe");
    });
}
void Fill(Bucket& bucket, int units, ResourceType type = ResourceType::EggTissue) {
    bucket.ApplyItemSaveData(
        {{"hasType", "True"}, {"lockedType", std::to_string(int(type))}, {"units", std::to_string(units)}});
}
Bucket& GiveBucket(PlayerCrew& crew, PlayingMember& to, int units) {
    uint32_t id = to.Body()->NetId();
    Bucket& bucket = crew.Host().Do([&]() -> Bucket& {
        GameObject& object = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Bucket"), {0, 1, -12}, {});
        NetworkServer::Spawn(object);
        Fill(*object.Get<Bucket>(), units);
        NetworkServer::Find(id)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(object.Get<HeldItem>());
        return *object.Get<Bucket>();
    });
    crew.Run(0.5);
    return bucket;
}
}

TEST_CASE("a pipe bursts, the pit fills, and a crew member patches it with a bucket") {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.AwaitWorlds();
    BurstPipe &pipe = PipeOf(host, "pipe_2"), &seen = PipeOf(guest, "pipe_2");
    int patched = 0;
    host.Do([&] {
        BurstPipe::FullyPatched().AddStatic(&patched, [&](BurstPipe&) { ++patched; });
        pipe.ServerBurst();
    });
    crew.Run(20);
    CHECK(seen.IsLeaking());
    auto isMarked = [&] {
        return guest.Do(
            [&] { return HudWaypoints::IsShowing(seen.gameObject.GetInChildren<WaypointTarget>()->Key()); });
    };
    CHECK(isMarked());
    auto depth = [](PlayingMember& member) {
        return member.Do([] { return LabFlood::Instance()->Depth(); });
    };
    CHECK(depth(host) == doctest::Approx(0.4f).epsilon(0.05));
    CHECK(depth(guest) == doctest::Approx(depth(host)).epsilon(0.05));

    // Players patch with what is in their own hands, and pay for each leak.
    Bucket& bucket = GiveBucket(crew, guest, 6);
    auto patch = [&](int leak) {
        guest.Do([&] { seen.RequestPatch(*seen.gameObject.GetAllInChildren<PipeLeak>()[size_t(leak)]); });
        crew.Run(0.4);
    };
    Vector3 leak = guest.Do([&] { return seen.gameObject.GetInChildren<PipeLeak>()->transform.Position(); });
    guest.Stand({leak.x, 0, leak.z + 1.2f}, leak + Vector3{0, 0.5f, 0}); // the pipe is intact there
    crew.Run(0.7);
    guest.Tap(Key::E);
    crew.Run(0.4);
    CHECK(pipe.PatchedCount() == 1);
    CHECK(bucket.CurrentUnits() == 3);
    host.Do([&] { pipe.Send<&BurstPipe::CmdPatch>(1, &bucket); }); // somebody else's bucket
    patch(0);                                                      // already closed
    CHECK(bucket.CurrentUnits() == 3);
    patch(2);
    CHECK(pipe.PatchedCount() == 2);
    CHECK(bucket.CurrentUnits() == 0);
    patch(1); // empty-handed
    CHECK(pipe.PatchedCount() == 2);
    host.Do([&] { Fill(bucket, 4, ResourceType::EggPrimeTissue); });
    crew.Run(0.5);
    const Tips::Tip why = guest.Do([&] {
        return seen.gameObject.GetAllInChildren<PipeLeak>()[1]->WhyNot(*guest.Body()->GetItemHolder());
    });
    CHECK(why.key == "Tip_LeakWantsPlainTissue");
    TakePicture(crew, host, "flood", {-10, 2.6, -15}, {2, -2, -2});
    TakePicture(crew, host, "burst-pipe", {11, 2, -12.5f}, {7.4f, 1.8f, -18});

    // Loading restores the same state, water and all.
    const SavePart& save = *SavePart::Of(SaveMember::burstPipes);
    const Json kept = host.Do([&] { return Json::Parse(save.Capture()()); });
    host.Do([&] { Fill(bucket, 3); });
    crew.Run(0.5);
    patch(1);
    CHECK(patched == 1);
    crew.RunUntil([&] { return !seen.IsLeaking(); }, 2); // over a bad line
    crew.Run(12);
    CHECK_FALSE(isMarked());
    CHECK(depth(guest) == 0);
    host.Do([&] { pipe.StartRoutine(save.Restore(&kept, [](float) {})); });
    crew.Run(0.5);
    CHECK(seen.PatchedCount() == 2);
    CHECK(seen.IsLeaking());
    CHECK(isMarked());
    CHECK(depth(guest) > 0.3f);

    // Hopping in the water is safe, so players can still get onto the egg's cup.
    guest.Stand({5, -1.5f, -9}, {0, -1.5f, -9});
    crew.Run(0.7);
    bool slipped = false;
    for (int hop = 0; hop < 12; ++hop) {
        guest.Tap(Key::Space);
        for (int i = 0; i < 10; ++i) crew.Run(0.1), slipped |= guest.Body()->IsRagdolled();
    }
    CHECK_FALSE(slipped);

    // Running through it ends badly.
    guest.Hold(Key::W), guest.Hold(Key::LeftShift);
    bool fell = false;
    for (int round = 0; round < 12 && !fell; ++round) {
        guest.Stand({6, -1.5f, -9}, {0, -1, -9});
        for (int i = 0; i < 20 && !fell; ++i) crew.Run(0.1), fell = guest.Body()->IsRagdolled();
    }
    CHECK(fell);
}

TEST_CASE("the facility is dark for as long as there is any reason") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    auto lamps = [&] {
        return host.Do([] {
            int lit = 0;
            for (Light* light : GameObject::FindAll<Light>()) lit += light->IsActive();
            return lit;
        });
    };
    auto ambient = [&] { return host.Do([] { return GameObject::Find<AmbientLight>()->level; }); };
    auto set = [&](PowerCutReason reason, bool on) {
        host.Do([&] { PowerCutController::SetReason(reason, on); });
    };
    TakePicture(crew, host, "power-on", {-12, 3, -14}, {3, 4, 2});
    int usual = lamps();
    set(PowerCutReason::Event, true);
    set(PowerCutReason::Sleep, true);
    set(PowerCutReason::Event, false);
    CHECK(host.Do([] { return PowerCutController::IsPowerCut(); }));
    host.Do([] {
        const std::set<std::string> ownPower{"emergency-lights", "Studio", "exit-door", "Flashlight"};
        for (Light* light : GameObject::FindAll<Light>()) {
            const std::string& root = light->transform.Root().gameObject.name;
            CHECK_MESSAGE(
                (!light->IsActive() || ownPower.contains(root)), root,
                " has light without power: its id belongs to 'mains' in content/Facility/Mains.json");
        }
    });
    CHECK(ambient() == 0);
    TakePicture(crew, host, "power-cut", {-12, 3, -14}, {3, 4, 2});
    TakePicture(crew, host, "night-lobby", {0, 1.7f, -18.8f}, {-1, 1.5f, -27});
    TakePicture(crew, host, "night-room", {-5, 1.7f, -20.7f}, {-10, 1, -20.7f});
    set(PowerCutReason::Sleep, false);
    CHECK(lamps() == usual);
    CHECK(ambient() == 1);
}

TEST_CASE("lamps don't flash more than three times a second when the egg shakes") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    host.Do([] { // the crew's lamps, too
        constexpr Vector3 place{0, 1, -14};
        GameObject& spike = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/ShoringSpike"), place, {});
        NetworkServer::Spawn(spike);
        spike.Get<TerrainSpike>()->ServerEmbed(place, {0, 0, -1});
    });
    crew.Run(3);
    const std::vector<Light*> lamps = host.Do([] { return GameObject::FindAll<Light>(); });
    std::vector<std::vector<float>> seen(lamps.size() + 1); // each lamp, and all together
    for (auto severity : {EggShakeEvent::Severity::Telegraph, EggShakeEvent::Severity::Lurch}) {
        host.Do([&] { EggShakeEvent::Instance()->Play(severity); });
        for (double end = crew.Now() + 2; crew.Now() < end; crew.Frame()) {
            float sum = 0;
            for (size_t i = 0; i < lamps.size(); ++i) {
                seen[i].push_back(lamps[i]->intensity);
                sum += lamps[i]->intensity;
            }
            seen.back().push_back(sum);
        }
    }
    size_t most = 0;
    for (const std::vector<float>& light : seen) most = std::max(most, MostFlashes(light, crew.frameSeconds));
    CHECK(most > 0); // they are restless
    CHECK(most <= 3);
}
