// An egg from the fridge.
#pragma once

#include "game/items/HeldItem.h"

class Egg : public HeldItem {
    COMPONENT(Egg, HeldItem);
};
