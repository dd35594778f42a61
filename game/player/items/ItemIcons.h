// Finds the picture of an item for the hotbar: its own, or that of the same good in the shop.
#pragma once

#include <memory>

class HeldItem;
struct Sprite;

namespace ItemIcons {
std::shared_ptr<Sprite> For(const HeldItem* item); // none for none, and for those without one
}
