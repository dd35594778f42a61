// The base of events with a number to reach before the deadline
#pragma once

#include "engine/math/Scalar.h"
#include "game/events/objectives/ObjectiveEvent.h"

class GoalEvent : public ObjectiveEvent {
    COMPONENT(GoalEvent, ObjectiveEvent);

public:
    bool TargetKnown() const override { return _target > 0; }
    float Progress01() const override { return _target > 0 ? Clamp01(float(_done) / float(_target)) : 0; }
    bool ShowsProgress() const override { return true; }
    std::string ProgressText() const override;
    std::vector<FormatArgument> DescriptionExtraArgs() const override; // the payment

protected:
    using ObjectiveEvent::ObjectiveEvent;

    int bonusCentsPerPlayer = 0; // for success
    std::string depotGarageId;   // set if the shredder is needed, which is behind this garage's door
    bool IsDepotOpen() const;

    virtual std::string Amount(int number) const { return std::to_string(number); }

    void ServerOpen(int target); // after ServerSetDeadline
    void ServerAdd(int more, bool tellAtOnce);
    void ServerSetTarget(int target);
    void ServerJudge(EventObjectiveVerdict verdict);
    // Pays the bonus to each player whose identity is known, and returns how many that are.
    int ServerPayCrew(const std::string& reason) const;

    virtual void OnOtherMessage(uint8_t /*message*/, WireReader&) {} // from FirstOfKind on

    void OnServerEnd() override; // if there is no verdict, something else ended it
    void OnEventMessage(WireReader& reader) override;
    void WriteState(WireWriter& writer) const override;
    void ForgetState() override { _target = _done = 0; }

    bool _open = false; // on the server: progress counts
    int _target = 0, _done = 0;

    enum Message : uint8_t { State, Verdict, FirstOfKind };

private:
    void Read(uint8_t message, WireReader& reader);
};
