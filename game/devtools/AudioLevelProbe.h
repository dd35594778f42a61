// Helps to find out why a sound is too quiet, too loud or silent: for each watched sound that starts, it logs how the
// voice is set up, and a little later how loud the sound was there and at the listener. For test scenes.
#pragma once

#include "engine/audio/AudioMixer.h"
#include "engine/audio/AudioSource.h"
#include "engine/objects/Component.h"
#include "game/audio/SoundDefinition.h"

#include <array>
#include <set>

class AudioLevelProbe : public Component {
    COMPONENT(AudioLevelProbe, Component);

public:
    static float Db(float linear); // at least -140

protected:
    void Awake() override;
    void Update() override;

private:
    static constexpr size_t SampleWindow = 1024;
    using Buffer = std::array<float, SampleWindow>;

    struct Level {
        float peak = 0, sumSq = 0;
        void Track(const Buffer& samples);
        std::string Text(int frames) const;
    };
    struct Probe {
        Ref<AudioSource> src;
        double until; // real time
        std::string header;
        Level source, listener;
        int frames = 0;
    };
    struct Voice {
        Ref<AudioSource> source;
        std::shared_ptr<AudioClip> lastClip;
        bool wasPlaying = false;
    };

    void FindPool();
    void FindStarts();
    void Measure();
    std::string Describe(const AudioSource& source, size_t voice) const;
    std::string DescribeListener(const AudioSource& source) const;

    // Set in the scene.
    std::vector<std::shared_ptr<SoundDefinition>> _watch; // empty: all sounds
    float _measureSeconds = 1.5f;
    std::shared_ptr<AudioMixer> _mixer;
    std::vector<std::string> _mixerParams{"SfxVolume", "MasterVolume", "WorldVolume", "WorldLowpassCutoff",
                                          "WorldHighpassCutoff"};

    std::set<const AudioClip*> _watched;
    std::vector<Voice> _voices;
    std::vector<Probe> _active;
    int _playCounter = 0;
};
