#include "engine/objects/LogNotices.h"

#include "engine/objects/FrameOrder.h"

#include <mutex>

namespace {

// Lines from this peer's thread and from workers, which belong to no peer.
struct Queue {
    Event<const LogNotice&> notices;
    Peer& peer = Peer::Current();
    std::mutex mutex;
    std::vector<LogNotice> waiting;
    LogWatcher watcher{[this](LogLevel level, std::string_view text, std::string_view trace) {
        Peer* current = Peer::CurrentOrNone();
        if (current && current != &peer) return;
        std::lock_guard lock(mutex);
        waiting.push_back({level, std::string(text), std::string(trace)});
    }};
};
PeerLocal<Queue> s_queue;

FrameHook s_tell(FrameStep::Answers, "LogNotices", &TellLogNotices);
}

Event<const LogNotice&>& LogNotices() { return s_queue->notices; }

void TellLogNotices() {
    std::vector<LogNotice> told;
    {
        std::lock_guard lock(s_queue->mutex);
        told.swap(s_queue->waiting);
    }
    for (const LogNotice& notice : told) s_queue->notices.Raise(notice);
}
