/*
 * Plays one of four looping stations in step with the game's clock, so peers need to agree only on
 * power and station. A button changes _chosen on the owner's peer at once and sends a command; the
 * synced isOn and station carry it to the others, whose Update copies them into _chosen. Tune then
 * fades the source towards that choice, and the controls, cone and display follow. Update does
 * none of this before OnClientStart has set _startedAt.
 */
#include "game/tools/Radio.h"

#include "engine/audio/AudioSource.h"
#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/SkinnedMeshRenderer.h"
#include "engine/ui/canvas/UiText.h"
#include "game/day/GamePause.h"
#include "game/input/ControlGlyphs.h"
#include "game/words/LocalizationManager.h"

#include <cmath>

DESCRIBE_RECORD(RadioStation, nameKey, clip, volume, startOffset)
COMPONENT_CLASS(Radio) {
    FIELDS(stations, defaultStation, source, masterVolume, switchFade, resyncThreshold, stationClick,
           powerClick, bodyMesh, stationDisplay, antennaExtendedWeight, speakerFullScaleRms,
           stationPressWakes);
    COMMAND(CmdSetPower);
    COMMAND(CmdSetStation);
}

void Radio::Awake() {
    Super::Awake();
    if (stations.size() != StationCount)
        LogError("[Radio] '{}' has {} stations, expected {}", gameObject.name, stations.size(), StationCount);
    // Wrong content is reported but still gets four entries, so every clamped index stays valid.
    // An added station has no clip and stays silent.
    stations.resize(StationCount);
    station = Clamp(defaultStation, 0, StationCount - 1);
    for (size_t i = 0; i < stations.size(); ++i)
        if (!stations[i].clip) LogError("[Radio] '{}' station {} has no clip", gameObject.name, i + 1);
}

void Radio::OnClientStart() {
    Super::OnClientStart();
    _chosen = Told();
    _startedAt = Time::Now();
}

// Whatever a host says, there are no other stations.
Radio::Choice Radio::Told() const { return {isOn, Clamp(station.Get(), 0, StationCount - 1)}; }

void Radio::Update() {
    Super::Update();
    if (_startedAt < 0) return;
    constexpr double Grace = 0.5; // seconds during which a world that is being received stays quiet
    // The holder's own choice isn't overwritten, since the server's values may still be older than
    // the last press.
    if (!IsOwner() || !holder) Choose(Told(), Time::Now() > _startedAt + Grace);
    Tune();
    ShowControls();
    MoveSpeaker();
    ShowStation();
}

// The buttons

void Radio::OnUseStart() {
    if (!IsOwner() || (!_chosen.on && !stationPressWakes)) return;
    // From the last station, 3, it goes on to (3 + 1) % 4 = 0. A radio that was off wakes at the
    // station it had.
    int next = _chosen.on ? (_chosen.station + 1) % StationCount : _chosen.station;
    Choose({true, next}, true);
    // No CmdSetPower is needed, because CmdSetStation also turns the radio on.
    Send<&Radio::CmdSetStation>(next);
}

void Radio::OnSecondaryUseStart() {
    if (!IsOwner()) return;
    Choose({!_chosen.on, _chosen.station}, true);
    Send<&Radio::CmdSetPower>(_chosen.on);
}

void Radio::CmdSetPower(bool on) {
    if (holder) isOn = on;
}

void Radio::CmdSetStation(int index) {
    if (!holder || index < 0 || index >= StationCount) return;
    isOn = true;
    station = index;
}

void Radio::Choose(Choice choice, bool clicks) {
    Choice before = std::exchange(_chosen, choice);
    if (before == choice || !clicks) return;
    SoundFX::PlayAttached(before.on != choice.on ? powerClick : stationClick, transform);
}

// The sound

float Radio::BroadcastTime(const RadioStation& station) {
    double length = double(station.clip->samples) / station.clip->frequency;
    // A negative startOffset can make this negative, as fmod keeps the sign. With a length of 60,
    // a clock at 10 and an offset of -25 it is -15, which becomes 45.
    double time = std::fmod(GameTime::Now() + double(station.startOffset), length);
    return float(time < 0 ? time + length : time);
}

// The current sound fades out before the next one begins. If it lags behind the others, it starts again.
void Radio::Tune() {
    const RadioStation* wanted = Chosen();
    if (_playing && !_waits && source->IsPlaying()) {
        float half = _playing->clip->Length() / 2;
        // The shorter way round the loop. In a clip of 60 seconds, with the broadcast at 1 and the
        // source at 59, 90 + 1 - 59 = 32, and 32 - 30 gives 2 instead of -58.
        float drift = std::fmod(half * 3 + BroadcastTime(*_playing) - source->ClipTime(), half * 2) - half;
        // Wanting nothing fades the sound out and clears _playing. The next frame then finds the
        // station missing and starts it at the right moment.
        if (Abs(drift) > resyncThreshold) wanted = nullptr;
    }
    bool isTuned = _playing == wanted;
    // Fading out before a new station takes half of switchFade.
    float speed = wanted && !isTuned ? 2 : 1;
    _level = MoveTowards(_level, isTuned && wanted && !_waits ? 1 : 0, speed * Time::Delta() / switchFade);
    if (!isTuned && _level <= 0) {
        source->Stop();
        _playing = wanted && wanted->clip ? wanted : nullptr;
        _samples = _playing ? _playing->clip->Data() : nullptr;
        _waits = _playing;
    }
    // _waits is only set together with a station that has a clip, so _playing needs no check here.
    if (_waits && _playing->clip->CanBegin()) Begin(*_playing);
    source->volume = _playing ? _level * masterVolume * _playing->volume : 0;
}

void Radio::Begin(const RadioStation& begun) {
    _waits = false;
    source->clip = begun.clip;
    source->loop = true;
    // The position is taken now and not when the station was chosen, so waiting for the samples
    // causes no lag.
    source->SetClipTime(BroadcastTime(begun));
    source->Play();
}

// Descriptions and prompts

std::string Radio::StationLabel() const {
    if (!_chosen.on) return LocalizationManager::Get("Radio_Off");
    const std::string& key = stations[size_t(_chosen.station)].nameKey;
    return key.empty() ? LocalizationManager::Get("Radio_Station_Number", {_chosen.station + 1})
                       : LocalizationManager::Get(key);
}

void Radio::GetItemAttributes(std::vector<ItemAttribute>& attributes) const {
    Super::GetItemAttributes(attributes);
    attributes.push_back(ItemAttribute::Text("Attr_Radio_Station", StationLabel()));
}

void Radio::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_Radio_NextStation"));
    prompts.push_back(ControlGlyphs::Prompt("secondary", "Prompt_Radio_Power"));
}

void Radio::GetShopDescription(std::vector<std::string>& lines) const {
    lines.push_back(LocalizationManager::Get("Item_Radio_Stat_Stations", {StationCount}));
}

HeldItem::SaveData Radio::GetItemSaveData() const {
    SaveData data = Super::GetItemSaveData();
    data["radioOn"] = isOn ? "1" : "0";
    data["radioStation"] = std::to_string(station);
    return data;
}

void Radio::ApplyItemSaveData(const SaveData& data) {
    SERVER_ONLY();
    Super::ApplyItemSaveData(data);
    // A save without these keys leaves the defaults from Awake.
    if (auto saved = SavedNumber(data, "radioStation")) station = Clamp(*saved, 0, StationCount - 1);
    if (auto saved = data.find("radioOn"); saved != data.end()) isOn = saved->second == "1";
}
