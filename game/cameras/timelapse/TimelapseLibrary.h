// The run's pictures of the egg, on any peer, wherever they lie there.
#pragma once

#include "engine/render/Image.h"
#include "game/cameras/timelapse/TimelapseCamera.h"
#include "game/save/TimelapseStore.h"

namespace TimelapseLibrary {

struct Picture {
    int hour;
    SharedJpeg jpg;
};
std::vector<Picture> LoadDay(int day); // from morning to evening; days are counted from 0

// Ways to each picture, for any thread and any time. One gives none when its picture has gone meanwhile.
using Source = std::function<SharedJpeg()>;
std::vector<Source> Snapshot();

Image Decode(const Bytes& jpg); // on any thread; throws std::runtime_error when it is no picture

std::vector<FrameKey> AllKeys();
SharedJpeg Read(FrameKey key);

}
