/*
 * Gives access to the run's pictures in the same way on host and client. The host asks
 * TimelapseCapture, which also knows those not yet written, while a client looks into the cache
 * folder of TimelapseSync. LoadDay reads a day's JPEGs at once, whereas Snapshot returns functions
 * that read them later.
 */
#include "game/cameras/timelapse/TimelapseLibrary.h"

#include "engine/data/Files.h"
#include "engine/net/NetworkServer.h"
#include "engine/services/Jpeg.h"
#include "game/cameras/timelapse/TimelapseCapture.h"
#include "game/cameras/timelapse/TimelapseSync.h"
#include "game/save/SaveSlots.h"

#include <algorithm>

namespace TimelapseLibrary {

std::vector<FrameKey> AllKeys() {
    if (!NetworkServer::IsActive()) return TimelapseStore::List(TimelapseSync::ClientCacheDir());
    const TimelapseCapture* capture = TimelapseCapture::Instance();
    return capture ? capture->AllFrames() : std::vector<FrameKey>();
}

SharedJpeg Read(FrameKey key) {
    if (NetworkServer::IsActive()) {
        const TimelapseCapture* capture = TimelapseCapture::Instance();
        return capture ? capture->ReadFrame(key) : nullptr;
    }
    std::optional<Bytes> jpg = TimelapseStore::Read(TimelapseSync::ClientCacheDir(), key);
    return jpg ? std::make_shared<const Bytes>(std::move(*jpg)) : nullptr;
}

std::vector<Picture> LoadDay(int day) {
    std::vector<Picture> pictures;
    // Keeps the order of AllKeys. A picture that is gone by now is left out, so the day may have
    // gaps or be empty.
    for (FrameKey key : AllKeys())
        if (key.day == day)
            if (SharedJpeg jpg = Read(key)) pictures.push_back({key.hour, std::move(jpg)});
    return pictures;
}

Image Decode(const Bytes& jpg) {
    std::vector<uint8_t> pixels; // the top row first, with blue and red the other way round
    JpegSize size = DecodeJpeg(jpg, pixels);
    Image picture(size.width, size.height);
    size_t row = size_t(size.width) * 4;
    for (int y = 0; y < size.height; ++y) {
        // Turns the picture upside down: with a height of 3, row 0 is taken from row 2 and row 2
        // from row 0.
        const uint8_t* from = &pixels[size_t(size.height - 1 - y) * row];
        uint8_t* to = picture.At(0, y);
        // Swaps blue and red back and makes each pixel opaque, whatever the fourth byte was.
        for (size_t x = 0; x < row; x += 4)
            to[x] = from[x + 2], to[x + 1] = from[x + 1], to[x + 2] = from[x], to[x + 3] = 255;
    }
    return picture;
}

static SharedJpeg ReadQuietly(const std::string& path) {
    try {
        return std::make_shared<const Bytes>(ReadFile(path));
    } catch (const FileError&) {
        return nullptr;
    }
}

// Whatever depends on the capture or the chosen slot is settled here. The sources hold only a JPEG
// or a path, which is why they can run on another thread.
std::vector<Source> Snapshot() {
    bool isHost = NetworkServer::IsActive();
    std::string folder =
        isHost ? SaveSlots::TimelapseDir(SaveSlots::Current().selectedSlot) : TimelapseSync::ClientCacheDir();
    std::vector<Source> sources;
    // Without a TimelapseCapture the host's list is empty, so Instance() isn't null inside the
    // loop.
    for (FrameKey key : AllKeys()) {
        // A picture that isn't on disk yet stays in memory as long as its source.
        SharedJpeg pending = isHost ? TimelapseCapture::Instance()->FindPending(key) : nullptr;
        if (pending)
            sources.push_back([pending] { return pending; });
        else
            sources.push_back([path = TimelapseStore::PathOf(folder, key)] { return ReadQuietly(path); });
    }
    return sources;
}

}
