#pragma once

#include <cstdint>

// What players stand on, climb and lean on: all that rays usually hit, but no player's own body.
uint32_t GroundLayers();
