// The tree of mixer groups that all sound runs through, from content/Settings/Mixer.json:
//
//     {"name": "Master", "volume": "MasterVolume", "groups": [
//         {"name": "World", "volume": "WorldVolume", "lowPass": "WorldLowpassCutoff", "rooms": true,
//         "groups": [
//             {"name": "Sfx", "volume": -3}]},
//         {"name": "Music", "volume": "MusicVolume"}]}
//
// A number is a fixed value. A name lets the game set the value by that name; several groups can share one,
// and a list of volumes adds up. Volumes are in decibels, cutoffs in hertz. "gain" comes on top of the
// volume, so that a volume that players leave in the middle sounds as loud as it should. "reverb" names a
// preset for the whole group.
//
// The group with "rooms" plays the reverb of the listener's room, and any sound that names no group.
#pragma once

#include "engine/audio/Reverb.h"
#include "engine/data/Json.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class AudioMixer;
struct MixFrame;

class AudioMixerGroup {
public:
    std::string name;
    std::string path; // "Master/World/Sfx"
    AudioMixer* mixer = nullptr;

    // For measuring: receives the group's share of the mix on the audio thread, as loud as it is there.
    using Listener = std::function<void(const float* stereo, int frames)>;
    std::shared_ptr<const Listener> listener;

private:
    friend class AudioMixer;
    struct Value {
        float fixed;
        std::string parameter;
    };
    int _index = 0, _parent = -1;
    float _gain = 0;
    std::vector<Value> _volumes;
    Value _lowPass{22000, ""}, _highPass{10, ""};
    ReverbSettings _reverb;
};

class AudioMixer {
public:
    std::string name = "Mixer";

    static AudioMixer& Main(); // this peer's

    // The group at that path and all groups below it.
    std::vector<std::shared_ptr<AudioMixerGroup>> Groups(std::string_view path) const;

    // Exposed parameters. False or nothing for a name that no group exposes.
    bool Set(std::string_view parameter, float value);
    std::optional<float> Get(std::string_view parameter) const;

    // For the audio system.
    void Describe(MixFrame& frame) const;
    int IndexOf(const AudioMixerGroup* group) const { return group ? group->_index : _rooms; }

private:
    friend std::shared_ptr<AudioMixer> LoadAsset(const Json& source, const AudioMixer*);
    void Read(const Json& json, int parent);
    void ReadValue(const Json& json, AudioMixerGroup::Value& value);

    std::vector<std::shared_ptr<AudioMixerGroup>> _groups; // parents first
    std::vector<std::pair<std::string, float>> _parameters;
    int _rooms = 0;
};

// "Settings/Mixer", and a group by its path in it.
std::shared_ptr<AudioMixer> LoadAsset(const Json& source, const AudioMixer*);
std::shared_ptr<AudioMixerGroup> LoadAsset(const Json& source, const AudioMixerGroup*);
