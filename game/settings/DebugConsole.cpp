#include "game/settings/DebugConsole.h"

#include "engine/base/Log.h"
#include "engine/data/Unicode.h"
#include "engine/objects/Peer.h"

#include <map>
#include <sstream>

namespace {
void Help(std::string_view);

struct Console {
    bool cheatsUnlocked = false;
    std::map<std::string, DebugConsole::Command, std::less<>> commands{{"help", &Help}};
    Event<std::string_view> printed;
};
PeerLocal<Console> s_console;

void Help(std::string_view) {
    std::string names;
    for (auto& [name, command] : s_console->commands) names += " " + name;
    DebugConsole::Print("Commands (their answers are in eggshift.log):" + names);
}
}

namespace DebugConsole {

bool& CheatsUnlocked() { return s_console->cheatsUnlocked; }
Event<std::string_view>& Printed() { return s_console->printed; }

void Print(std::string_view text) {
    LogInfo("{}", text);
    Printed().Raise(text);
}

void RegisterCommand(std::string_view name, Command command) {
    s_console->commands[LowerCase(name)] = std::move(command);
}

void RunCommand(std::string_view line) {
    std::istringstream words(LowerCase(line));
    std::string name, argument;
    std::getline(words >> name >> std::ws, argument);
    auto found = s_console->commands.find(name);
    if (found == s_console->commands.end()) return Print(fmt::format("Unknown command: {}", name));
    found->second(argument);
}

std::string Complete(std::string_view begun) {
    auto found = s_console->commands.lower_bound(begun);
    return found != s_console->commands.end() && found->first.starts_with(begun) ? found->first : "";
}
}
