#include "engine/base/Lifeline.h"

#include "engine/base/CrashNote.h"
#include "engine/base/Memory.h"

#include <atomic>
#include <chrono>
#include <csignal>
#include <filesystem>
#include <thread>
#include <unistd.h>

using Clock = std::chrono::steady_clock;

namespace {
constexpr std::chrono::milliseconds Tick(100);

std::vector<std::string> s_words; // preceded by the program's own path
std::vector<char*> s_arguments;   // the same, as the system takes them

Clock::time_point s_frameAt;
std::atomic<bool> s_isHeld;
std::atomic<int> s_stuck; // ticks since a frame was quick; none pass while the program or the computer sleeps
std::atomic<size_t> s_memoryBefore;
}

static void Watch(pthread_t holder) {
    auto crash = [&](const char* reason) {
        ExplainCrash(reason);
        pthread_kill(holder, SIGABRT); // so that the note says what it was doing
    };
    for (;; std::this_thread::sleep_for(Tick)) {
        if (!s_isHeld) continue;
        if (++s_stuck * std::chrono::duration<double>(Tick).count() > Lifeline::longestHold)
            return crash("another's world held up the game");
        if (ResidentBytes() > s_memoryBefore + Lifeline::mostMemory)
            return crash("another's world filled the memory");
    }
}

void Lifeline::Prepare(std::vector<std::string> arguments) {
    s_words = std::move(arguments);
    s_words.insert(s_words.begin(), std::filesystem::read_symlink("/proc/self/exe"));
    for (std::string& word : s_words) s_arguments.push_back(word.data());
    s_arguments.push_back(nullptr);
    std::thread(&Watch, pthread_self()).detach();
}

void Lifeline::Hold() {
    constexpr std::chrono::seconds Quick(2); // some desktops draw a hidden window only once a second
    if (s_arguments.empty()) return;
    Clock::time_point now = Clock::now();
    if (now - std::exchange(s_frameAt, now) < Quick || !s_isHeld) s_stuck = 0;
    if (s_isHeld) return;
    s_memoryBefore = ResidentBytes();
    s_isHeld = true;
}

void Lifeline::LetGo() { s_isHeld = false; }

// Crash handlers call this: it must do without the heap and without locks.
void Lifeline::Pull() {
    if (!s_isHeld) return;
    alarm(0);
    sigset_t none;
    sigemptyset(&none);
    pthread_sigmask(SIG_SETMASK, &none, nullptr);
    close_range(3, ~0U, CLOSE_RANGE_CLOEXEC); // windows, connections and locks end with the old program
    execv(s_arguments[0], s_arguments.data());
}
