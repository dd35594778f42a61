// The world as one peer knows it, for comparison with another's
#pragma once

#include "engine/math/Vector.h"
#include "game/player/testing/PlayerCrew.h"

#include <map>

struct WorldView {
    std::map<std::string, std::string> facts; // the same on all peers
    std::map<std::string, Vector3> places;    // the same to within a few centimetres, once everything is at rest

    explicit WorldView(PlayingMember& member);

    // Both versions of each difference, by name; empty if both know the same world
    std::map<std::string, std::string> DifferencesFrom(const WorldView& other) const;
};
