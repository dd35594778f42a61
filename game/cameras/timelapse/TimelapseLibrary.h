// The run's pictures of the egg, on any peer, wherever it keeps them.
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

// Each loads a picture, on any thread and at any time, and returns null if the picture is gone by then.
using Source = std::function<SharedJpeg()>;
std::vector<Source> Snapshot();

Image Decode(const Bytes& jpg); // on any thread; throws std::runtime_error if it isn't a picture

std::vector<FrameKey> AllKeys();
SharedJpeg Read(FrameKey key);

}
