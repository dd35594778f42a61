#include "game/input/PlayerInputActions.h"

#include "game/input/InputRebinding.h"

#include <stdexcept>

PlayerInputActions::PlayerInputActions() { InputRebinding::Register(asset); }
PlayerInputActions::~PlayerInputActions() { InputRebinding::Unregister(asset); }

PlayerInputActions::Map::Map(ActionSet& set, const char* name)
    : map([&]() -> ActionMap& {
          if (ActionMap* found = set.FindMap(name)) return *found;
          throw std::runtime_error(std::string("the input actions have no map ") + name);
      }()) {}

InputAction& PlayerInputActions::Map::Action(const char* name) const {
    for (const auto& action : map.actions)
        if (action->name == name) return *action;
    throw std::runtime_error("the input actions have no " + map.name + "/" + name);
}
