#include "game/player/input/HoldButton.h"

COMPONENT_CLASS(HoldButton) {}
