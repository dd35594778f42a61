// The old-style packets of SharedPlatform, which have links of their own: opened by the first packet, and
// kept for the next. They are all reliable, and wait on the other side until it accepts the sender.
#pragma once

#include "engine/services/SharedLinks.h"

class SharedPackets {
public:
    using Packet = PlayersPlatform::Packet;

    explicit SharedPackets(const std::string& folder) : _links(folder, "packets") {}

    void Start(uint64_t user);
    void Stop();

    bool Send(uint64_t user, std::span<const uint8_t> bytes, int channel);
    std::optional<Packet> Read(int channel);
    bool Accept(uint64_t user); // false if nobody with this id has sent any
    void Close(uint64_t user);

    struct News {
        std::vector<uint64_t> requests, failures; // users
    };
    News Update();

private:
    struct Session {
        uint64_t user = 0;
        bool isAccepted = false;
    };
    void Take(uint32_t link, const Session& session);

    SharedLinks _links;
    std::map<uint32_t, Session> _sessions; // by link
    std::map<int, std::deque<Packet>> _received;
};
