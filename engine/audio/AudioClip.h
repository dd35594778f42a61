// A sound that can be played: a recording (.ogg, .wav) or a described sound (.json, see SoundRecipe.h) from
// the content folder. "Sounds/Step#3" is the third variation of a described one.
//
// Length and format are known at once; the samples come when they are first played or asked for, on a worker.
// A peer without a sound card never makes them.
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
    // For whoever holds its Data: the first samples are there. Without a sound card none are waited for.
    bool CanBegin() const;

    // For who plays the clip.
    std::shared_ptr<const ClipData> Data() const;
    std::shared_ptr<const ClipData> MakeData() const; // here and now, also without a sound card

    static std::vector<std::shared_ptr<AudioClip>> All(); // that this peer holds, in the order they came

private:
    friend std::shared_ptr<AudioClip> LoadAsset(const Json& source, const AudioClip*);
    using Make = std::function<void(ClipData& data)>;
    std::shared_ptr<ClipData> EmptyData() const;
    Make _make;
    mutable std::weak_ptr<ClipData> _data;
    mutable std::shared_ptr<ClipData> _kept;
};

// None when there is no such file; throws JsonError for a broken one.
std::shared_ptr<AudioClip> LoadAsset(const Json& source, const AudioClip*);
