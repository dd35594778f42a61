// Plays the air of the zone in which the listener stands, and fades from one to the next. Every peer has one.
#pragma once

#include "game/audio/AmbianceZone.h"

class AmbianceManager : public Component {
    COMPONENT(AmbianceManager, Component);

public:
    float backgroundCrossfadeDuration = 1.5f;
    float firstPlayClipOffset = 10; // seconds: nobody has to hear each clip's beginning first

protected:
    void Update() override;
    void OnDestroy() override;

private:
    // A sound on its way in or out.
    struct Layer {
        SoundHandle handle;
        float volume = 0; // when it has fully come
        float fade = 0;

        void Move(float step);
        void Stop(float fadeOut = 0);
    };

    void SwitchProfile(std::shared_ptr<AmbianceProfile> profile);
    void StartBackground();
    void UpdateForeground();
    void StartForeground();
    void ScheduleForeground();

    std::shared_ptr<AmbianceProfile> _profile;
    Layer _background, _previousBackground, _foreground;
    bool _foregroundLeaves = false; // its zone was left
    double _nextForegroundAt = 0;
    bool _hasPlayedBackground = false, _hasPlayedForeground = false;
};
