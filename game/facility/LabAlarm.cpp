#include "game/facility/LabAlarm.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Light.h"
#include "engine/render/PostVolume.h"

COMPONENT_CLASS(LabAlarm) {
    FIELDS(spotlights, intensity, fadeIn, fadeOut, rotationSpeed, volume, volumeWeightMin, volumeWeightMax,
           volumePulseHz, alarmLoop);
}

void LabAlarm::Awake() {
    if (spotlights.empty()) LogError("LabAlarm: no spotlights");
    if (!volume) LogError("LabAlarm: no volume");
    if (!alarmLoop) LogError("LabAlarm: no alarmLoop");
    _room = transform.Forward();
    Switch(false);
}

void LabAlarm::Switch(bool on) {
    for (const auto& light : spotlights)
        if (light) {
            light->intensity = 0;
            light->SetEnabled(on);
        }
    if (volume) volume->SetEnabled(on);
}

void LabAlarm::Begin(const Sound& siren) {
    _stopping = false;
    if (!_running) {
        _running = true;
        _env = _sinePhase = 0;
        Switch(true);
    }
    const Sound& wanted = siren ? siren : alarmLoop;
    if (std::exchange(_sirenFading, false) || wanted != _playingSiren) _loop.Stop();
    _playingSiren = wanted;
    TryStartSiren();
}

void LabAlarm::End() {
    if (!IsRunning()) return;
    _stopping = _sirenFading = true;
    _loop.Stop(fadeOut);
}

// If no voice is free, it tries again in the next frame.
void LabAlarm::TryStartSiren() {
    if (_playingSiren && !_sirenFading && !_loop.IsPlaying())
        _loop = SoundFX::PlayLoopAttached(_playingSiren, transform);
}

void LabAlarm::Update() {
    if (!_running) return;
    TryStartSiren();
    float step = Time::Delta();
    transform.SetLocalRotation(transform.LocalRotation() *
                               Quaternion::AngleAxis(rotationSpeed * step, Vector3::Up()));
    float fade = _stopping ? fadeOut : fadeIn;
    _env = MoveTowards(_env, _stopping ? 0 : 1, fade > 0 ? step / fade : 1);
    for (const auto& light : spotlights) {
        if (!light) continue;
        float toRoom = Dot(light->transform.Forward(), _room); // so that it doesn't shine through the wall
        light->intensity = intensity * _env * InverseLerp(0.1f, 0.45f, toRoom);
    }
    _sinePhase += step * volumePulseHz * 2 * Pi;
    if (volume) volume->weight = _env * Lerp(volumeWeightMin, volumeWeightMax, (Sin(_sinePhase) + 1) / 2);
    if (!_stopping || _env > 1e-4f) return;
    _running = _stopping = false;
    Switch(false);
}
