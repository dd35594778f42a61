// What lies in a cart's bed touches nothing: its solid colliders are triggers meanwhile, so that it can still be
// aimed at.
#pragma once

class HeldItem;

namespace CargoColliders {
void SetSolid(const HeldItem& item, bool solid);
}
