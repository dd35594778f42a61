/*
 * Samples where one thread spends its processor time and sums it up by folder. The constructor
 * starts a timer whose signal interrupts that thread, and the handler stores bare stack addresses
 * in a buffer reserved beforehand. Tell stops the timer, and only then looks up files for the
 * addresses. The buffer, the count and the timer are globals, so a second object would take over
 * those of the first.
 */
#include "engine/testing/TimeShares.h"

#include "engine/base/StackTrace.h"
#include "engine/objects/Peer.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <csignal>
#include <ctime>
#include <fmt/core.h>
#include <map>
#include <memory>
#include <unistd.h>

namespace {

// At one look per millisecond of work, 60000 looks last for a minute; later ones are dropped.
constexpr int maxDepth = 48, maxLooks = 60000;
struct Look {
    std::array<void*, maxDepth> places;
    int depth;
};
std::unique_ptr<Look[]> s_looks;
std::atomic<int> s_count;
const Peer* s_peer;
timer_t s_timer;

void OnSignal(int) {
    // Work for another peer on this thread is left out entirely, so it doesn't lower the shares.
    if (Peer::CurrentOrNone() != s_peer || s_count >= maxLooks) return;
    Look& look = s_looks[size_t(s_count++)];
    look.depth = CaptureStack(look.places.data(), maxDepth);
}

// "game/player" for "/work/game/player/Player.cpp"; nothing for tests and for the foundations of all code.
std::string FolderOf(const std::string& file, const char* part) {
    size_t start = file.rfind(part);
    if (start == std::string::npos || file.find("/testing/") != std::string::npos ||
        file.ends_with("_bench.cpp"))
        return "";
    size_t end = file.find('/', start + std::string(part).size());
    // A file directly in the part's folder, such as "/work/game/Main.cpp", has no further slash
    // and gives nothing.
    return end == std::string::npos ? "" : file.substr(start + 1, end - start - 1);
}
}

TimeShares::TimeShares(const Peer& peer) {
    void* place;
    CaptureStack(&place, 1); // loads what it needs
    s_looks = std::make_unique<Look[]>(maxLooks);
    s_count = 0;
    s_peer = &peer;
    struct sigaction action = {};
    action.sa_handler = OnSignal;
    action.sa_flags = SA_RESTART;
    sigaction(SIGPROF, &action, nullptr);
    sigevent event = {};
    // The signal must reach this very thread, as the handler captures the stack of whichever
    // thread it interrupts.
    event.sigev_notify = SIGEV_THREAD_ID;
    event.sigev_signo = SIGPROF;
    event._sigev_un._tid = gettid();
    timer_create(CLOCK_THREAD_CPUTIME_ID, &event, &s_timer);
    itimerspec every = {{0, 1000000}, {0, 1000000}};
    timer_settime(s_timer, 0, &every, nullptr);
}

TimeShares::~TimeShares() {
    timer_delete(s_timer);
    // Comes before the buffer is freed, so that a late signal neither writes to it nor ends the
    // process, which is what SIGPROF does by default.
    signal(SIGPROF, SIG_IGN);
    s_looks.reset();
}

std::string TimeShares::Tell() {
    itimerspec never = {};
    timer_settime(s_timer, 0, &never, nullptr);
    std::vector<void*> places;
    for (int i = 0; i < s_count; ++i)
        places.insert(places.end(), s_looks[size_t(i)].places.begin(),
                      s_looks[size_t(i)].places.begin() + s_looks[size_t(i)].depth);
    // Each distinct address is described once; the order lets the search below find its index.
    std::sort(places.begin(), places.end());
    places.erase(std::unique(places.begin(), places.end()), places.end());
    std::vector<std::vector<CodePlace>> described = DescribePlaces(places);

    std::map<std::string, int> counts;
    for (int i = 0; i < s_count; ++i) {
        const Look& look = s_looks[size_t(i)];
        std::string game, engine;
        // The first game folder ends the search, even after an engine one: physics called by
        // player counts for player.
        for (int k = 0; k < look.depth && game.empty(); ++k) {
            auto place = std::lower_bound(places.begin(), places.end(), look.places[size_t(k)]);
            for (const CodePlace& code : described[size_t(place - places.begin())]) {
                if (game.empty()) game = FolderOf(code.file, "/game/");
                if (engine.empty()) engine = FolderOf(code.file, "/engine/");
            }
        }
        ++counts[!game.empty() ? game : !engine.empty() ? engine : "the rest"];
    }
    std::vector<std::pair<int, std::string>> sorted;
    for (auto& [folder, count] : counts) sorted.emplace_back(count, folder);
    std::sort(sorted.rbegin(), sorted.rend());
    std::string text;
    for (auto& [count, folder] : sorted)
        if (count * 100 >= s_count) // at least one in a hundred
            text += fmt::format("{}{} {} %", text.empty() ? "" : ", ", folder, count * 100 / s_count);
    return text;
}
