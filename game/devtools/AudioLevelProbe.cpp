/*
 * Logs how loud watched sounds come out, at their voice and at the listener. Update looks for the
 * pool of voices until it has some; then FindStarts turns each start it notices into an entry of
 * _active, with a header that tells the voice's settings, and Measure feeds one buffer a frame to
 * each entry until its time is up. FindStarts runs before Measure, so an entry gets its first
 * buffer in the frame that made it. Times are unscaled, so slow motion doesn't stretch a
 * measurement.
 */
#include "game/devtools/AudioLevelProbe.h"

#include "engine/audio/AudioListener.h"
#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/math/Scalar.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/audio/AudioListenerUtil.h"

COMPONENT_CLASS(AudioLevelProbe) { FIELDS(_watch, _measureSeconds, _mixer, _mixerParams); }

// The tolerance is a millionth of the greater value, but at least a tiny amount, without which 0
// and 0 would fail the strict comparison. So 1.0000005 is about 1, while next to 0 hardly anything
// but 0 itself passes: a pan of 0.001 is told.
static bool IsAbout(float a, float b) {
    constexpr float smallest = 1.4e-45f;
    return Abs(a - b) < Max(1e-6f * Max(Abs(a), Abs(b)), 8 * smallest);
}

// Dividing by Log(10) makes it a decimal logarithm: 0.5 gives about -6. The lower limit keeps
// silence from becoming minus infinity.
float AudioLevelProbe::Db(float linear) { return 20 * Log(Max(linear, 1e-7f)) / Log(10); }

void AudioLevelProbe::Level::Track(const Buffer& samples) {
    float sum = 0;
    for (float sample : samples) {
        peak = Max(peak, Abs(sample));
        sum += sample * sample;
    }
    // Adds the mean square of one buffer, so that Text only has to divide by the number of
    // buffers.
    sumSq += sum / float(samples.size());
}

// `frames` is the number of Track calls and must not be 0. Two buffers with mean squares 0.04 and
// 0 give Sqrt(0.02), about 0.141 or -17 dB.
std::string AudioLevelProbe::Level::Text(int frames) const {
    return FormatText("rms={0,7:F2} dB  peak={1,7:F2} dB", {Db(Sqrt(sumSq / float(frames))), Db(peak)});
}

void AudioLevelProbe::Awake() {
    if (!_mixer) LogError("[AudioLevelProbe] no mixer");
    // The pointers in _watched only serve for comparison. If no clip is found here the set stays
    // empty, and FindStarts then takes every sound.
    for (const auto& sound : _watch)
        if (sound)
            for (const auto& clip : sound->clips)
                if (clip) _watched.insert(clip.get());
}

void AudioLevelProbe::Update() {
    if (_voices.empty()) FindPool();
    FindStarts();
    Measure();
}

void AudioLevelProbe::FindPool() {
    GameObject* pool = GameObject::FindByName("[SoundFX]"); // exists once something was played
    if (!pool) return;
    for (AudioSource* source : pool->GetAllInChildren<AudioSource>(true)) _voices.push_back({source});
    LogInfo("[AudioLevelProbe] attached to {} pool voices", _voices.size());
}

void AudioLevelProbe::FindStarts() {
    for (size_t v = 0; v < _voices.size(); ++v) {
        Voice& voice = _voices[v];
        const AudioSource* source = voice.source.Get();
        if (!source) continue;
        bool isPlaying = source->IsPlaying();
        // A voice of the pool is used again and again, so a new clip on a voice that never fell
        // silent is a start too.
        bool starts = isPlaying && (!voice.wasPlaying || source->clip != voice.lastClip);
        // Remembered before the filter below, for unwatched clips too. Otherwise a voice that goes
        // from a watched clip to an unwatched one and back would seem to have played the first all
        // along.
        voice.wasPlaying = isPlaying;
        voice.lastClip = source->clip;
        if (!starts || !source->clip || (!_watched.empty() && !_watched.contains(source->clip.get())))
            continue;
        // Counted first, because Describe prints the number: the first sound is #1.
        ++_playCounter;
        _active.push_back({voice.source, Time::Unscaled() + _measureSeconds, Describe(*source, v)});
    }
}

// The marks << >> highlight settings that are seldom intended.
std::string AudioLevelProbe::Describe(const AudioSource& source, size_t voice) const {
    // Needs a clip; FindStarts lets no voice without one get here.
    std::string text = FormatText("#{0} '{1}' voice={2:00} vol={3:F3} pitch={4:F3}",
                                  {_playCounter, source.clip->name, voice, source.volume, source.pitch});
    text += " group=" + (source.group ? source.group->name : "<NULL - BYPASSES MIXER>");
    text += FormatText(" blend={0:F2} spread={1:F0} min={2:F0} max={3:F0} rolloff={4}",
                       {source.spatialBlend, source.spread, source.minDistance, source.maxDistance,
                        TypeOf<Rolloff>().Names()[size_t(source.rolloff)]});
    if (source.mute) text += "  <<MUTED>>";
    if (source.bypassEffects) text += "  <<bypassEffects>>";
    if (source.bypassReverbZones) text += " bypassReverbZones";
    if (!IsAbout(source.panStereo, 0)) text += FormatText("  <<panStereo={0:F2}>>", {source.panStereo});
    if (!IsAbout(source.reverbZoneMix, 1))
        text += FormatText("  <<reverbZoneMix={0:F2}>>", {source.reverbZoneMix});
    if (!IsAbout(source.dopplerLevel, 1)) text += FormatText(" doppler={0:F2}", {source.dopplerLevel});
    text += DescribeListener(source);
    if (!_mixer) return text;
    text += " |";
    for (const std::string& name : _mixerParams) {
        if (name.empty()) continue;
        std::optional<float> value = _mixer->Get(name);
        text += value ? FormatText(" {0}={1:F1}", {name, *value}) : " " + name + "=<not exposed>";
    }
    return text;
}

std::string AudioLevelProbe::DescribeListener(const AudioSource& source) const {
    const AudioListener* listener = AudioListenerUtil::Active();
    if (!listener) return "  <<NO LISTENER>>";
    float distance = Distance(listener->transform.Position(), source.transform.Position());
    std::string text = FormatText(" | listener='{0}' dist={1:F1}m", {listener->gameObject.name, distance});
    size_t count = AudioListener::AllActive().size();
    return count == 1 ? text : text + fmt::format("  <<{} ENABLED LISTENERS>>", count);
}

void AudioLevelProbe::Measure() {
    Buffer samples;
    std::erase_if(_active, [&](Probe& probe) {
        // A voice that is destroyed before its time is up is dropped without a log line.
        if (!probe.src) return true;
        probe.src->ReadOutput(samples);
        probe.source.Track(samples);
        AudioListener::ReadOutput(samples);
        probe.listener.Track(samples);
        // Counted before the time is checked, so Text divides by at least 1 even if
        // _measureSeconds is 0.
        ++probe.frames;
        if (Time::Unscaled() < probe.until) return false;
        LogInfo("[AudioLevelProbe] {}\n    SOURCE  {}\n    LISTENER {}", probe.header,
                probe.source.Text(probe.frames), probe.listener.Text(probe.frames));
        return true;
    });
}
