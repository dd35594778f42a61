// The lamp on a terminal that calls people to it. Each peer lights its own.
#pragma once

#include "engine/math/Gradient.h"
#include "engine/objects/Component.h"
#include "game/audio/SoundFX.h"

class Light;
class MeshRenderer;

class TerminalAlarm : public Component {
    COMPONENT(TerminalAlarm, Component);

public:
    void SetLit(bool lit) { _isLit = lit; }
    bool IsLit() const { return _isLit; }

protected:
    void Awake() override;
    void Update() override;
    void OnDisable() override { _loop.Stop(); }

private:
    void TintByHeat();
    void ApplyGlow();
    void PlayLoop();

    Ref<MeshRenderer> alarmRenderer;
    float litStrength = 1, darkStrength = 0;
    Ref<Light> alarmLight;
    float litIntensity = 2, flashRate = 3; // radians a second, in which the light swells and fades
    bool tintFromHeat = false;             // by the egg's agitation
    Gradient heatGradient{{{0, {0.16f, 0.85f, 0.3f}}, {0.55f, {1, 0.72f, 0.15f}}, {1, {1, 0.13f, 0.1f}}}, {}};
    Sound alarmLoop;
    float fadeIn = 0.25f, fadeOut = 0.6f;

    bool _isLit = false;
    float _env = 0; // how far it is lit
    float _tintHeat = -1;
    SoundHandle _loop;
};
