// The egg's shell in a session: all peers have the same one, whatever happens to it and whoever joins when.
#include "game/shell/EggShellSync.h"

#include "engine/math/Random.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/testing/LyingHost.h"
#include "engine/objects/GameObject.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/notices/LoadingScreen.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/session/testing/SessionCrew.h"
#include "game/settings/DebugConsole.h"
#include "game/shell/EggSaveData.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/PeeledChunk.h"
#include "game/shell/testing/ShellContent.h"

#include <algorithm>
#include <doctest/doctest.h>
#include <fstream>
#include <limits>

namespace {

EggShellManager& ShellOf(SessionMember& member) {
    // Do runs as that member, so Find searches its objects and not another peer's. std::ref hands
    // out the object itself.
    return member.Do([] { return std::ref(*GameObject::Find<EggShellManager>()); });
}
EggShellSync& SyncOf(SessionMember& member) {
    return member.Do([] { return std::ref(*GameObject::Find<EggShellSync>()); });
}
bool IsReady(SessionMember& member) {
    return member.Do([] {
        auto* shell = GameObject::Find<EggShellManager>();
        auto* sync = GameObject::Find<EggShellSync>();
        return shell && shell->IsInitialized() && sync->ClientReplayDone() && GameObject::Find<Player>();
    });
}

// Everything that peers must agree on: each chunk's id, cells, area and depth, and the scars.
std::string Describe(SessionMember& member) {
    return member.Do([] {
        const EggShellManager& shell = *GameObject::Find<EggShellManager>();
        std::string text;
        std::vector<int> ids, scarCells, scarLevels;
        for (bool loose : {false, true}) {
            loose ? shell.CollectPeelableChunkIds(ids) : shell.CollectActiveChunkIds(ids);
            // Sorted, so that the order in which a peer keeps its chunks doesn't matter. Cells and
            // scars aren't sorted, so their order has to agree.
            std::sort(ids.begin(), ids.end());
            for (int id : ids) {
                const EggShellChunk& chunk = *(loose ? shell.PeelableChunk(id) : shell.ActiveChunk(id));
                // fmt prints floats with enough digits to tell any two apart, so even the smallest
                // difference in area or progress shows.
                text += fmt::format("{}{}: {} deep, {} m2, {} of {} peeled,", loose ? "loose " : "", id,
                                    chunk.SplitDepth(), chunk.ApproximateArea(), chunk.PeelProgress(),
                                    chunk.PeelResistance());
                for (int cell : chunk.CellIds()) text += fmt::format(" {}", cell);
                text += "\n";
            }
        }
        shell.GetScars(scarCells, scarLevels);
        for (size_t i = 0; i < scarCells.size(); ++i)
            text += fmt::format("scar {} {}\n", scarCells[i], scarLevels[i]);
        return text;
    });
}
void CheckSame(SessionCrew& crew) {
    std::string host = Describe(crew.Host());
    for (size_t i = 1; i < crew.Size(); ++i) {
        // Compared outside the CHECK, which would otherwise print both long texts when it fails.
        bool isSame = Describe(crew[i]) == host;
        CHECK(isSame);
    }
}

// A hit somewhere on the shell, or a peel where it is loose.
void WorkAtRandom(SessionMember& member, Random& random) {
    // Targets come from the member's own shell, so on a slow line they may be out of date when the
    // server gets them.
    member.Do([&] {
        const EggShellManager& shell = *GameObject::Find<EggShellManager>();
        auto& sync = *GameObject::Find<EggShellSync>();
        std::vector<int> active, loose;
        shell.CollectActiveChunkIds(active);
        shell.CollectPeelableChunkIds(loose);
        auto any = [&](const std::vector<int>& ids) { return ids[size_t(random.Int(0, int(ids.size())))]; };
        // Gives 0 to 9: six turns in ten hit, three add peel progress and one peels at once. A
        // turn whose list is empty does nothing.
        int what = random.Int(0, 10);
        // Thresholds reach 1.5 and peel strengths 4, above the default limits of 1, so a client's
        // are cut on the server while the host's are not.
        if (what < 6 && !active.empty()) sync.RequestHitChunk(any(active), random.Float(0, 1.5f));
        if (what >= 6 && what < 9 && !loose.empty())
            sync.RequestPeelHit(any(loose), random.Float(0.5f, 4), nullptr);
        if (what == 9 && !loose.empty()) sync.RequestPeelChunk(any(loose), nullptr);
    });
}
}

// Three players break the shell over bad lines for half a shift, while a fourth comes and goes and comes again.
static void ShareTheShell(uint32_t seed, int hitsBefore) {
    TestContent content = OnlyTheShell();
    Link badLine{.delay = 0.12, .jitter = 0.04, .loss = 0.05};
    SessionCrew crew(1, content.path);
    crew.frameSeconds = 0.05; // more frames take longer, and test nothing more
    crew.RunUntil([&] { return IsReady(crew.Host()); }, 60);
    crew.Host().Do([] { DebugConsole::CheatsUnlocked() = true; }); // nobody has to go there
    Random random(seed);
    // The shell is broken before anybody joins, so the first guests need a log. With 500 turns
    // there is a frame after every ten, and hits pile up in the host's queue in between.
    for (int i = 0; i < hitsBefore; ++i) {
        WorkAtRandom(crew.Host(), random);
        if (i % 10 == 9) crew.Frame();
    }
    crew.Join(badLine);
    crew.Join(badLine);
    crew.RunUntil([&] { return IsReady(crew[1]) && IsReady(crew[2]); }, 60);

    SessionMember* guest = nullptr;
    EggShellSync& sync = SyncOf(crew.Host());
    for (int second = 0; second < 150; ++second) {
        for (size_t i = 0; i < 3; ++i) WorkAtRandom(crew[i], random);
        crew.Run(1);
        // The fourth player joins at seconds 10, 55, 100 and 145 and leaves at 35, 80 and 125. The
        // last visit outlasts the loop, so the guest is there for the comparison.
        if (second % 45 == 10) guest = &crew.Join(badLine);
        if (second % 45 == 35) crew.Leave(*guest), guest = nullptr;
        // Goes on at seconds 22, 52, 82, 112 and 142.
        if (second % 30 != 22) continue;
        crew.Host().Do([&] {
            // Nights, local heals, and a night without a heal, while somebody is standing at the shell.
            GameManager::GetAllPlayerCharacters()[0]->transform.SetPosition(
                sync.transform.ToWorldPoint(random.OnSphere() * Vector3{5, 7, 5}));
            // These hits are still waiting for the host's shell when the heal starts, which
            // therefore has to apply them first.
            for (int i = 0; i < 4; ++i) WorkAtRandom(crew.Host(), random); // in the same frame
            EggShellSync::Spheres place{{sync.transform.ToWorldPoint(random.OnSphere() * 5), 3}};
            // Second 22 softens scars, 52 and 82 heal the whole shell, 112 and 142 heal only
            // around one place.
            if (second < 30)
                sync.ServerSoftenScars();
            else if (second < 90)
                sync.StartRoutine(sync.ServerHealOvernight(random.Int(1, 4)));
            else
                sync.StartRoutine(sync.ServerHealAt(place, random.Int(0, 3)));
            sync.ServerSoftenScars(); // refused while it heals
        });
    }
    REQUIRE(guest);
    // The guest who came at second 145 may still be replaying. The seconds after that let the last
    // operations arrive everywhere.
    crew.RunUntil([&] { return IsReady(*guest); }, 30);
    crew.Run(6);
    // Guards against a run in which hardly any work was accepted, where equal shells would prove
    // little.
    CHECK(ShellOf(crew.Host()).OperationCount() > 100);
    CheckSame(crew);

    // The log alone, and the saved record, produce the same shell.
    std::string before = Describe(crew.Host());
    crew.Host().Do([&] {
        EggShellManager& shell = *GameObject::Find<EggShellManager>();
        // Through JSON and back, so a field that is lost or rounded in the record shows in the
        // comparison.
        auto saved = FromJson<EggShellSaveData>(ToJson(shell.GetSaveData()));
        // Clears the present scars, so those compared below come from the record.
        shell.ApplyScars({}, {});
        shell.ApplyScars(saved.scarCells, saved.scarLevels);
        shell.ResetToInitialState();
        shell.ReplayOperations(saved.operations);
        CHECK(!shell.IsReplaying());
        CHECK(!shell.SuppressEffects);
    });
    crew.Run(1);
    bool isSame = Describe(crew.Host()) == before;
    CHECK(isSame);
}

TEST_CASE("a crew shares a whole shell" * doctest::test_suite("whole")) { ShareTheShell(3, 0); }
TEST_CASE("a crew shares a shell that was broken for minutes" * doctest::test_suite("broken")) {
    ShareTheShell(4, 500);
}

// Follows the order that a load needs: reset everybody, restore the host's shell, then send the
// log to all clients. The client keeps hitting all the while, on a line that loses messages.
TEST_CASE("when the host loads another state, the whole crew gets it, whatever they hit in the meantime") {
    TestContent content = OnlyTheShell();
    SessionCrew crew(1, content.path);
    crew.Join({.delay = 0.1, .loss = 0.03});
    crew.RunUntil([&] { return IsReady(crew.Host()) && IsReady(crew[1]); }, 60);
    crew.Host().Do([] { DebugConsole::CheatsUnlocked() = true; }); // nobody has to go there
    Random random(6);
    auto workFor = [&](int seconds) {
        // Host and client take turns every tenth of a second, so 10 seconds make 50 turns each.
        for (int i = 0; i < seconds * 10; ++i) WorkAtRandom(crew[size_t(i % 2)], random), crew.Run(0.1);
    };
    EggShellSync& sync = SyncOf(crew.Host());
    EggShellManager& shell = ShellOf(crew.Host());
    workFor(10);
    EggShellSaveData saved = shell.GetSaveData();
    std::string state = Describe(crew.Host());
    crew.Host().Do([&] { sync.StartRoutine(sync.ServerHealOvernight(1)); });
    // Puts the heal under way, so the reset has to stop it. If it went on, the restored shell
    // would differ from the saved state.
    crew.Frame(); // the heal isn't finished

    crew.Host().Do([&] {
        sync.BroadcastReset();
        shell.ApplyScars(saved.scarCells, saved.scarLevels);
        // The small budget is meant to spread the replay over frames in which the client can
        // strike.
        sync.StartRoutine(shell.ReplayOperationsAsync(saved.operations, 2));
    });
    while (shell.IsReplaying()) WorkAtRandom(crew[1], random), crew.Frame(); // in vain
    CHECK(Describe(crew.Host()) == state);
    crew.Host().Do([&] {
        // Sent before the log is taken. SendReplay must apply them to the host's shell first, and
        // the client must drop its held copies, or they would be missing or done twice.
        for (int i = 0; i < 4; ++i) WorkAtRandom(crew.Host(), random); // in the same frame
        sync.BeginClientReplayTracking(NetworkServer::Connections());
        // The host's own connection is among these; SyncToClient passes over it.
        for (Connection* client : NetworkServer::Connections()) sync.SyncToClient(*client);
    });
    workFor(2);
    crew.RunUntil([&] { return IsReady(crew[1]); }, 20);
    crew.Run(1);
    CheckSame(crew);

    // Hits that reach a client during its heal wait for the end.
    for (int night = 0; night < 4; ++night) {
        crew.Host().Do([&] { sync.StartRoutine(sync.ServerHealOvernight(2)); });
        // Frames at least once, since the heal may not have begun to replay when it is asked for.
        do crew.Frame();
        while (shell.IsReplaying());
        // The client hears of the heal about 0.1 s late, so these hits can reach it while it is
        // still healing.
        workFor(1);
    }
    crew.Run(1);
    CheckSame(crew);
}

TEST_CASE("the server accepts no hit that would spoil the log") {
    TestContent content = OnlyTheShell();
    SessionCrew crew(1, content.path);
    crew.Join();
    crew.RunUntil([&] { return IsReady(crew.Host()) && IsReady(crew[1]); }, 60);
    crew.Host().Do([] { DebugConsole::CheatsUnlocked() = true; }); // nobody has to go there
    EggShellManager& shell = ShellOf(crew.Host());
    // Makes the same request as the host and then as the client, and tells whether the server's
    // log changed after either. The pause gives the client's command time to arrive.
    auto isTaken = [&](auto&& request) {
        int before = shell.OperationCount();
        for (size_t i = 0; i < 2; ++i) crew[i].Do([&] { request(SyncOf(crew[i])); }), crew.Run(0.2);
        return shell.OperationCount() != before;
    };
    float nan = std::numeric_limits<float>::quiet_NaN(), infinite = std::numeric_limits<float>::infinity();
    for (float threshold : {nan, infinite, -1.0f})
        CHECK(!isTaken([&](auto& sync) { sync.RequestHitChunk(3, threshold); }));
    CHECK(!isTaken([](auto& sync) { sync.RequestHitChunk(99, 1); }));
    // The host's threshold isn't clamped, so 1000 is more than the chunk's size and it comes loose
    // whole. The peel checks below need it loose.
    CHECK(isTaken([](auto& sync) { sync.RequestHitChunk(3, 1000); }));
    REQUIRE(shell.HasPeelableChunk(3));
    // Chunk 3 is loose by now, so a refusal can only be due to the strength.
    for (float strength : {nan, infinite, 0.0f, -1.0f})
        CHECK(!isTaken([&](auto& sync) { sync.RequestPeelHit(3, strength, nullptr); }));
    CHECK(isTaken([](auto& sync) { sync.RequestPeelHit(3, 1, nullptr); }));
    CHECK(isTaken([](auto& sync) { sync.RequestPeelChunk(3, nullptr); }));
    CheckSame(crew);

    // The piece that flies off is the same everywhere, and nobody has a second one.
    for (size_t i = 0; i < 2; ++i) {
        // Runs on the host, which gave the piece its chunk directly, and on the client, which had
        // to find its own.
        crew[i].Do([] {
            std::vector<PeeledChunk*> pieces = GameObject::FindAll<PeeledChunk>();
            REQUIRE(pieces.size() == 1);
            CHECK(pieces[0]->gameObject.GetAllInChildren<EggShellChunk>().size() == 1);
        });
    }
}

TEST_CASE("whatever a client sends, its hits are no stronger than a tool's") {
    TestContent content = OnlyTheShell();
    SessionCrew crew(1, content.path);
    crew.Join();
    crew.RunUntil([&] { return IsReady(crew.Host()) && IsReady(crew[1]); }, 60);
    crew.Host().Do([] { DebugConsole::CheatsUnlocked() = true; }); // nobody has to go there
    EggShellManager& shell = ShellOf(crew.Host());
    auto loose = [&] {
        std::vector<int> ids;
        crew.Host().Do([&] { shell.CollectPeelableChunkIds(ids); });
        return ids;
    };
    // Sends from the client alone, since the host's requests aren't limited.
    auto send = [&](auto&& request) { crew[1].Do([&] { request(SyncOf(crew[1])); }), crew.Run(0.2); };

    // Too hard: a large piece only splits. Too fine: a small one still comes loose.
    send([](auto& sync) { sync.RequestHitChunk(3, 1000); });
    CHECK(loose().empty());
    // Each round hits the smallest chunk with 0, which the server raises to the lower limit.
    // Pieces shrink until one is no larger than that and comes loose; with a real 0 they would go
    // on splitting.
    for (int hits = 0; hits < 20 && loose().empty(); ++hits) {
        std::vector<int> ids;
        crew.Host().Do([&] { shell.CollectActiveChunkIds(ids); });
        int smallest = *std::min_element(ids.begin(), ids.end(), [&](int a, int b) {
            return shell.ActiveChunk(a)->ApproximateArea() < shell.ActiveChunk(b)->ApproximateArea();
        });
        send([&](auto& sync) { sync.RequestHitChunk(smallest, 0); });
    }
    REQUIRE(loose().size() == 1);
    // Cut to the upper limit, which isn't enough to finish the peel, so the chunk is still there
    // afterwards.
    send([&](auto& sync) { sync.RequestPeelHit(loose()[0], 1000, nullptr); });
    CHECK(loose().size() == 1);
}

TEST_CASE("nobody waits for a shell that is switched off in the scene") {
    TestContent content = OnlyTheShell();
    std::string file = content.path + "/Scenes/Facility.json", scene = Json::Load(file).Dump();
    size_t shell = scene.find("\"id\":\"egg-shell\"");
    // If the id weren't found, the insertion below would have no valid place.
    REQUIRE(shell != std::string::npos);
    // The stream is a temporary, so the file is written and closed before the crew loads the
    // scene.
    std::ofstream(file) << scene.insert(shell, "\"active\":false,");
    SessionCrew crew(2, content.path);
    for (size_t i = 0; i < 2; ++i)
        crew.RunUntil(
            [&] {
                // Having a player isn't enough: the loading screen must also go, which it wouldn't
                // if something still waited for the shell's replay.
                return crew[i].Player() && !crew[i].Do([] { return LoadingScreen::Current().IsVisible(); });
            },
            20);
}

// Otherwise pieces that one heal has yet to draw would name cells that another has removed.
TEST_CASE("a guest's shell changes one step at a time, even if its host sends a log unasked") {
    TestContent content = OnlyTheShell();
    SessionCrew crew(2, content.path);
    SessionMember& guest = crew[1];
    crew.RunUntil([&] { return IsReady(crew.Host()) && IsReady(guest); }, 60);
    constexpr int Hits = 50;
    std::vector<uint8_t> log = crew.Host().Do([] {
        auto& shell = *GameObject::Find<EggShellManager>();
        // Splits the host's shell directly, past EggShellSync, so the guest isn't sent these hits
        // and knows them only from the log. A threshold of 0 splits each chunk and releases none.
        for (int hit = 0; hit < Hits; ++hit) shell.NetworkRequestSplit(hit, 0);
        return EggSaveData::SerializePart(shell.GetSaveData());
    });

    EggShellManager& shell = ShellOf(guest);
    EggShellSync& sync = SyncOf(guest);
    // No TargetExpectReplay goes ahead of it, so the guest still counts as done with its replay.
    // Only the running replay routine keeps ClientApply from starting a second one.
    guest.Do([&] { LyingHost::Call(sync, "TargetReplayChunk", 0, 1, log); });
    crew.RunUntil([&] { return !shell.IsReplayComplete; }, 1);
    constexpr int MoreThanOneFrameDoes = 300;
    guest.Do([&] {
        // No chunk has the id -1, so these change nothing and only fill the queue, to keep it busy
        // for more than one frame.
        for (int i = 0; i < MoreThanOneFrameDoes; ++i) LyingHost::Call(sync, "RpcPeelProgress", -1, 1.0f);
    });
    crew.RunUntil([&] { return shell.IsReplayComplete; }, 10);
    // Exactly the log's 50 splits: none is missing or doubled, and the progress for -1 left no
    // trace.
    CHECK(shell.OperationCount() == Hits);
    guest.Do([&] {
        // No spheres and depth 0, with number 1, the first that this guest takes. The hit sent
        // right after it has to wait for its end.
        LyingHost::Call(sync, "RpcHeal", std::optional<EggShellManager::Spheres>(), 0, 1,
                        EggShellManager::Spheres());
        LyingHost::Call(sync, "RpcHitChunk", 0, 0.0f);
    });
    crew.Run(2);
    // The heal empties the log of its 50 splits. Had the hit been done before or during it, this
    // count could not be relied on.
    CHECK(shell.OperationCount() == 1); // the hit, which came after the heal
}
