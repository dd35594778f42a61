// The world as one peer knows it, to be compared with another's.
#pragma once

#include "engine/math/Vector.h"
#include "game/player/testing/PlayerCrew.h"

#include <map>

struct WorldView {
    std::map<std::string, std::string> facts; // the same on all peers
    std::map<std::string, Vector3> places;    // the same to a few centimetres, once all is at rest

    explicit WorldView(PlayingMember& member);

    // What both have, by the names of what differs; none when both know the same world.
    std::map<std::string, std::string> DifferencesFrom(const WorldView& other) const;
};
