#include "engine/net/OwnClientQueue.h"

#include "engine/base/Log.h"
#include "engine/data/Wire.h"
#include "engine/net/Blocks.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/Peer.h"

#include <deque>

namespace {

constexpr int MostAdditions = 1000;

struct Entry {
    Connection::Side to;
    ByteBuffer message;
};

struct Queue {
    std::deque<Entry> entries;
    bool asked = false; // a pass is running, or will be
};
PeerLocal<Queue> s_queue;
}

struct OwnClientFrame {
    static void Continue() {
        if (!s_queue->entries.empty()) OwnClientQueue::Empty();
    }
};
static FrameHook s_continue(FrameStep::Receive, "Network: own client", &OwnClientFrame::Continue, -1);

void OwnClientQueue::Add(Connection::Side to, ByteSpan message) {
    s_queue->entries.push_back({to, ByteBuffer(message.begin(), message.end())});
    if (std::exchange(s_queue->asked, true)) return;
    Peer::Current().AfterGameCode(&Empty);
}

void OwnClientQueue::Clear() { s_queue->entries.clear(); }

// One pass. Anything sent during it joins it, up to a limit: two handlers that answer each other for ever
// must not stop the frame.
void OwnClientQueue::Empty() {
    Queue& queue = *s_queue;
    queue.asked = true;
    for (size_t left = queue.entries.size() + MostAdditions; !queue.entries.empty(); --left) {
        if (left == 0) {
            LogWarning("[OwnClientQueue] handlers keep sending; {} messages wait for the next frame",
                       queue.entries.size());
            return; // the next frame continues, and new ones join the end
        }
        Entry entry = std::move(queue.entries.front());
        queue.entries.pop_front();
        Peer::Current().Run("network", nullptr, [&] {
            if (entry.to == Connection::ToClient)
                NetworkClient::Receive(entry.message);
            else if (Connection* ownClient = NetworkServer::OwnClient())
                NetworkServer::Receive(*ownClient, entry.message);
        });
    }
    queue.asked = false;
}
