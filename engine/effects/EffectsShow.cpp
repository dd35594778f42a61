#include "engine/effects/EffectsShow.h"

#include "engine/effects/CameraShaker.h"
#include "engine/effects/Outline.h"
#include "engine/math/Noise.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Light.h"
#include "engine/render/PostVolume.h"
#include "engine/render/RenderPass.h"
#include "engine/render/Renderer.h"

COMPONENT_CLASS(EffectsShow) { FIELDS(every, effect, outline, shake); }

void EffectsShow::Start() {
    if (const Light* light = gameObject.Get<Light>()) _intensity = light->intensity;
    if (outline.a > 0)
        RenderPasses::Add("Outlines", this, [this](const Camera& camera, Painter& picture) {
            DrawOutline(camera, picture, gameObject.GetAllInChildren<Renderer>(), outline, 2);
        });
}

void EffectsShow::Update() {
    float time = float(Time::SinceScene());
    if (Light* light = gameObject.Get<Light>()) {
        light->intensity = _intensity * (GradientNoise(time * 9, 0.5f) < 0.35f ? 0.1f : 1);
        transform.SetLocalRotation(Quaternion::Euler(60, 40 * Sin(time * 2), 0));
    }
    if (PostVolume* volume = gameObject.Get<PostVolume>()) volume->weight = Clamp01((time - 4) / every);
    if (time < _next) return;
    _next = time + every;
    if (effect) Instantiate(*effect, transform.Position(), transform.Rotation());
    if (CameraShaker* shaker = gameObject.Get<CameraShaker>()) shaker->Shake(shake, 15, 0.01f, 0.6f);
}
