// Scaffolds as crews build and lose them. With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "game/scaffold/ScaffoldManager.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/Player.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/motor/PlayerLadder.h"
#include "game/player/testing/TakePicture.h"
#include "game/scaffold/ScaffoldSync.h"
#include "game/scaffold/StabilityCalculator.h"

#include <doctest/doctest.h>

namespace {
ScaffoldSync& SyncOf(PlayingMember& member) {
    // The return type is spelled out because a lambda would otherwise return a copy instead of the
    // member's own object.
    return member.Do([]() -> ScaffoldSync& { return *GameObject::Find<ScaffoldSync>(); });
}
const ScaffoldGrid& GridOf(PlayingMember& member) {
    // It stays the member's live grid, so a later look at its size shows what has happened since.
    return member.Do([]() -> const ScaffoldGrid& { return ScaffoldManager::Instance()->Grid(); });
}

struct Plan {
    PieceType type;
    Vector3Int cell;
    uint8_t rotation = 0;
};

std::string SaveOf(PlayingMember& member) {
    return member.Do([] { return ToJson(ScaffoldManager::Instance()->GetSaveData()); });
}

// Four poles with beams between them and a floor on top, on which the next storey is built.
std::vector<Plan> Tower(int cellX, int cellZ, int storeys) {
    using enum PieceType;
    std::vector<Plan> plans;
    // A storey has 10 pieces, and two braces more above the ground, so four storeys make 46.
    for (int storey = 0; storey < storeys; ++storey) {
        int y = storey * 2;
        // The poles come first, and since ids follow the order of placing, those on the ground are
        // 0 to 3 in an empty scaffold. The test that loosens the feet relies on it.
        for (int x : {0, 1})
            for (int z : {0, 1}) plans.push_back({Pole, {cellX + x, y, cellZ + z}});
        // Beams, floors and ladders count two cells for each cell of the poles. With cellX 11 the
        // poles are at 23 and 25, and the middle between them is 24.
        int left = cellX * 2 + 1, back = cellZ * 2 + 1; // the poles' column
        for (int side : {0, 2}) {
            plans.push_back({CrossBeamH, {left + side, y + 2, back + 1}, 0});
            plans.push_back({CrossBeamH, {left + 1, y + 2, back + side}, 1});
            if (storey > 0) plans.push_back({CrossBeamDiag, {left + side, y, back + 1}, 0});
        }
        plans.push_back({FullFloor, {left + 1, y + 2, back + 1}});
        plans.push_back({Ladder, {left + 1, y + 2, back}, 0});
    }
    return plans;
}

}

TEST_CASE("a tower reaches the top of the egg, and comes down in waves when its feet are loosened") {
    PlayerCrew crew(2);
    PlayingMember& host = crew.Host();
    host.BeginShift();
    ScaffoldSync& sync = SyncOf(host);
    host.Do([&] {
        // Each placement is checked on its own, so the plans must be in an order in which every
        // piece finds its support.
        for (const Plan& plan : Tower(11, 7, 4))
            CHECK(sync.ServerPlacePreBuilt(plan.type, plan.cell, plan.rotation, nullptr));
        // Four storeys of 3 metres each.
        CHECK(ScaffoldManager::Instance()->ServerTallestBuiltMetres() == 12);
    });
    crew.Run(0.3);
    std::string whole = SaveOf(crew[1]);
    CHECK(whole == SaveOf(host));
    Vector3 foot = GridOf(host).CellToWorld({11, 0, 7});
    TakePicture(crew, host, "tower", foot + Vector3{6, 3.5f, -8}, foot + Vector3{1.5f, 4, 1.5f});
    TakePicture(crew, host, "joint", foot + Vector3{3.2f, 5.2f, -1.6f}, foot + Vector3{0.8f, 3.6f, 1});

    // One ladder after the other leads up, and players who release the key at the top stay there.
    PlayingMember& climber = crew[1];
    climber.Stand(foot + Vector3{1.5f, 0.05f, -0.6f}, foot + Vector3{1.5f, 1.6f, 3});
    crew.Run(0.6);
    auto climbs = [&] {
        return climber.Do([] { return Player::Local()->GetCharacter()->GetLadder()->IsOnLadder(); });
    };
    climber.Hold(Key::W);
    // First the climb has to begin and then to end. With the second wait alone, the test would go
    // on before the player had reached the ladder.
    crew.RunUntil(climbs, 3);
    crew.RunUntil([&] { return !climbs(); }, 10);
    climber.Release(Key::W);
    crew.Run(1);
    // The top floor is 12 metres up, and the body rests slightly above it. The epsilon is
    // relative, so 0.01 allows about 0.13 metres here.
    CHECK(climber.Body()->WorldPosition().y - foot.y == doctest::Approx(12.085f).epsilon(0.01));

    // A later order accepts it as it is.
    auto asksForHeight = [] {
        return DailyTaskManager::Instance()->CurrentStep()->verb == WorkOrderVerb::ScaffoldHeight;
    };
    // Skips ahead to the order for height. Nothing is completed by hand after that, so only the
    // tower that already stands can settle it.
    host.Do([&] {
        while (!asksForHeight()) DailyTaskManager::Instance()->ServerCompleteStep();
    });
    crew.RunUntil([&] { return !host.Do(asksForHeight); }, 10);
    CHECK_FALSE(host.Do(asksForHeight));

    size_t pieces = GridOf(host).pieces.Size();
    host.Do([&] {
        for (int foot : {0, 1, 2, 3}) sync.RequestLoosenBolt(foot, 0, 1);
    });
    // No time passes between the requests and this check, so the four poles have to be gone by the
    // time Do returns, and the rest must not follow yet.
    CHECK(GridOf(host).pieces.Size() == pieces - 4); // those above are still hanging there
    double loosened = crew.Now();
    // Twenty rounds of 0.25 seconds give the tower about 5 seconds to come down.
    for (int picture = 0; GridOf(host).pieces.Size() > 0 && picture < 20; ++picture) {
        crew.Run(0.25);
        TakePicture(crew, host, ("fall-" + std::to_string(picture)).c_str(), foot + Vector3{6, 3.5f, -8},
                    foot + Vector3{1.5f, 4, 1.5f});
    }
    CHECK(GridOf(host).pieces.Empty());
    CHECK(crew.Now() - loosened > 1); // storey by storey
    crew.Run(0.3);
    CHECK(GridOf(crew[1]).pieces.Empty());
}

TEST_CASE("what rests on a piece of a scaffold falls with it") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.BeginShift();
    crew.Run(0.3);
    const Vector3 foot = GridOf(host).CellToWorld({11, 0, 7});
    using enum PieceType;
    // Each plan comes with the place of a pickup that rests on the piece, relative to the foot.
    // Ids follow this order, so piece and pickup share one number, and the loops below use it for
    // both.
    const std::pair<Plan, Vector3> pieces[] = {{{Pole, {11, 0, 7}}, {0, 3.1f, 0}},
                                               {{Pole, {11, 0, 8}}, {0, 3.1f, 3}},
                                               {{CrossBeamH, {23, 2, 16}}, {0, 3.1f, 1}},
                                               {{CrossBeamDiag, {23, 1, 16}}, {0, 2.78f, 2.4f}},
                                               {{Ladder, {23, 2, 16}, 1}, {0.08f, 1, 1.5f}}};
    host.Do([&] {
        for (int id = 0; const auto& [plan, place] : pieces) {
            CHECK(SyncOf(host).ServerPlacePreBuilt(plan.type, plan.cell, plan.rotation, nullptr));
            auto& pickup = GameObject::Create("pickup").Add<ResourcePickup>();
            pickup.transform.SetPosition(foot + place);
            pickup.gameObject.Add<BoxCollider>().SetBox({}, {0.1f, 0.1f, 0.1f});
            ResourcePickupManager::Instance()->Register(id++, pickup, ResourceType::EggGold, 0);
        }
    });
    // Going backwards removes the ladder, the brace and the beam before the poles that carry them.
    // In the other direction a pole could take later pieces along, and their pickups would fall
    // before their turn.
    for (int id = int(std::size(pieces)) - 1; id >= 0; --id) {
        CAPTURE(id);
        auto height = [&] {
            return host.Do([&] {
                return ResourcePickupManager::Instance()->GetPickup(id)->transform.Position().y - foot.y;
            });
        };
        float before = height();
        // The pickup must still be where it was put, which shows that the piece held it while the
        // others were removed.
        CHECK(before == doctest::Approx(pieces[id].second.y));
        host.Do([&] { SyncOf(host).ServerRemove(id); });
        crew.Run(0.4);
        // At usual gravity, 0.4 seconds of free fall are nearly 0.8 metres, so 0.1 leaves room for
        // one that catches on something.
        CHECK(height() < before - 0.1f);
    }
}
