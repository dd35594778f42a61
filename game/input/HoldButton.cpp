#include "game/input/HoldButton.h"

COMPONENT_CLASS(HoldButton) {}
