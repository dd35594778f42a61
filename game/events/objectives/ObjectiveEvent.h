// The base of events that give the crew a goal with a deadline. The host keeps the state, and every peer's panel shows
// it. The other peers get it at once when something counts, and otherwise twice a second.
//
// Titles and descriptions are texts whose keys begin with the same word: "Cleanup_Title", "Cleanup_Description",
// "Cleanup_Passed" and "Cleanup_Failed".
#pragma once

#include "game/events/EventObjective.h"
#include "game/events/WorldEvent.h"

class DayClock;

class ObjectiveEvent : public WorldEvent, public IEventObjective {
    COMPONENT(ObjectiveEvent, WorldEvent);

public:
    bool IsRunning() const override { return WorldEvent::IsRunning(); }
    int DeadlineMinutes() const override { return _deadlineMinutes; }
    float SecondsRemaining() const override { return _secondsRemaining; }
    EventObjectiveVerdict Outcome() const override { return _outcome; }
    std::string TitleKey() const override { return _words + "_Title"; }
    std::string DescriptionKey() const override { return _words + "_Description"; }
    std::string PassedKey() const override { return _words + "_Passed"; }
    std::string FailedKey() const override { return _words + "_Failed"; }

protected:
    explicit ObjectiveEvent(std::string words) : _words(std::move(words)) {}

    // What the event sends to the other peers, which read it in OnEventMessage
    virtual void WriteState(WireWriter& writer) const = 0;
    virtual void ForgetState() = 0; // it has stopped

    static const DayClock* Clock(); // null: an event with a deadline can't run
    static float Now();             // the day's minute
    // Whether the bell would ring before the deadline, or too soon after it
    bool IsTooLate() const;
    // Returns false, and logs the reason; each reason once a day.
    bool Refuse(int reason, const std::string& text) const;

    void ServerSetDeadline();
    bool DeadlineReached() const { return Now() >= _deadline; }
    float ServerMinutesLeft() const { return _deadline - Now(); }
    float ServerSecondsLeft() const;
    void ServerTellState(bool atOnce);
    static void Announce(const std::string& id);

    void Awake() override;
    void OnDestroy() override;
    void Update() override;
    std::string BeginAnnouncementId() const override { return beginAnnouncement; }
    bool ReadsAsHazard() const override { return false; }
    void OnEventStarted() override;
    void OnEventStopped() override;
    void ServerReplayTo(Connection& client) override;

    // Set in the scene
    int windowMinutes = 180;
    int deadlineRoundMinutes = 15;
    int endBufferMinutes = 30; // between the deadline and the bell
    std::string beginAnnouncement;

    // On every peer
    float _secondsRemaining = 0;
    int _deadlineMinutes = 0;
    EventObjectiveVerdict _outcome = EventObjectiveVerdict::None;

private:
    const std::string _words;
    float _deadline = 0;   // on the server, in the day's minutes
    double _nextState = 0; // when the next regular update is sent
    mutable std::array<int, 3> _refusedOn{-1, -1, -1};
};
