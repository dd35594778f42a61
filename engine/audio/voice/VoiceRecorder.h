// Records what a player says, in pieces that fit into the smallest datagram:
//
//     for (VoicePacket& packet : recorder.Take(VoiceActivation::ByLevel, 1)) Send(packet);
//
// A VoicePlayer turns them back into a voice.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class Microphone;
struct OpusEncoder;
struct SpeexPreprocessState_;

enum class VoiceActivation { Off, ByLevel, Open };

struct VoicePacket {
    static constexpr double Seconds = 0.02;
    static constexpr size_t MaxBytes = 200;

    uint16_t number; // keeps counting through pauses, and wraps around
    std::vector<uint8_t> sound;
};

class VoiceRecorder {
public:
    // "" is the system's microphone, which also stands in for one that isn't plugged in.
    explicit VoiceRecorder(std::string device);
    ~VoiceRecorder();

    // What was said since the last call.
    std::vector<VoicePacket> Take(VoiceActivation activation, float volume);
    // Closes the microphone until the next Take. What is known about its speaker isn't forgotten.
    void Rest();
    float Loudness() const { return _loudness; } // of what others hear, 0..1

private:
    void FollowMicrophone();
    int SuppressNoise();
    bool NoticeSpeech(int probability);
    void LearnLoudness();
    float Gain() const;
    void Amplify(float volume);

    std::string _device;
    std::optional<std::string> _found; // the device that is recorded from
    std::shared_ptr<Microphone> _microphone;
    double _lookAt = 0;
    OpusEncoder* _encoder;
    SpeexPreprocessState_* _cleaner;
    std::vector<float> _samples; // of the packet that is being filled
    size_t _filled = 0;
    uint16_t _number = 0;
    int _speechLeft = 0; // packets that are still sent after the last word
    float _level = 0;    // of the last packet
    int _lasting = 0;    // packets in a row of speech that doesn't fade
    float _speech;       // how loud it usually is
    int _memory = 0;     // packets that count for this
    float _gain = 1;     // at the end of the last packet
    float _loudness = 0;
};
