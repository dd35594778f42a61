// Plays the ambience of the listener's zone, and fades from one zone to the next. Every peer has one.
#pragma once

#include "game/audio/AmbianceZone.h"

class AmbianceManager : public Component {
    COMPONENT(AmbianceManager, Component);

public:
    float backgroundCrossfadeDuration = 1.5f;
    float firstPlayClipOffset = 10; // seconds, so that a first clip isn't heard from its very beginning

protected:
    void Update() override;
    void OnDestroy() override;

private:
    // A sound on its way in or out.
    struct Layer {
        SoundHandle handle;
        float volume = 0; // when fully faded in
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
    bool _foregroundLeaves = false; // the listener has left its zone
    double _nextForegroundAt = 0;
    bool _hasPlayedBackground = false, _hasPlayedForeground = false;
};
