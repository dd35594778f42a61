#include "engine/audio/AudioMixer.h"

#include "engine/audio/mix/Voice.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Peer.h"

#include <algorithm>
#include <fmt/format.h>

namespace {
constexpr const char* MixerPath = "Settings/Mixer";
PeerLocal<std::shared_ptr<AudioMixer>> s_mixer;
}

std::shared_ptr<AudioMixer> LoadAsset(const Json& source, const AudioMixer*) {
    if (source.AsText() != MixerPath) return nullptr;
    if (*s_mixer) return *s_mixer;

    auto mixer = std::make_shared<AudioMixer>();
    std::string file = Assets::FindFile(MixerPath, {".json"});
    Assets::InFile(file, [&] {
        mixer->Read(file.empty() ? Json::Parse(R"({"name": "Master"})") : Json::Load(file), -1);
    });
    return *s_mixer = mixer;
}

std::shared_ptr<AudioMixerGroup> LoadAsset(const Json& source, const AudioMixerGroup*) {
    if (source.AsText().empty()) return nullptr;
    auto groups = AudioMixer::Main().Groups(source.AsText());
    if (groups.empty()) source.Fail(fmt::format("the mixer has no group '{}'", source.AsText()));
    return groups.front();
}

AudioMixer& AudioMixer::Main() {
    return *s_mixer ? **s_mixer : *LoadAsset(Json(MixerPath), static_cast<const AudioMixer*>(nullptr));
}

void AudioMixer::Read(const Json& json, int parent) {
    auto group = std::make_shared<AudioMixerGroup>();
    group->mixer = this;
    group->_parent = parent;
    group->_index = int(_groups.size());
    group->name = json["name"].AsText();
    group->path = parent < 0 ? group->name : _groups[size_t(parent)]->path + "/" + group->name;
    _groups.push_back(group);

    for (auto& [key, value] : json.GetMembers()) {
        if (key == "name")
            continue;
        else if (key == "volume")
            for (const Json& each : value.IsList() ? value.Elements() : std::vector{value})
                ReadValue(each, group->_volumes.emplace_back(0.0f, ""));
        else if (key == "gain")
            group->_gain = float(value.AsReal());
        else if (key == "lowPass")
            ReadValue(value, group->_lowPass);
        else if (key == "highPass")
            ReadValue(value, group->_highPass);
        else if (key == "rooms")
            _rooms = value.AsBool() ? group->_index : _rooms;
        else if (key == "reverb") {
            ReverbPreset preset;
            TypeOf<ReverbPreset>().ReadJson(value, &preset, {});
            group->_reverb = SettingsOf(preset);
        } else if (key == "groups") {
            for (const Json& child : value.Elements()) Read(child, group->_index);
        } else
            value.Fail(fmt::format("a mixer group has no '{}'", key));
    }
}

void AudioMixer::ReadValue(const Json& json, AudioMixerGroup::Value& value) {
    if (!json.IsText()) {
        value.fixed = float(json.AsReal());
        return;
    }
    value.parameter = json.AsText();
    if (!Get(value.parameter)) _parameters.push_back({value.parameter, value.fixed});
}

std::vector<std::shared_ptr<AudioMixerGroup>> AudioMixer::Groups(std::string_view path) const {
    std::vector<std::shared_ptr<AudioMixerGroup>> found;
    for (auto& group : _groups)
        if (group->path == path || group->path.starts_with(std::string(path) + "/")) found.push_back(group);
    return found;
}

bool AudioMixer::Set(std::string_view parameter, float value) {
    for (auto& [known, held] : _parameters) {
        if (known != parameter) continue;
        if (IsFinite(value)) held = value;
        return true;
    }
    return false;
}

std::optional<float> AudioMixer::Get(std::string_view parameter) const {
    for (auto& [known, held] : _parameters)
        if (known == parameter) return held;
    return std::nullopt;
}

void AudioMixer::Describe(MixFrame& frame) const {
    auto now = [this](const AudioMixerGroup::Value& value) {
        return value.parameter.empty() ? value.fixed : *Get(value.parameter);
    };
    frame.groups.clear();
    for (auto& group : _groups) {
        float gain = ToGain(group->_gain);
        for (auto& volume : group->_volumes) gain *= ToGain(now(volume));
        frame.groups.push_back({group->_parent, gain, now(group->_lowPass), now(group->_highPass),
                                group->_reverb, group->listener});
    }
    frame.roomGroup = _rooms;
}
