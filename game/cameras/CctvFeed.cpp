/*
 * Gives a camera a texture of its own and puts that on the screens that show it. The wall first
 * adds the screens, then calls Setup, and from then on renders the camera into the target. The
 * camera component itself stays disabled, so that it doesn't draw every frame.
 */
#include "game/cameras/CctvFeed.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/render/Painter.h"
#include "engine/render/Texture.h"

#include <algorithm>

COMPONENT_CLASS(CctvFeed) { type.Requires<Camera>(); }

void CctvFeed::Awake() {
    _camera = gameObject.Get<Camera>();
    if (gameObject.tag == "MainCamera") LogError("[CctvFeed] '{}' is tagged MainCamera", gameObject.name);
    if (!_camera->IsEnabled()) return;
    LogWarning("[CctvFeed] '{}' has its Camera enabled, disabling", gameObject.name);
    _camera->SetEnabled(false);
}

void CctvFeed::AddScreen(Renderer* screen) {
    if (screen) screens.push_back(screen);
}

bool CctvFeed::AnyScreenVisible() const {
    // Screens that have been destroyed are passed over; a feed without screens is never visible.
    return std::any_of(screens.begin(), screens.end(),
                       [](const Ref<Renderer>& screen) { return screen && screen->WasVisible(); });
}

void CctvFeed::Setup(Vector2Int resolution, const std::string& textureProperty, int materialIndex,
                     Color blank) {
    _target = std::make_shared<RenderTexture>(resolution.x, resolution.y);
    _target->name = "CCTV " + gameObject.name;
    _target->isSmooth = _target->repeats = false;
    // The screens show this colour until the first picture is drawn.
    Painter(*_target).Clear(blank);

    _camera->target = _target;
    _camera->drawsShadows = _camera->drawsPostProcessing = _camera->isAntiAliased = false;
    // Only the screens added so far get the texture, so AddScreen must come before Setup.
    for (const Ref<Renderer>& screen : screens) {
        if (!screen) continue;
        // Overrides change the values of this one screen, so that others with the same material
        // can show other feeds.
        MaterialValues& values =
            materialIndex < 0 ? screen->Overrides() : screen->Overrides(size_t(materialIndex));
        values.Set(textureProperty, std::shared_ptr<Texture>(_target));
    }
}

void CctvFeed::OnDestroy() {
    if (_camera) _camera->target = nullptr;
}
