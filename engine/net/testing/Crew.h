// A host and its clients in one process, for tests: a whole session on a virtual clock, with the delays and
// losses of real lines, and with the same result in every run.
//
//     Crew crew(1);                                       // a host alone
//     auto& late = crew.Join({.delay = 0.08, .loss = 0.05});
//     crew.RunUntil([&] { return late.InWorld(); }, 30);
//     crew.Host().Do([&] { door->isOpen = true; });       // that peer's game code
//
// Each peer's frames can run on a thread of their own; data is exchanged between frames, when none are
// running. Tests of the game derive their members from CrewMember and write Crew<Player>.
#pragma once

#include "engine/base/Log.h"
#include "engine/net/NetworkManager.h"
#include "engine/objects/Peer.h"
#include "engine/transport/MemoryNetwork.h"

#include <concepts>
#include <memory>
#include <source_location>
#include <string>
#include <vector>

class CrewMember {
public:
    struct Options {
        std::string name;
        std::string content = "content";
        uint32_t seed = 1;
        MemoryNetwork* network = nullptr;
        Link link = {};
        std::string host = {}; // the computer of a member that has left; empty: a new one
        bool realTime = false;
    };

    // Where the hosts of later crews keep their files, and where later clients keep theirs; empty: nowhere.
    static inline std::string hostFolder, clientFolder;

    explicit CrewMember(const Options& options);
    virtual ~CrewMember();
    CrewMember(const CrewMember&) = delete;

    Peer peer;
    MemoryTransport transport;
    std::vector<std::string> log; // warnings and errors, as "warning: …"
    int slowness = 1;             // its machine only manages every second frame, every third…

    // Runs this peer's game code and returns its result. Errors are passed on to the caller.
    template <class Function>
    std::invoke_result_t<Function&> Do(Function&& function) {
        using Result = std::invoke_result_t<Function&>;
        if constexpr (std::is_void_v<Result>) {
            RunCode([&] { function(); });
        } else if constexpr (std::is_reference_v<Result>) {
            return *Do([&] { return &function(); });
        } else {
            std::optional<Result> result;
            RunCode([&] { result.emplace(function()); });
            return std::move(*result);
        }
    }

    virtual bool InWorld();                       // the client side has the world's objects
    virtual bool HasWorld() { return InWorld(); } // and everything that is made from them in the background
    bool Logged(std::string_view text) const;     // in a warning or an error
    void Frame(double seconds);

    // Creates the peer's NetworkManager. The standard one gives every client a copy of the template
    // "Prefabs/Player" as its player object, if there is such a template.
    virtual void MakeManager();

    LogListener Listen(); // puts what this thread logs into `log`

private:
    int _skipped = 0;
    void RunCode(const std::function<void()>& function);
};

class CrewBase {
public:
    virtual ~CrewBase();

    double frameSeconds = 0.02;
    bool alwaysThreads = false; // otherwise only for frames that are worth it
    double Now() const { return _now; }

    void Frame(); // one for every member, then the exchange
    void Run(double seconds);
    // Throws if it doesn't come true within `seconds`.
    void RunUntil(const std::function<bool()>& condition, double seconds,
                  std::source_location caller = std::source_location::current());
    void AwaitWorlds(); // until everybody has one

protected:
    CrewBase(std::string content, uint32_t seed);
    CrewMember::Options NextOptions(const Link& link, const std::string& host = "");
    void Add(std::unique_ptr<CrewMember> member);
    void Remove(CrewMember& member, bool crashes);

    std::vector<std::unique_ptr<CrewMember>> _members;

private:
    std::string _content;
    uint32_t _seed;
    MemoryNetwork _network;
    double _now = 0;
    int _count = 0;
    bool _busy = false;

    class Threads;
    std::unique_ptr<Threads> _threads;
};

template <std::derived_from<CrewMember> Member = CrewMember>
class Crew : public CrewBase {
public:
    // The host and its clients, `peers` in total, all in the world.
    explicit Crew(int peers = 1, std::string content = "content", uint32_t seed = 1)
        : CrewBase(std::move(content), seed) {
        Add(std::make_unique<Member>(NextOptions({})));
        RunUntil([&] { return Host().InWorld(); }, 30);
        for (int i = 1; i < peers; ++i) Join();
        RunUntil(
            [&] {
                for (auto& member : _members)
                    if (!member->InWorld()) return false;
                return true;
            },
            60);
    }

    Member& Host() { return (*this)[0]; }
    Member& operator[](size_t i) { return static_cast<Member&>(*_members[i]); } // 0 is the host
    size_t Size() const { return _members.size(); }

    // Another client starts to connect; with the host of a member that has left, from that member's computer.
    Member& Join(const Link& link = {}, const std::string& host = "") {
        Add(std::make_unique<Member>(NextOptions(link, host)));
        return (*this)[_members.size() - 1];
    }
    void Leave(Member& member) { Remove(member, false); }
    // The member's program crashes, and the others have to find out for themselves.
    void Drop(Member& member) { Remove(member, true); }
};
