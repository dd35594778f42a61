// Doors don't close on players.
#pragma once

class Collider;

// On the server: whether a player stands in the box round that collider. Never without one.
bool AnyPlayerInDoorway(const Collider* doorway);
