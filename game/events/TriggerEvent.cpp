// The developers' command that begins any event by hand: "triggerevent 3".
#include "engine/data/Format.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "game/devtools/DebugConsole.h"
#include "game/events/EventDirector.h"

namespace {
constexpr float Delay = 10; // real seconds, to get to where it happens

PeerLocal<Tween> s_pending;

void ListEvents(const std::string& header) {
    std::string text = "[DebugCommands] " + header;
    const auto& events = EventDirector::Instance()->Events();
    for (size_t i = 0; i < events.size(); ++i)
        text += fmt::format("\n  {}: {}", i, events[i] ? events[i]->EventId() : "<empty slot>");
    DebugConsole::Print(text);
}

void Run(const Ref<WorldEvent>& event, int index) {
    EventDirector* director = EventDirector::Instance();
    if (!NetworkServer::IsActive() || !director || !event) return;
    DebugConsole::Print(
        director->ServerDebugRunExclusive(*event)
            ? fmt::format("[DebugCommands] Running event {}: {} (all other events ended)", index,
                          event->EventId())
            : fmt::format("[DebugCommands] {} can't run now, preconditions not met", event->EventId()));
}

void TriggerEvent(std::string_view argument) {
    EventDirector* director = EventDirector::Instance();
    if (!director) return DebugConsole::Print("[DebugCommands] No EventDirector in the scene");
    const auto& events = director->Events();
    if (events.empty()) return DebugConsole::Print("[DebugCommands] EventDirector has no events");
    std::optional<int32_t> index = Parse<int32_t>(argument);
    if (!index) return ListEvents("triggerevent usage: triggerevent <index>");
    if (*index < 0 || size_t(*index) >= events.size())
        return ListEvents(fmt::format("No event at index {}.", *index));
    Ref<WorldEvent> event = events[size_t(*index)];
    if (!event) return DebugConsole::Print(fmt::format("[DebugCommands] Events slot {} is empty", *index));
    s_pending->Cancel();
    *s_pending = CallLater(
        director->gameObject, Delay, [event, index] { Run(event, *index); }, true);
    DebugConsole::Print(
        fmt::format("[DebugCommands] Event {}: {} runs in {:.0f}s", *index, event->EventId(), Delay));
}

StartUp s_command(StartUp::AfterScene, "EventDirector",
                  [] { DebugConsole::RegisterCommand("triggerevent", &TriggerEvent); });
}
