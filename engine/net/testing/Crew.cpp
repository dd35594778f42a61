/*
 * Runs a host and its clients in one process, each as a CrewMember with a peer, a transport and a
 * log of its own. CrewBase adds members, the host first, and steps them together: each frame calls
 * every member's Frame, moves the crew's clock on and then lets the shared network exchange
 * messages. Code for a member goes through RunCode, which enters its peer first. Run and RunUntil
 * count seconds by the crew's clock, not by real time.
 */
#include "engine/net/testing/Crew.h"

#include "engine/base/Log.h"
#include "engine/jobs/BackgroundThread.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

#include <chrono>
#include <thread>

namespace {

class CrewManager : public NetworkManager {
    COMPONENT(CrewManager, NetworkManager);

protected:
    void OnServerReady(Connection& client) override {
        // A client that already has a player, or a crew without a player prefab, takes the usual
        // path.
        if (client.Player() || !playerTemplate) return Super::OnServerReady(client);
        NetworkServer::AddPlayer(client, Instantiate(*playerTemplate));
    }
};
COMPONENT_CLASS(CrewManager) {}
}

CrewMember::CrewMember(const Options& options)
    : peer({.name = options.name,
            .contentFolder = options.content,
            .dataFolder = options.name == "host" ? hostFolder : clientFolder,
            .seed = options.seed,
            .realTime = options.realTime}),
      transport(
          *options.network, [this] { return Do([] { return Time::Unscaled(); }); }, options.link,
          options.host) {}

// The manager holds a pointer to transport, so it must go before the fields do. The listener still
// catches what is logged on the way.
CrewMember::~CrewMember() {
    LogListener listener = Listen();
    Peer::Scope scope(peer);
    if (NetworkManager* manager = NetworkManager::InstanceOrNone()) DestroyNow(manager->gameObject);
}

void CrewMember::MakeManager() {
    auto& manager = GameObject::Create("NetworkManager").Add<CrewManager>();
    manager.playerTemplate = Assets::LoadTemplate("Prefabs/Player");
}

bool CrewMember::InWorld() {
    Peer::Scope scope(peer);
    return NetworkClient::IsReady();
}

bool CrewMember::Logged(std::string_view text) const {
    return std::any_of(log.begin(), log.end(), [&](auto& line) { return line.find(text) != line.npos; });
}

void CrewMember::RunCode(const std::function<void()>& function) {
    Peer::Scope scope(peer);
    LogListener listener = Listen();
    // An exception is carried out of peer.Run by hand and thrown again below, so that a failed
    // REQUIRE reaches the test.
    std::exception_ptr error;
    peer.Run("test", nullptr, [&] {
        try {
            function();
        } catch (...) {
            error = std::current_exception();
        }
    });
    if (error) std::rethrow_exception(error);
}

LogListener CrewMember::Listen() {
    return LogListener([this](LogLevel level, std::string_view text) {
        if (level == LogLevel::Info) return;
        log.push_back((level == LogLevel::Error ? "error: " : "warning: ") + std::string(text));
    });
}

void CrewMember::Frame(double seconds) {
    // A slow member skips calls and then makes up for them in one long frame. With slowness 3 and
    // 0.02 seconds, two calls do nothing and the third runs 0.06.
    if (++_skipped < slowness) return;
    seconds *= std::exchange(_skipped, 0);
    LogListener listener = Listen();
    peer.Frame(seconds);
}

// One thread for each member except the first, which runs on the caller's.
class CrewBase::Threads {
public:
    // Worker i - 1 serves member i. Returning only after each Wait keeps the network exchange
    // apart from running frames.
    void Run(const std::vector<std::unique_ptr<CrewMember>>& members, double seconds) {
        while (_threads.size() + 1 < members.size()) _threads.push_back(std::make_unique<Worker>());
        for (size_t i = 1; i < members.size(); ++i) _threads[i - 1]->Start(members[i].get(), seconds);
        members[0]->Frame(seconds);
        for (size_t i = 1; i < members.size(); ++i) _threads[i - 1]->Wait();
    }

private:
    // Sleeps while it waits, since other tests need the processor.
    struct Worker {
        CrewMember* member = nullptr; // null: the thread ends
        double seconds = 0;
        WakeSignal begins, isDone;
        // Must stay below the fields it uses: the thread starts as soon as this one is
        // initialized.
        std::thread thread{[this] {
            for (;;) {
                begins.Wait(Long);
                if (!member) return;
                member->Frame(seconds);
                isDone.Set();
            }
        }};

        void Start(CrewMember* next, double length) {
            member = next;
            seconds = length;
            // Comes after member and seconds are in place, as the thread reads them once it wakes.
            begins.Set();
        }
        void Wait() { isDone.Wait(Long); }
        ~Worker() {
            Start(nullptr, 0);
            thread.join();
        }
        static constexpr double Long = 1e8;
    };
    std::vector<std::unique_ptr<Worker>> _threads;
};

CrewBase::CrewBase(std::string content, uint32_t seed)
    : _content(std::move(content)), _seed(seed), _network(seed), _threads(std::make_unique<Threads>()) {}

// Goes from the newest to the oldest, so the host is destroyed last.
CrewBase::~CrewBase() {
    while (!_members.empty()) _members.pop_back();
}

// _count only grows, so a name isn't used again after a member leaves. With seed 5, the host gets
// 5 and "client 1" gets 6.
CrewMember::Options CrewBase::NextOptions(const Link& link, const std::string& host) {
    std::string name = _count == 0 ? "host" : fmt::format("client {}", _count);
    return {name, _content, _seed + uint32_t(_count++), &_network, link, host};
}

void CrewBase::Add(std::unique_ptr<CrewMember> member) {
    CrewMember& added = *_members.emplace_back(std::move(member));
    LogListener listener = added.Listen();
    added.peer.Start();
    added.Do([&] {
        added.MakeManager();
        NetworkManager& manager = NetworkManager::Instance();
        manager.transport = &added.transport;
        // The new member is in the list already, so a size of 1 means that it is the first and
        // becomes the host.
        if (_members.size() == 1)
            manager.StartHost();
        else
            manager.StartClient(_members[0]->transport.Host());
    });
}

void CrewBase::Remove(CrewMember& member, bool crashes) {
    if (crashes) member.transport.Line().loss = 1; // its last words are lost
    // Destroys the member, so the reference is dead from here on. The exchange below comes after
    // it to deal with what was sent while closing.
    std::erase_if(_members, [&](auto& each) { return each.get() == &member; });
    _network.Exchange(_now);
}

void CrewBase::Frame() {
    // Threads only pay off if frames have something to do. The result is the same.
    constexpr auto worthThreads = std::chrono::microseconds(200);
    auto start = std::chrono::steady_clock::now();
    // _busy comes from the frame before. Members meet only in Exchange, after all of them are
    // done, so threads don't change the outcome.
    if ((_busy || alwaysThreads) && _members.size() > 1)
        _threads->Run(_members, frameSeconds);
    else
        for (auto& member : _members) member->Frame(frameSeconds);
    _busy = std::chrono::steady_clock::now() - start > worthThreads;
    _now += frameSeconds;
    _network.Exchange(_now);
}

void CrewBase::Run(double seconds) {
    // Half a frame less keeps rounding from adding one: with frames of 0.02, Run(0.1) stops once
    // 0.09 has passed, after five frames.
    for (double end = _now + seconds - frameSeconds / 2; _now < end;) Frame();
}

void CrewBase::RunUntil(const std::function<bool()>& condition, double seconds, std::source_location caller) {
    // The condition is checked before each frame, so one that already holds costs no frame.
    for (double end = _now + seconds; _now <= end; Frame())
        if (condition()) return;
    std::string story =
        fmt::format("{}:{}: it did not happen within {} seconds", caller.file_name(), caller.line(), seconds);
    // A member's last warning or error often tells why the condition never held, so it goes into
    // the message.
    for (auto& member : _members)
        if (!member->log.empty())
            story += fmt::format("\n{}: {}", member->peer.options.name, member->log.back());
    throw std::runtime_error(story);
}

void CrewBase::AwaitWorlds() {
    auto hasWorld = [](auto& member) { return member->InWorld() && member->HasWorld(); };
    RunUntil([&] { return std::ranges::all_of(_members, hasWorld); }, 90);
}
