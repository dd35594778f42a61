#include "engine/base/Lifeline.h"

#include "engine/base/CrashNote.h"
#include "engine/testing/OwnProcess.h"
#include "engine/testing/TemporaryFolder.h"

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <doctest/doctest.h>
#include <fstream>
#include <sstream>
#include <thread>

namespace {

enum Outcome { LivedOn = 40, CameBack = 41 };

[[gnu::noinline]] void HatchForEver() {
    for (volatile unsigned eggs = 0;; eggs = eggs + 1) {
    }
}

// With no stack left to list the functions from.
void CrashOutOfTheNest() { asm volatile("xor %rsp, %rsp; xor %rbp, %rbp; ud2"); }

void Play(double seconds) { // an honest game
    for (int frame = 0; frame < seconds / 0.05; ++frame) {
        Lifeline::Hold();
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
}
}

// Both run in processes of their own.
TEST_CASE("(a program in another's world)" * doctest::skip()) {
    std::string_view way = std::getenv("CRASH_BY");
    Lifeline::longestHold = way == "an egg that grows in one frame" ? 60 : 1;
    Lifeline::mostMemory = 100 << 20;
    LeaveCrashNote(std::getenv("CRASH_NOTE"));
    Lifeline::Prepare({"--no-skip", "--test-case=(a program that came back)"});
    std::string egg;
    Play(way == "an honest game" ? 1.5 : 0.1);
    if (way == "a fault at home") Lifeline::LetGo();
    if (way == "a broken stack") CrashOutOfTheNest();
    if (way.starts_with("a fault")) std::raise(SIGSEGV);
    if (way == "an endless frame") HatchForEver();
    if (way == "an egg that grows in one frame")
        for (;; std::this_thread::sleep_for(std::chrono::milliseconds(1))) egg.append(1 << 20, 'x');
    std::_Exit(LivedOn);
}
TEST_CASE("(a program that came back)" * doctest::skip()) {
    sigset_t blocked;
    pthread_sigmask(SIG_BLOCK, nullptr, &blocked);
    std::_Exit(sigismember(&blocked, SIGSEGV) ? LivedOn : CameBack);
}

TEST_CASE("joining a world that is too much for the program brings the player back, and a note says why") {
    TemporaryFolder folder("lifeline");
    struct {
        std::string way;
        int exit; // or the signal that ended it, negated
        std::string tells;
    } cases[] = {
        {"an honest game", LivedOn, ""},
        {"a fault", CameBack, "a segmentation fault"},
        {"a fault at home", -SIGSEGV, "a segmentation fault"},
        {"a broken stack", CameBack, "an illegal instruction"},
        {"an endless frame", CameBack, "held up the game\n  0 (anonymous namespace)::HatchForEver"},
        {"an egg that grows in one frame", CameBack, "since another player's world filled the memory"},
    };
    for (const auto& [way, exit, tells] : cases) {
        INFO(way);
        std::string note = folder / way;
        CHECK(RunInOwnProcess("(a program in another's world)",
                              fmt::format("CRASH_BY='{}' CRASH_NOTE='{}'", way, note),
                              note + ".out") == exit);
        std::ostringstream text;
        text << std::ifstream(note).rdbuf();
        CHECK_MESSAGE(text.str().find(tells) != std::string::npos, tells << " in\n" << text.str());
    }
}
