// The base of all that happens to the facility on some days. An event is an ordinary component of the scene. The
// EventDirector lists all events, decides when each begins and ends, tells every peer which of them run, and
// carries their messages:
//
//     class PowerCutEvent : public WorldEvent {
//         COMPONENT(PowerCutEvent, WorldEvent);
//         void OnServerBegin() override;  // decides what happens, and tells it with ServerBroadcast
//         void OnServerEnd() override;    // also announces it, if the crew must know
//         void OnEventStarted() override; // shows it, on every peer
//     };
//
// On the host OnEventStarted comes before OnServerBegin, and OnEventStopped before OnServerEnd.
#pragma once

#include "engine/data/Wire.h"
#include "engine/objects/Component.h"

#include <string>

class Connection;

class WorldEvent : public Component {
    COMPONENT(WorldEvent, Component);

public:
    enum class HealMoment : int32_t { Never, AtStart, AtEnd, EventChooses };

    // Set in the scene.
    std::string idOverride;        // empty: the id is the class's name
    bool schedulable = true;       // may come by itself on any day
    bool shakeConsequence = false; // may be what the egg answers with when it has had enough
    bool telegraphShake = false;   // the egg shakes before it also on planned days
    bool dayEvent = false;         // lasts all day, from the wake minute on
    HealMoment healsHotSpots = HealMoment::Never;
    bool healOnlyWhenHeatTriggered = false;
    // The id of the announcement before it, after the egg has shaken. One that it also begins with is said once.
    std::string telegraphMessageKey;
    bool raisesAlarm = false;
    float alarmDuration = 30;
    bool tenseMusic = false;
    int minDay = 1;                        // from 1
    float weight = 1;                      // how often, compared with the others; 0: never by itself
    int cooldownDays = 3;                  // from one run to the next, unless the egg answers
    int earliestHour = 8, latestHour = 18; // may begin between them
    bool requiresWorkPhase = true;
    int minPlayers = 1;
    bool canOverlap = true, canBeOverlapped = true;

    const std::string& EventId() const { return _id; }
    float EarliestMinute() const { return float(earliestHour * 60); }
    float LatestMinute() const { return float(latestHour * 60); }
    bool IsRunning() const { return _running; }   // on this peer
    bool FromShake() const { return _fromShake; } // on the server: the egg's answer began this run
    int RollBagCopies() const;                    // in a shuffle bag; fractions of the weight are a chance

    // On the server: whether it could begin now.
    virtual bool ServerCanRun() const { return true; }

protected:
    // What an event may answer
    virtual std::string BeginAnnouncementId() const { return {}; } // of the announcer
    virtual float LeadInSeconds() const { return -1; }             // below 0: the director's
    virtual bool ReadsAsHazard() const { return true; }
    virtual bool CarriesOverNight() const { return false; }
    virtual bool RunsInChill() const { return true; }
    virtual bool ServerShouldResume() const { return false; }    // of one that carries over: it ran yesterday
    virtual bool ServerRidesAlongToday() const { return false; } // asks to come, whatever else does

    // What happens to it
    void Awake() override; // those who override it call this one too
    virtual void OnServerDayStart() {}
    virtual void OnServerBegin() = 0;
    virtual void OnServerResume() {} // in place of OnServerBegin, after a night
    virtual void ServerTick() {}     // each frame while it runs
    virtual void OnServerEnd() = 0;

    virtual void OnEventStarted() {} // on every peer
    virtual void OnEventStopped() {}

    // Messages may come before OnEventStarted and after OnEventStopped. One that ends too early is dropped.
    virtual void OnEventMessage(WireReader&) {}
    virtual void ServerReplayTo(Connection&) {} // somebody has joined while it runs
    // On the server, only while the event runs. What a client claims needs proof.
    virtual void OnClientMessage(Connection& /*sender*/, WireReader&) {}

    // What an event can do
    using Write = std::function<void(WireWriter&)>;
    void ServerBroadcast(const Write& write); // to all clients, the host's own too
    void ServerSendTo(Connection& client, const Write& write);
    void ClientSend(const Write& write);
    void ServerRequestEnd();
    void ServerCloseHotSpots();

private:
    friend class EventDirector;
    void ServerBegin(bool fromShake);
    void ServerResume();
    void ServerEnd();
    void ApplyLocalState(bool running);
    void ReceiveMessage(std::span<const uint8_t> payload);
    void ReceiveClientMessage(Connection& sender, std::span<const uint8_t> payload);
    // A hook that fails costs neither the others nor the director.
    void Run(const char* hook, const std::function<void()>& function);

    std::string _id;
    bool _running = false;
    bool _fromShake = false;
};
ENUM(WorldEvent::HealMoment);
