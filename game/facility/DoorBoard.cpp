#include "game/facility/DoorBoard.h"

#include "game/facility/DoorNail.h"

COMPONENT_CLASS(DoorBoard) { FIELDS(nails); }
