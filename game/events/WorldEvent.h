// The base of everything that happens to the facility on some days. An event is an ordinary component in the scene. The
// EventDirector lists all events, decides when each begins and ends, tells every peer which ones are running, and
// delivers their messages:
//
//     class PowerCutEvent : public WorldEvent {
//         COMPONENT(PowerCutEvent, WorldEvent);
//         void OnServerBegin() override;  // decides what happens, and reports it with ServerBroadcast
//         void OnServerEnd() override;    // also announces it, if the crew needs to know
//         void OnEventStarted() override; // shows it, on every peer
//     };
//
// On the host, OnEventStarted is called before OnServerBegin, and OnEventStopped before OnServerEnd.
#pragma once

#include "engine/data/Wire.h"
#include "engine/objects/Component.h"

#include <string>

class Connection;

class WorldEvent : public Component {
    COMPONENT(WorldEvent, Component);

public:
    enum class HealMoment : int32_t { Never, AtStart, AtEnd, EventChooses };

    // Set in the scene
    std::string idOverride;        // if empty, the class's name is the id
    bool schedulable = true;       // can occur by itself on any day
    bool shakeConsequence = false; // can be the egg's response when it has had enough
    bool telegraphShake = false;   // the egg shakes first, even on planned days
    bool dayEvent = false;         // lasts all day, from the wake minute on
    HealMoment healsHotSpots = HealMoment::Never;
    bool healOnlyWhenHeatTriggered = false;
    // The id of the announcement before it, after the egg has shaken. If the event begins with the same one, it is said
    // only once.
    std::string telegraphMessageKey;
    bool raisesAlarm = false;
    float alarmDuration = 30;
    bool tenseMusic = false;
    int minDay = 1;                        // days count from 1
    float weight = 1;                      // how often, relative to the others; 0: never by itself
    int cooldownDays = 3;                  // from one run to the next, unless it is the egg's response
    int earliestHour = 8, latestHour = 18; // it can begin between them
    bool requiresWorkPhase = true;
    int minPlayers = 1;
    bool canOverlap = true, canBeOverlapped = true;

    const std::string& EventId() const { return _id; }
    float EarliestMinute() const { return float(earliestHour * 60); }
    float LatestMinute() const { return float(latestHour * 60); }
    bool IsRunning() const { return _running; }   // on this peer
    bool FromShake() const { return _fromShake; } // on the server: this run is the egg's response
    int RollBagCopies() const;                    // in a shuffle bag; a fraction of the weight is a chance of one more

    // On the server: whether it could begin now.
    virtual bool ServerCanRun() const { return true; }

protected:
    // Optional properties
    virtual std::string BeginAnnouncementId() const { return {}; } // the announcer's
    virtual float LeadInSeconds() const { return -1; }             // negative: the director's
    virtual bool ReadsAsHazard() const { return true; }
    virtual bool CarriesOverNight() const { return false; }
    virtual bool RunsInChill() const { return true; }
    virtual bool ServerShouldResume() const { return false; }    // for events that carry over: it ran yesterday
    virtual bool ServerRidesAlongToday() const { return false; } // asks to take place, whatever else does

    // Callbacks
    void Awake() override; // overrides must call this one too
    virtual void OnServerDayStart() {}
    virtual void OnServerBegin() = 0;
    virtual void OnServerResume() {} // replaces OnServerBegin after a night
    virtual void ServerTick() {}     // each frame while it runs
    virtual void OnServerEnd() = 0;

    virtual void OnEventStarted() {} // on every peer
    virtual void OnEventStopped() {}

    // Messages can arrive before OnEventStarted and after OnEventStopped. One that ends too early is dropped.
    virtual void OnEventMessage(WireReader&) {}
    virtual void ServerReplayTo(Connection&) {}          // somebody has joined while it is running
    virtual void ServerReplayLeftoversTo(Connection&) {} // or later, while something of it may still be there
    // On the server, only while the event is running. Verify whatever a client claims.
    virtual void OnClientMessage(Connection& /*sender*/, WireReader&) {}

    // What an event can do
    using Write = std::function<void(WireWriter&)>;
    void ServerBroadcast(const Write& write); // to all clients, including the host's own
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
    // A hook that fails affects neither the other hooks nor the director.
    void Run(const char* hook, const std::function<void()>& function);

    std::string _id;
    bool _running = false;
    bool _fromShake = false;
};
ENUM(WorldEvent::HealMoment);
