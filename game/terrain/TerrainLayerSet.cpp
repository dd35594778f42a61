/*
 * Describes the layer set's two fields to the record system.
 */
#include "game/terrain/TerrainLayerSet.h"

DESCRIBE_RECORD(TerrainLayerSet, all, layers)
