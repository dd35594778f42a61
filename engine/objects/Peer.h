// A peer is one running copy of the game: scene, clocks, random source, network, files, devices. The program
// has one; a test has a host and its clients in one process, each on a thread of its own if necessary.
//
// Use PeerLocal<T> where other programs would use statics: it holds one T per peer, created on first use.
// Peers share immutable assets and nothing else.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

class Component;
template <class... Args>
class Event;
class Preferences;
class Random;

class Peer {
public:
    struct Options {
        std::string name = "game"; // precedes the log lines in tests with several peers
        std::string contentFolder = "content";
        std::string dataFolder;             // for saves, settings and preferences; empty: nothing is kept
        uint32_t seed = 1;                  // for the unseeded random source
        bool headless = true;               // no window, no sound card
        std::vector<std::string> arguments; // start switches, such as "+connect_lobby"
        // Frames follow the wall clock, and background work answers when it is done. Otherwise frames are
        // steps of a virtual clock, and background work answers in the next one, so that each run has the
        // same result.
        bool realTime = false;
    };

    explicit Peer(Options options);
    ~Peer();
    Peer(const Peer&) = delete;

    const Options options;

    // For things that needn't be the same on other peers. World code seeds its own generators.
    Random& GetRandom() { return *_random; }
    Preferences& GetPreferences() { return *_preferences; }

    // The peer whose code is running on this thread. There always is one while game code runs.
    static Peer& Current();
    static Peer* CurrentOrNone();

    // Makes a peer this thread's current one until the end of the scope.
    class Scope {
    public:
        explicit Scope(Peer& peer);
        ~Scope();
        Scope(const Scope&) = delete;

    private:
        Peer* _outer;
    };

    // Runs the start-up steps in order, see StartUp.
    void Start();

    // One frame that lasts `seconds` of real time. See FrameOrder.h for what happens in it.
    void Frame(double seconds);

    // Listeners are asked before the peer quits; if one sets the answer to false, it keeps running. The next
    // request asks again.
    static Event<bool&>& QuitAsked();
    static Event<>& Quits(); // the peer will quit after this frame: the last chance to save something
    bool RequestQuit();      // true if the peer will quit
    bool IsQuitting() const { return _quitting; }

    // Runs game code for the engine: a hook, handler, routine step or callback. An error is logged with the
    // code's name and goes no further. When the outermost piece of game code has returned, the queues waiting
    // for that are emptied, see AfterGameCode. Returns whether the code succeeded.
    template <class Function>
    bool Run(const char* what, const Component* who, Function&& function) {
        ++_depth;
        bool well = true;
        try {
            function();
        } catch (...) {
            well = false;
            ReportError(what, who);
        }
        if (--_depth == 0 && _waiting) EmptyQueues();
        return well;
    }

    // `empty` runs once, as soon as the current game code has returned to the engine, before any other game
    // code; at once if none is running.
    void AfterGameCode(std::function<void()> empty);

    // The value that a PeerLocal's `slot` holds for this peer.
    struct Slot {
        void* (*make)();
        void (*destroy)(void*);
    };
    static size_t AddSlot(Slot slot);
    void* Local(size_t slot) {
        return slot < _locals.size() && _locals[slot] ? _locals[slot] : MakeLocal(slot);
    }

private:
    void* MakeLocal(size_t slot);
    void ReportError(const char* what, const Component* who);
    void EmptyQueues();

    std::unique_ptr<Random> _random;
    std::unique_ptr<Preferences> _preferences;
    std::vector<void*> _locals;
    std::vector<size_t> _localOrder; // in order of creation; destroyed in reverse
    std::vector<std::function<void()>> _queues;
    int _depth = 0;
    bool _waiting = false;
    bool _quitting = false;
};

inline Random& Dice() { return Peer::Current().GetRandom(); }

template <class T>
class PeerLocal {
public:
    PeerLocal()
        : _slot(Peer::AddSlot(
              {[]() -> void* { return new T(); }, [](void* value) { delete static_cast<T*>(value); }})) {}
    PeerLocal(const PeerLocal&) = delete;

    T& operator*() const { return *static_cast<T*>(Peer::Current().Local(_slot)); }
    T* operator->() const { return &**this; }

private:
    size_t _slot;
};

// Something that every peer does at its start: static StartUp s_reset(StartUp::Reset, &ResetScores);
// Within a stage the order is determined by `order`, then by the functions' names, never by the linker.
class StartUp {
public:
    enum Stage {
        Reset,         // state that outlives scenes gets its initial value
        HiddenObjects, // objects that outlive scenes are created
        FirstScene,    // the first scene is loaded
        AfterScene,
        Count
    };
    StartUp(Stage stage, const char* name, void (*function)(), int order = 0);
};
