#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/data/Unicode.h"
#include "engine/net/NetworkServer.h"
#include "game/commands/DebugCommands.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/GameEndController.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/events/EventDirector.h"

// Time

void DebugCommands::TimeSet(std::string_view time) {
    if (WarnNotServer(__func__)) return;
    DayClock* clock = BreakManager::Clock();
    if (!clock) return LogWarning("[DebugCommands] No DayClock in scene");
    if (time.empty()) return LogWarning("[DebugCommands] TimeSet usage: time <HH> or time <HH:MM>");
    size_t colon = time.find(':');
    std::optional<int32_t> hour = Parse<int32_t>(time.substr(0, colon)), minute;
    if (!hour) return LogWarning("[DebugCommands] Can't parse hour from '{}'", time);
    if (colon != time.npos) minute = Parse<int32_t>(time.substr(colon + 1));
    clock->SetTime(*hour, minute.value_or(0));
}

void DebugCommands::ToggleTime() {
    if (WarnNotServer(__func__)) return;
    DayClock* clock = BreakManager::Clock();
    if (!clock) return LogWarning("[DebugCommands] No DayClock in scene");
    if (clock->Running()) return clock->Pause();
    if (clock->Frozen()) {
        LogWarning("[DebugCommands] DayClock frozen by end-game, unfreezing");
        clock->Unfreeze();
    }
    clock->Resume();
}

// Work orders, results and endings

void DebugCommands::CompleteWorkOrder() {
    if (WarnNotServer(__func__)) return;
    DailyTaskManager* tasks = DailyTaskManager::Instance();
    if (!tasks) return LogWarning("[DebugCommands] No DailyTaskManager in the scene");
    int done = tasks->StepIndex() + 1;
    if (!tasks->ServerCompleteStep()) return LogInfo("[DebugCommands] Work order track already finished");
    LogInfo("[DebugCommands] Completed work order step {}, {}", done,
            tasks->CurrentStep() ? fmt::format("now on step {}", tasks->StepIndex() + 1) : "track finished");
}

void DebugCommands::SimulateShiftCompleteMode(std::string_view mode) {
    if (WarnNotServer(__func__)) return;
    ShiftSummaryManager* summary = ShiftSummaryManager::Instance();
    if (!summary) return LogWarning("[DebugCommands] No ShiftSummaryManager in scene");
    summary->ServerSimulate(mode.empty() ? "exceed" : LowerCase(mode));
}

// "escape" among the words picks the ending, "long", "solo" or "duo" the crew.
void DebugCommands::SimulateEnding(std::string_view words) {
    if (WarnNotServer(__func__)) return;
    GameEndController* end = GameEndController::Instance();
    if (!end) return LogWarning("[DebugCommands] No GameEndController in scene");
    const ShiftSummaryManager* summary = ShiftSummaryManager::Instance();
    if (summary && summary->IsPresented())
        return LogWarning(
            "[DebugCommands] The night's results are on the screen: continue to the next day first");
    std::string wanted = LowerCase(words);
    auto asksFor = [&](const char* word) { return wanted.find(word) != wanted.npos; };
    std::vector<std::string> crew{"Ada", "Bertram", "Chioma", "Dmitri"};
    if (asksFor("long"))
        crew = {"xX_3gg_Sl4yer_Xx", "Maximiliana von Wolfeschlegelhaus", "Q", "Anna Maria"};
    else if (asksFor("solo") || asksFor("duo"))
        crew.resize(asksFor("solo") ? 1 : 2);
    bool escapes = asksFor("escape");
    LogInfo("[DebugCommands] Playing {} ending, fake crew of {}", escapes ? "Escaped" : "Cooked",
            crew.size());
    end->ServerDebugEnd(escapes ? GameEnding::Escaped : GameEnding::Cooked, crew);
}

// Events

void DebugCommands::TriggerEvent(std::string_view argument) {
    if (WarnNotServer(__func__)) return;
    EventDirector* director = EventDirector::Instance();
    if (!director) return LogWarning("[DebugCommands] No EventDirector in the scene");
    const auto& events = director->Events();
    if (events.empty()) return LogWarning("[DebugCommands] EventDirector has no events");
    std::optional<int32_t> index = Parse<int32_t>(argument);
    if (!index) return LogEventRoster(events, "triggerevent usage: triggerevent <index>");
    if (*index < 0 || size_t(*index) >= events.size())
        return LogEventRoster(events, fmt::format("No event at index {}.", *index));
    Ref<WorldEvent> event = events[size_t(*index)];
    if (!event) return LogWarning("[DebugCommands] Events slot {} is empty", *index);
    _pendingTriggerEvent.Stop();
    _pendingTriggerEvent = StartRoutine(RunEventLater(event, *index));
    LogInfo("[DebugCommands] Event {}: {} runs in {:.0f}s", *index, event->EventId(),
            triggerEventDelaySeconds);
}

Routine DebugCommands::RunEventLater(Ref<WorldEvent> event, int index) {
    co_await RealSeconds{triggerEventDelaySeconds};
    EventDirector* director = EventDirector::Instance();
    if (!NetworkServer::IsActive() || !director || !event) co_return;
    if (director->ServerDebugRunExclusive(*event))
        LogInfo("[DebugCommands] Running event {}: {} (all other events ended)", index, event->EventId());
    else
        LogWarning("[DebugCommands] {} can't run now, preconditions not met", event->EventId());
}

void DebugCommands::LogEventRoster(const std::vector<Ref<WorldEvent>>& roster, const std::string& header) {
    std::string text = "[DebugCommands] " + header;
    for (size_t i = 0; i < roster.size(); ++i)
        text += fmt::format("\n  {}: {}", i, roster[i] ? roster[i]->EventId() : "<empty slot>");
    LogInfo("{}", text);
}
