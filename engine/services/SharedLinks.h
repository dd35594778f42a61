// SharedPlatform's connections: sockets in its folder, one for each user who listens.
//
// On a socket, each frame is its size (4 bytes), its kind (1 byte) and its contents. A side with nothing to
// say still sends a sign of life now and then: a link whose other side stays silent ends.
#pragma once

#include "engine/services/PlayersPlatform.h"

#include <chrono>
#include <deque>
#include <map>

class SharedLinks {
public:
    // Links of different kinds are separate.
    explicit SharedLinks(const std::string& folder, const char* kind = "links")
        : _sockets(folder + "/" + kind + "-") {}
    ~SharedLinks() { CloseAll(); }

    uint64_t user = 0; // whoever connects here

    bool Listen(const LinkOptions& options);
    void StopListening();
    uint32_t Connect(uint64_t user, const LinkOptions& options);
    PlatformResult Accept(uint32_t link);
    void Close(uint32_t link, int reason, const std::string& text);
    PlatformResult Send(uint32_t link, std::span<const uint8_t> message);
    std::vector<std::vector<uint8_t>> Receive(uint32_t link, int atMost);
    void Flush(uint32_t link);
    void CloseAll(); // and stop listening
    void Silence();  // the existing links, for ever

    std::vector<LinkChange> Update(); // returns what has changed since the last call

private:
    enum Kind : uint8_t { Hello, Accepted, Message, Closed, StillHere };
    using Clock = std::chrono::steady_clock;
    struct Link {
        int socket = -1;
        uint64_t user = 0;
        LinkOptions options;
        LinkState state = LinkState::None, told = LinkState::None;
        int endReason = 0;
        std::string endText;
        Clock::time_point start = Clock::now(), heard = start, spoke = start;
        bool isSilenced = false;
        std::vector<uint8_t> in, out;
        std::deque<std::vector<uint8_t>> messages;

        bool IsOpen() const { return state != LinkState::ClosedByPeer && state != LinkState::Broken; }
        void End(LinkState how, int reason, std::string text);
        void KeepAlive();
        void Write(Kind kind, std::span<const uint8_t> contents);
        void Flush();
        void Pull();
        void Take(Kind kind, std::span<const uint8_t> contents);
    };

    std::string PathOf(uint64_t user) const;
    Link* Find(uint32_t link);
    uint32_t Add(int socket, const LinkOptions& options);

    const std::string _sockets; // how their names start
    int _listener = -1;
    LinkOptions _listenOptions;
    std::map<uint32_t, Link> _links;
    std::vector<int> _silent; // sockets of silenced links that were closed on this side
    uint32_t _lastLink = 0;
};
