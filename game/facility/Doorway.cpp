#include "game/facility/Doorway.h"

#include "engine/physics/Collider.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"

bool AnyPlayerInDoorway(const Collider* doorway) {
    if (!doorway) return false;
    Bounds bounds = doorway->GetBounds();
    for (Player* player : GameManager::GetAllPlayerCharacters())
        if (bounds.Contains(player->WorldPosition())) return true;
    return false;
}
