#include "game/effects/DisableShadowsOnStart.h"

#include "engine/objects/GameObject.h"
#include "engine/render/Light.h"

COMPONENT_CLASS(DisableShadowsOnStart) {}

void DisableShadowsOnStart::Start() {
    if (Light* light = gameObject.Get<Light>()) light->shadows = false;
}
