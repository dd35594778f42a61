// A lamp that can be switched: its lights, and the glow of its glass. While it is on it flickers now and then, by a
// clock and a seed that all peers share, so that everybody sees it go dark at the same moment.
//
//     lamp->flickerSeed = NetId();
//     lamp->SetOn(true);
#pragma once

#include "engine/objects/Component.h"

#include <optional>
#include <vector>

class Renderer;

class ToggleableLight : public Component {
    COMPONENT(ToggleableLight, Component);

public:
    struct EmissiveTarget {
        Ref<Renderer> renderer;
        int materialIndex = 0;
        RECORD(EmissiveTarget);
    };

    std::vector<Ref<GameObject>> lightObjects;
    std::vector<EmissiveTarget> emissiveTargets; // that glow while it is lit
    Color emissionColor;
    float emissionIntensity = 2;
    std::string emissionColorProperty = "_EmissionColor", emissionKeyword = "_EMISSION";

    // This share of all stretches of `flickerWindow` seconds has a flicker, made of short blinks. Shorter ones can be
    // more than three flashes a second, which can cause seizures.
    float flickerChance = 0.18f, flickerWindow = 9;
    Vector2 flickerDurationRange{0.12f, 0.45f};
    float flickerBlinkLength = 0.17f, flickerDarkBias = 0.45f;
    float dyingStartDarkBias = 0.08f, dyingEndDarkBias = 0.85f;
    float sputterDarkBias = 0.3f, sputterBlinkLength = 0.17f;

    uint32_t flickerSeed = 0;

    void SetOn(bool on);
    bool IsOn() const { return _on; } // even while it flickers
    // Goes dark more and more often in the seconds before that GameTime; 0: it isn't dying.
    void SetDying(double deadline, float leadSeconds);
    void SetSputtering(bool sputtering) { _sputtering = sputtering; }

protected:
    void Awake() override;
    void Update() override;

private:
    bool IsDarkAt(double time) const;
    bool IsInFlicker(double time) const;
    void RefreshVisual();
    void WriteEmission(bool lit);

    bool _on = false, _flickerDark = false, _sputtering = false;
    std::optional<bool> _appliedLit;
    double _dyingDeadline = 0;
    float _dyingLead = 0;
};
