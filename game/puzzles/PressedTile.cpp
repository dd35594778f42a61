/*
 * Describes a component without fields or commands; its handler is inline.
 */
#include "game/puzzles/PressedTile.h"

COMPONENT_CLASS(PressedTile) {}
