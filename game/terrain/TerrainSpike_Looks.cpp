#include "engine/effects/ParticleSystem.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"
#include "game/terrain/SpikeLightBudget.h"
#include "game/terrain/TerrainSpike.h"

// Moves from its old place to the flesh, then turns its way in. A spike that is already there, or far away, appears in
// its final place.
void TerrainSpike::StartDrive() {
    constexpr float MinDriveAnimDistance = 0.05f;
    _drive.Cancel();
    _seated = false;
    Vector3 from = transform.Position(), mouth = _embedPos.Get() + _embedNormal.Get() * _embedDepth;
    Quaternion turned = transform.Rotation();
    float away = Distance(from, _embedPos);
    if (away < MinDriveAnimDistance || away > _maxDriveAnimDistance) return SettleDriven();
    _drive = StartTween(
        gameObject, _approachDuration,
        [=, this](float t) { transform.SetPose(Lerp(from, mouth, t), Slerp(turned, _embedRot, t)); },
        {.ease = Ease::OutCubic, .done = [this] { DrillIn(); }});
}

void TerrainSpike::DrillIn() {
    Vector3 to = _embedPos, mouth = to + _embedNormal.Get() * _embedDepth;
    SoundFX::PlayAt(_drillSound, mouth);
    _seated = true;
    SpikeLightBudget::RankSoon();
    Quaternion rest = _screw ? _screw->transform.LocalRotation() : Quaternion{};
    _drive = StartTween(gameObject, _drillDuration,
                        [=, this](float t) {
                            transform.SetPose(Lerp(mouth, to, t), _embedRot);
                            TurnScrew(rest, _screwTurns * t);
                        },
                        {.ease = Ease::InOutSine, .done = [this] { SettleDriven(); }});
}

void TerrainSpike::SettleDriven() {
    transform.SetPose(_embedPos, _embedRot);
    _seated = true;
    SpikeLightBudget::RankSoon();
}

void TerrainSpike::PlayUnwind() {
    if (!_screw || _unwindTurns <= 0) return;
    Quaternion rest = _screw->transform.LocalRotation();
    _drive = StartTween(gameObject, _unwindDuration,
                        [=, this](float t) { TurnScrew(rest, -_unwindTurns * t); }, {.ease = Ease::OutCubic});
}

void TerrainSpike::TurnScrew(Quaternion rest, float turns) {
    Vector3 axis = _screwAxis.SqrLength() > 1e-4f ? _screwAxis.Normalized() : Vector3::Forward();
    if (_screw) _screw->transform.SetLocalRotation(rest * Quaternion::AngleAxis(turns * 360, axis));
}

void TerrainSpike::SetProtectEffect(bool on) {
    if (!_protectEffect) return;
    _protectEffect->size = Vector2{1, 1} * (2 * _protectRadius);
    if (on) return _protectEffect->Play();
    _protectEffect->Stop();
    _protectEffect->Clear();
}

void TerrainSpike::SetIntensity(float target) {
    if (!_intensityRenderer) return;
    _glow.Cancel();
    _glow = StartTween(
        gameObject, _intensity, target, _intensityDuration,
        [this](float value) {
            _intensity = value;
            _intensityRenderer->Overrides(size_t(_intensityMaterialIndex)).Set("_Intensity", value);
        },
        {.ease = Ease::OutCubic});
}

// The lamp

Vector3 TerrainSpike::LightPosition() const {
    return _light ? _light->transform.Position() : transform.Position();
}

void TerrainSpike::Update() {
    if (!_light) return;
    SpikeLightBudget::Tick();
    float target = WantsLight() && LightGranted ? 1 : 0;
    _lightLevel = MoveTowards(_lightLevel, target, Time::Delta() / _lightFadeDuration);
    _light->SetEnabled(_lightLevel > 0 && !IsPocketed());
    if (_lightLevel <= 0) return;
    float seed = float(NetId() & 65535) * 0.137f;
    _light->intensity = _lightFull * SmoothStep(0, 1, _lightLevel) * SpikeLightBudget::FlickerFactor(seed);
}

void TerrainSpike::BeginTimelapseLight() {
    if (!WantsLight()) return;
    _timelapseSaved = {_light->IsEnabled(), _light->intensity};
    _light->intensity = _lightFull;
    _light->SetEnabled(true);
}

void TerrainSpike::EndTimelapseLight() {
    if (!_timelapseSaved) return;
    _light->SetEnabled(_timelapseSaved->first);
    _light->intensity = _timelapseSaved->second;
    _timelapseSaved.reset();
}
