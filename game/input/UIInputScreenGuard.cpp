#include "game/input/UIInputScreenGuard.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/render/Camera.h"
#include "engine/render/Screen.h"
#include "engine/ui/events/InputModule.h"

COMPONENT_CLASS(UIInputScreenGuard) { FIELDS(module); }

void UIInputScreenGuard::Awake() {
    if (!module) LogError("[UIInputScreenGuard] '{}' has no UI input module assigned", gameObject.name);
}

void UIInputScreenGuard::Update() {
    constexpr float MinPixels = 16;
    if (!module) return;
    auto isUsable = [](Vector2 size) { return size.x >= MinPixels && size.y >= MinPixels; };
    const Camera* camera = Camera::Main();
    module->SetEnabled(isUsable(Screen::Size()) && (!camera || isUsable(camera->PixelSize())));
}
