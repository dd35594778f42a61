/*
 * Carries messages between programs on one machine over Unix sockets that don't block. Connect
 * sends a Hello with the own user's number, Accept on the listening side answers it, and then both
 * sides are connected. Write adds a frame to a link's out buffer and Flush sends what the socket
 * takes; Pull collects bytes in the in buffer and hands whole frames to Take. Nothing runs in the
 * background, so Update has to be called regularly. A link that has ended stays, with its unread
 * messages, until Close removes it.
 */
#include "engine/services/SharedLinks.h"

#include <cerrno>
#include <cstring>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

// Send and Pull both refuse this size, so the largest message has 16,777,215 bytes. A damaged size
// can't make Pull wait for gigabytes.
static constexpr size_t LargestFrame = 1 << 24;

static std::span<const uint8_t> AsBytes(const auto& value) {
    return {reinterpret_cast<const uint8_t*>(&value), sizeof value};
}

void SharedLinks::CloseAll() {
    StopListening();
    while (!_links.empty()) Close(_links.begin()->first, 0, "");
    for (int socket : std::exchange(_silent, {})) close(socket);
}

void SharedLinks::Silence() {
    for (auto& [number, link] : _links) link.isSilenced = true;
}

std::string SharedLinks::PathOf(uint64_t user) const { return _sockets + std::to_string(user); }

static sockaddr_un AddressOf(const std::string& path) {
    sockaddr_un address{.sun_family = AF_UNIX};
    // copy writes no end mark. The zeros from the initializer provide it, as at least the last
    // byte stays untouched.
    path.copy(address.sun_path, sizeof address.sun_path - 1);
    return address;
}

bool SharedLinks::Listen(const LinkOptions& options) {
    StopListening();
    sockaddr_un address = AddressOf(PathOf(user));
    _listener = socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    _listenOptions = options;
    unlink(address.sun_path); // left by a program that crashed
    bool listens = bind(_listener, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0 &&
                   listen(_listener, 64) == 0;
    if (!listens) StopListening();
    return listens;
}

void SharedLinks::StopListening() {
    if (_listener < 0) return;
    close(_listener);
    // The path is made from user again, so user mustn't change while listening.
    unlink(PathOf(user).c_str());
    _listener = -1;
}

SharedLinks::Link* SharedLinks::Find(uint32_t link) {
    auto found = _links.find(link);
    return found == _links.end() ? nullptr : &found->second;
}

uint32_t SharedLinks::Add(int socket, const LinkOptions& options) {
    Link& link = _links[++_lastLink];
    link.socket = socket;
    link.options = options;
    return _lastLink;
}

uint32_t SharedLinks::Connect(uint64_t other, const LinkOptions& options) {
    sockaddr_un address = AddressOf(PathOf(other));
    uint32_t number = Add(socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0), options);
    Link& link = _links[number];
    link.user = other;
    link.state = LinkState::Connecting;
    // A local connect succeeds or fails at once, and the Hello can be sent before the other side
    // takes the socket. A failure still gives a number: the next Update reports it as broken.
    if (connect(link.socket, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0)
        link.Write(Hello, AsBytes(user));
    else
        link.End(LinkState::Broken, 0, "nobody listens there");
    return number;
}

PlatformResult SharedLinks::Accept(uint32_t number) {
    Link* link = Find(number);
    if (!link || link->state != LinkState::Connecting) return PlatformResult::InvalidParameter;
    link->Write(Accepted, {});
    link->state = LinkState::Connected;
    return PlatformResult::Ok;
}

void SharedLinks::Close(uint32_t number, int reason, const std::string& text) {
    Link* link = Find(number);
    if (!link) return;
    // Only an open link says goodbye: reason 1 with "bye" becomes 7 bytes of contents. What the
    // socket doesn't take right away is lost with the link.
    if (link->IsOpen()) {
        std::vector<uint8_t> contents(sizeof reason + text.size());
        std::memcpy(contents.data(), &reason, sizeof reason);
        std::memcpy(contents.data() + sizeof reason, text.data(), text.size());
        link->Write(Closed, contents);
    }
    if (link->isSilenced)
        _silent.push_back(link->socket); // so that the other side doesn't see it close either
    else if (link->socket >= 0)
        close(link->socket);
    _links.erase(number);
}

PlatformResult SharedLinks::Send(uint32_t number, std::span<const uint8_t> message) {
    Link* link = Find(number);
    if (!link || !link->IsOpen()) return PlatformResult::NoConnection;
    if (message.size() >= LargestFrame) return PlatformResult::InvalidParameter;
    link->Flush();
    // An empty buffer takes a message of any permitted size, otherwise one above sendBufferBytes
    // could never go. With a limit of 100 and 80 bytes waiting, 30 more are refused.
    bool fits =
        link->out.empty() || link->out.size() + message.size() <= size_t(link->options.sendBufferBytes);
    if (!fits) return PlatformResult::LimitExceeded;
    link->Write(Message, message);
    return PlatformResult::Ok;
}

std::vector<std::vector<uint8_t>> SharedLinks::Receive(uint32_t number, int atMost) {
    std::vector<std::vector<uint8_t>> received;
    Link* link = Find(number);
    if (!link) return received;
    link->Pull();
    while (!link->messages.empty() && int(received.size()) < atMost) {
        received.push_back(std::move(link->messages.front()));
        link->messages.pop_front();
    }
    return received;
}

void SharedLinks::Flush(uint32_t number) {
    if (Link* link = Find(number)) link->Flush();
}

std::vector<LinkChange> SharedLinks::Update() {
    for (int socket; _listener >= 0 &&
                     (socket = accept4(_listener, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC)) >= 0;)
        Add(socket, _listenOptions);

    std::vector<LinkChange> changes;
    for (auto& [number, link] : _links) {
        // Pull comes before KeepAlive, so after a long pause the bytes that have been waiting
        // count as heard before the timeout is judged.
        link.Flush();
        link.Pull();
        link.KeepAlive();
        // Only the latest state counts. A link that opens and ends between two calls is reported
        // once, as ended; one without a Hello yet isn't reported while it's open.
        if (link.state == link.told) continue;
        link.told = link.state;
        changes.push_back({number, link.user, link.state, link.endReason, link.endText});
    }
    return changes;
}

// One connection

void SharedLinks::Link::End(LinkState how, int reason, std::string text) {
    // The first end stays. When a Closed frame with reason 1 and the end of the socket arrive
    // together, the reason isn't overwritten by 0.
    if (!IsOpen()) return;
    state = how;
    endReason = reason;
    endText = std::move(text);
}

void SharedLinks::Link::KeepAlive() {
    auto now = Clock::now();
    auto hasPassed = [now](Clock::time_point since, int milliseconds) {
        return now - since > std::chrono::milliseconds(milliseconds);
    };
    if (state != LinkState::Connected) {
        if (hasPassed(start, options.initialTimeout)) End(LinkState::Broken, 0, "no answer");
        return;
    }
    // Four intervals or more fit in the timeout: 30,000 ms gives a sign each second, 2,000 ms one
    // every 500. Other frames count as signs too.
    int often = std::min(1000, options.connectedTimeout / 4);
    if (hasPassed(spoke, often)) Write(StillHere, {});
    if (hasPassed(heard, options.connectedTimeout)) End(LinkState::Broken, 0, "the other side is silent");
}

void SharedLinks::Link::Write(Kind kind, std::span<const uint8_t> contents) {
    auto size = uint32_t(contents.size());
    auto bytes = AsBytes(size);
    out.insert(out.end(), bytes.begin(), bytes.end());
    out.push_back(kind);
    out.insert(out.end(), contents.begin(), contents.end());
    spoke = Clock::now();
    Flush();
}

void SharedLinks::Link::Flush() {
    size_t sent = 0;
    while (IsOpen() && !isSilenced && sent < out.size()) {
        // MSG_NOSIGNAL, because writing to a closed socket would otherwise end the program with
        // SIGPIPE. A frame may be sent in part; its rest stays in out.
        ssize_t count = send(socket, out.data() + sent, out.size() - sent, MSG_NOSIGNAL);
        if (count <= 0) break; // full; a broken connection shows up when reading
        sent += size_t(count);
    }
    out.erase(out.begin(), out.begin() + ptrdiff_t(sent));
}

void SharedLinks::Link::Pull() {
    // Remembered until the frames are read, since a Closed frame may be among the last bytes and
    // gives the real reason.
    bool ended = false;
    while (IsOpen() && !isSilenced) {
        uint8_t buffer[65536];
        ssize_t count = recv(socket, buffer, sizeof buffer, 0);
        ended = count == 0 || (count < 0 && errno != EAGAIN && errno != EINTR);
        if (count <= 0) break;
        heard = Clock::now();
        in.insert(in.end(), buffer, buffer + count);
    }

    size_t at = 0;
    constexpr size_t head = 5;
    while (in.size() - at >= head) {
        uint32_t size;
        std::memcpy(&size, &in[at], sizeof size);
        if (size >= LargestFrame) return End(LinkState::Broken, 0, "a frame is too large");
        // The rest of this frame hasn't come yet. With 20 bytes in and a first frame of 8 bytes of
        // contents, 13 are used up and the next frame's first 7 stay for the next call.
        if (in.size() - at - head < size) break;
        Take(Kind(in[at + 4]), std::span(in).subspan(at + head, size));
        at += head + size;
    }
    in.erase(in.begin(), in.begin() + ptrdiff_t(at));
    if (ended) End(LinkState::ClosedByPeer, 0, "the other side has gone");
}

void SharedLinks::Link::Take(Kind kind, std::span<const uint8_t> contents) {
    int reason = 0;
    switch (kind) {
    case Hello:
        // Only a link that came from the listener starts in None, so a second Hello, or one sent
        // to the side that connected, changes nothing.
        if (state != LinkState::None || contents.size() != sizeof user) return;
        std::memcpy(&user, contents.data(), sizeof user);
        state = LinkState::Connecting;
        return;
    case Accepted:
        if (state == LinkState::Connecting) state = LinkState::Connected;
        return;
    case Message: messages.emplace_back(contents.begin(), contents.end()); return;
    case Closed:
        if (contents.size() < sizeof reason) return;
        std::memcpy(&reason, contents.data(), sizeof reason);
        contents = contents.subspan(sizeof reason);
        return End(LinkState::ClosedByPeer, reason, std::string(contents.begin(), contents.end()));
    case StillHere: return;
    }
}
