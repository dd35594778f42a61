// The walls round a room, with openings for doors and windows.
#pragma once

#include "engine/geometry/Model.h"

struct Walls {
    struct Band { // a stripe of colour, up to this height
        float top;
        Color color;
    };
    struct Opening {
        Vector2 at; // in the nearest wall
        float width, top, sill;
    };
    std::vector<Vector2> plan; // the room's own corners (x, z); the walls are outside them
    float height = 3, thickness = 0.1f;
    std::vector<Band> bands;
    std::vector<Opening> openings;
};

// Solid everywhere except in the openings.
Model BuildWalls(const Walls& walls, int material);
