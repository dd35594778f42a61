#include "game/creatures/Egg.h"

COMPONENT_CLASS(Egg) {}
