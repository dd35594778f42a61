#include "game/scaffold/ScaffoldBlockerCollider.h"

COMPONENT_CLASS(ScaffoldBlockerCollider) {}
