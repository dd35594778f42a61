// Lowers, muffles or thins the sound of the world. Each owner has a claim; the strongest one of each kind
// counts.
#pragma once

#include "engine/audio/AudioMixer.h"
#include "engine/objects/Component.h"
#include "engine/objects/Singleton.h"

#include <string>
#include <vector>

class WorldAudioDucker : public Component, public Singleton<WorldAudioDucker> {
    COMPONENT(WorldAudioDucker, Component);

public:
    // A volume of 1 changes nothing, and neither do muffle and thin at 0. Replaces the owner's earlier claim.
    void Duck(const Component& owner, float volume, float muffle, float fadeSeconds) {
        Duck(owner, volume, muffle, 0, fadeSeconds);
    }
    void Duck(const Component& owner, float volume, float muffle, float thin, float fadeSeconds);
    void Release(const Component& owner, float fadeSeconds);

protected:
    void Awake() override;
    void Update() override;
    void OnDestroy() override;

private:
    struct Levels {
        float volume = 1, muffle = 0, thin = 0;
        bool operator==(const Levels&) const = default;
    };
    struct Claim {
        const Component* owner; // only compared
        Levels levels;
    };
    void Recalculate(float fadeSeconds);
    void OpenFully();
    void Apply();
    void Write(const std::string& parameter, float value);

    std::shared_ptr<AudioMixer> _mixer;
    std::string _volumeParam = "WorldVolume", _cutoffParam = "WorldLowpassCutoff",
                _highpassParam = "WorldHighpassCutoff";
    float _openCutoffHz = 22000, _fullMuffleCutoffHz = 900;
    float _openHighpassHz = 10, _fullThinCutoffHz = 1400;

    std::vector<Claim> _claims;
    Levels _now, _target;
    float _fadeSeconds = 0.5f;
    bool _warnedMissingParam = false;
};
