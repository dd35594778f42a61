#include "game/menus/ShownWithSteam.h"

#include "engine/objects/GameObject.h"
#include "game/services/SteamManager.h"

COMPONENT_CLASS(ShownWithSteam) { FIELDS(reversed); }

void ShownWithSteam::Awake() { gameObject.SetActive(SteamManager::Initialized() != reversed); }
