#include "engine/audio/voice/VoiceRecorder.h"

#include "engine/audio/Microphone.h"
#include "engine/audio/mix/Effects.h"
#include "engine/math/Scalar.h"
#include "engine/objects/Time.h"

#include <opus/opus.h>

namespace {
constexpr int BitsPerSecond = 24000, ExpectedLoss = 12; // percent
constexpr int PacketsAtOnce = 25;                       // any more that a long frame has held back are lost
constexpr float QuietestSpeech = 0.004f, SpeechOverNoise = 3, NoiseRise = 1.002f;
constexpr int PacketsAfterSpeech = 20;
}

VoiceRecorder::VoiceRecorder(std::string device)
    : _device(std::move(device)),
      _encoder(opus_encoder_create(SampleRate, 1, OPUS_APPLICATION_VOIP, nullptr)),
      _samples(size_t(SampleRate * VoicePacket::Seconds)) {
    // Each packet also holds a rough copy of the one before.
    opus_encoder_ctl(_encoder, OPUS_SET_MAX_BANDWIDTH(OPUS_BANDWIDTH_WIDEBAND));
    opus_encoder_ctl(_encoder, OPUS_SET_BITRATE(BitsPerSecond));
    opus_encoder_ctl(_encoder, OPUS_SET_INBAND_FEC(1));
    opus_encoder_ctl(_encoder, OPUS_SET_PACKET_LOSS_PERC(ExpectedLoss));
}

VoiceRecorder::~VoiceRecorder() { opus_encoder_destroy(_encoder); }

// Microphones are plugged in and out.
void VoiceRecorder::FollowMicrophone() {
    constexpr double Pause = 1; // seconds
    if (Time::Unscaled() < _lookAt || (_microphone && _microphone->IsOpening())) return;
    _lookAt = Time::Unscaled() + Pause;
    std::optional<std::string> found = Microphone::Find(_device);
    if (found == _found && !(_microphone && _microphone->IsLost())) return;
    _found = std::move(found);
    _microphone.reset();
    if (_found) _microphone = Microphone::Open(*_found, SampleRate);
    _loudness = 0;
}

std::vector<VoicePacket> VoiceRecorder::Take(VoiceActivation activation, float volume) {
    FollowMicrophone();
    std::vector<VoicePacket> packets;
    while (_microphone) {
        _filled += _microphone->Read(std::span(_samples).subspan(_filled));
        if (_filled < _samples.size()) break;
        _filled = 0;
        ++_number;
        _loudness = 0;
        bool isSpeech = IsSpeech(_samples);
        if (activation == VoiceActivation::Off || volume <= 0 || packets.size() == PacketsAtOnce ||
            (activation == VoiceActivation::ByLevel && !isSpeech))
            continue;
        for (float& sample : _samples) _loudness = Max(_loudness, Abs(sample *= volume));
        _loudness = Min(_loudness, 1);
        VoicePacket packet{_number, std::vector<uint8_t>(VoicePacket::MaxBytes)};
        int size = opus_encode_float(_encoder, _samples.data(), int(_samples.size()), packet.sound.data(),
                                     int(packet.sound.size()));
        if (size <= 0) continue;
        packet.sound.resize(size_t(size));
        packets.push_back(std::move(packet));
    }
    return packets;
}

// Louder than the room's own noise, or was a moment ago.
bool VoiceRecorder::IsSpeech(const std::vector<float>& samples) {
    double power = 0;
    for (float sample : samples) power += double(sample * sample);
    float level = Sqrt(float(power / double(samples.size())));
    _noise = Min(level, _noise * NoiseRise + 1e-6f);
    if (level > Max(QuietestSpeech, _noise * SpeechOverNoise)) _speechLeft = PacketsAfterSpeech;
    return _speechLeft-- > 0;
}
