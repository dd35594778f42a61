#include "game/tools/PeelStroke.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/player/items/HeldItem.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"

bool PeelStroke::Begin(const RaycastHit& hit) {
    auto* chunk = hit.collider->gameObject.Get<EggShellChunk>();
    auto* shell = chunk && chunk->CanBePeeled() && chunk->Manager()
                      ? chunk->Manager()->gameObject.Get<EggShellSync>()
                      : nullptr;
    if (!shell) return false;
    _shell = shell;
    _chunk = chunk->ChunkId();
    chunk->StartPeelOut();
    return true;
}

void PeelStroke::Finish(HeldItem& tool, float strength) {
    if (Ref<EggShellSync> shell = std::exchange(_shell, nullptr))
        shell->RequestPeelHit(_chunk, strength, &tool.Identity());
}
