// Whatever a crew does to its scaffolds, all peers have the same ones, whoever joins when.
#include "game/scaffold/ScaffoldSync.h"

#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/save/SavePart.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/SmartPlacer.h"
#include "game/session/testing/SessionCrew.h"
#include "game/settings/DebugConsole.h"

#include <doctest/doctest.h>
#include <limits>

namespace {
// All pieces, and which ones meet where.
std::string Describe(SessionMember& member) {
    return member.Do([] {
        const ScaffoldManager& scaffold = *ScaffoldManager::Instance();
        // The ids at a point and then the lines are sorted, so that the text does not depend on
        // the order in which a peer came to know its pieces.
        std::vector<std::string> joints;
        for (const auto& [point, pieces] : scaffold.Grid().connectionMap) {
            std::vector<int> ids = pieces;
            std::ranges::sort(ids);
            joints.push_back(point.ToString());
            for (int id : ids) joints.back() += " " + std::to_string(id);
        }
        std::ranges::sort(joints);
        std::string text = ToJson(scaffold.GetSaveData());
        for (const std::string& joint : joints) text += "\n" + joint;
        return text;
    });
}

// Based on what the member knows, which is the scaffold as it was a moment ago.
void WorkAtRandom(SessionMember& member, SessionMember& host, Random& random) {
    SmartPlacer::Result place;
    auto type = PieceType(random.Int(0, 11));
    member.Do([&] {
        const ScaffoldGrid& grid = ScaffoldManager::Instance()->Grid();
        auto& sync = *GameObject::Find<ScaffoldSync>();
        // Bolt indices start at -1 and ids may belong to pieces that are gone, so some requests
        // cannot be met. For what, 0 to 7 look for a place, 8 to 14 insert a bolt, 15 and 16
        // tighten one, 17 loosens one, 18 removes a pending piece, and from 19 on the member
        // rests.
        int piece = random.Int(0, grid.nextPieceId + 1), bolt = random.Int(-1, 5), what = random.Int(0, 20);
        if (what < 8)
            place = SmartPlacer::FindBest(
                {.grid = grid,
                 .type = type,
                 .aim = {random.Float(6, 12), random.Float(-1.5f, 6), random.Float(-6, 0)}});
        else if (what < 15)
            sync.RequestPlaceBolt(piece, bolt, random.Float(0.2f, 1.2f));
        else if (what < 17)
            sync.RequestTightenBolt(piece, bolt, random.Float(0, 0.5f));
        else if (what < 18)
            sync.RequestLoosenBolt(piece, bolt, random.Float(0, 1));
        else if (what < 19)
            sync.RequestRemovePendingPiece(piece);
    });
    // The search used the member's own grid, but the host does the placing, and its grid may have
    // changed there already.
    if (place.valid)
        host.Do([&] { GameObject::Find<ScaffoldSync>()->ServerPlace(type, place.cell, place.rotation); });
}
}

TEST_CASE("three builders over bad connections, and those who join them, have the same scaffold") {
    SessionCrew crew(1);
    crew.Join({.delay = 0.12, .jitter = 0.05, .loss = 0.05});
    crew.Join({.delay = 0.06, .loss = 0.1});
    auto everybodyIsHere = [&] {
        for (size_t i = 0; i < crew.Size(); ++i)
            if (!crew[i].InWorld()) return false;
        return true;
    };
    crew.RunUntil(everybodyIsHere, 60);
    crew.Host().Do([] { DebugConsole::CheatsUnlocked() = true; }); // so that nobody has to go there

    const char* minutes = getenv("EGGSHIFT_SCAFFOLD_MINUTES");
    // Without the variable the crew builds for 40 seconds, about 400 turns of 0.1 each. A value of
    // 2 makes it 120 seconds.
    double end = crew.Now() + (minutes ? std::atof(minutes) * 60 : 40);
    Random random(3);
    size_t most = 0, fallen = 0;
    for (int turn = 0; crew.Now() < end; ++turn) {
        for (size_t i = 0; i < crew.Size(); ++i)
            if (crew[i].InWorld()) WorkAtRandom(crew[i], crew.Host(), random);
        if (turn % 100 == 99)
            crew.Host().Do([] {
                GameObject::Find<ScaffoldSync>()->ServerShakeBolts(0.2f, 0.3f, 0, {0.2f, 0.6f});
            });
        // The fourth member joins in turns 75, 225 and 375 and leaves in turns 149 and 299, so it
        // meets a scaffold in full change each time. In a run of 400 turns it is still there for
        // the final comparison.
        if (turn % 150 == 75 && crew.Size() == 3) crew.Join({.delay = 0.1, .loss = 0.03});
        if (turn % 150 == 149 && crew.Size() == 4) crew.Leave(crew[3]);
        // Counted after this turn's direct work on the host, so fallen adds up what is lost while
        // the crew runs. It is a net loss: pieces added in the same step hide some of it.
        size_t before = crew.Host().Do([] { return ScaffoldManager::Instance()->Grid().pieces.Size(); });
        crew.Run(0.1);
        size_t now = crew.Host().Do([] { return ScaffoldManager::Instance()->Grid().pieces.Size(); });
        most = std::max(most, now);
        fallen += before > now ? before - now : 0;
    }
    crew.RunUntil(everybodyIsHere, 60);
    // Messages still under way get time to arrive, so that a difference found afterwards is a
    // lasting one.
    crew.Run(5);
    // In a quiet run, equal texts would prove little, so enough must have been built and lost.
    CHECK(most > 20);
    CHECK(fallen > 20);
    std::string all = Describe(crew.Host());
    for (size_t i = 1; i < crew.Size(); ++i) CHECK(Describe(crew[i]) == all);

    // The host returns to the saved world.
    crew.Host().Do([&] {
        const SavePart& part = *SavePart::Of(SaveMember::scaffold);
        // Capture() gives a function, and calling that gives the text. It has to happen before the
        // reset empties the scaffold.
        Json saved = Json::Parse(part.Capture()());
        auto& sync = *GameObject::Find<ScaffoldSync>();
        sync.BroadcastReset();
        // The loop below sends the scaffold right away, so the routine has to put the pieces back
        // before it first waits.
        sync.StartRoutine(part.Restore(&saved, [](float) {}));
        for (size_t i = 1; i < NetworkServer::Connections().size(); ++i)
            sync.SyncToClient(*NetworkServer::Connections()[i]);
    });
    CHECK(Describe(crew.Host()) == all);
    crew.Run(3);
    for (size_t i = 1; i < crew.Size(); ++i) CHECK(Describe(crew[i]) == all);
}
