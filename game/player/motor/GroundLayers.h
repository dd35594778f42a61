#pragma once

#include <cstdint>

// What players stand on, climb and lean on: all that rays usually hit, but no player's own body.
uint32_t GroundLayers();
uint32_t FirmLayers(); // the same without debris, such as bolts and loose bits, which stops nobody
