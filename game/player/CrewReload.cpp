// What happens to the crew when a saved state replaces the running world.
#include "engine/objects/GameObject.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerHatWearer.h"
#include "game/save/SaveManager.h"
#include "game/session/SessionOrder.h"

namespace {

// Hands, pockets and heads are emptied, and nothing is reserved for absent players any more.
void TakeAllFromCrew() {
    for (const Ref<NetworkItemSync>& sync :
         std::vector(NetworkItemSync::ServerSyncs().begin(), NetworkItemSync::ServerSyncs().end()))
        if (sync) sync->ServerReleaseAll();
    NetworkItemSync::ServerClearPendingPockets();
    PlayerHatWearer::ServerClearAllHatSlots();
}

// The first day begins with new ones.
void DestroyCharacters() {
    if (SaveManager::Reloading() != "baseline") return;
    for (PlayerController* controller : GameManager::GetAllPlayerControllers()) {
        if (controller->player) Destroy(controller->player->gameObject);
        controller->player = nullptr;
    }
}

// Everyone starts where they wake up.
void PlaceCrew() {
    for (PlayerController* controller : GameManager::GetAllPlayerControllers()) {
        if (!controller->player) {
            controller->SpawnPlayer();
            continue;
        }
        auto [position, rotation] = GameManager::Instance()->GetSpawnPoint(controller->index);
        controller->player->ServerTeleport(position, rotation);
    }
}

// Before anything else is cleared away.
SessionHook s_take(SessionStep::ServerReload, "TakeAllFromCrew", &TakeAllFromCrew, -200);
SessionHook s_destroy(SessionStep::ServerReload, "DestroyCharacters", &DestroyCharacters, -100);
SessionHook s_place(SessionStep::ServerReloaded, "PlaceCrew", &PlaceCrew);
}
