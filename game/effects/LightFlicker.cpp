#include "game/effects/LightFlicker.h"

#include "engine/math/Noise.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/render/Light.h"

COMPONENT_CLASS(LightFlicker) { FIELDS(amount, speed, sharpness); }

void LightFlicker::Awake() {
    _light = gameObject.Get<Light>();
    if (_light) _baseIntensity = _light->intensity;
    _seed = Dice().Float(0, 100);
}

void LightFlicker::Update() {
    if (amount <= 0) return Apply(1);
    float time = float(Time::Now()) * speed;
    float noise = GradientNoise(time, _seed);
    float spike = 3 * Pow(GradientNoise(time * 2.7f, _seed + 37), 6);
    Apply(1 - amount * Clamp01(Lerp(noise, Max(noise, spike), Clamp01(sharpness))));
}

void LightFlicker::Apply(float factor) {
    if (factor == _factor) return;
    _factor = factor;
    if (_light) _light->intensity = factor * _baseIntensity;
}
