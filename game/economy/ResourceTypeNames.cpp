#include "game/economy/ResourceTypeNames.h"

std::string ResourceTypeNames::NameKey(ResourceType type) {
    auto names = TypeOf<ResourceType>().Names();
    auto number = uint32_t(type);
    return "Resource_" + (number < names.size() ? names[number] : std::to_string(int(type)));
}
