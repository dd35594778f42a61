// Everything a peer knows about the session's objects, for tests that compare peers.
#pragma once

#include <map>
#include <string>

class SpawnedState {
public:
    // The spawned objects' fields and collections, by location: "lobby-door 12: GarageDoor field 0".
    // References are given as net ids, so that peers can be compared.
    static std::map<std::string, std::string> Read();
};
