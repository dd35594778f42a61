/*
 * Shows the run's pictures one after the other and starts the export of their video. Begin takes
 * the list of sources and has the first one decoded; ShowFirst and Play wait for the job, and
 * Upload then turns its image into the texture on screen. The job and the main thread share
 * _decoded without a lock, so it may be touched only after _decoding is done and before the next
 * Decode.
 */
#include "game/cameras/timelapse/TimelapseCreditsPlayer.h"

#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Texture.h"
#include "engine/ui/canvas/UiImage.h"

#include <cmath>
#include <filesystem>

COMPONENT_CLASS(TimelapseCreditsPlayer) { FIELDS(image, framesPerSecond, holdLastSeconds, videoBitrate); }

void TimelapseCreditsPlayer::Awake() {
    if (!image) LogError("[TimelapseCreditsPlayer] '{}' has no Image.", gameObject.name);
}

bool TimelapseCreditsPlayer::Begin() {
    _sources = TimelapseLibrary::Snapshot();
    if (_sources.empty()) return false;
    Decode(0);
    // Without a data folder there is no place for the video, and only the pictures are played.
    if (!Peer::Current().options.dataFolder.empty()) MakeVideo();
    return true;
}

void TimelapseCreditsPlayer::MakeVideo() {
    // The video needs a whole number of frames per second, at least 1: 3.6 becomes 4, and 0.3
    // becomes 1. The playback on screen keeps the exact value.
    _video = TimelapseMp4Export::Start(NewVideoPath(), std::max(1, int(std::nearbyint(framesPerSecond))),
                                       videoBitrate);
}

// Only the last run's video stays here; players save the ones they want to keep. Other games on this machine may be
// making theirs at the same time, and keep them locked.
std::string TimelapseCreditsPlayer::NewVideoPath() {
    namespace fs = std::filesystem;
    std::string folder = Peer::Current().options.dataFolder + "/timelapse_video";
    // Lets go of this player's own earlier video, so that the sweep below can delete it too.
    _videoLock = nullptr;
    try {
        fs::create_directories(folder);
        std::error_code ignored;
        for (const fs::directory_entry& entry : fs::directory_iterator(folder)) {
            std::string video = entry.path();
            // The lock is taken only for a moment, as a test: if it can be held, no other game is
            // using that video.
            if (!video.ends_with(".mp4") || !FileLock(video + ".lock").IsHeld()) continue;
            fs::remove(video, ignored);
            fs::remove(video + ".lock", ignored);
        }
    } catch (const std::exception& error) {
        LogError("[TimelapseCreditsPlayer] Couldn't prepare '{}': {}", folder, error.what());
    }
    constexpr int MostGames = 8;
    std::string name = FormatText("{0}/timelapse_{1:yyyyMMdd_HHmmss}", {folder, LocalTime()}), path = name;
    // Games that start in the same second would choose the same name. The second one finds the
    // lock held and goes on to the name with _2, the next to _3.
    for (int game = 2; game <= MostGames; ++game) {
        _videoLock = std::make_unique<FileLock>(path + ".mp4.lock");
        if (_videoLock->IsHeld()) break;
        path = fmt::format("{}_{}", name, game);
    }
    return path + ".mp4";
}

// One picture ahead of the one on screen

void TimelapseCreditsPlayer::Decode(size_t index) {
    // The source is copied into the job, which so never reads _sources. A picture that is gone
    // gives an empty image, which Upload passes over.
    _decoding = Job([this, source = _sources[index]] {
        SharedJpeg jpg = source();
        _decoded = jpg ? TimelapseLibrary::Decode(*jpg) : Image();
    });
}

// If a picture can't be shown, the last one stays.
void TimelapseCreditsPlayer::Upload() {
    if (_decoding.Failed() && !std::exchange(_reportedDecodeError, true))
        LogError("[TimelapseCreditsPlayer] Couldn't decode a timelapse picture: {}", _decoding.Error());
    // A failed job leaves _decoded as it was before, so its contents mean nothing then.
    if (_decoding.Failed() || _decoded.IsEmpty()) return;
    _texture = std::make_shared<Texture>(std::move(_decoded));
    _texture->name = "Timelapse";
    _texture->repeats = false;
    if (image) image->texture = _texture;
}

Routine TimelapseCreditsPlayer::ShowFirst() {
    co_await Until{[this] { return _decoding.IsDone(); }};
    Upload();
}

Routine TimelapseCreditsPlayer::Play() {
    // framesPerSecond must be above 0. At 4 the interval is 0.25 seconds; decoding runs during it,
    // so only a slower picture makes the wait longer. With holdLastSeconds at 1.5, the last
    // picture stays for 1.75 seconds.
    float interval = 1 / framesPerSecond;
    for (size_t i = 1; i < _sources.size(); ++i) {
        Decode(i);
        co_await Seconds{interval};
        co_await Until{[this] { return _decoding.IsDone(); }};
        Upload();
    }
    co_await Seconds{interval + holdLastSeconds};
}

Routine TimelapseCreditsPlayer::Loop() {
    while (true) {
        // Play begins with the second picture, so the first has to be decoded and shown again in
        // each round. There must be at least one source, which Begin has checked.
        Decode(0);
        co_await ShowFirst();
        co_await Play();
    }
}
