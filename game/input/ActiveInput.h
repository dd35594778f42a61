// The device that the player used last: keyboard and mouse, or a gamepad. Prompts follow it. Touch never changes it.
#pragma once

#include "engine/objects/Event.h"

namespace ActiveInput {
bool UsingGamepad();
Event<>& Changed(); // also raised when the player rebinds controls, which outdates any text that names them
}
