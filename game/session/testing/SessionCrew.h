// Crews that play the real game: its network manager, version check and players. See
// engine/net/testing/Crew.h.
#pragma once

#include "engine/net/testing/Crew.h"

class MyNetworkManager;
class PlayerController;

class SessionMember : public CrewMember {
public:
    using CrewMember::CrewMember;

    void MakeManager() override;
    void BeKnownAs(uint64_t id); // before it has the world; the key for an id is always the same
    MyNetworkManager& Manager();
    PlayerController* Player(); // this member's own
    std::string Error();        // the key that the loading screen shows; empty: none
    bool HasWorld() override;   // everything generated is there, and nothing is being loaded

    static inline std::string scene = "Facility"; // where sessions are played
};

using SessionCrew = Crew<SessionMember>;
