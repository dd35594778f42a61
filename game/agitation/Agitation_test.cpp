// How the egg takes being dug, and how players calm it.
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/agitation/AgitationManager.h"
#include "game/agitation/EggHealDirector.h"
#include "game/agitation/EggShakeEvent.h"
#include "game/agitation/EggSurfaceSampler.h"
#include "game/computer/testing/Desk.h"
#include "game/daycycle/BreakManager.h"
#include "game/events/heat/CreatureVoice.h"
#include "game/events/heat/CreatureWarningDirector.h"
#include "game/notices/TipPanel.h"
#include "game/player/testing/TakePicture.h"
#include "game/save/SavePart.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/shell/PeeledChunk.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/SpikeLightBudget.h"
#include "game/words/LocalizedText.h"

#include <doctest/doctest.h>

TEST_CASE("heat gathers where players work, and fades") {
    HeatField field;
    // A field that has not been made yet has no cells and must read as cold.
    CHECK(field.At({}) == 0);
    field.Make({12, 15, 12}, 1.5f, 200);
    Vector3 middle{0.75f, 0.75f, 0.75f}; // of a cell
    field.Heat(middle, 100, 3);
    // 100 of at most 200 is 0.5. The heat falls off with distance: half of it is left at 1.5, and
    // none at the radius of 3.
    CHECK(field.At(middle) == doctest::Approx(0.5f));
    CHECK(field.At(middle + Vector3{1.5f, 0, 0}) == doctest::Approx(0.25f));
    CHECK(field.At(middle + Vector3{3, 0, 0}) == 0);
    // Ten rounds bring 1000 where 200 fit, so the reading must stop at 1. The neighbours at 1.5
    // get 50 a round and fill up too, which matters for the zone's radius below.
    for (int i = 0; i < 9; ++i) field.Heat(middle, 100, 3);
    CHECK(field.At(middle) == 1);

    field.Heat({-5.25f, -6.75f, -5.25f}, 120, 1);
    std::vector<HeatField::Spot> spots = field.Hottest(3, 0.2f, 5);
    // Three are asked for, but the other hot cells lie within 5 of the first spot, so only two
    // come back, the hotter one first.
    REQUIRE(spots.size() == 2);
    CHECK(spots[0].heat01 == 1);
    CHECK(spots[1].heat01 == doctest::Approx(0.6f));
    // The edge is where heat drops below 0.6 of the centre's. The filled neighbours are still
    // inside, so it is found at 3. A cold centre has no zone.
    CHECK(field.ZoneRadius(middle, 0.6f, 0.3f, 5) == doctest::Approx(3));
    CHECK(field.ZoneRadius({5, 6, 5}, 0.6f, 0.3f, 5) == 0);

    field.Cool(middle, 3, 1);
    CHECK(field.At(middle) == 0);
    // The far spot lay outside the cooled sphere and still has its 0.6, which one halving makes
    // 0.3.
    field.Fade(0.5f);
    CHECK(field.At({-5.25f, -6.75f, -5.25f}) == doctest::Approx(0.3f));
    // Halving alone never quite reaches zero, so this also checks that tiny remainders count as
    // cold.
    for (int i = 0; i < 20; ++i) field.Fade(0.5f);
    CHECK(field.IsCold());
}

namespace {
// Do runs the lambda as that member, so Instance() is that peer's own manager. std::ref is needed
// because the lambda would otherwise return a copy of the object.
AgitationManager& EggOf(PlayingMember& member) {
    return member.Do([] { return std::ref(*AgitationManager::Instance()); });
}
}

TEST_CASE("work stirs the egg up, on every peer, and a puzzle calms it") {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.BeginShift();
    crew.Run(1);
    AgitationManager &egg = EggOf(host), &seen = EggOf(guest);
    CreatureWarningDirector& station = host.Do([] { return std::ref(*CreatureWarningDirector::Instance()); });
    CHECK(egg.Agitation() == 0);

    // One dig counts for less the more diggers there are, and for more where the egg is tender.
    Vector3 place{4, 4, -2.5f}, tender{2.9f, 9.4f, -2.4f};
    // With the crew size forced to 1, this measures the full share of one dig. The numbers below
    // are multiples of it, so they don't depend on how the scene is tuned.
    host.Do([&] {
        AgitationManager::CrewSizeOverride() = 1;
        egg.AddActivity(place, 1);
        AgitationManager::CrewSizeOverride() = 0;
    });
    float alone = egg.Agitation();
    REQUIRE(alone > 0);
    host.Do([&] { egg.AddActivity(place, 1); });
    // Two players are in the crew now, so the same dig adds only half a share: 1 + 0.5.
    CHECK(egg.Agitation() == doctest::Approx(1.5f * alone));
    host.Do([&] { egg.AddActivity(tender, 1); });
    // From 1.5 to 3 is three times the half share that the same work brought at the other place.
    CHECK(egg.Agitation() == doctest::Approx(3 * alone));
    int complaints = 0;
    host.Do([&] {
        CreatureVoice::ServerCalled().AddStatic(
            &complaints, [&](CreatureCall call, Vector3) { complaints += call == CreatureCall::Reaction; });
        GameObject::Find<EggTerrainSync>()->ServerExplode({0, 6.5f, -2.4f}, 1, 0.8f, 0, {}, 0);
        for (int i = 0; i < 70; ++i) AgitationManager::ServerAddDigs(place, 1);
    });
    crew.Run(3); // the danger map has been sent again
    // Dozens of digs, but a single reaction: the creature must not answer each of them.
    CHECK(complaints == 1);
    // The rise from 3 to 38.5 is 71 half shares. 70 digs were made, and the explosion is the only
    // other work in between.
    CHECK(egg.Agitation() == doctest::Approx(38.5f * alone));
    // Compared exactly, since the guest gets the very same number in spite of delay and loss.
    CHECK(seen.Agitation() == egg.Agitation());
    guest.Do([&] {
        CHECK(seen.DangerAtWorldPoint(place) > 0.3f);
        CHECK(seen.DangerAtWorldPoint({-1, 12, 2}) < 0.05f);
        CHECK_FALSE(AgitationManager::IsHotSpot(place)); // not while it is calm
    });

    // At half of what the egg can bear, the station calls.
    host.Do([&] { egg.SetAgitation(55); });
    crew.Run(1);
    // Each peer is asked for its own director's state, so asking the guest also shows that the
    // state has reached it.
    auto state = [&](PlayingMember& member) {
        return member.Do([] { return CreatureWarningDirector::Instance()->State(); });
    };
    CHECK(state(guest) == CreatureWarningDirector::StationState::Puzzle);
    // The same place as before. Only the gauge has risen since, and that is what IsHotSpot was
    // waiting for.
    CHECK(guest.Do([] { return AgitationManager::IsHotSpot({4, 4, -2.5f}); }));
    TakePicture(crew, guest, "calming-station", {21.4f, 1.9f, 9.4f}, {19.4f, 1, 8.6f});
    guest.Stand({30.2f, 0, 4.5f}, {31.4f, 1.7f, 4.5f});
    crew.Run(0.7);
    TakePicture(crew, guest, "danger-screen");
    Desk desk(crew, "calming-station");
    desk.SignIn(guest);
    desk.SitDown(guest);
    TakePicture(crew, guest, "calming-puzzle");
    desk.StandUp(guest);
    CHECK(host.Do([&] { return station.ServerDebugSolve(); }));
    // The solved puzzle takes the gauge from 55 down to 10.
    CHECK(egg.Agitation() == doctest::Approx(10));
    CHECK(station.SolvesThisCycle() == 1);

    // A puzzle that something else closes calms nobody; one that nobody solves still uses up its step.
    host.Do([&] { egg.SetAgitation(72); });
    crew.Run(0.5);
    // Apps without a station, or at another one, are left out, so only the calming puzzles are
    // counted.
    auto puzzles = [&] {
        return host.Do([] {
            std::vector<ComputerApp*> apps = GameObject::FindAll<ComputerApp>();
            std::erase_if(apps, [](ComputerApp* app) {
                return !app->OwnerStation() || app->OwnerStation()->gameObject.id != "calming-station";
            });
            return apps;
        });
    };
    // Must hold before going on, because the first element is used next.
    REQUIRE(puzzles().size() == 1);
    host.Do([&] { Destroy(puzzles()[0]->gameObject); });
    crew.Run(0.5);
    CHECK(puzzles().size() == 1); // the next one
    // The gauge and the count are unchanged: the destroyed puzzle was neither a success nor a
    // missed step.
    CHECK(egg.Agitation() == doctest::Approx(72));
    CHECK(station.SolvesThisCycle() == 1);
    // Long enough for the new puzzle to run out. The count then goes to 2 while the gauge stays at
    // 72, so SolvesThisCycle counts steps used up, not only those solved.
    crew.Run(62);
    CHECK(station.SolvesThisCycle() == 2);
    CHECK(egg.Agitation() == doctest::Approx(72));
    auto tip = [&] { return guest.Do([] { return GameObject::Find<TipPanel>()->label->Id(); }); };
    crew.RunUntil([&] { return tip() == "Tip_CalmingMissed"; }, 20);

    // A save keeps all of this.
    host.Do([&] {
        const SavePart& save = *SavePart::Of(SaveMember::agitation);
        const Json kept = Json::Parse(save.Capture()());
        float heat = egg.LocalHeat01At(place);
        // Without some heat here, the comparison after loading would prove nothing.
        CHECK(heat > 0.05f);
        // Wiping everything first shows that the values below come from the save and were not just
        // left over. The checks follow without a frame in between, so both restores have to finish
        // at once.
        station.StartRoutine(save.Restore(nullptr, [](float) {})); // as in a new world
        CHECK(egg.LocalHeat01At(place) == 0);
        CHECK(station.SolvesThisCycle() == 0);
        station.StartRoutine(save.Restore(&kept, [](float) {}));
        CHECK(egg.LocalHeat01At(place) == doctest::Approx(heat));
        CHECK(egg.Agitation() == doctest::Approx(72));
        CHECK(station.SolvesThisCycle() == 2);
        egg.SetAgitation(100);
        CHECK(AgitationManager::IsFull());
    });
    // Gives the full gauge time to reach the guest, whose station can no longer help.
    crew.Run(0.5);
    CHECK(state(guest) == CreatureWarningDirector::StationState::TooLate);
}

TEST_CASE("the egg shakes, loses shell, and heals where it was hurt most") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    crew.Run(1);
    EggShellManager& shell = host.Do([] { return std::ref(*GameObject::Find<EggShellManager>()); });
    auto exposed = [&] {
        return host.Do([&] {
            return EggSurfaceSampler::FindExposedSpot(GameObject::Find<EggMeshGenerator>(), &shell, 30);
        });
    };
    // While the shell is whole, there is no open flesh to find.
    CHECK_FALSE(exposed());

    int before = shell.OperationCount();
    host.Do([] {
        EggShakeEvent& shake = *EggShakeEvent::Instance();
        shake.Play(EggShakeEvent::Severity::Lurch);
        shake.ServerLurch();
        // Checked before any frame has run, so the lights must start to flicker as soon as the
        // shake is played.
        CHECK(SpikeLightBudget::IsFlickering());
    });
    crew.Run(0.5);
    TakePicture(crew, host, "egg-lurch", {-12, 3, -12}, {0, 6, 0});
    crew.Run(3);
    // A lower bound only, counted from before the lurch, so that further shell operations do no
    // harm.
    CHECK(shell.OperationCount() >= before + 10);

    // A room is dug, and the flesh closes it again where it is hot.
    Vector3 room{0.75f, 6.5f, -3.75f};
    host.Do([&] {
        GameObject::Find<EggTerrainSync>()->ServerExplode(room, 1, 0.5f, 0, {}, 0);
        // The explosion makes the hole, and the digs make it hot. Healing starts from hot places,
        // not from holes.
        for (int i = 0; i < 60; ++i) AgitationManager::ServerAddDigs(room, 1);
    });
    EggTerrain& flesh = host.Do([] { return std::ref(*GameObject::Find<EggTerrain>()); });
    auto isSolid = [&] {
        return host.Do([&] { return flesh.IsSolidAt(room, flesh.Field().density, flesh.TextureSize()); });
    };
    crew.Run(1);
    // If the room were still solid, the check after healing would pass without any healing.
    REQUIRE_FALSE(isSolid());
    host.Do([] { EggHealDirector::Instance()->ServerCloseHotSpotsNow(); });
    // This would also end at once if healing had never begun; the solid check below would then
    // fail.
    crew.RunUntil([&] { return !host.Do([] { return EggHealDirector::Instance()->IsHealing(); }); }, 30);
    CHECK(isSolid());
    CHECK(EggOf(host).LocalHeat01At(room) < 0.2f);
}

TEST_CASE("open flesh is found through the only hole of a cracked shell, even in an egg bored through") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    crew.Run(1);
    EggShellManager& shell = host.Do([] { return std::ref(*GameObject::Find<EggShellManager>()); });
    EggShellSync& sync = host.Do([] { return std::ref(*GameObject::Find<EggShellSync>()); });
    const Vector3 middle{0, 6.5f, 0};
    host.Do([&] {
        RaycastHit hit;
        // The ray starts at x = 8 and is 4 long, so it can only hit the plate on the +x side,
        // where the single hole is to be.
        REQUIRE(Physics::Raycast(middle + Vector3(8, 0, 0), {-1, 0, 0}, hit, 4));
        int plate = hit.collider->gameObject.GetInParents<EggShellChunk>()->ChunkId();
        sync.RequestHitChunk(plate, 100000); // it comes loose in one piece
        std::vector<CarvePrimitive> bore;
        // 17 spheres from x = 5.5 to -2.5, 0.5 apart with a radius of 1.3, overlap into one tunnel
        // that goes well past the middle.
        for (float x = 5.5f; x > -3; x -= 0.5f) bore.push_back(CarvePrimitive::Sphere({x, 0, 0}, 1.3f));
        GameObject::Find<EggTerrainSync>()->ServerCarve(bore, 1);
    });
    crew.Run(0.2);
    host.Do([&] {
        std::vector<int> loose;
        shell.CollectPeelableChunkIds(loose);
        REQUIRE(loose.size() == 1);
        sync.RequestPeelChunk(loose[0], nullptr);
    });
    // The plates are collected before any is split, and afresh in the second round, so that the
    // pieces of the first can be split again.
    for (int round = 0; round < 2; ++round) {
        host.Do([&] {
            std::vector<int> plates;
            shell.CollectActiveChunkIds(plates);
            for (int plate : plates) sync.ServerSplitChunkSilent(plate, 0);
        });
        crew.Run(0.1);
    }
    crew.Run(1);
    host.Do([&] {
        for (PeeledChunk* piece : GameObject::FindAll<PeeledChunk>()) Destroy(piece->gameObject);
        // Repeated because one good answer could be luck. The tunnel also has flesh at negative x,
        // and the shell is cracked all round, but only the side with the hole may be found.
        for (int i = 0; i < 40; ++i) {
            auto spot = EggSurfaceSampler::FindExposedSpot(GameObject::Find<EggMeshGenerator>(), &shell, 12);
            REQUIRE(spot);
            CHECK(spot->point.x > 0);
        }
    });
}
