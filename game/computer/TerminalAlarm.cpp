#include "game/computer/TerminalAlarm.h"

#include "engine/objects/Time.h"
#include "engine/render/Light.h"
#include "engine/render/MeshRenderer.h"
#include "game/agitation/AgitationManager.h"

COMPONENT_CLASS(TerminalAlarm) {
    FIELDS(alarmRenderer, litStrength, darkStrength, alarmLight, litIntensity, flashRate, tintFromHeat,
           heatGradient, alarmLoop, fadeIn, fadeOut);
}

void TerminalAlarm::Awake() {
    ApplyGlow();
    if (alarmLight) alarmLight->SetEnabled(false);
}

void TerminalAlarm::Update() {
    if (tintFromHeat) TintByHeat();
    float fade = _isLit ? fadeIn : fadeOut, target = _isLit ? 1 : 0;
    if (_env != target) {
        _env = fade > 0 ? MoveTowards(_env, target, Time::Delta() / fade) : target;
        ApplyGlow();
    }
    PlayLoop();
    if (!alarmLight) return;
    if (alarmLight->IsEnabled() != (_env > 0)) alarmLight->SetEnabled(_env > 0);
    alarmLight->intensity = litIntensity * _env * Abs(Sin(float(Time::Now() * flashRate)));
}

void TerminalAlarm::ApplyGlow() {
    if (alarmRenderer)
        alarmRenderer->Overrides().Set("_EmissionStrength", Lerp(darkStrength, litStrength, _env));
}

// In steps of a hundredth.
void TerminalAlarm::TintByHeat() {
    float heat = Round(Clamp01(AgitationManager::Agitation01()) * 100) / 100;
    if (heat == std::exchange(_tintHeat, heat)) return;
    Color color = heatGradient.Evaluate(heat);
    if (alarmRenderer) alarmRenderer->Overrides().Set("_EmissionColor", color);
    if (alarmLight) alarmLight->color = color;
}

void TerminalAlarm::PlayLoop() {
    if (!alarmLoop) return;
    if (_env == 0) return _loop.Stop();
    if (!_loop.IsPlaying())
        _loop = SoundFX::PlayLoopAttached(alarmLoop, transform); // all voices might be taken
    _loop.SetVolume(alarmLoop->volume * _env);
}
