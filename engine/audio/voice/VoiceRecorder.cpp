#include "engine/audio/voice/VoiceRecorder.h"

#include "engine/audio/Microphone.h"
#include "engine/audio/mix/Effects.h"
#include "engine/audio/voice/VoicePlayer.h"
#include "engine/math/Scalar.h"
#include "engine/objects/Time.h"

#include <opus/opus.h>
#include <speex/speex_preprocess.h>

namespace {
constexpr int BitsPerSecond = 24000, ExpectedLoss = 12; // percent
constexpr int PacketsAtOnce = 25;                       // any more that a long frame has held back are lost
constexpr int CleanedAtOnce = SampleRate / 100;
constexpr int CertainSpeech = 90; // percent; a fan is taken for speech with up to 80
constexpr float QuietestSpeech = 0.002f;
constexpr int PacketsAfterSpeech = 20;
constexpr float UsualSpeech = 0.075f, LeastGain = 0.1f, MostGain = 10;
constexpr int ShortestMemory = 50, LongestMemory = 1500;   // packets of speech
constexpr int KnownSpeaker = 500, BackgroundMemory = 7500; // likewise
constexpr float Background = 0.25f;                        // of the speaker's loudness
constexpr int PacketsOfVowel = 4;
constexpr float Fading = 0.75f; // from one packet to the next
}

VoiceRecorder::VoiceRecorder(std::string device)
    : _device(std::move(device)),
      _encoder(opus_encoder_create(SampleRate, 1, OPUS_APPLICATION_VOIP, nullptr)),
      _cleaner(speex_preprocess_state_init(CleanedAtOnce, SampleRate)),
      _samples(size_t(SampleRate * VoicePacket::Seconds)), _speech(UsualSpeech) {
    // Each packet also holds a rough copy of the one before.
    opus_encoder_ctl(_encoder, OPUS_SET_MAX_BANDWIDTH(OPUS_BANDWIDTH_WIDEBAND));
    opus_encoder_ctl(_encoder, OPUS_SET_BITRATE(BitsPerSecond));
    opus_encoder_ctl(_encoder, OPUS_SET_INBAND_FEC(1));
    opus_encoder_ctl(_encoder, OPUS_SET_PACKET_LOSS_PERC(ExpectedLoss));
}

VoiceRecorder::~VoiceRecorder() {
    opus_encoder_destroy(_encoder);
    speex_preprocess_state_destroy(_cleaner);
}

// Microphones are plugged in and out.
void VoiceRecorder::FollowMicrophone() {
    constexpr double Pause = 1; // seconds
    if (Time::Unscaled() < _lookAt || (_microphone && _microphone->IsOpening())) return;
    _lookAt = Time::Unscaled() + Pause;
    std::optional<std::string> found = Microphone::Find(_device);
    if (found == _found && (_microphone ? !_microphone->IsLost() : !found)) return;
    if (found != _found) _memory = ShortestMemory;
    _found = std::move(found);
    _microphone.reset();
    if (_found) _microphone = Microphone::Open(*_found, SampleRate);
    _loudness = 0;
}

void VoiceRecorder::Rest() {
    _microphone.reset();
    _lookAt = 0;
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
        bool isSpeech = NoticeSpeech(SuppressNoise());
        if (activation == VoiceActivation::Off || volume <= 0 || packets.size() == PacketsAtOnce ||
            (activation == VoiceActivation::ByLevel && !isSpeech))
            continue;
        LearnLoudness();
        Amplify(volume);
        VoicePacket packet{_number, std::vector<uint8_t>(VoicePacket::MaxBytes)};
        int size = opus_encode_float(_encoder, _samples.data(), int(_samples.size()), packet.sound.data(),
                                     int(packet.sound.size()));
        if (size <= 0) continue;
        packet.sound.resize(size_t(size));
        packets.push_back(std::move(packet));
    }
    return packets;
}

// Shouts are turned down at once, so that they don't crackle, and what follows them is slowly turned up again.
void VoiceRecorder::Amplify(float volume) {
    constexpr float Loudest = 0.9f, Rise = 1.05f;
    float peak = 0.001f;
    for (float sample : _samples) peak = Max(peak, Abs(sample));
    _gain = Min(_gain, Loudest / peak);
    float change = (Min(Gain(), Min(_gain * Rise, Loudest / peak)) - _gain) / float(_samples.size());
    for (float& sample : _samples) sample *= (_gain += change) * volume;
    for (float sample : _samples) _loudness = Max(_loudness, Abs(sample));
}

// Fans and mains hum. Returns how likely the rest is speech, in percent. The library also levels voices, but makes them
// quiet after a shout.
int VoiceRecorder::SuppressNoise() {
    int most = 0;
    int16_t samples[CleanedAtOnce];
    for (size_t at = 0; at < _samples.size(); at += CleanedAtOnce) {
        for (size_t i = 0; i < CleanedAtOnce; ++i)
            samples[i] = int16_t(Clamp(_samples[at + i], -1.0f, 1.0f) * 32767);
        speex_preprocess_run(_cleaner, samples);
        for (size_t i = 0; i < CleanedAtOnce; ++i) _samples[at + i] = float(samples[i]) / 32767;
        int probability = 0;
        speex_preprocess_ctl(_cleaner, SPEEX_PREPROCESS_GET_PROB, &probability);
        most = Max(most, probability);
    }
    return most;
}

// Returns whether somebody speaks, or did a moment ago.
bool VoiceRecorder::NoticeSpeech(int probability) {
    double power = 0;
    for (float sample : _samples) power += double(sample * sample);
    float before = std::exchange(_level, Sqrt(float(power / double(_samples.size()))));
    bool isSpeech = probability >= CertainSpeech && _level > QuietestSpeech / Gain();
    if (isSpeech) _speechLeft = PacketsAfterSpeech;
    _lasting = isSpeech && _level > before * Fading ? _lasting + 1 : 0;
    return _speechLeft-- > 0;
}

// Only from vowels, since the clicks of keys fade at once. Not while others are heard: it may be their echo from the
// speakers. Once a speaker is known, what is far quieter counts little: it is music, breath or somebody else in the
// room. But it does count, as people also turn their microphones down.
void VoiceRecorder::LearnLoudness() {
    if (_lasting < PacketsOfVowel || VoicePlayer::IsAnyoneHeard()) return;
    float weight = _level > _speech ? 2 : 1; // for the sake of everybody's ears
    _memory = Min(_memory + 1, LongestMemory);
    bool isBackground = _memory > KnownSpeaker && _level < _speech * Background;
    _speech *= Pow(_level / _speech, weight / float(isBackground ? BackgroundMemory : _memory));
}

// Microphones differ more than people do, so all voices are brought to the same loudness. This takes a few
// sentences, so whispers and shouts stay what they are.
float VoiceRecorder::Gain() const { return Clamp(UsualSpeech / _speech, LeastGain, MostGain); }
