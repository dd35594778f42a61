#pragma once

#include "game/words/ResourceType.h"

#include <string>

namespace ResourceTypeNames {
std::string NameKey(ResourceType type); // of its name's text
}
