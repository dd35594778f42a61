// Plays the pictures of the whole run in a loop, while a video is made of them.
//
//     if (!player->Begin()) co_return; // there are none
//     co_await player->ShowFirst();
//     co_await player->Play();
//     player->StartRoutine(player->Loop());
#pragma once

#include "engine/data/FileLock.h"
#include "engine/jobs/Job.h"
#include "game/cameras/timelapse/TimelapseMp4Export.h"

class RawImage;
class Texture;

class TimelapseCreditsPlayer : public Component {
    COMPONENT(TimelapseCreditsPlayer, Component);

public:
    Ref<RawImage> image;
    float framesPerSecond = 4, holdLastSeconds = 1.5f;
    int videoBitrate = 2500000;

    bool Begin();
    Routine ShowFirst();
    Routine Play();
    Routine Loop(); // never ends

    const std::shared_ptr<TimelapseMp4Export>& Video() const { return _video; } // null before Begin
    void MakeVideo();                                                           // again, if it went wrong

protected:
    void Awake() override;

private:
    std::string NewVideoPath();
    void Decode(size_t index);
    void Upload();

    std::vector<TimelapseLibrary::Source> _sources;
    std::shared_ptr<Texture> _texture;
    std::shared_ptr<TimelapseMp4Export> _video;
    std::unique_ptr<FileLock> _videoLock;
    bool _reportedDecodeError = false;
    Image _decoded; // by the job
    Job _decoding;
};
