// All that a peer knows of the session's objects, for tests that compare peers.
#pragma once

#include <map>
#include <string>

class SpawnedState {
public:
    // Each field and collection of the spawned objects, by where it stands: "lobby-door 12: GarageDoor field 0".
    // References are told as net ids, so that peers can be compared.
    static std::map<std::string, std::string> Read();
};
