#include "engine/base/CrashNote.h"

#include "engine/testing/OwnProcess.h"
#include "engine/testing/TemporaryFolder.h"

#include <csignal>
#include <cstdlib>
#include <doctest/doctest.h>
#include <fstream>
#include <sstream>
#include <thread>

namespace {

[[gnu::noinline]] void BreakAnEgg() { *static_cast<volatile int*>(nullptr) = 1; }

struct Basket {
    [[gnu::noinline]] int CountEggs(const volatile int* eggs) {
        volatile int more[100] = {*eggs};
        return CountEggs(more) + more[0];
    }
    [[gnu::noinline]] void CallNobody() {
        int (*volatile nobody)() = nullptr;
        volatile int answer = nobody();
        (void)answer;
    }
    [[gnu::noinline]] void Drop() { throw std::runtime_error("all eggs in one basket"); }
};

void BreakAnEggOnEachThread() {
    std::thread threads[4];
    for (std::thread& thread : threads) thread = std::thread(&BreakAnEgg);
    for (std::thread& thread : threads) thread.join();
}
}

// Runs in a process of its own, and must not get to its end.
TEST_CASE("(a program that crashes)" * doctest::skip()) {
    LeaveCrashNote(std::getenv("CRASH_NOTE"));
    std::string_view way = std::getenv("CRASH_BY");
    int eggs = 0;
    if (way == "fault") BreakAnEgg();
    if (way == "threads") BreakAnEggOnEachThread();
    if (way == "stack") Basket().CountEggs(&eggs);
    if (way == "error") std::thread([] { Basket().Drop(); }).join();
    if (way == "abort") std::abort();
    if (way == "call") Basket().CallNobody();
}

TEST_CASE("a crashed program leaves a note that says why and where") {
    TemporaryFolder folder("crash");
    struct {
        std::string way;
        int signal;
        std::vector<std::string> tells;
    } cases[] = {
        {"fault",
         SIGSEGV,
         {"Crash!!! a segmentation fault", "address 0x0", "0 (anonymous namespace)::BreakAnEgg"}},
        {"threads", SIGSEGV, {"a segmentation fault", "0 (anonymous namespace)::BreakAnEgg"}},
        {"stack", SIGSEGV, {"a segmentation fault", "Basket::CountEggs"}},
        {"error", SIGABRT, {"an abort", "nobody caught: all eggs in one basket", "Basket::Drop"}},
        {"abort", SIGABRT, {"an abort", " abort +"}},
        {"call", SIGSEGV, {"a segmentation fault", "Basket::CallNobody"}},
    };
    for (const auto& [way, signal, tells] : cases) {
        INFO(way);
        std::string note = folder / way;
        CHECK(RunInOwnProcess("(a program that crashes)",
                              fmt::format("CRASH_BY='{}' CRASH_NOTE='{}'", way, note),
                              note + ".out") == -signal);
        std::ostringstream text;
        text << std::ifstream(note).rdbuf();
        for (const std::string& told : tells)
            CHECK_MESSAGE(text.str().find(told) != std::string::npos, told << " in\n" << text.str());
    }
}
