// Music that plays in the world or in a menu, on the audio source of its object. It comes and goes with a fade,
// and the director's music makes room for it.
#pragma once

#include "engine/objects/Component.h"

#include <vector>

class AudioSource;

class MusicSource : public Component {
    COMPONENT(MusicSource, Component);

public:
    bool ownsPlayback = true;                // else something else plays it, and this only asks for room
    bool spatial = true;                     // who is far away hears the director's music
    float silentWithin = 6, fullBeyond = 30; // metres, between which that fades
    bool tenseBreaksThrough = true;          // for tense music it is this one that makes room,
    float tenseSelfDuck = 0.2f;              // as much as this
    float fadeIn = 1, fadeOut = 1.5f;        // seconds
    float startOffset = 0;

    void SetPlaying(bool playing);
    float ScoreGain(const Transform* listener) const; // what it leaves of the director's music
    static const std::vector<MusicSource*>& All();    // enabled ones, as they came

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
