// How long the crew has been playing this run, on every peer. Only time in which they can play counts, not pauses, nor
// the night after the gas. The run's record keeps it between sessions.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/net/Sync.h"
#include "engine/objects/Singleton.h"

#include <string>

enum class GameEnding : uint8_t;

class SpeedrunTimer : public NetworkComponent, public Singleton<SpeedrunTimer> {
    COMPONENT(SpeedrunTimer, NetworkComponent);

public:
    enum class Verdict : uint8_t {
        None, // not finished yet
        Submitted,
        AlreadyFinished, // the run had already reached an ending
        Unranked,
        Debug
    };

    static std::string Format(double seconds); // "1:02:05.250"

    double Elapsed() const;
    bool Running() const { return _running; }
    bool IsFinal() const { return _verdict != Verdict::None; }
    Verdict Result() const { return _verdict; }

    void ServerFinish(GameEnding ending, bool debugEnding);
    void ServerFlush(); // the session ends, and not a second may be lost

protected:
    void Awake() override;
    void Update() override;

private:
    static bool CanPlay();
    Verdict Judge(bool debugEnding) const;
    void Submit(GameEnding ending) const;
    void Publish(bool running);
    void Persist(bool inBackground);

    // Clients continue counting from the last published value.
    Sync<double> _baseSeconds{this};
    Sync<double> _baseTime{this}; // on the network clock
    Sync<bool> _running{this};
    Sync<Verdict> _verdict{this};

    // On the server
    double _elapsed = 0;
    std::string _runId; // the run that this time belongs to
    double _nextPersist = 0;
};
