/*
 * Swaps the mesh on a robot's body when its level changes. It listens to LevelChanged between
 * OnEnable and OnDisable, and applies the current level on enabling, because changes made while it
 * was disabled went unheard.
 */
#include "game/fleet/robots/BotLevelMesh.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/render/MeshRenderer.h"
#include "game/fleet/robots/BotLevel.h"

COMPONENT_CLASS(BotLevelMesh) { FIELDS(targetRenderer, meshesByLevel); }

void BotLevelMesh::OnEnable() {
    _level = gameObject.GetInParents<BotLevel>(true);
    if (!_level) return LogError("[BotLevelMesh] '{}' has no BotLevel component", gameObject.name);
    if (int(meshesByLevel.size()) < _level->MaxLevel())
        LogError("[BotLevelMesh] '{}' has {} meshes but max level is {}", gameObject.name,
                 meshesByLevel.size(), _level->MaxLevel());
    _level->LevelChanged.Add(this, [this] { Apply(); });
    Apply();
}

void BotLevelMesh::OnDisable() {
    if (_level) _level->LevelChanged.Remove(this);
}

void BotLevelMesh::Apply() {
    auto index = size_t(_level->Level() - 1);
    // A level beyond the list leaves the mesh as it is: with 4 meshes, level 5 gives index 4 and
    // changes nothing.
    if (targetRenderer && index < meshesByLevel.size()) targetRenderer->mesh = meshesByLevel[index];
}
