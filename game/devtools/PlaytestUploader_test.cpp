#include "game/devtools/PlaytestUploader.h"

#include "engine/base/Log.h"
#include "engine/data/Files.h"
#include "engine/data/Preferences.h"
#include "engine/objects/Peer.h"
#include "engine/testing/TemporaryFolder.h"
#include "game/devtools/PlaytestReport.h"
#include "game/devtools/ReportFiles.h"

#include <atomic>
#include <doctest/doctest.h>
#include <fmt/ranges.h>
#include <netinet/in.h>
#include <set>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

using PlaytestReport::Report;

namespace {

constexpr const char* Secret = "0123456789abcdef0123456789abcdef";

// A small web server that takes reports, at /sheet and /dashboard.
class PostOffice {
public:
    std::string sheet = "200 OK\r\n\r\nok", dashboard = "204 No Content\r\n\r\n"; // what they answer
    std::atomic<bool> sleeps = false;                                             // then it doesn't answer

    PostOffice() {
        sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
        socklen_t size = sizeof address;
        REQUIRE(bind(_listener, reinterpret_cast<sockaddr*>(&address), size) == 0);
        REQUIRE(listen(_listener, 8) == 0);
        getsockname(_listener, reinterpret_cast<sockaddr*>(&address), &size);
        _url = fmt::format("http://127.0.0.1:{}", ntohs(address.sin_port));
        _thread = std::thread([this] {
            for (int client; (client = accept(_listener, nullptr, nullptr)) >= 0; close(client))
                Serve(client);
        });
    }
    ~PostOffice() { Close(); }
    void Close() {
        shutdown(_listener, SHUT_RDWR);
        if (_thread.joinable()) _thread.join();
        if (_listener >= 0) close(std::exchange(_listener, -1));
    }
    std::string Url(const char* path) const { return fmt::format("{}/{}?key={}", _url, path, Secret); }
    std::string Asked() { // which of them were asked, as "sheet dashboard "
        std::lock_guard lock(_mutex);
        return _asked;
    }
    std::string Received() { // the last one
        std::lock_guard lock(_mutex);
        return _received;
    }

private:
    void Serve(int client) {
        std::string request;
        char buffer[4096];
        for (ssize_t count; !request.ends_with("]}") && (count = recv(client, buffer, sizeof buffer, 0)) > 0;)
            request.append(buffer, size_t(count));
        while (sleeps) std::this_thread::sleep_for(std::chrono::milliseconds(5));
        std::lock_guard lock(_mutex);
        bool isSheet = request.starts_with("POST /sheet");
        _asked += isSheet ? "sheet " : "dashboard ";
        _received = request.substr(request.find("\r\n\r\n") + 4);
        std::string answer = "HTTP/1.1 " + (isSheet ? sheet : dashboard);
        send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
    }

    int _listener = socket(AF_INET, SOCK_STREAM, 0);
    std::string _url, _asked, _received;
    std::mutex _mutex;
    std::thread _thread;
};

// A game with a folder of its own, or sharing one with others.
struct Game {
    Peer peer;
    Peer::Scope scope{peer};
    std::string log;
    LogListener listener{[this](LogLevel, std::string_view text) { log.append(text) += '\n'; }};

    Game(const TemporaryFolder& folder, const PostOffice* office) : peer({.dataFolder = folder.path}) {
        peer.GetPreferences().Set("PlaytestEndpointUrl", office ? office->Url("sheet") : "");
        peer.GetPreferences().Set("PlaytestDashboardUrl", office ? office->Url("dashboard") : "");
        peer.Start();
        peer.Frame(0.02);
    }
    void Play() {
        PlaytestReport::BeginClient();
        PlaytestReport::End("menu");
    }
    // For as long as the network takes.
    bool RunUntil(const std::function<bool()>& condition) {
        for (int i = 0; i < 3000 && !condition(); ++i) {
            peer.Frame(0.001);
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        return condition();
    }
};

// The files there, by the part of their names after "report_…".
std::string Files(const TemporaryFolder& folder) {
    std::set<std::string> found;
    std::error_code ignored;
    for (auto& entry : std::filesystem::directory_iterator(folder / "PlaytestReports", ignored)) {
        std::string name = entry.path().filename();
        if (!name.ends_with(".tmp")) found.insert(name.substr(name.find(".json")));
    }
    return fmt::format("{}", fmt::join(found, " "));
}
}

TEST_CASE("a finished report goes where it should, and no longer than it should") {
    constexpr const char* kept = ".json .json.attempts .json.lock";
    struct {
        const char *sheet, *dashboard, *asked, *files;
    } cases[] = {
        {"200 OK\r\n\r\n ok\n", "204 No Content\r\n\r\n", "sheet dashboard ", ""},
        {"302 Found\r\n\r\nMoved", "200 OK\r\n\r\n", "sheet dashboard ", ""},
        {"200 OK\r\n\r\nOK", "200 OK\r\n\r\n", "sheet ", kept},
        {"201 Created\r\n\r\nok", "200 OK\r\n\r\n", "sheet ", kept},
        {"404 Not Found\r\n\r\nnothing at /sheet?key=0123456789abcdef0123456789abcdef", "", "sheet ", kept},
        {"200 OK\r\n\r\nok", "302 Found\r\n\r\n", "sheet dashboard ", ""}, // tried once, then not for a day
    };
    std::string log;
    for (auto& [sheet, dashboard, asked, files] : cases) {
        INFO(sheet << " / " << dashboard);
        TemporaryFolder folder("reports");
        PostOffice office;
        office.sheet = sheet, office.dashboard = dashboard;
        Game game(folder, &office);
        game.Play();
        CHECK(game.RunUntil([&] { return Files(folder) == files; }));
        CHECK(office.Asked() == asked);
        CHECK(FromJson<Report>(office.Received()).endReason == "menu");
        if (std::string_view(dashboard).starts_with("302")) {
            game.Play();
            CHECK(game.RunUntil([&] { return Files(folder) == ""; }));
            CHECK(office.Asked() == "sheet dashboard sheet ");
        }
        log += game.log;
    }
    CHECK(log.find("sheet refused report_") != log.npos);
    CHECK(log.find("dashboard failed report_") != log.npos);
    CHECK(log.find(Secret) == log.npos);
}

TEST_CASE("without a network a report is kept for five starts, without an address forever") {
    TemporaryFolder folder("reports");
    std::string attempts;
    {
        Game game(folder, nullptr);
        game.Play();
        CHECK(game.RunUntil([&] { return Files(folder) == ".json .json.lock"; }));
        attempts = ReportFiles::Current().List().at(0) + ".attempts";
    }
    PostOffice office;
    office.Close();
    for (int start = 1; start <= 5; ++start) {
        Game game(folder, &office);
        CHECK(game.RunUntil([&] {
            return start == 5 ? Files(folder) == ""
                              : FileExists(attempts) && ReadTextFile(attempts) == std::to_string(start);
        }));
    }
}

TEST_CASE("the program's end waits for a slow server, but not for long") {
    for (bool wakes : {true, false}) {
        TemporaryFolder folder("reports");
        PostOffice office;
        office.sleeps = true;
        {
            Game game(folder, &office);
            PlaytestReport::BeginClient();
            CHECK(!game.peer.RequestQuit());
            CHECK(!game.peer.RequestQuit()); // an impatient player
            for (int i = 0; i < 40; ++i) game.peer.Frame(0.1);
            CHECK(!game.peer.IsQuitting());
            office.sleeps = !wakes;
            if (wakes)
                CHECK(game.RunUntil([&] { return game.peer.IsQuitting(); }));
            else
                for (int i = 0; i < 11; ++i) game.peer.Frame(0.1);
            CHECK(game.peer.IsQuitting());
        }
        office.sleeps = false;
    }
}

TEST_CASE("a report isn't sent to the dashboard while the program ends, but once at the next start") {
    TemporaryFolder folder("reports");
    PostOffice office;
    {
        Game game(folder, &office);
        game.peer.GetPreferences().Set("PlaytestEndpointUrl", "");
        PlaytestReport::BeginClient();
        CHECK(game.peer.RequestQuit());
    }
    Game game(folder, &office);
    CHECK(game.RunUntil([&] { return Files(folder) == ""; }));
    CHECK(office.Asked() == "sheet dashboard ");
}

TEST_CASE("a starting game leaves the reports of running games alone, and recovers those of dead ones") {
    TemporaryFolder folder("reports");
    PostOffice office;
    auto running = std::make_unique<Peer>(Peer::Options{.dataFolder = folder.path});
    std::string path;
    {
        Peer::Scope scope(*running);
        PlaytestReport::BeginHost(true);
        path = ReportFiles::Current().PathOf(PlaytestReport::Snapshot()->sessionId);
        WaitForFile(path);
    }
    WriteFile(folder / "PlaytestReports/report_broken.json", AsBytes("{\"schema\": 2, \"key"));
    {
        Game second(folder, &office);
        CHECK(second.RunUntil([&] { return !FileExists(folder / "PlaytestReports/report_broken.json"); }));
        for (int i = 0; i < 50; ++i) second.peer.Frame(0.1);
        CHECK(!FromJson<Report>(ReadTextFile(path)).crashed);
        CHECK(office.Asked() == "");
    }
    running.reset(); // its report never ended
    for (int i = 0; i < 35; ++i) {
        std::string old = folder / fmt::format("PlaytestReports/report_{}.json", i);
        WriteFile(old, AsBytes(ToJson(Report{.sessionId = std::to_string(i), .endedCleanly = true})));
        std::filesystem::last_write_time(old, std::filesystem::file_time_type::clock::now() -
                                                  std::chrono::hours(40 - i));
    }
    Game third(folder, nullptr);
    CHECK(ReportFiles::Current().List().size() == 30);
    CHECK(!FileExists(folder / "PlaytestReports/report_5.json"));
    CHECK(FileExists(folder / "PlaytestReports/report_6.json"));
    CHECK(FromJson<Report>(ReadTextFile(path)).endReason == "crash");
}
