// Finds an item's picture for the hotbar: its own, or the one that the shop uses.
#pragma once

#include <memory>

class HeldItem;
struct Sprite;

namespace ItemIcons {
std::shared_ptr<Sprite> For(const HeldItem* item); // null for null, and for items without one
}
