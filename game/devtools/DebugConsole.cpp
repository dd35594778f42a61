/*
 * Keeps the commands and the cheat flag for each peer, and runs a line by looking up the word
 * before its first space.
 */
#include "game/devtools/DebugConsole.h"

#include "engine/base/Log.h"
#include "engine/data/Unicode.h"
#include "engine/objects/Peer.h"

#include <map>

namespace {
struct Console {
    bool cheatsUnlocked = false;
    std::map<std::string, DebugConsole::Command, std::less<>> commands;
};
PeerLocal<Console> s_console;
}

void DebugConsole::Print(std::string_view text) {
    NOT_BUILT("the console's window");
    LogInfo("{}", text);
}

void DebugConsole::RegisterCommand(std::string_view name, Command command) {
    s_console->commands[LowerCase(name)] = std::move(command);
}

// The whole line becomes lower case, the argument too: "Give Egg 5" calls "give" with "egg 5".
// Without a space the argument is empty. It is a view of a local string, so a command that keeps
// it has to copy it.
void DebugConsole::RunCommand(std::string_view line) {
    std::string text = LowerCase(line);
    size_t space = text.find(' ');
    std::string name = text.substr(0, space), argument = space == text.npos ? "" : text.substr(space + 1);
    auto found = s_console->commands.find(name);
    if (found == s_console->commands.end()) return Print("Unknown command: " + name);
    found->second(argument);
}

bool& DebugConsole::CheatsUnlocked() { return s_console->cheatsUnlocked; }
