// A portable radio. Its stations keep playing whether or not anybody listens: everybody who tunes in to one hears the
// same moment of it.
//
//     Radio.cpp        power, station and sound
//     Radio_Shows.cpp  its buttons, antenna, cone and display
#pragma once

#include "engine/objects/Tween.h"
#include "game/player/items/HeldItem.h"

#include <array>

struct ClipData;
class AudioSource;
class SkinnedMeshRenderer;
class UiText;

struct RadioStation {
    std::string nameKey; // empty: its number
    std::shared_ptr<AudioClip> clip;
    float volume = 1, startOffset = 0;
    RECORD(RadioStation);
};

class Radio : public HeldItem {
    COMPONENT(Radio, HeldItem);

public:
    void GetItemAttributes(std::vector<ItemAttribute>& attributes) const override;
    void GetActionPrompts(std::vector<std::string>& prompts) const override;
    void GetShopDescription(std::vector<std::string>& lines) const override;
    SaveData GetItemSaveData() const override;
    void ApplyItemSaveData(const SaveData& data) override;

    void OnUseStart() override;          // the next station
    void OnSecondaryUseStart() override; // on and off

protected:
    void Awake() override;
    void OnClientStart() override;
    void Update() override;

private:
    static constexpr int StationCount = 4;

    // What its user has chosen. The holder's own radio reacts at once, the others when the server tells them.
    struct Choice {
        bool on = false;
        int station = 0;
        bool operator==(const Choice&) const = default;
    };
    Choice Told() const; // by the server
    void Choose(Choice choice, bool clicks);
    void CmdSetPower(bool on);
    void CmdSetStation(int index);

    const RadioStation* Chosen() const { return _chosen.on ? &stations[size_t(_chosen.station)] : nullptr; }
    void Tune();
    void Begin(const RadioStation& station);
    static float BroadcastTime(const RadioStation& station); // the current position in its clip
    std::string StationLabel() const;

    // Moving parts and display
    enum Part { Button1, PowerButton = StationCount, Antenna, Speaker, PartCount };
    void Bend(Part part, float weight, float seconds, Ease ease);
    void ShowControls();
    void MoveSpeaker();
    void ShowStation();

    // Set in content
    std::vector<RadioStation> stations;
    int defaultStation = 0;
    Ref<AudioSource> source;
    float masterVolume = 1;
    float switchFade = 0.06f;     // seconds
    float resyncThreshold = 1.5f; // how many seconds it can lag behind the others
    Sound stationClick, powerClick;
    Ref<SkinnedMeshRenderer> bodyMesh;
    Ref<UiText> stationDisplay;
    float antennaExtendedWeight = 50;  // while nobody holds it
    float speakerFullScaleRms = 0.16f; // the loudness at which its cone moves fully
    bool stationPressWakes = true;

    Sync<bool> isOn{this};
    Sync<int> station{this};
    Choice _chosen;
    double _startedAt = -1; // on this client; -1: not yet

    const RadioStation* _playing = nullptr; // what its source is playing or waiting for
    std::shared_ptr<const ClipData> _samples;
    bool _waits = false; // for the samples
    float _level = 0;    // 0 to 1

    struct Bent {
        int shape = -1;
        float goal = -1;
        Tween motion;
    };
    std::array<Bent, PartCount> _parts;
    float _bass = 0, _loudness = 0;
    std::u32string _name; // on the display
    double _nameSince = 0;
};
