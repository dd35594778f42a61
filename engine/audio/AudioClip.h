// A sound that can be played: a recording (.ogg, .wav) or a described sound (.json, see SoundRecipe.h) from
// the content folder. "Sounds/Step#3" is a described sound's third variation.
//
// Length and format are known at once. The samples are made by a worker when they are first played or asked
// for; a peer without a sound card never makes them.
#pragma once

#include "engine/data/Json.h"

#include <memory>
#include <string>
#include <vector>

struct ClipData;

class AudioClip : public std::enable_shared_from_this<AudioClip> {
public:
    std::string name;
    int64_t samples = 0; // per channel
    int channels = 1;
    int frequency = 48000;
    bool isStreamed =
        false; // long: plays while its samples are being made, and keeps them only while it plays

    float Length() const { return float(double(samples) / frequency); } // seconds

    enum class DataState { Unloaded, Loading, Loaded, Failed };
    DataState State() const;
    void LoadData(); // asks for the samples and keeps them
    // For whoever holds its Data: whether the first samples are there. Always true without a sound card.
    bool CanBegin() const;

    // For whoever plays the clip.
    std::shared_ptr<const ClipData> Data() const;
    std::shared_ptr<const ClipData> MakeData() const; // here and now, even without a sound card

    static std::vector<std::shared_ptr<AudioClip>> All(); // that this peer holds, oldest first

private:
    friend std::shared_ptr<AudioClip> LoadAsset(const Json& source, const AudioClip*);
    using Make = std::function<void(ClipData& data)>;
    std::shared_ptr<ClipData> EmptyData() const;
    Make _make;
    mutable std::weak_ptr<ClipData> _data;
    mutable std::shared_ptr<ClipData> _kept;
};

// Null if there is no such file; throws JsonError for a broken one.
std::shared_ptr<AudioClip> LoadAsset(const Json& source, const AudioClip*);
