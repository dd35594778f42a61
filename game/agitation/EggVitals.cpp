/*
 * Turns agitation and digging into the numbers by which the materials move the flesh. Update eases
 * rate and amplitude, advances three waves, ages the pulses and sends the results; Ripple only
 * fills a slot and leaves the sending to Update. What OnEnable sends, such as the centre and the
 * pulse's reach, is not sent again until the component is next enabled.
 */
#include "game/agitation/EggVitals.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Material.h"
#include "game/agitation/AgitationManager.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrain.h"

COMPONENT_CLASS(EggVitals) {
    FIELDS(egg, calmRate, rousedRate, calmAmplitude, rousedAmplitude, breathOutward, responseTime, pulseReach,
           pulseAmplitude, pulseWidthFraction, pulseLife, pulseCooldown);
}

void EggVitals::Awake() {
    if (!egg) LogError("EggVitals: 'egg' is not assigned.");
    _pulses.assign(PulseSlots, {0, 0, 0, -1});
    _rate = calmRate;
    _amplitude = calmAmplitude;
}

void EggVitals::OnEnable() {
    EggTerrain::Dug().Add(this, [this](Vector3 place, float) { Ripple(place); });
    MaterialValues& materials = Material::Global();
    if (egg) materials.Set("_EggVitalsCentre", Vector4(egg->transform.Position(), 0));
    materials.Set("_EggBreathOutward", breathOutward);
    materials.Set("_EggPulseAmplitude", pulseAmplitude);
    materials.Set("_EggPulseReach", pulseReach);
    materials.Set("_EggPulseWidth", pulseReach * pulseWidthFraction);
    materials.Set("_EggPulseLife", pulseLife);
}

void EggVitals::OnDisable() {
    EggTerrain::Dug().Remove(this);
    // Update no longer runs after this, so the materials would otherwise keep the last breath and
    // pulses.
    _pulses.assign(PulseSlots, {0, 0, 0, -1});
    Material::Global().Set("_EggBreathAmplitude", 0.0f);
    Material::Global().Set("_EggPulses", _pulses);
}

void EggVitals::Update() {
    constexpr float WaveRates[] = {1, 0.83f, 0.61f};
    if (!egg) return;
    float agitation = Clamp01(AgitationManager::Agitation01()), step = Time::Delta();
    // The exponential makes the easing independent of the frame rate: after responseTime seconds
    // about 63% of the gap is closed.
    float follow = Clamp01(1 - Exp(-step / responseTime));
    _rate += (Lerp(calmRate, rousedRate, agitation) - _rate) * follow;
    _amplitude += (Lerp(calmAmplitude, rousedAmplitude, agitation) - _amplitude) * follow;
    for (size_t i = 0; i < 3; ++i) {
        // Phases are summed up step by step, so a change of rate does not make the waves jump. At
        // 7 breaths a minute the first wave takes about 8.6 seconds and the third about 14.
        _phases[i] += step * _rate / 60 * 2 * Pi * WaveRates[i];
        if (_phases[i] > 2 * Pi) _phases[i] -= 2 * Pi;
    }
    for (Vector4& pulse : _pulses) {
        if (pulse.w < 0) continue;
        pulse.w += step;
        if (pulse.w > pulseLife) pulse.w = -1;
        // Also set in the frame in which a pulse ends, so that its -1 reaches the materials.
        _pulsesDirty = true;
    }
    Material::Global().Set("_EggBreathAmplitude", _amplitude);
    Material::Global().Set("_EggBreathPhases", Vector4(_phases[0], _phases[1], _phases[2], 0));
    if (std::exchange(_pulsesDirty, false)) Material::Global().Set("_EggPulses", _pulses);
}

void EggVitals::Ripple(Vector3 worldPoint) {
    if (Time::Now() < _nextPulse) return;
    _nextPulse = Time::Now() + pulseCooldown;
    // Slots are reused in turn. By default one comes round again after at least 8 * 0.22 = 1.76
    // seconds, when its pulse of 0.9 seconds is over.
    _pulses[_nextSlot] = Vector4(worldPoint, 0);
    _nextSlot = (_nextSlot + 1) % PulseSlots;
    _pulsesDirty = true;
}
