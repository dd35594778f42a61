#include "game/fleet/robots/RobotStatusLight.h"

#include "engine/objects/Time.h"
#include "engine/render/Renderer.h"

DESCRIBE_ENUM(RobotStatusLight::Status, Unpowered, Idle, Working, Charging, Broken)
COMPONENT_CLASS(RobotStatusLight) {
    FIELDS(eyeRenderer, materialIndex, colorProperty, strengthProperty, baseColorProperty, offColor,
           idleColor, workingColor, chargingColor, brokenColor, strengthRange, idlePulseHz, workingPulseHz,
           chargingPulseHz, brokenPulseHz);
}

void RobotStatusLight::SetStatus(Status status) {
    if (status == _status) return;
    _status = status;
    _phase = 0;
    if (status == Status::Unpowered) Show(offColor, 0);
}

void RobotStatusLight::Update() {
    if (_status == Status::Unpowered) return;
    const struct {
        Color color;
        float hz;
    } looks[] = {{idleColor, idlePulseHz},
                 {workingColor, workingPulseHz},
                 {chargingColor, chargingPulseHz},
                 {brokenColor, brokenPulseHz}};
    const auto& look = looks[size_t(_status) - 1];
    _phase = Repeat(_phase + Time::Delta() * look.hz, 1);
    Show(look.color, Lerp(strengthRange.x, strengthRange.y, 0.5f - 0.5f * Cos(2 * Pi * _phase)));
}

void RobotStatusLight::Show(Color color, float strength) {
    if (!eyeRenderer) return;
    MaterialValues& eye = eyeRenderer->Overrides(size_t(materialIndex));
    if (!colorProperty.empty()) eye.Set(colorProperty, strength > 0 ? color * strength : color);
    if (!strengthProperty.empty()) eye.Set(strengthProperty, strength);
    if (!baseColorProperty.empty()) eye.Set(baseColorProperty, color);
}
