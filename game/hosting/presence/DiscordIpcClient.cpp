/*
 * Keeps a background thread talking to Discord's local socket, while callers just leave the newest
 * activity in Talk and wake the thread. Run connects, shakes hands and then sends commands one at
 * a time, reading the answer to each before the next. A failed read or a Close frame is thrown as
 * an exception up to Run, which drops the socket and starts over after a pause. Once told to stop,
 * a connected thread first clears the activity and sends Close.
 */
#include "game/hosting/presence/DiscordIpcClient.h"

#include "engine/base/Log.h"
#include "engine/services/LocalSocket.h"

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <thread>
#include <unistd.h>

namespace {
// The values go on the wire, from Handshake = 0 to Pong = 4, so the order must stay.
enum Kind : int32_t { Handshake, Frame, Close, Ping, Pong };

std::string SocketFolder() {
    for (const char* name : {"XDG_RUNTIME_DIR", "TMPDIR", "TMP", "TEMP"})
        if (const char* folder = std::getenv(name); folder && *folder) return folder;
    return "/tmp";
}
}

// The thread's work, and what it shares with the code that sets activities.
class DiscordIpcClient::Talk {
public:
    Talk(std::string applicationId, Pace pace) : _applicationId(std::move(applicationId)), _pace(pace) {}

    void Tell(std::optional<Json> activity);
    void Stop();
    void Run();

private:
    using Clock = std::chrono::steady_clock;

    bool Connect();
    bool Open(int number);
    void TellActivities();
    void Send(const std::optional<Json>& activity);
    struct Message {
        int32_t kind;
        std::string payload;
    };
    Message Read();
    void ReadExactly(std::span<char> to);
    void Write(Kind kind, const std::string& payload);

    const std::string _applicationId, _folder = SocketFolder();
    const Pace _pace;
    std::atomic<bool> _stopping = false;
    WakeSignal _wake;

    std::mutex _lock; // for the next two
    std::optional<Json> _pending;
    // Kept apart from _pending, because an empty _pending is also a request: to show nothing.
    bool _hasPending = false;

    // Only used by the thread.
    std::optional<LocalSocket> _socket;
    std::optional<Json> _lastSent;
    int _nonce = 0;
};

// The thread holds its own pointer to Talk, so Talk stays alive if the thread outlasts the
// destructor's wait, for example while blocked in a read.
DiscordIpcClient::DiscordIpcClient(std::string applicationId, Pace pace)
    : _talk(std::make_shared<Talk>(std::move(applicationId), pace)),
      _thread("Discord IPC", [talk = _talk] { talk->Run(); }) {}

DiscordIpcClient::~DiscordIpcClient() {
    _talk->Stop();
    _thread.Wait(1);
}

void DiscordIpcClient::SetActivity(std::optional<Json> activity) { _talk->Tell(std::move(activity)); }

void DiscordIpcClient::Talk::Tell(std::optional<Json> activity) {
    {
        std::lock_guard guard(_lock);
        _pending = std::move(activity);
        _hasPending = true;
    }
    _wake.Set();
}

void DiscordIpcClient::Talk::Stop() {
    _stopping = true;
    _wake.Set();
}

void DiscordIpcClient::Talk::Run() {
    while (!_stopping) {
        bool isLost = false;
        try {
            if (Connect())
                TellActivities();
            else if (!_stopping)
                _wake.Wait(_pace.retry);
        } catch (const std::exception& error) {
            // An error while stopping needs neither a log line nor a pause.
            isLost = !_stopping;
            if (isLost) LogInfo("[Discord] Connection lost ({}), retrying", error.what());
        }
        _socket.reset();
        if (isLost) _wake.Wait(_pace.retry);
    }
}

// Several clients can be running, each with its own number.
bool DiscordIpcClient::Talk::Connect() {
    for (int number = 0; number < 10 && !_stopping; ++number) {
        if (!Open(number)) continue;
        Json hello = Json::Object();
        hello.Set("v", 1);
        hello.Set("client_id", _applicationId);
        Write(Handshake, hello.Dump());
        Message answer = Read();
        if (answer.kind == Close) {
            LogError("[Discord] Handshake refused: {}", answer.payload);
            return false;
        }
        LogInfo("[Discord] Connected on discord-ipc-{}", number);
        return true;
    }
    return false;
}

// Tries the plain folder first, then the subfolders used by the Flatpak and Snap packages.
bool DiscordIpcClient::Talk::Open(int number) {
    std::string name = fmt::format("discord-ipc-{}", number);
    for (const char* sandbox : {"", "app/com.discordapp.Discord/", "snap.discord/"}) {
        std::string path = _folder + "/" + sandbox + name;
        std::error_code error;
        if (!std::filesystem::exists(path, error)) continue;
        _socket = LocalSocket::Connect(path);
        if (_socket) return true;
    }
    return false;
}

void DiscordIpcClient::Talk::TellActivities() {
    {
        std::lock_guard guard(_lock);
        // After a reconnect the last activity is queued again, unless a newer one is waiting.
        if (!_hasPending && _lastSent) _pending = _lastSent, _hasPending = true;
    }
    Clock::time_point mayTell = Clock::now();
    for (;;) {
        _wake.Wait(1);
        // Short sleeps, so a stop is noticed within about a tenth of a second rather than after
        // the whole gap.
        while (!_stopping && Clock::now() < mayTell)
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        if (_stopping) break;
        std::optional<Json> activity;
        {
            std::lock_guard guard(_lock);
            // Just the newest activity is kept, so several set during the gap lead to one command.
            if (!std::exchange(_hasPending, false)) continue;
            activity = std::move(_pending);
        }
        _lastSent = activity; // resent if the connection breaks before the answer
        Send(activity);
        // Counted from the answer, since Send returns only then: 4 seconds become 4000
        // milliseconds.
        mayTell = Clock::now() + std::chrono::milliseconds(int64_t(_pace.betweenSends * 1000));
    }
    Send({});
    Write(Close, "{}");
}

void DiscordIpcClient::Talk::Send(const std::optional<Json>& activity) {
    Json arguments = Json::Object(), command = Json::Object();
    arguments.Set("pid", int(getpid()));
    if (activity) arguments.Set("activity", *activity);
    command.Set("cmd", "SET_ACTIVITY");
    command.Set("args", std::move(arguments));
    command.Set("nonce", std::to_string(++_nonce));
    Write(Frame, command.Dump());

    Message answer = Read();
    // Pings may come before the answer and are returned with the same payload.
    for (; answer.kind == Ping; answer = Read()) Write(Pong, answer.payload);
    if (answer.kind == Close) throw std::runtime_error("Discord closed the pipe: " + answer.payload);
    Json told = answer.payload.empty() ? Json::Object() : Json::Parse(answer.payload, "Discord");
    const Json& event = told["evt"];
    // A rejected activity is logged and not retried on this connection, which stays up.
    if (event.IsText() && event.AsText() == "ERROR")
        LogError("[Discord] SET_ACTIVITY rejected: {}", told["data"].Dump());
}

DiscordIpcClient::Talk::Message DiscordIpcClient::Talk::Read() {
    struct {
        int32_t kind;
        uint32_t size;
    } head;
    ReadExactly({reinterpret_cast<char*>(&head), sizeof head});
    constexpr uint32_t largest = 1 << 20;
    // Checked before the string is allocated. The limit is 1048576 bytes, and a negative size
    // reads as a huge unsigned one and fails too.
    if (head.size > largest) throw std::runtime_error(fmt::format("Bad frame length {}", head.size));
    Message message{head.kind, std::string(head.size, ' ')};
    ReadExactly(message.payload);
    return message;
}

void DiscordIpcClient::Talk::ReadExactly(std::span<char> to) {
    while (!to.empty()) {
        // A stream may deliver a frame in pieces, so the rest is asked for until the span is full.
        // For an empty payload nothing is read at all.
        size_t count = _socket->Read(to);
        if (count == 0) throw std::runtime_error("Pipe closed");
        to = to.subspan(count);
    }
}

void DiscordIpcClient::Talk::Write(Kind kind, const std::string& payload) {
    int32_t head[] = {kind, int32_t(payload.size())};
    // Header and payload leave in one write; Close with "{}" gives 8 + 2 = 10 bytes.
    _socket->Write(std::string(reinterpret_cast<const char*>(head), sizeof head) + payload);
}
