// Plays a voice that arrives in packets, on the AudioSource of the same object. It puts them in order and
// bridges lost ones.
#pragma once

#include "engine/audio/voice/VoiceRecorder.h"
#include "engine/objects/Component.h"

#include <map>
#include <span>

class AudioSource;
struct OpusDecoder;

class VoicePlayer : public Component {
    COMPONENT(VoicePlayer, Component);

public:
    ~VoicePlayer() override;

    static bool IsSound(std::span<const uint8_t> packet); // and no more than a packet can hold
    static bool IsAnyoneHeard();                          // loud enough to echo, now or a moment ago

    void Receive(VoicePacket packet);
    bool IsSpeaking() const { return _isSpeaking; }
    float Loudness() const { return _isSpeaking ? _loudness : 0; } // 0..1

protected:
    void Awake() override;
    void Update() override;

private:
    struct Samples; // on their way to the audio thread

    void PlayNext();
    bool MayEcho() const;

    AudioSource* _source = nullptr;
    std::shared_ptr<Samples> _samples;
    OpusDecoder* _decoder = nullptr;
    std::map<int64_t, std::vector<uint8_t>> _waiting; // by number, which doesn't wrap around here
    bool _isSpeaking = false;
    int64_t _next = 0;
    double _due = 0; // when the next one is due, in real time
    double _lastArrival = 0;
    float _loudness = 0;
};
