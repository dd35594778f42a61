// The running sound of a machine or creature. Its owner says in every frame how busy it is, from 0 to 1:
//
//     _motor->Drive(speed / topSpeed, !IsBroken());
//
// Pitch and volume follow. A motor that is far away or at rest takes no voice.
#pragma once

#include "engine/math/Curve.h"
#include "engine/objects/Component.h"
#include "game/audio/SoundFX.h"

class BotMotorLoop : public Component {
    COMPONENT(BotMotorLoop, Component);

public:
    Sound loop;
    Ref<GameObject> source;                                 // where it sounds; null: here
    Vector2 pitchRange{0.85f, 1.2f}, volumeRange{0.35f, 1}; // at rest and at full activity
    Curve pitchCurve;                                      // of the activity, before the range; empty: linear
    float smoothing = 0.12f, fadeDuration = 0.25f;         // seconds
    float silenceThreshold = 0.02f, wakeThreshold = 0.08f; // stops below the first, starts above the second
    float audibleRangePadding = 5;                         // metres beyond the sound's own

    void Drive(float activity, bool mayPlay);

protected:
    void Awake() override;
    void OnDisable() override { Stop(0); }

private:
    bool IsInEarshot() const;
    void Sounding();
    void Stop(float fadeOut);
    Transform& Source() const;

    SoundHandle _handle;
    float _activity = 0, _activityVelocity = 0;
    float _fadeIn = 0;
    bool _running = false;
};
