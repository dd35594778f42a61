// What becomes of the crew when a saved state takes the place of the running world.
#include "engine/objects/GameObject.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerHatWearer.h"
#include "game/save/SaveManager.h"
#include "game/session/SessionOrder.h"

namespace {

// Hands, pockets and heads are bare, and nothing is on its way to somebody who will come.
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

// All begin where they wake up.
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

// Before all else is cleared away.
SessionHook s_take(SessionStep::ServerReload, "TakeAllFromCrew", &TakeAllFromCrew, -200);
SessionHook s_destroy(SessionStep::ServerReload, "DestroyCharacters", &DestroyCharacters, -100);
SessionHook s_place(SessionStep::ServerReloaded, "PlaceCrew", &PlaceCrew);
}
