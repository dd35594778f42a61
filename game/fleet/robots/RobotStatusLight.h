// A robot's eye: its colour and pulse show the robot's state.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class Renderer;

class RobotStatusLight : public Component {
    COMPONENT(RobotStatusLight, Component);

public:
    enum class Status : uint8_t { Unpowered, Idle, Working, Charging, Broken };

    Status Current() const { return _status; }
    void SetStatus(Status status); // on this peer; restarts its pulse

protected:
    void Awake() override { Show(offColor, 0); }
    void Update() override;

private:
    void Show(Color color, float strength);

    Ref<Renderer> eyeRenderer;
    int materialIndex = 0;
    std::string colorProperty = "_EmissionColor", strengthProperty = "_EmissionStrength",
                baseColorProperty = "_BaseColor"; // of the eye's material; empty ones are left alone
    Color offColor{0.05f, 0.05f, 0.05f};
    Color idleColor{0.15f, 0.9f, 0.25f}, workingColor{0.15f, 0.9f, 0.25f}, chargingColor{1, 0.75f, 0.15f},
        brokenColor{1, 0.12f, 0.08f};
    Vector2 strengthRange{0.6f, 1.4f}; // in a pulse
    float idlePulseHz = 0.4f, workingPulseHz = 1.2f, chargingPulseHz = 0.7f, brokenPulseHz = 4;

    Status _status = Status::Unpowered;
    float _phase = 0; // in pulses
};
ENUM(RobotStatusLight::Status);
