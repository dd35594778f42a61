// What the player touched last: keyboard and mouse, or a gamepad. Prompts follow it. Touch never changes it.
#pragma once

#include "engine/objects/Event.h"

namespace ActiveInput {
bool UsingGamepad();
Event<>& Changed(); // also when the player has bound other controls: whatever names some is outdated
}
