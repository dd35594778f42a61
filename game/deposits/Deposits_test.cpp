// What is buried in the egg, and what happens to it
#include "engine/base/Hash.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"
#include "game/deposits/DepositHudMarkers.h"
#include "game/deposits/FreedDeposit.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/player/testing/TakePicture.h"
#include "game/session/JoinSync.h"
#include "game/session/WorldSeed.h"
#include "game/settings/DebugConsole.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/TerrainTypeRegistry.h"
#include "game/terrain/testing/EggFacility.h"
#include "game/tools/ToolStrike.h"
#include "game/tunnel/TunnelTerrain.h"

#include <doctest/doctest.h>

namespace {
// Inside a member's Do, this finds the egg of that member's own world, so tests with a crew call
// it there.
TerrainDepositManager& Buried() { return *GameObject::Find<TerrainDepositManager>(); }
const TerrainDepositType& KindOf(const Deposit& deposit) { return Buried().KindOf(deposit); }

// A terrain can be initialized before earlier edits have been replayed on it, so both are awaited.
bool IsReady(PlayingMember& member) {
    return member.Do([] {
        auto* terrain = GameObject::Find<EggTerrain>();
        auto* sync = GameObject::Find<EggTerrainSync>();
        return terrain && terrain->IsInitialized() && sync->ClientReplayDone();
    });
}

// Opens a way from outside, which ends at that distance from the deposit's middle.
void CutTowards(const Deposit& deposit, float left) {
    // The egg's middle is the local origin, so this points outwards. The capsule's middle is half
    // its length beyond the end of the way: with 0.3 left it is 4.3 from the deposit. A negative
    // distance cuts past the deposit's middle.
    Vector3 out = deposit.localPosition.Normalized();
    constexpr float Width = 0.7f, Length = 8;
    Vector3 middle = deposit.localPosition + out * (left + Length / 2);
    GameObject::Find<EggTerrainSync>()->ServerCarve({{CarvePrimitiveType::Capsule,
                                                      middle,
                                                      Quaternion::FromToRotation(Vector3::Up(), out),
                                                      {Width, Length, 0}}},
                                                    1);
}
}

// Saved worlds identify deposits by their positions in the list. If the second check fails, they would be mixed up, so
// only change the number while there are no saved worlds.
TEST_CASE("all deposits fit into any egg, and saved worlds find theirs again") {
    EggFacility facility;
    EggTerrain& terrain = facility.terrain;
    const TerrainTypeRegistry& types = *terrain.TypeRegistry();
    auto isBeforePlating = [&](Vector3 place) {
        return 1 << types.CPUBandType(terrain.Shape().Depth(place), place) < types.SealedBandMask();
    };
    uint32_t layout = 0;
    for (int seed = 0; seed < 30; ++seed) {
        WorldSeed::Set(seed, false);
        // The same egg is laid out anew for each seed, so this also covers generating over an
        // earlier layout.
        Buried().StartRoutine(Buried().InitializeRoutine(terrain));
        CHECK(Buried().Deposits().size() == 164);
        std::string text;
        for (const Deposit& deposit : Buried().Deposits()) {
            bool isWantedSoon = KindOf(deposit).name == "ArterySack" || KindOf(deposit).name == "Grub";
            CHECK((!isWantedSoon || isBeforePlating(deposit.localPosition)));
            if (KindOf(deposit).name == "Yolk") // no shovel gets near it, not even from below
                CHECK_FALSE(isBeforePlating(deposit.localPosition - Vector3(0, 0.6f, 0)));
            // The hash covers type, order and position to two decimals. Changes to scale or
            // rotation alone don't show in it.
            text += fmt::format("{}: {:.2f} {:.2f} {:.2f}\n", KindOf(deposit).name, deposit.localPosition.x,
                                deposit.localPosition.y, deposit.localPosition.z);
        }
        // Seed 1 stands for the layout, while the other seeds check the number of deposits and the
        // depth of some.
        if (seed == 1) layout = Fnv1a32(std::u16string(text.begin(), text.end()));
    }
    CHECK(layout == 45105860);
}

TEST_CASE("a nodule is dug out, and everybody is told") {
    // Takes one nodule from hidden to exposed, back again, and then on to collected. Each step is
    // made on the host and checked on both peers, and at the end someone joins late.
    PlayerCrew crew(2);
    auto &host = crew.Host(), &guest = crew[1];
    crew.RunUntil([&] { return IsReady(host) && IsReady(guest); }, 60);
    // One at eye level, with nothing else near it, and far from plating, which never heals
    int id = host.Do([] {
        const TerrainShape& flesh = GameObject::Find<EggTerrain>()->Shape();
        for (const Deposit& deposit : Buried().Deposits())
            if (KindOf(deposit).name == "Nodule" && Abs(deposit.localPosition.y) < 2 &&
                flesh.Depth(deposit.localPosition) < 0.5f)
                return deposit.id;
        return -1;
    });
    // Ids are handed out in list order, so the id less the offset is the position. The explicit
    // return type gives the member's own deposit and not a copy.
    auto deposit = [&](PlayingMember& member) -> const Deposit& {
        return member.Do([&]() -> const Deposit& {
            return Buried().Deposits()[size_t(id - TerrainDepositManager::IdOffset)];
        });
    };
    // Searched for each time, since the object is created and destroyed along the way.
    auto object = [&](PlayingMember& member) {
        return member.Do([&]() -> FreedDeposit* {
            for (FreedDeposit* each : GameObject::FindAll<FreedDeposit>())
                if (each->DepositId == id) return each;
            return nullptr;
        });
    };
    // Half a second lets the host process the edit and the guest hear of it.
    auto inBoth = [&](DepositState state) {
        crew.Run(0.5);
        return deposit(host).state == state && deposit(guest).state == state;
    };
    float radius = deposit(host).boundRadius;
    CHECK(inBoth(DepositState::Hidden));
    CHECK(!object(host));

    // With a radius of 0.4, the way would end 0.3 from the middle. That is near enough to show the
    // nodule, but too little of it is bare for it to be pulled out.
    host.Do([&] { CutTowards(deposit(host), radius * 0.75f); });
    CHECK(inBoth(DepositState::Exposed));
    REQUIRE(object(guest));
    CHECK(object(guest)->PickupLocked);

    EggTerrainSync& sync = host.Do([] { return std::ref(*GameObject::Find<EggTerrainSync>()); });
    // Once the flesh has closed again, the deposit must go back to Hidden and its object must
    // vanish for the guest too.
    host.Do([&] { sync.StartRoutine(sync.ServerHealDebug(1)); });
    crew.Run(2);
    CHECK(inBoth(DepositState::Hidden));
    CHECK(!object(guest));

    // Now enough of the surface is bare for grabbing, but not enough for it to come loose by
    // itself.
    host.Do([&] { CutTowards(deposit(host), 0.04f); });
    CHECK(inBoth(DepositState::Exposed));
    REQUIRE(object(guest));
    CHECK(!object(guest)->PickupLocked); // it sticks out far enough

    // Cutting past the middle bares enough to free it. The deposit is then gone for good, while
    // its object stays in the world as a loose one.
    host.Do([&] { CutTowards(deposit(host), -0.15f); });
    CHECK(inBoth(DepositState::Collected));
    REQUIRE(object(guest));
    CHECK(!object(guest)->IsDormant());

    // The joiner lays out the deposits itself, so it has to be told that this one is gone. It must
    // also see the loose object in the same place and with the same value.
    auto& late = crew.Join({.delay = 0.05});
    crew.RunUntil([&] { return late.InWorld() && IsReady(late); }, 60);
    crew.Run(1);
    CHECK(deposit(late).state == DepositState::Collected);
    REQUIRE(object(late));
    CHECK(Distance(object(late)->transform.Position(), object(host)->transform.Position()) < 0.1f);
    CHECK(late.Do([&] { return object(late)->ScrapValue(); }) ==
          host.Do([&] { return object(host)->ScrapValue(); }));
}

TEST_CASE("what a scan reveals is marked for as long as it is there") {
    PlayerCrew crew;
    auto& host = crew.Host();
    crew.RunUntil([&] { return IsReady(host); }, 60);
    ParticleSystem& spots = host.Do([]() -> ParticleSystem& {
        GameObject& heat = Instantiate(*Assets::LoadTemplate("Prefabs/Deposits/Heatmap"));
        heat.transform.SetPosition({-7, 6.5f, -6}); // beside the egg, for the picture
        return *heat.Get<ParticleSystem>();
    });
    auto shown = [&] {
        crew.Run(0.1);
        return host.Do([&] {
            std::vector<std::string> names;
            auto& markers = *GameObject::Find<DepositHudMarkers>();
            for (UiText* text : markers.gameObject.GetAllInChildren<UiText>()) names.push_back(text->text);
            // The heatmap shows what is revealed anywhere in the egg, whereas the markers are
            // limited in number and to what the camera sees.
            CHECK(names.size() <= spots.particles.size());
            return names;
        });
    };
    host.Stand({0, 0, -14}, {0, 6, 0});
    crew.Run(1);
    // Nothing has been scanned yet.
    CHECK(shown().empty());

    int nodule = -1;
    host.Do([&] {
        // The loop doesn't stop at the first, so this ends up as the position of the last nodule.
        for (const Deposit& deposit : Buried().Deposits())
            if (Buried().KindOf(deposit).name == "Nodule")
                nodule = deposit.id - TerrainDepositManager::IdOffset;
        Buried().revealStrength = [=](int index) {
            return index >= nodule ? 1.0f : 0;
        }; // nothing scannable follows
    });
    // Must be below the limit of 24. Otherwise another deposit could take over the marker of the
    // removed one, and the count below wouldn't fall.
    CHECK(shown().size() < 24);
    size_t before = shown().size();
    host.Do([&] { Buried().MarkDepositsRemoved({nodule}); });
    CHECK(shown().size() == before - 1);

    // Every third of 164 positions makes 55, enough to run into the limit even though some can't
    // be scanned or are out of view.
    host.Do([] { Buried().revealStrength = [](int index) { return index % 3 ? 0 : 1.0f; }; });
    CHECK(shown().size() == 24);
    TakePicture(crew, host, "revealed");

    // Players in front of the egg see which of them are on its far side.
    host.Do([] { Buried().revealStrength = [](int index) { return index % 20 ? 0 : 1.0f; }; });
    // Every twentieth position makes at most 9, so the limit doesn't cut off the far ones.
    host.Stand({2.9f, 0, -2.9f}, {0, 3, 0});
    crew.Run(1);
    size_t count = shown().size();
    REQUIRE(count > 1);
    host.Do([&] {
        // Markers are made in order and handed out by distance, so the first child is the nearest
        // and the last one shown is the farthest.
        auto marks = GameObject::Find<DepositHudMarkers>()->transform.Children();
        Transform &nearest = *marks[0], &farthest = *marks[count - 1];
        // The default scales go from 1.3 down to 0.6, a ratio of 0.46, so this needs one marker
        // close by and one near the far end.
        CHECK(farthest.LocalScale().x < nearest.LocalScale().x / 2);
        CHECK(farthest.gameObject.Get<CanvasGroup>()->alpha <
              nearest.gameObject.Get<CanvasGroup>()->alpha - 0.2f);
    });
}

// Exposes a tunnel's first deposit, lets the guest strike it loose, and then checks that a save
// brings back its state.
TEST_CASE("the tunnels hide things too") {
    PlayerCrew crew(2);
    auto &host = crew.Host(), &guest = crew[1];
    host.Do([] { DebugConsole::CheatsUnlocked() = true; }); // nobody has to go there
    constexpr int First = 2000000;
    // Kept by reference, so that `bone` below shows the host's current state after each step.
    const std::vector<Deposit>& deposits =
        host.Do([]() -> auto& { return DepositField::Owner(First)->Deposits(); });
    CHECK(deposits.size() == 16); // there was room for all of them
    auto objects = [&](PlayingMember& member) {
        // The egg's deposits have lower ids, so this leaves their objects out.
        return member.Do([] {
            std::vector<FreedDeposit*> all;
            for (FreedDeposit* each : GameObject::FindAll<FreedDeposit>())
                if (each->DepositId >= First) all.push_back(each);
            return all;
        });
    };
    const Deposit& bone = deposits[0];
    host.Do([&] {
        TunnelTerrain& tunnel = *TunnelTerrain::Instance();
        Vector3 place = tunnel.transform.ToWorldPoint(bone.localPosition);
        float away = bone.boundRadius + 0.3f;
        // Digs beside the bone and not into it: with a radius of 0.5 the point is 0.8 from its
        // middle. The bone must show but stay dormant.
        for (int i = 0; i < 4; ++i) tunnel.RequestDig(place + Vector3{away, 0, 0}, 1, 0.4f, {1, 0, 0}, {});
    });
    crew.Run(0.5);
    REQUIRE(objects(guest).size() == 1);
    CHECK(objects(guest)[0]->IsDormant());
    // The guest only asks. The state checked next is the host's.
    guest.Do([&] { ToolStrike::RequestDislodge(objects(guest)[0]); });
    crew.Run(0.5);
    CHECK(bone.state == DepositState::Collected);
    // The first call returns a function, and calling that gives the data.
    AllTunnelsSaveData saved = host.Do([] { return TunnelTerrain::CaptureSaveData()(); });
    REQUIRE(saved.tunnels.size() == 1);
    // Saves hold positions in the list, so the first deposit is 0 and not its id.
    CHECK(saved.tunnels[0].removedDeposits == std::vector{0});

    // An empty save must bring the bone back. Otherwise it would still be collected from before,
    // and applying the real save would prove nothing.
    host.Do([] { TunnelTerrain::ApplySaveData({}); });
    CHECK(bone.state == DepositState::Hidden);
    host.Do([&] { TunnelTerrain::ApplySaveData(saved); });
    CHECK(bone.state == DepositState::Collected);
}
