// What an event shows on the panel for the crew's current task (EventObjectiveUI). Such an event keeps its values
// correct on every peer, and reports changes. At most one of them runs at a time; ObjectiveEvent is their base.
#pragma once

#include "engine/data/Format.h"
#include "engine/objects/Event.h"

#include <string>
#include <vector>

enum class EventObjectiveVerdict : uint8_t { None, Passed, Failed };

class IEventObjective {
public:
    virtual ~IEventObjective() = default;

    virtual bool IsRunning() const = 0;
    virtual bool TargetKnown() const = 0; // on this peer; until then, the panel shows a dash for the deadline
    virtual float Progress01() const = 0;
    virtual bool ShowsProgress() const = 0;
    virtual std::string ProgressText() const = 0;
    virtual int DeadlineMinutes() const = 0; // since midnight
    virtual float SecondsRemaining() const = 0;
    virtual EventObjectiveVerdict Outcome() const = 0;

    // Text keys. The description's {0} is the deadline.
    virtual std::string TitleKey() const = 0;
    virtual std::string DescriptionKey() const = 0;
    virtual std::vector<FormatArgument> DescriptionExtraArgs() const { return {}; } // {1} and so on
    virtual std::string PassedKey() const = 0;
    virtual std::string FailedKey() const = 0;
};

namespace EventObjectives {
std::vector<IEventObjective*> All(); // in order of registration
void Register(IEventObjective& objective);
void Unregister(IEventObjective& objective);
Event<>& Changed();
void RaiseChanged();
}
