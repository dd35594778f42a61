// Items in a cart's bed touch nothing: their solid colliders become triggers while they are there, so players can still
// aim at them.
#pragma once

class HeldItem;

namespace CargoColliders {
void SetSolid(const HeldItem& item, bool solid);
}
