// Finds the picture of an item for the hotbar.
#pragma once

#include <memory>

class HeldItem;
struct Sprite;

namespace ItemIcons {
std::shared_ptr<Sprite> For(const HeldItem* item); // none for none, and for those without one
}
