#include "game/devtools/PlaytestReport.h"

#include "engine/base/CrashNote.h"
#include "engine/data/Files.h"
#include "engine/data/Json.h"
#include "engine/objects/GameObject.h"
#include "engine/testing/OwnProcess.h"
#include "engine/testing/TemporaryFolder.h"
#include "game/devtools/FrameTimes.h"
#include "game/devtools/PlaytestLog.h"
#include "game/devtools/PlaytestUploader.h"
#include "game/devtools/ReportFiles.h"
#include "game/player/PlayerController.h"
#include "game/session/testing/EmptyFacility.h"
#include "game/session/testing/SessionCrew.h"

#include <doctest/doctest.h>
#include <fstream>

using PlaytestReport::Report;

namespace {

// The only report in this peer's folder.
Report ReadReport(Peer& peer) {
    Peer::Scope scope(peer);
    std::vector<std::string> paths = ReportFiles::Current().List();
    REQUIRE(paths.size() == 1);
    return FromJson<Report>(ReadTextFile(paths[0]));
}

class Trapdoor : public Component {
    COMPONENT(Trapdoor, Component);

protected:
    void Update() override { Open(nullptr); }

private:
    [[gnu::noinline]] static void Open(volatile int* hinge) { *hinge = 1; }
};
COMPONENT_CLASS(Trapdoor) {}
}

TEST_CASE("a session's report says who played, for how long, how smoothly, and what went wrong") {
    TestContent content = EmptyFacility();
    SessionCrew crew(1, content.path);
    crew.Run(25);
    crew.Join();
    crew.Run(25);
    SessionMember& host = crew.Host();
    host.Do([] {
        PlaytestReport::ServerLoadSaveData(PlaytestSaveData{"world", 3600, 4, 60});
        PlaytestReport::ServerRolledBack({}, "checkpoint");
        PlaytestReport::ServerRolledBack({}, "baseline");
        PlaytestReport::ServerRolledBack({}, "checkpoint");
    });
    crew.Run(6);
    Report report = host.Do([] { return *PlaytestReport::Snapshot(); });
    CHECK(report.role == "host");
    CHECK(report.minutes == doctest::Approx(56.0 / 60).epsilon(0.02));
    CHECK(report.crewMax == 2);
    CHECK(report.joins == 1);
    CHECK(report.crewAvg == doctest::Approx(1 + 31.0 / 56).epsilon(0.02));
    CHECK(report.fpsAvg == doctest::Approx(50));
    CHECK(report.fps1Low == doctest::Approx(50));
    CHECK(report.rollbacks == 2);
    CHECK(report.resets == 1);
    CHECK(report.saveId == "world");
    CHECK(report.saveHoursStart == 1);
    CHECK(report.saveHoursEnd == doctest::Approx(3606.0 / 3600).epsilon(0.001));
    CHECK(report.stepStart == -1); // there are no work orders here
    CHECK(report.tech.cores > 0);

    Report client = crew[1].Do([] { return *PlaytestReport::Snapshot(); });
    CHECK(client.role == "client");
    CHECK(client.saveId == "");
    CHECK(client.dayStart == 0);
    CHECK(client.sessionId != report.sessionId);
}

TEST_CASE("frame times give the usual figures") {
    FrameTimes frames;
    CHECK(frames.OnePercentLow() == 0);
    for (int i = 0; i < 199; ++i) frames.Add(0.017f);
    CHECK(frames.OnePercentLow() == doctest::Approx(1000.0 / 17));
    frames.Add(0.4f);
    CHECK(frames.OnePercentLow() == doctest::Approx(1000.0 / 17));
    frames.Add(0.4f), frames.Add(0.1f);
    CHECK(frames.OnePercentLow() == 10);
    CHECK(frames.Hitches() == 3);
}

TEST_CASE("errors become lines that can be counted and name nobody") {
    struct {
        LogLevel level;
        std::string message, trace, line;
    } cases[] = {
        {LogLevel::Error, "[Door] 'Hatch 12' broke after 3.5 s\nmore", "",
         "[Door] 'Hatch #' broke after #.# s"},
        {LogLevel::Error, "[Door] stuck", "Door.Update on 'Hatch 12'", "[Door] stuck @ Door.Update"},
        {LogLevel::Error, "[Door] stuck",
         "std::vector::at (at v:1)\nDoor.Open\nstd::sort\nLift.Go 2\nLift.Stop",
         "[Door] stuck @ std::vector::at < Door.Open < Lift.Go #"},
        {LogLevel::Error,
         "[Save] failed\n  JsonError: line 7\n at std::get [0x1f]\n at Json.Read\n at Save.Load", "",
         "[Save] failed | JsonError: line # at std::get < Json.Read"},
        {LogLevel::Error, "Ada took '/home/egg/x' from Ada Lovelace, not Adam 76561198000000001", "",
         "*** took '~/x' from ***, not Adam ***"},
        {LogLevel::Error, "No answer from 192.0.2.1:7777 or 192.0.2.255. Build 0.1.0, after 3.5 s...", "",
         "No answer from ***:# or ***. Build #.#.#, after #.# s..."},
        {LogLevel::Error, "No place is called 'ada lovelace'", "", "No place is called '***'"},
        {LogLevel::Error, std::string(300, 'x'), "", std::string(160, 'x')},
        {LogLevel::Error, "[Playtest] cannot send", "", ""},
        {LogLevel::Warning, "[NetEnd] host: closed by peer, code 4001 | after 12 s\nmore", "",
         "[NetEnd] host: closed by peer, code 4001 | after # s"}, // the code says why
        {LogLevel::Warning, "[Door] squeaks", "", ""},
        {LogLevel::Info, "[Door] opens", "", ""},
    };
    std::string home = std::getenv("HOME");
    setenv("HOME", "/home/egg/", 1);
    Peer peer({});
    Peer::Scope scope(peer);
    PrivateTexts names;
    names.Add("Ada"), names.Add("Ada Lovelace");
    for (int i = 0; i < 1000; ++i) names.Add(fmt::format("Eve{}", i));
    CHECK(!names.Add("Eve1000")); // otherwise she could keep the host busy
    for (auto& [level, message, trace, line] : cases) {
        Report report;
        PlaytestLog log(report, names);
        for (int i = 0; i < 2; ++i) LogNotices().Raise({level, message, trace});
        CHECK(report.errors.size() == !line.empty());
        if (line.empty() || report.errors.empty()) continue;
        CHECK(report.errors[0].message == line);
        CHECK(report.errors[0].count == 2);
        CHECK(report.errorCount == (level == LogLevel::Error ? 2 : 0));
    }
    setenv("HOME", home.c_str(), 1);

    Report report;
    PlaytestLog log(report, names);
    for (int i = 0; i < 45; ++i) LogNotices().Raise({LogLevel::Error, std::string(size_t(i + 1), 'x'), ""});
    LogNotices().Raise({LogLevel::Error, "x", ""});
    LogNotices().Raise({LogLevel::Warning, "[NetworkClient] CmdDig to 'Egg' not sent: not ready", ""});
    CHECK(report.errors.size() == 41);
    CHECK(report.errors[0].count == 2);
    CHECK(report.errors[40].message == "(other)");
    CHECK(report.errors[40].count == 5);
    CHECK(report.netDrops == 1);

    // A host can make its guests log lines that are slow to read, thousands of times in a frame.
    std::string numbers;
    while (numbers.size() < 60000) numbers += "1.";
    auto begin = std::chrono::steady_clock::now();
    for (int i = 0; i < 3000; ++i) LogNotices().Raise({LogLevel::Error, numbers, ""});
    CHECK(std::chrono::steady_clock::now() - begin < std::chrono::seconds(20)); // it was half an hour once
    CHECK(report.errorCount == 3046);
    peer.Frame(0.02);
    LogNotices().Raise({LogLevel::Error, "x", ""});
    CHECK(report.errors[0].count == 3);
}

// Runs in a process of its own: a host whose player is called Ada, until a trapdoor opens below her.
TEST_CASE("(a game that crashes)" * doctest::skip()) {
    std::string folder = std::getenv("GAME_FOLDER");
    SetLogFile(folder + "/eggshift.log");
    LeaveCrashNote(folder + "/eggshift-crash.txt");
    CrewMember::hostFolder = folder;
    TestContent content = EmptyFacility();
    SessionCrew crew(1, content.path);
    crew.Host().Do([&] { crew.Host().Player()->steamName = "Ada"; });
    crew.Run(1);
    LogInfo("[Trapdoor] Ada stands on it; {}/secrets", std::getenv("HOME"));
    crew.Host().Do([] { GameObject::Create("Trapdoor").Add<Trapdoor>(); });
    crew.Run(1);
}

TEST_CASE("the next start finds the report of a crashed game, with the functions that were running") {
    TemporaryFolder folder("crashed-game");
    REQUIRE(RunInOwnProcess("(a game that crashes)", "GAME_FOLDER=" + folder.path, folder / "out") ==
            -SIGSEGV);

    Peer next({.dataFolder = folder.path});
    next.Start();
    next.Frame(0.02);
    Report report = ReadReport(next);
    CHECK(report.crashed);
    CHECK(report.endReason == "crash");
    CHECK(!report.endedCleanly);
    CHECK(report.role == "host");
    INFO(report.crashLog);
    auto tells = [&](const char* text) { return report.crashLog.find(text) != std::string::npos; };
    CHECK(tells("[Trapdoor] *** stands on it; ~/secrets\nCrash!!! a segmentation fault"));
    CHECK(tells("0 (anonymous namespace)::Trapdoor::Open"));
    CHECK(tells("Peer::Frame"));
    CHECK(!tells("Ada"));
    CHECK(!tells(std::getenv("HOME")));
}
