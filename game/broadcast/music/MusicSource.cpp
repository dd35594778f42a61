/*
 * Fades an audio source in and out on request and tells how much of the director's music may be
 * heard beside it. SetPlaying only notes the wish; Update moves the fade level towards it, starts
 * and stops the source, and sets its volume. ScoreGain derives the director's share from that
 * level and the listener's distance. In watch-only mode the source is left alone and counts in
 * full while it plays.
 */
#include "game/broadcast/music/MusicSource.h"

#include "engine/audio/Audio.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/broadcast/music/MusicDirector.h"

COMPONENT_CLASS(MusicSource) {
    FIELDS(ownsPlayback, spatial, silentWithin, fullBeyond, tenseBreaksThrough, tenseSelfDuck, fadeIn,
           fadeOut, startOffset);
}

void MusicSource::Awake() {
    _source = gameObject.Get<AudioSource>();
    if (!_source) {
        LogError("[MusicSource] '{}' has no audio source", gameObject.name);
        // Disabled, so that Update can rely on having a source.
        return SetEnabled(false);
    }
    if (spatial && silentWithin >= fullBeyond)
        LogError("[MusicSource] '{}': Full Beyond ({}) <= Silent Within ({})", gameObject.name, fullBeyond,
                 silentWithin);
    // Read before the volume is set to 0 below; Update scales this value.
    _baseVolume = _source->volume;
    if (!ownsPlayback) return;
    _source->playOnAwake = false;
    _source->Stop();
    _source->volume = 0;
}

void MusicSource::OnEnable() { s_all->push_back(this); }

void MusicSource::OnDisable() {
    std::erase(*s_all, this);
    if (ownsPlayback && _source) _source->Stop();
    // The wish stays, so a source that is enabled again fades in from silence.
    _level = 0;
}

void MusicSource::SetPlaying(bool playing) {
    if (ownsPlayback)
        _wanted = playing;
    else
        LogWarning("[MusicSource] SetPlaying on '{}' but it is watch only", gameObject.name);
}

void MusicSource::Update() {
    if (!ownsPlayback) return;
    float step = Time::UnscaledDelta(), fade = _wanted ? fadeIn : fadeOut;
    // With a fade of 2 seconds, a frame of 0.1 moves the level by 0.05; a fade of 0 jumps there at
    // once.
    _level = MoveTowards(_level, _wanted ? 1 : 0, fade > 0 ? step / fade : 1);
    const MusicDirector* director = MusicDirector::Instance();
    bool givesWay = tenseBreaksThrough && director && director->BreakingThrough();
    _tenseLevel = MoveTowards(_tenseLevel, givesWay ? tenseSelfDuck : 1, step);
    bool isHeld = Audio::IsPaused() && !_source->ignoreListenerPause; // a paused source continues afterwards
    // Also tries again each frame while the clip is loading, and restarts a clip that has run out.
    if (_level > 0 && _wanted && !_source->IsPlaying() && !isHeld) TryToStart();
    if (_level <= 0 && _source->IsPlaying()) _source->Stop();
    _source->volume = _tenseLevel * _level * _baseVolume;
}

void MusicSource::TryToStart() {
    if (!_source->clip) return;
    // A clip that isn't streamed must be loaded first; this asks for it and leaves the start to a
    // later frame.
    if (!_source->clip->isStreamed && _source->clip->State() != AudioClip::DataState::Loaded)
        return _source->clip->LoadData();
    // An offset beyond the end of the clip starts it from the top.
    _source->SetClipTime(startOffset < _source->clip->Length() ? startOffset : 0);
    _source->Play();
}

float MusicSource::ScoreGain(const Transform* listener) const {
    if (!_source || !_source->IsPlaying() || _source->mute) return 1; // muted: a radio in a pocket
    float depth = ownsPlayback ? Clamp01(_level) : 1;
    if (!spatial) return 1 - depth;
    // Without a listener there is no distance, so the score stays. With an empty range the source
    // counts as near everywhere.
    if (!listener || fullBeyond <= silentWithin) return listener ? 1 - depth : 1;
    float distance = Distance(listener->Position(), transform.Position());
    float share = Clamp01((distance - silentWithin) / (fullBeyond - silentWithin));
    // A smooth step between the radii: at 18 metres, between 6 and 30, share is 0.5 and the gain
    // 0.5. At half the fade level the gain is 0.75.
    return 1 + (share * share * (3 - 2 * share) - 1) * depth;
}
