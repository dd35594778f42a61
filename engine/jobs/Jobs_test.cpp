#include "engine/jobs/BackgroundThread.h"
#include "engine/jobs/Job.h"
#include "engine/jobs/Kernel.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

#include <chrono>
#include <doctest/doctest.h>
#include <fmt/ranges.h>
#include <thread>

namespace {
class Miner : public Component {
    COMPONENT(Miner, Component);
};
COMPONENT_CLASS(Miner) {}

struct Mine {
    Peer peer;
    Peer::Scope scope{peer};
    Miner& miner = GameObject::Create("miner").Add<Miner>();
    std::string log;

    explicit Mine(Peer::Options options = {}) : peer(std::move(options)) {}
    void Frame() { peer.Frame(0.02); }
};

void Sleep(int milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); }
}

TEST_CASE("a parallel loop runs each index once, even from within another, and reports the first failure") {
    std::vector<std::atomic<int>> visits(64 * 100);
    ParallelFor(64, [&](int i) { ParallelFor(100, [&, i](int j) { ++visits[size_t(i * 100 + j)]; }); });
    CHECK(std::all_of(visits.begin(), visits.end(), [](const auto& count) { return count == 1; }));

    std::atomic<int> done = 0;
    auto failAt7And50 = [&](int i) {
        ++done;
        if (i == 7 || i == 50) throw std::runtime_error(std::to_string(i));
    };
    CHECK_THROWS_WITH(ParallelFor(100, failAt7And50), "7");
    CHECK(done == 100);
}

TEST_CASE("messages that work logs reach whoever waits for it, in a fixed order") {
    std::string log, watched;
    LogListener listener([&](LogLevel, std::string_view text) { log += text; });
    LogWatcher watcher([&](LogLevel, std::string_view text, std::string_view) { watched += text; });
    ParallelFor(5, [](int i) {
        Sleep(i % 2 ? 0 : 5);
        LogInfo("{}a ", i);
        LogInfo("{}b ", i);
    });
    CHECK(log == "0a 0b 1a 1b 2a 2b 3a 3b 4a 4b ");
    Job job([] { LogWarning("done"); });
    Sleep(5);
    CHECK(!log.ends_with("done"));
    job.Wait();
    CHECK(log.ends_with("done"));
    CHECK(watched == log);
}

TEST_CASE("on a virtual clock, work is done in the next frame, however long it takes") {
    Mine mine;
    std::atomic<int> packed = 0;
    Job slow([&] { Sleep(30), packed = 1; });
    Job failing([] { throw std::runtime_error("no space"); });
    Sleep(5);
    CHECK(!failing.IsDone());
    mine.Frame();
    CHECK(slow.IsDone());
    CHECK(packed == 1);
    CHECK(failing.IsDone());
    CHECK(failing.Error() == "no space");
    CHECK_THROWS_WITH(failing.Wait(), "no space");

    // More jobs than workers, each waiting for a job of its own.
    std::vector<Job> jobs;
    for (int i = 0; i < 50; ++i) jobs.emplace_back([&] { Job([&] { ++packed; }).Wait(); });
    for (Job& job : jobs) job.Wait();
    CHECK(packed == 51);
}

TEST_CASE(
    "answers come in a later frame, in the order they were asked for, and never after their owner's end") {
    Mine mine;
    std::vector<int> removed = {1, 2, 3};
    auto& other = GameObject::Create("other").Add<Miner>();
    auto note = [&](std::vector<int>* data) {
        mine.log += data ? fmt::format("{} ", fmt::join(*data, ",")) : "none ";
    };

    RunInBackground(
        mine.miner, [] { return Sleep(20), 5; },
        [&](int* result) { mine.log += fmt::format("job{} ", *result); });
    ReadBack(mine.miner, removed, note);
    removed[0] = 9; // the answer has the data as of the request
    ReadBack(mine.miner, removed, 0, 2, note);
    ReadBack(mine.miner, removed, 2, 2, note); // beyond the end
    ReadBack(other, removed, note);
    ReadBack(mine.miner, removed, [&](auto*) { ReadBack(mine.miner, removed, note); });
    Destroy(other.gameObject);
    CHECK(mine.log == "");
    mine.Frame();
    CHECK(mine.log == "job5 1,2,3 9,2 none ");
    mine.Frame();
    CHECK(mine.log == "job5 1,2,3 9,2 none 9,2,3 ");
}

TEST_CASE("in real time, slow work holds up only later answers to its own owner") {
    Mine mine({.realTime = true});
    auto& other = GameObject::Create("other").Add<Miner>();
    std::atomic<bool> finish = false;
    auto wait = [&] {
        while (!finish) Sleep(1);
        return 1;
    };
    RunInBackground(mine.miner, wait, [&](int*) { mine.log += "slow "; });
    ReadBack(mine.miner, std::vector<int>{1}, [&](auto*) { mine.log += "behind "; });
    ReadBack(other, std::vector<int>{1}, [&](auto*) { mine.log += "other "; });
    mine.Frame();
    CHECK(mine.log == "other ");
    finish = true;
    for (int i = 0; i < 1000 && mine.log == "other "; ++i) Sleep(1), mine.Frame();
    CHECK(mine.log == "other slow behind ");
}

TEST_CASE("a kernel processes each cell of its region once and keeps its parameters") {
    struct Fill {
        std::vector<int>* cells;
        int* filled;
        int value = 0;
        void operator()(Vector3Int at) const {
            (*cells)[size_t(at.x + 20 * (at.y + 30 * at.z))] += value;
            AddTo(*filled, 1);
        }
    };
    std::vector<int> cells(20 * 30 * 40);
    int filled = 0;
    Fill fill{&cells, &filled};
    fill.value = 1;
    RunKernel(fill, {0, 0, 0}, {20, 30, 40});
    RunKernel(fill, {5, 10, 15}, {15, 20, 25});
    RunKernel(fill, {5, 10, 15}, {3, 0, 3});
    CHECK(filled == 20 * 30 * 40 + 15 * 20 * 25);
    CHECK(cells[5 + 20 * (10 + 30 * 14)] == 1);
    CHECK(cells[5 + 20 * (10 + 30 * 15)] == 2);
    CHECK(cells.back() == 2);
}

TEST_CASE("a background thread sleeps until it is woken or its time is up") {
    struct Shared {
        WakeSignal wake, answer;
        std::atomic<bool> stop = false;
    };
    auto shared = std::make_shared<Shared>();
    BackgroundThread thread("Sleeper", [shared] {
        while (!shared->stop)
            if (shared->wake.Wait(60)) shared->answer.Set();
    });
    shared->wake.Set();
    CHECK(shared->answer.Wait(10));
    CHECK(!shared->answer.Wait(0.01));
    CHECK(!thread.IsDone());
    shared->stop = true;
    shared->wake.Set();
    CHECK(thread.Wait(10));

    // This one is still asleep when the program ends, which must not wait for it.
    BackgroundThread("Forgotten", [] { Sleep(3600 * 1000); });
}
