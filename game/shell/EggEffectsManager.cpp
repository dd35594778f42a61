#include "game/shell/EggEffectsManager.h"

COMPONENT_CLASS(EggEffectsManager) {}
