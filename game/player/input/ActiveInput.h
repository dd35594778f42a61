// What the player touched last: keyboard and mouse, or a gamepad. Prompts follow it. Touch never changes it.
#pragma once

#include "engine/objects/Event.h"

namespace ActiveInput {
bool UsingGamepad();
Event<>& Changed();
}
