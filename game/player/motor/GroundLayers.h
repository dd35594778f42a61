#pragma once

#include <cstdint>

// What players stand on, climb and lean on: everything that rays usually hit, except players' bodies.
uint32_t GroundLayers();
uint32_t FirmLayers(); // the same without debris, such as bolts and loose bits, which doesn't stop anybody
