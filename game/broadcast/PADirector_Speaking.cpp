#include "engine/audio/Audio.h"
#include "engine/audio/AudioMixer.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/render/Camera.h"
#include "game/broadcast/ObjectiveBanner.h"
#include "game/broadcast/PADirector.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/settings/DebugConsole.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>

namespace {
constexpr double LongestLoad = 2; // real seconds that a recording can take to load

PeerLocal<bool> s_muted;
StartUp s_commands(StartUp::AfterScene, "PADirector", [] {
    DebugConsole::RegisterCommand("mute_pa", &PADirector::DebugMute);
    DebugConsole::RegisterCommand("pa_history", &PADirector::LogHistory);
});
}

bool PADirector::IsOnBanner() const { return IsSpeaking() || (banner && banner->IsShowing()); }

void PADirector::RpcAnnounce(std::string id, int occurrence, int option, std::string argument,
                             bool argumentIsKey, bool withChime) {
    const PAAnnouncementDef* announcement = PAScript::Instance().Find(id);
    if (!announcement) return LogError("[PA] can't play '{}', not in pa.json", id);
    auto at = [](auto& list, int index) {
        return index >= 0 && size_t(index) < list.size() ? &list[size_t(index)] : nullptr;
    };
    const PAOccurrence* said = at(announcement->occurrences, occurrence);
    const std::vector<PALine>* lines = said ? at(said->options, option) : nullptr;
    if (!lines || lines->empty())
        return LogError("[PA] can't play '{}' occurrence {} option {}, not in pa.json", id, occurrence,
                        option);
    if (IsMuted()) return ShowWhatFollows(*announcement);
    AbortDelivery();
    if (banner) banner->EndSpeech();
    _speaking = announcement;
    _routine = StartRoutine(Deliver(announcement, lines, std::move(argument), argumentIsKey, withChime));
}

void PADirector::AbortDelivery() {
    _routine.Stop();
    if (source) source->Stop();
}

void PADirector::StopSpeaking() {
    AbortDelivery();
    if (banner) banner->AbortSpeech();
    if (!IsServer()) return;
    ServerClearQueue("silenced");
    _busyUntil = -std::numeric_limits<double>::infinity();
}

Routine PADirector::Deliver(const PAAnnouncementDef* announcement, const std::vector<PALine>* lines,
                            std::string argument, bool argumentIsKey, bool withChime) {
    if (withChime) co_await PlayChime(announcement);
    for (const PALine& line : *lines)
        if (!line.IsEmpty()) co_await SpeakLine(&line, &line == &lines->back(), argument, argumentIsKey);
    if (announcement->tip.empty() && announcement->waypoints.empty()) co_return;
    co_await Until{[this] { return !banner || !banner->IsShowing() || banner->isBehindMenu; }};
    ShowWhatFollows(*announcement);
}

Routine PADirector::PlayChime(const PAAnnouncementDef* announcement) {
    const PAScript& script = PAScript::Instance();
    const std::string& name = script.LeadInFor(*announcement);
    if (name.empty()) co_return;
    auto chime = PAScript::ClipFor(name);
    if (!chime) {
        LogError("[PA] '{}' lead-in '{}' has no wav in Resources/Audio/PA", announcement->id, name);
        co_return;
    }
    co_await Prepare(chime);
    if (source) source->PlayOneShot(chime);
    float wait = chime->Length() + script.LeadInPauseFor(*announcement);
    if (wait > 0) co_await Seconds{wait};
}

Routine PADirector::SpeakLine(const PALine* line, bool isLast, std::string argument, bool argumentIsKey) {
    const PAScript& script = PAScript::Instance();
    auto clip = PAScript::ClipFor(line->ClipName());
    bool hasText = !line->key.empty() && LocalizationManager::Has(line->key);
    if (!line->key.empty() && !hasText &&
        std::find(_notedAudioOnly.begin(), _notedAudioOnly.end(), line->key) == _notedAudioOnly.end()) {
        LogWarning("[PA] '{}' has no lang.csv row", line->key);
        _notedAudioOnly.push_back(line->key);
    }
    if (!clip && !hasText) {
        LogError("[PA] Line '{}' has no recording and no lang.csv row", line->ClipName());
        co_return;
    }
    if (clip) co_await Prepare(clip);
    float seconds = clip ? clip->Length() : HoldSecondsFor(*line, argument, argumentIsKey);
    float pause = isLast ? 0 : line->pause.value_or(script.defaultPause);
    float voiceSeconds = Max(0, seconds + Min(0, pause));
    if (hasText && banner)
        banner->ShowSpeech({line->key, argument, argumentIsKey},
                           clip ? Max(minTypeSeconds, voiceSeconds * subtitleTypeFraction) : voiceSeconds,
                           voiceSeconds, line->hold.value_or(script.defaultHold), clip != nullptr,
                           PAScript::SegmentsFor(line->ClipName()));
    if (clip)
        co_await PlayClip(clip, voiceSeconds);
    else if (voiceSeconds > 0)
        co_await Seconds{voiceSeconds};
    if (pause > 0) co_await Seconds{pause};
}

Routine PADirector::Prepare(std::shared_ptr<AudioClip> clip) {
    if (clip->State() == AudioClip::DataState::Unloaded) clip->LoadData();
    double until = Time::Unscaled() + LongestLoad;
    while (clip->State() == AudioClip::DataState::Loading && Time::Unscaled() < until) co_await NextFrame{};
}

Routine PADirector::PlayClip(std::shared_ptr<AudioClip> clip, float seconds) {
    if (source) {
        source->volume = 1;
        source->clip = clip;
        source->Play();
        // A paused recording continues afterwards.
        auto speaks = [this] {
            return source->IsPlaying() || (Audio::IsPaused() && !source->ignoreListenerPause);
        };
        if (speaks()) {
            for (double end = Time::Now() + double(seconds); speaks() && Time::Now() < end;)
                co_await NextFrame{};
            co_return;
        }
        LogWarning("[PA] '{}' did not start (load state {})", clip->name, int(clip->State()));
    }
    co_await Seconds{seconds};
}

void PADirector::ShowWhatFollows(const PAAnnouncementDef& announcement) const {
    if (!announcement.tip.empty()) Tips::Show(announcement.tip);
    LeadToNearest(announcement);
}

void PADirector::LeadToNearest(const PAAnnouncementDef& announcement) {
    std::vector<WaypointTarget*> found;
    for (const std::string& id : announcement.waypoints)
        if (WaypointTarget* target = WaypointTarget::Find(id))
            found.push_back(target);
        else
            LogError("[PADirector] '{}' waypoint target '{}' not found in scene", announcement.id, id);
    if (found.empty()) return;
    Vector3 here = Player::Local()  ? Player::Local()->WorldPosition()
                   : Camera::Main() ? Camera::Main()->transform.Position()
                                    : Vector3{};
    auto distance = [&](WaypointTarget* target) { return (target->transform.Position() - here).SqrLength(); };
    WaypointTarget* nearest = *std::ranges::min_element(found, {}, distance);
    for (WaypointTarget* target : found)
        if (target != nearest) HudWaypoints::Clear(target->Key());
    HudWaypoints::Show(*nearest);
}

// The world's volume sinks quickly when speech begins, and comes back slowly, so that it stays down between
// lines.
void PADirector::MakeRoomForSpeech() {
    constexpr float Lowest = -13, Sinking = 50, Rising = 7; // decibels, and decibels a second
    bool isHeard = source && source->IsPlaying();
    float step = (isHeard ? Sinking : Rising) * Time::UnscaledDelta();
    _underSpeech = MoveTowards(_underSpeech, isHeard ? Lowest : 0, step);
    AudioMixer::Main().Set("UnderSpeech", _underSpeech);
}

// For those who have heard enough

bool PADirector::IsMuted() { return *s_muted; }

void PADirector::DebugMute(std::string_view argument) {
    bool off = argument == "off" || argument == "false" || argument == "0";
    bool on = argument == "on" || argument == "true" || argument == "1";
    *s_muted = on || (!off && !*s_muted);
    if (PADirector* announcer = Instance(); announcer && *s_muted) {
        announcer->AbortDelivery();
        if (announcer->banner) announcer->banner->AbortSpeech();
    }
    DebugConsole::Print(fmt::format("[PA] {} on this machine", *s_muted ? "muted" : "unmuted"));
}
