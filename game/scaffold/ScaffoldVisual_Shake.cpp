/*
 * Makes a barely stable piece tremble in bursts with pauses between them. SetStability starts or
 * ends this when the piece becomes shakeable or stops being so, and Update counts down _shakeTimer
 * during a burst and _nextShakeIn during a pause. Each offset is added to the resting position
 * from Initialize, so the mesh cannot drift.
 */
#include "engine/math/Noise.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/scaffold/ScaffoldVisual.h"

namespace {
constexpr float ShakeFrequency = 15, ShakeAmplitude = 0.01f; // metres
constexpr Vector2 ShakeBurst{3, 4}, ShakeCooldown{6, 12};    // seconds
}

// The least stable ones that still stand.
bool ScaffoldVisual::IsShakeable(float stability) { return Approximately(stability, 1); }

void ScaffoldVisual::SetStability(float stability) {
    bool didShake = IsShakeable(_stability), shakes = IsShakeable(stability);
    _stability = stability;
    // Only a change starts a burst, so repeating the same stability restarts neither the shaking
    // nor the sound.
    if (shakes && !didShake) StartShake();
    if (!shakes && didShake) RestVisualMesh();
}

void ScaffoldVisual::StartShake() {
    _shakeTimer = Dice().Float(ShakeBurst.x, ShakeBurst.y);
    _nextShakeIn = 0;
    const Transform& place = visualMesh ? visualMesh->transform : transform;
    if (creakBurstSound) SoundFX::PlayAt(creakBurstSound, place.Position());
}

void ScaffoldVisual::RestVisualMesh() {
    if (visualMesh) visualMesh->transform.SetLocalPosition(_shakeBaseLocalPos);
    _shakeTimer = _nextShakeIn = 0;
}

void ScaffoldVisual::Update() {
    if (!visualMesh || !IsShakeable(_stability)) return;
    if (_shakeTimer <= 0) {
        _nextShakeIn -= Time::Delta();
        if (_nextShakeIn <= 0) StartShake();
        return;
    }
    _shakeTimer -= Time::Delta();
    if (_shakeTimer <= 0) {
        RestVisualMesh();
        _nextShakeIn = Dice().Float(ShakeCooldown.x, ShakeCooldown.y);
        return;
    }
    // The id moves each piece to another stretch of the noise, so that neighbours do not shake in
    // step.
    float time = float(Time::Now()) * ShakeFrequency, own = time + float(_pieceId) * 137.5f;
    Vector3 noise{GradientNoise(own, 0), GradientNoise(0, own + 43), GradientNoise(own + 89, time)};
    // The fade takes the last half second: with 0.25 seconds left, the amplitude is half of 0.01,
    // or 5 millimetres.
    float amplitude = Clamp01(2 * _shakeTimer) * ShakeAmplitude; // fades out at the end
    visualMesh->transform.SetLocalPosition(_shakeBaseLocalPos +
                                           (noise - Vector3{0.5f, 0.5f, 0.5f}) * 2 * amplitude);
}
