// The chicken, from the yolk to both ends of the story, as a crew of two plays it over a bad line.
#include "engine/data/Files.h"
#include "engine/navigation/Navigation.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Layers.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/testing/TemporaryFolder.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "game/creatures/chicken/Chicken.h"
#include "game/creatures/chicken/ChickenBox.h"
#include "game/creatures/chicken/ChickenPiece.h"
#include "game/creatures/chicken/CookedChicken.h"
#include "game/creatures/chicken/CoopOven.h"
#include "game/creatures/chicken/ExitDoor.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/GameEndController.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/Bed.h"
#include "game/facility/LabGateway.h"
#include "game/facility/QuartersRoom.h"
#include "game/fleet/garage/GarageDoor.h"
#include "game/machines/DepositMachine.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/Tips.h"
#include "game/notices/WaypointTarget.h"
#include "game/notices/testing/Told.h"
#include "game/player/Player.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/TakePicture.h"
#include "game/words/LocalizedText.h"

#include <doctest/doctest.h>

#include <deque>
#include <filesystem>

namespace {

Chicken* Release(PlayingMember& host, Vector3 place) {
    return host.Do([&] {
        BreakManager::Instance()->ServerBeginEndGame();
        GameObject& made = Instantiate(*Assets::LoadTemplate("Prefabs/Creatures/Chicken"), place, {});
        NetworkServer::Spawn(made);
        return made.Get<Chicken>();
    });
}

struct Hunt {
    PlayerCrew crew{1};
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});

    Hunt() {
        crew.BeginShift();
        host.Stand({-30, 0, 5}, {-26, 1.6f, 5});
        guest.Stand({-30, 0, 3}, {-26, 1.6f, 3});
        crew.Run(1);
    }
    Chicken* Release(Vector3 place) { return ::Release(host, place); }
    Vector3 PlaceOf(PlayingMember& member) {
        return member.Do([] {
            auto* chicken = GameObject::Find<Chicken>();
            return chicken ? chicken->transform.Position() : Vector3(0, -99, 0);
        });
    }
    // Puts it into the guest's hands, as if it had been caught, and then down at that place.
    void Carry(Chicken& chicken, Vector3 place, Vector3 way = Vector3::Forward(), Key putsDown = Key::Q) {
        crew.RunUntil(
            [&] { return host.Do([&] { return chicken.State() == Chicken::ChickenState::Wandering; }); }, 20);
        host.Do([&] { host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(&chicken); });
        crew.Run(0.5);
        CHECK(host.Do([&] { return chicken.State() == Chicken::ChickenState::Held; }));
        CHECK(host.Do([] { return LabGateway::All()[0]->HasOpened(); }));
        guest.Stand(place, place + way * 3 + Vector3(0, 0.5f, 0));
        crew.Run(0.8);
        guest.Tap(putsDown);
        crew.Run(0.5);
    }
};
}

static bool IsMarked() {
    const Chicken* chicken = GameObject::Find<Chicken>();
    return chicken && HudWaypoints::IsShowing(chicken->gameObject.GetInChildren<WaypointTarget>()->Key());
}

TEST_CASE("a chicken runs from players, and every peer sees it there") {
    Hunt hunt;
    Chicken* chicken = hunt.Release({-5, 0.2f, -16});
    hunt.crew.Run(3);
    Vector3 seen = hunt.PlaceOf(hunt.guest);
    CHECK(Distance(seen, hunt.PlaceOf(hunt.host)) < 4); // it runs 10 m/s
    CHECK(Distance(seen, {-5, 0.2f, -16}) > 2);
    CHECK(LastTip(hunt.guest) == "Tip_SpecimenPanics");
    hunt.crew.Run(14); // by now it has calmed down
    Vector3 near = hunt.PlaceOf(hunt.host) + Vector3(1.5f, 0, 0);
    hunt.guest.Stand(near, hunt.PlaceOf(hunt.host));
    hunt.crew.Run(2);
    CHECK(Distance(near, hunt.PlaceOf(hunt.host)) > 4);
    TakePicture(hunt.crew, hunt.host, "chicken", hunt.PlaceOf(hunt.host) + Vector3(0.9f, 0.7f, 0.9f),
                hunt.PlaceOf(hunt.host) + Vector3(0, 0.35f, 0));
    CHECK(chicken);
    hunt.crew.RunUntil([&] { return IsTold(hunt.guest, "Tip_CatchSpecimen"); }, 15);

    Vector3 bed = hunt.guest.Do([] { return Bed::GetForPlayer(1)->SleepPoint()->Position(); });
    hunt.guest.Stand({bed.x, 0, bed.z + 1.1f}, bed);
    hunt.crew.Run(0.7);
    hunt.guest.Tap(Key::E);
    hunt.crew.Run(0.5);
    CHECK(LastTip(hunt.guest) == "Tip_BedDuringHunt");
}

// Runs to where the chicken was a moment ago, and presses E soon after it comes within reach. Returns the seconds until
// the catch.
static double Catch(PlayerCrew& crew, const Chicken& chicken) {
    constexpr double EyesTake = 0.15, HandsTake = 0.1, Hopeless = 180;
    PlayingMember& host = crew.Host();
    std::deque<Vector3> seen;
    double begin = crew.Now(), inReachSince = begin, moved = begin;
    Vector3 last;
    host.Hold(Key::W), host.Hold(Key::LeftShift);
    while (crew.Now() < begin + Hopeless && !host.Do([&] { return bool(chicken.holder); })) {
        Vector3 feet = host.Body()->WorldPosition(), goal;
        host.Do([&] {
            seen.push_back(chicken.transform.Position());
            if (double(seen.size()) > EyesTake / crew.frameSeconds + 1) seen.pop_front();
            goal = seen.front() + Vector3(0, 0.4f, 0);
            NavigationPath path;
            auto from = Navigation::Sample(feet, 3);
            if (Distance(goal, feet) < 2.5f || !from ||
                !Navigation::FindPath(*from, seen.front(), NavigationMesh::AllAreas, path))
                return;
            for (Vector3 corner : path.corners)
                if (Vector3 way = (corner - feet).Flat(); way.Length() > 0.4f) {
                    goal = feet + way.Normalized() * 4 + Vector3(0, 1.3f, 0);
                    break;
                }
        });
        host.LookAt(goal);
        if (host.Do([&] { return Player::Local()->GetItemHolder()->Aim().Target().item != &chicken; }))
            inReachSince = crew.Now();
        if (crew.Now() > inReachSince + HandsTake) host.Tap(Key::E), inReachSince = crew.Now();
        if (Distance(feet, last) > 0.5f) last = feet, moved = crew.Now();
        host.Hold(Key::D, crew.Now() > moved + 1); // around anything in the way
        host.Hold(Key::Space, crew.Now() > moved + 1 && int(crew.Now() * 2) % 2); // or over the pit's edge
        crew.Frame();
    }
    for (Key key : {Key::W, Key::LeftShift, Key::D, Key::Space}) host.Release(key);
    return crew.Now() - begin;
}

TEST_CASE("a player alone has to hunt the chicken, even from close behind it, but never in vain") {
    for (double frame : {0.02, 1 / 15.0}) {
        CAPTURE(frame);
        PlayerCrew crew(1);
        PlayingMember& host = crew.Host();
        crew.BeginShift();
        host.Do([] { // as it is by then: rooms are dead ends
            for (GarageDoor* door : GameObject::FindAll<GarageDoor>()) door->ServerOpen();
        });
        crew.frameSeconds = frame;
        std::vector<double> hunts;
        for (int round = 0; round < 3; ++round)
            for (Vector3 place : {Vector3(-5, 0.2f, -16), Vector3(15, 0.2f, -8), Vector3(-15, 0.2f, 8)}) {
                Vector3 behind = place.Flat() * 0.9f;
                host.Stand(round == 1 ? behind : Quaternion::AngleAxis(50, Vector3::Up()) * behind, place);
                crew.Run(0.6);
                Chicken* chicken = Release(host, place);
                hunts.push_back(Catch(crew, *chicken));
                CHECK(hunts.back() > 15);
                CHECK(hunts.back() < 90);
                if (round == 0) {                                // after one catch, it is tamer
                    host.Stand(place, place + Vector3(0, 0, 4)); // far from the oven, which would take it
                    crew.Run(0.5);
                    host.Tap(Key::Q);
                    crew.Run(2);
                    CHECK(Catch(crew, *chicken) < 30);
                }
                host.Do([&] { Destroy(chicken->gameObject); });
                crew.Run(0.5);
            }
        std::ranges::sort(hunts);
        double usual = hunts[hunts.size() / 2];
        CHECK(usual > 20);
        CHECK(usual < 60);
    }
}

TEST_CASE("players who run after it needn't aim well") {
    Hunt hunt;
    Chicken* chicken = hunt.Release({-26, 0.2f, 5});
    auto isCaught = [&] { // looking half a metre past it
        Vector3 place = hunt.PlaceOf(hunt.host), way = place - hunt.host.Body()->WorldPosition();
        hunt.host.LookAt(place + Vector3(way.z, 0, -way.x).Normalized() * 0.6f + Vector3(0, 0.3f, 0));
        return hunt.host.Do([&] { return Player::Local()->GetItemHolder()->Aim().Target().item == chicken; });
    };
    hunt.crew.RunUntil([&] { return !chicken->PickupLocked; }, 20);
    hunt.host.Do([&] { chicken->gameObject.Get<NavigationAgent>()->Warp({-27, 0, 1}); }); // in the open
    hunt.crew.Frame();
    hunt.host.Do([&] { chicken->SetEnabled(false); }); // in mid-stride
    hunt.host.Stand(hunt.PlaceOf(hunt.host) + Vector3(1.8f, 0, 0), hunt.PlaceOf(hunt.host));
    int moments = 0;
    for (int frame = 0; frame < 15; ++frame) {
        moments += isCaught();
        hunt.crew.Frame();
    }
    CHECK(moments > 12);
}

TEST_CASE("players who chase it past a machine keep their badge") {
    Hunt hunt;
    auto& [crew, host, guest] = hunt;
    Vector3 reader = host.Do([] {
        return GameObject::Find<DepositMachine>()
            ->gameObject.GetInChildren<BadgeReader>()
            ->transform.Position();
    });
    host.Stand({reader.x + 1.4f, 0, reader.z - 0.4f}, reader);
    crew.Run(0.6);
    auto isOffered = [&] {
        return host.Do([] { return bool(Player::Local()->GetItemHolder()->Aim().Target().interactable); });
    };
    CHECK(isOffered());
    Chicken* chicken = hunt.Release({reader.x + 0.8f, 0.2f, reader.z + 3});
    crew.RunUntil([&] { return host.Do([&] { return chicken->RunsAway(); }); }, 5);
    CHECK_FALSE(isOffered());
    crew.RunUntil([&] { return Distance(hunt.PlaceOf(host), reader) > 17; }, 30);
    CHECK(isOffered());
}

TEST_CASE("players who press a little late still catch the chicken, even over a slow line") {
    Hunt hunt;
    auto& [crew, host, guest] = hunt;
    for (Vector3 place : {Vector3(-5, 0.2f, -16), Vector3(15, 0.2f, -8), Vector3(-15, 0.2f, 8)}) {
        Chicken* chicken = hunt.Release(place);
        for (int i = 0; i < 40; ++i) { // until it is tired
            host.Stand(hunt.PlaceOf(host) + Vector3(5, 0, 0), hunt.PlaceOf(host));
            crew.Run(1);
        }
        host.Stand({-30, 0, 5}, {-26, 1.6f, 5});
        auto isOffered = [&] {
            guest.LookAt(hunt.PlaceOf(guest) + Vector3(0, 0.3f, 0));
            return guest.Do([] {
                auto& hands = *Player::Local()->GetItemHolder();
                return hands.Aim().Target().item == GameObject::Find<Chicken>();
            });
        };
        Vector3 seen = hunt.PlaceOf(guest);
        guest.Stand(seen + Cross(Vector3::Up(), seen).Normalized() * 1.8f, seen); // beside the pit
        crew.RunUntil(isOffered, 2);
        crew.Run(0.2);
        guest.Tap(Key::E);
        crew.Run(1);
        CHECK(host.Do([&] { return chicken->holder && chicken->holder->GetPlayer() == host.Body(1); }));
        host.Do([&] { Destroy(chicken->gameObject); });
        crew.Run(0.5);
    }
}

TEST_CASE("the chicken never comes within reach of players who stand and wait") {
    Hunt hunt;
    Chicken* chicken = hunt.Release({-5, 0.2f, -16});
    hunt.host.Stand({-1, 0, -16}, hunt.PlaceOf(hunt.host));
    int moments = 0;
    for (int frame = 0; frame < 2000; ++frame) {
        hunt.host.LookAt(hunt.PlaceOf(hunt.host) + Vector3(0, 0.4f, 0));
        hunt.crew.Frame();
        moments +=
            hunt.host.Do([&] { return Player::Local()->GetItemHolder()->Aim().Target().item == chicken; });
    }
    CHECK(moments == 0);
}

TEST_CASE("wherever it hatches or is let go, it gets to a floor where people walk") {
    Hunt hunt;
    for (Vector3 place :
         {Vector3(0, 4, 0),                               // in the middle of an egg that nobody has opened
          Vector3(0, 14.5f, 0), Vector3(0, 2.3f, -22)}) { // below the hall's roof, and the lobby's
        CAPTURE(place.y);
        Chicken* chicken = hunt.Release(place);
        hunt.crew.RunUntil(
            [&] {
                return hunt.host.Do([&] { return chicken->State() == Chicken::ChickenState::Wandering; });
            },
            20);
        Vector3 floor = hunt.PlaceOf(hunt.host);
        CHECK(floor.y < 0.1f);
        CHECK(floor.Flat().Length() > 2); // nor below the egg
        hunt.host.Do([&] { Destroy(chicken->gameObject); });
        hunt.crew.Run(0.5);
    }
}

TEST_CASE("a guest throws the chicken as far as the host does") {
    Hunt hunt;
    Chicken* chicken = hunt.Release({-5, 0.2f, -16});
    auto runUntil = [&](Chicken::ChickenState state) {
        hunt.crew.RunUntil([&] { return hunt.host.Do([&] { return chicken->State() == state; }); }, 20);
    };
    runUntil(Chicken::ChickenState::Wandering);
    hunt.host.Do([&] { hunt.host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(chicken); });
    hunt.guest.Stand({-6, 0, -16}, {6, 2.2f, -16});
    hunt.crew.Run(1.5);
    for (PlayingMember* each : {&hunt.host, &hunt.guest})
        CHECK(each->Do([] { return HudWaypoints::IsShowing("gateway"); }));
    CHECK_FALSE(hunt.host.Do(&IsMarked));
    CHECK(LastTip(hunt.guest) == "Tip_CarrySpecimen");
    hunt.guest.Do([] { Tips::Show("Tip_DepositPayout"); });
    Vector3 gateway = hunt.guest.Do([] { return LabGateway::All()[0]->transform.Position(); });
    for (float past : {-1.5f, 1.5f}) { // from the hall, players can't see what there is to choose from
        hunt.guest.Stand(gateway + Vector3(0, 0, past), gateway + Vector3(0, 1.6f, 9));
        hunt.crew.Run(3);
        CHECK((LastTip(hunt.guest) == "Tip_ChooseEnd") == (past > 0));
    }
    hunt.guest.Stand({0, 0, 33}, {0, 0.5f, 37}); // a step too far from the gate
    hunt.crew.Run(0.8);
    hunt.guest.Tap(Key::E);
    hunt.crew.Run(0.5);
    CHECK(LastTip(hunt.guest) == "Info_OutOfReach");
    hunt.guest.Stand({-6, 0, -16}, {6, 2.2f, -16});
    hunt.crew.Run(0.5);
    hunt.guest.Hold(Key::Q);
    hunt.crew.Run(1.5);
    hunt.guest.Release(Key::Q);
    runUntil(Chicken::ChickenState::Landing);
    runUntil(Chicken::ChickenState::Wandering);
    CHECK(hunt.PlaceOf(hunt.host).x > -3);
    CHECK_FALSE(hunt.guest.Do([] { return Tips::HasSeen("Tip_DepositPayout"); })); // work is over
}

TEST_CASE("nobody can lock the end of the story away by leaving the game") {
    Hunt hunt;
    auto& [crew, host, guest] = hunt;
    Chicken* chicken = hunt.Release({-5, 0.2f, -16});
    Vector3 room = host.Do([&] { return QuartersRoom::Get(1)->transform.ToWorldPoint({0.3f, 0.05f, 0.8f}); });
    hunt.Carry(*chicken, room, {0, 0, 1});
    crew.Run(2);
    CHECK(host.Do([&] { return QuartersRoom::IsInAnyQuarters(chicken->transform.Position()); })); // as a pet

    CookedChicken* cooked = host.Do([&] {
        GameObject& made = Instantiate(*Assets::LoadTemplate("Prefabs/Creatures/CookedChicken"), room, {});
        NetworkServer::Spawn(made);
        return made.Get<CookedChicken>();
    });
    host.Do([&] { cooked->gameObject.Get<Rigidbody>()->SetKinematic(false); }); // it falls down
    crew.Run(1);
    crew.Leave(guest);
    crew.Run(5);
    for (const HeldItem* item : {static_cast<HeldItem*>(chicken), static_cast<HeldItem*>(cooked)})
        CHECK(host.Do([&] {
            NavigationPath path;
            return Navigation::FindPath({0, 0, -23}, item->transform.Position(), NavigationMesh::AllAreas,
                                        path) &&
                   path.status == NavigationPath::Complete;
        }));
}

TEST_CASE("nobody on top of the egg can throw the cooked chicken out of the hall") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.BeginShift();
    std::vector<Ref<CookedChicken>> thrown;
    host.Do([&] {
        for (int turn = 0; turn < 360; turn += 45) {
            Vector3 out = Quaternion::Euler(0, float(turn), 0) * Vector3::Forward();
            GameObject& made = Instantiate(*Assets::LoadTemplate("Prefabs/Creatures/CookedChicken"),
                                           out + Vector3(0, 15, 0), {});
            NetworkServer::Spawn(made);
            auto* body = made.Get<Rigidbody>();
            body->SetKinematic(false);
            body->SetVelocity(out * 5 + Vector3(0, 11, 0)); // up the shaft through which the egg came
            thrown.emplace_back(made.Get<CookedChicken>());
        }
    });
    crew.Run(5);
    for (const Ref<CookedChicken>& cooked : thrown)
        CHECK(host.Do([&] { return cooked->transform.Position().y; }) < 17);
}

TEST_CASE("put down in front of a closed door, it stays on this side") {
    Hunt hunt;
    Chicken* chicken = hunt.Release({-5, 0.2f, -16});
    hunt.Carry(*chicken, {17.8f, 0.05f, -7}, {1, 0, 0}); // in the player's arms, it is inside the door
    hunt.crew.Run(2);
    CHECK(hunt.PlaceOf(hunt.host).x < 18);
}

TEST_CASE("put down at somebody's feet, it can be found and caught again") {
    Hunt hunt;
    Chicken* chicken = hunt.Release({-26, 0.2f, 5});
    hunt.crew.RunUntil([&] { return hunt.host.Do(&IsMarked) && hunt.guest.Do(&IsMarked); }, 20);
    hunt.Carry(*chicken, {-17.2f, 0, 16.6f}, {-1, 0, 0}); // against the wall: it lands where the guest stands
    hunt.crew.Run(2);
    for (PlayingMember* each : {&hunt.host, &hunt.guest}) {
        CHECK(each->Do(&IsMarked));
        CHECK(each->Do(
            [] { return GameObject::Find<Chicken>()->gameObject.Layer() == Layers::Number("Items"); }));
    }
}

TEST_CASE("put down in front of the gate, the chicken gets away") {
    Hunt hunt;
    Chicken* chicken = hunt.Release({-5, 0.2f, -16});
    hunt.Carry(*chicken, {0, 0, 34.2f}, Vector3::Forward(), Key::E);
    auto all = [&](auto condition) { return hunt.host.Do(condition) && hunt.guest.Do(condition); };
    hunt.crew.RunUntil([&] { return all([] { return GameEndController::Ending() == GameEnding::Escaped; }); },
                       20);
    hunt.crew.Run(0.85);
    CHECK(hunt.guest.Do([] { // a view that glided there would first pass through the player's own body
        auto* darkness = GameObject::FindById("escape-cutscene")->GetInChildren<CanvasGroup>();
        return darkness && darkness->alpha == 1;
    }));
    for (int i = 0; i < 6; ++i) {
        hunt.crew.Run(0.8);
        TakePicture(hunt.crew, hunt.guest, fmt::format("escape-{}", i));
    }
    CHECK(hunt.guest.Body()->WorldPosition().z < 29); // behind the camera
    hunt.crew.RunUntil([&] { return all([] { return !GameObject::Find<Chicken>(); }); }, 20);
    CHECK(all([] {
        RaycastHit hit; // through the hole
        return !Physics::Raycast({0, 1, 33}, {0, 0, 1}, hit, 6, Physics::UsualLayers,
                                 Physics::Triggers::Ignore);
    }));
    CHECK(all([] { // what it was made of lies around
        return std::ranges::count_if(GameObject::Find<ExitDoor>()->gameObject.GetAllInChildren<Rigidbody>(),
                                     [](const Rigidbody* piece) {
                                         Vector3 place = piece->transform.Position();
                                         return place.y < 0.5f && place.z < 35;
                                     }) > 6;
    }));
}

TEST_CASE("put into the oven, the chicken is cooked, packed and sent off") {
    Hunt hunt;
    Chicken* chicken = hunt.Release({-5, 0.2f, -16});
    hunt.Carry(*chicken, {-3, 0, 25.6f}, {-1, 0, 0}, Key::E);
    // It hops in by itself, and slips through the hands of anybody who regrets it.
    hunt.crew.RunUntil(
        [&] { return hunt.host.Do([&] { return chicken->State() == Chicken::ChickenState::Scripted; }); },
        20);
    Vector3 last;
    hunt.crew.RunUntil(
        [&] {
            if (!hunt.guest.Do([] { return GameObject::Find<Chicken>(); })) return true;
            last = hunt.PlaceOf(hunt.guest);
            hunt.guest.LookAt(last);
            hunt.guest.Tap(Key::E);
            return false;
        },
        5);
    CHECK(hunt.guest.Do([&] {
        return Distance(last, GameObject::Find<CoopOven>()->transform.FindChild("Victim")->Position());
    }) < 0.15f);
    for (int i = 0; i < 6; ++i) {
        hunt.crew.Run(1.9);
        TakePicture(hunt.crew, hunt.guest, fmt::format("oven-{}", i), {1.5f, 2.4f, 29.5f}, {-5.2f, 1.2f, 27});
    }
    hunt.crew.RunUntil(
        [&] { return hunt.guest.Do([] { return GameObject::Find<ChickenBox>()->IsReady(); }); }, 20);

    float hatch = hunt.guest.Do(
        [] { return GameObject::Find<CoopOven>()->transform.FindChild("Hatch")->LocalPosition().y; });
    CHECK(hatch < 1); // nobody looks through the oven

    auto* cooked = hunt.host.Do([] { return GameObject::Find<CookedChicken>(); });
    REQUIRE(cooked);
    // Players who don't hold it can't pack it.
    hunt.guest.Do([&] {
        GameObject::Find<ChickenBox>()->RequestPack(
            *hunt.guest.Body()->gameObject.GetInChildren<PlayerItemHolder>());
    });
    hunt.crew.Run(0.5);
    CHECK(hunt.host.Do([] { return GameObject::Find<ChickenBox>()->IsReady(); }));

    hunt.host.Do([&] { hunt.host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(cooked); });
    hunt.crew.RunUntil([&] { return IsTold(hunt.guest, "Tip_PackSpecimen"); }, 3);
    Vector3 crate =
        hunt.guest.Do([] { return GameObject::Find<ChickenBoxInteractable>()->transform.Position(); });
    hunt.guest.Stand(crate + Vector3(1.7f, -0.13f, 0), crate + Vector3(0, 1.37f, 0)); // looks at its mark
    hunt.crew.Run(0.8);
    hunt.guest.Tap(Key::E);
    hunt.crew.Run(2);
    CHECK_FALSE(IsTold(hunt.guest, "Tip_PackSpecimen"));
    TakePicture(hunt.crew, hunt.guest, "packed", {-1.5f, 2.2f, 31.5f}, {-5, 0.9f, 30.2f});
    hunt.crew.RunUntil(
        [&] { return hunt.guest.Do([] { return GameEndController::Ending() == GameEnding::Cooked; }); }, 20);
}

TEST_CASE("the cooked chicken can also be dropped into its box, or thrown onto the hatch above it") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    auto isReady = [&] { return host.Do([] { return GameObject::Find<ChickenBox>()->IsReady(); }); };
    host.Do([] { GameObject::Find<ChickenBox>()->ServerArm(); });
    crew.RunUntil(isReady, 10);
    Vector3 crate = guest.Do([] { return GameObject::Find<ChickenBoxInteractable>()->transform.Position(); });
    double wound = 0; // seconds
    SUBCASE("dropped") { guest.Stand(crate + Vector3(1.1f, -0.13f, 0), crate + Vector3(0, 1.2f, 0)); }
    SUBCASE("thrown") {
        guest.Stand(crate + Vector3(2.5f, -0.13f, 0), crate + Vector3(-1, 3.5f, 0));
        wound = 0.6;
    }
    host.Do([&] {
        GameObject& made = Instantiate(*Assets::LoadTemplate("Prefabs/Creatures/CookedChicken"),
                                       crate + Vector3(0, 3, 0), {});
        NetworkServer::Spawn(made);
        host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(made.Get<CookedChicken>());
    });
    crew.Run(1);
    CHECK(isReady()); // it is still in somebody's hands
    guest.Hold(Key::Q);
    crew.Run(wound);
    guest.Release(Key::Q);
    crew.RunUntil([&] { return !isReady(); }, 4);
    crew.RunUntil([&] { return guest.Do([] { return GameEndController::Ending() == GameEnding::Cooked; }); },
                  10);
}

// The game's content, except that the oven serves two pieces on a platter, and the last bite ends the story
struct ContentWithPieces : TemporaryFolder {
    ContentWithPieces() : TemporaryFolder("pieces") {
        std::filesystem::copy("content", path, std::filesystem::copy_options::recursive);
        Change("/Facility/Ending.json", R"("GameEndController": {)", R"("endOnLastPieceEaten": true, )");
        Change(
            "/Facility/Lab.json", R"("CoopOven": {)",
            R"("presentation": "ArmAndPieces", "cookedChicken": "#platter", "chickenPieceRiders": ["#leg-1", "#leg-2"], )");
        Change("/Facility/Lab.json", R"({"objects": [)", R"(
            {"id": "platter", "position": [-4.5, 0.56, 25.6], "components": {"MeshRenderer": {"mesh": {"cylinder": [0.3, 0.02]}}}},
            {"id": "leg-1", "template": "Prefabs/Creatures/ChickenPiece", "position": [-4.6, 0.6, 25.6], "components": {"HeldItemRider": {"item": "#leg-1", "followTarget": "#platter"}}},
            {"id": "leg-2", "template": "Prefabs/Creatures/ChickenPiece", "position": [-4.4, 0.6, 25.6], "components": {"HeldItemRider": {"item": "#leg-2", "followTarget": "#platter"}}},)");
    }
    void Change(const std::string& file, std::string_view after, std::string_view added) {
        std::string text = ReadTextFile(path + file);
        text.insert(text.find(after) + after.size(), added);
        WriteFile(path + file, AsBytes(text));
    }
};

TEST_CASE("served in pieces, the chicken ends the story when the last one is eaten") {
    ContentWithPieces content;
    PlayerCrew crew(2, content.path);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    host.BeginShift();
    crew.Run(1);
    std::vector<ChickenPiece*> pieces = host.Do([] { return GameObject::FindAll<ChickenPiece>(); });
    REQUIRE(pieces.size() == 2);
    CHECK(pieces[0]->PickupLocked);
    host.Do([] { GameObject::Find<CoopOven>()->ServerCook(); });
    crew.Run(16);
    CHECK_FALSE(pieces[0]->PickupLocked);
    guest.Stand({-30, 0, 3}, {-26, 1.6f, 3});
    for (ChickenPiece* piece : pieces) {
        CHECK(host.Do([] { return GameEndController::Ending(); }) == GameEnding::None);
        host.Do([&] { host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(piece); });
        crew.Run(0.5);
        for (int bite = 1; bite <= 3; ++bite) {
            guest.Click();
            crew.Run(1.2);
            if (bite < 3) CHECK(piece->Bites() == bite);
        }
        crew.Run(0.5);
    }
    CHECK(guest.Do([] { return GameObject::FindAll<ChickenPiece>(); }).empty());
    CHECK(guest.Do([] { return GameEndController::Ending(); }) == GameEnding::Cooked);
}
