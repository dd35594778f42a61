#include "engine/audio/voice/VoicePlayer.h"

#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/mix/Effects.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

#include <atomic>
#include <opus/opus.h>

COMPONENT_CLASS(VoicePlayer) { type.Requires<AudioSource>(); }

namespace {
constexpr int PacketSamples = int(SampleRate * VoicePacket::Seconds);
constexpr double Patience = 0.06;        // for late packets
constexpr double LongestPause = 0.25;    // without any packets; after that, the voice has ended
constexpr int64_t LongestGap = 3;        // in packets; they are bridged, and longer gaps are skipped
constexpr size_t MostWaiting = 15;       // packets; with more, the voice would lag behind
constexpr size_t Lead = SampleRate / 25; // samples that the audio thread has before it needs them
PeerLocal<double> s_lastHeard;
}

struct VoicePlayer::Samples {
    static constexpr size_t Size = 1 << 14;
    float samples[Size] = {};
    std::atomic<size_t> written = 0, read = 0;

    // Samples that nobody fetches are dropped.
    void Write(const float* from, size_t count) {
        size_t at = written;
        if (at - read + count > Size) return;
        for (size_t i = 0; i < count; ++i) samples[(at + i) % Size] = from ? from[i] : 0;
        written = at + count;
    }
    void Read(float* to, size_t count, size_t channels) {
        size_t at = read, ready = std::min(count, written - at);
        for (size_t i = 0; i < ready * channels; ++i) to[i] = samples[(at + i / channels) % Size];
        read = at + ready;
    }
};

VoicePlayer::~VoicePlayer() {
    if (_decoder) opus_decoder_destroy(_decoder);
}

void VoicePlayer::Awake() {
    _source = gameObject.Get<AudioSource>();
    _samples = std::make_shared<Samples>();
    _decoder = opus_decoder_create(SampleRate, 1, nullptr);
    _source->AddCallback(this, [samples = _samples](float* to, int frames, int channels) {
        samples->Read(to, size_t(frames), size_t(channels));
    });
}

bool VoicePlayer::IsSound(std::span<const uint8_t> packet) {
    return !packet.empty() && packet.size() <= VoicePacket::MaxBytes &&
           opus_packet_get_nb_samples(packet.data(), int(packet.size()), SampleRate) == PacketSamples;
}

bool VoicePlayer::IsAnyoneHeard() { return Time::Unscaled() < *s_lastHeard + LongestPause; }

// Faint sounds, and voices from afar, don't get from the speakers to the microphone.
bool VoicePlayer::MayEcho() const {
    constexpr float Faint = 0.1f;
    const auto& ears = AudioListener::AllActive();
    if (!_isSpeaking || ears.empty()) return false;
    float distance =
        _source->spatialBlend * Distance(ears.front()->transform.Position(), transform.Position());
    return _loudness * _source->minDistance / Max(distance, _source->minDistance) > Faint;
}

void VoicePlayer::Receive(VoicePacket packet) {
    if (!IsSound(packet.sound)) return;
    _lastArrival = Time::Unscaled();
    int64_t ahead = int16_t(packet.number - uint16_t(_next));
    if (!_isSpeaking) {
        _isSpeaking = true;
        _next = packet.number;
        ahead = 0;
        _due = _lastArrival + Patience;
        _samples->Write(nullptr, Lead);
        _source->Play();
    }
    if (ahead >= 0) _waiting[_next + ahead] = std::move(packet.sound);
    if (_waiting.size() > MostWaiting) _waiting.erase(_waiting.begin());
}

void VoicePlayer::Update() {
    double now = Time::Unscaled();
    if (MayEcho()) *s_lastHeard = now;
    for (; _isSpeaking && now >= _due; _due += VoicePacket::Seconds) {
        if (!_waiting.empty()) {
            PlayNext();
            continue;
        }
        _due = now;
        if (now - _lastArrival < LongestPause) return;
        _isSpeaking = false;
        _source->Stop();
    }
}

void VoicePlayer::PlayNext() {
    auto packet = _waiting.begin();
    int64_t missing = packet->first - _next;
    if (missing > LongestGap) missing = 0;
    _next = packet->first - missing + 1;
    // A packet also holds a rough copy of the one before. Whatever was lost earlier is guessed.
    const uint8_t* sound = missing > 1 ? nullptr : packet->second.data();
    int size = missing > 1 ? 0 : int(packet->second.size());
    float samples[PacketSamples];
    int count = opus_decode_float(_decoder, sound, size, samples, PacketSamples, missing == 1);
    _loudness = 0;
    for (int i = 0; i < count; ++i) _loudness = Max(_loudness, Min(Abs(samples[i]), 1));
    if (count > 0) _samples->Write(samples, size_t(count));
    if (missing == 0) _waiting.erase(packet);
}
