// Music that plays in the world or in a menu, on the audio source of its object. It comes and goes with a fade,
// and the director's music makes room for it.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Listed.h"

#include <vector>

class AudioSource;

class MusicSource : public Component, public Listed<MusicSource> {
    COMPONENT(MusicSource, Component);

public:
    bool ownsPlayback = true;                // otherwise something else plays it, and this only asks for room
    bool spatial = true;                     // players far away hear the director's music
    float silentWithin = 6, fullBeyond = 30; // metres, between which that fades in
    bool tenseBreaksThrough = true;          // tense music makes this source give way instead,
    float tenseSelfDuck = 0.2f;              // down to this volume
    float fadeIn = 1, fadeOut = 1.5f;        // seconds
    float startOffset = 0;

    void SetPlaying(bool playing);
    float ScoreGain(const Transform* listener) const; // what it leaves of the director's music

protected:
    void Awake() override;
    void OnEnable() override;
    void Update() override;
    void OnDisable() override;

private:
    void TryToStart();

    AudioSource* _source = nullptr;
    float _baseVolume = 1, _level = 0, _tenseLevel = 1;
    bool _wanted = false;
};
