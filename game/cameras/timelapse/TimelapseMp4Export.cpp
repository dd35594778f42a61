/*
 * Encodes the run's pictures into an MP4 file on a background thread. Start takes the snapshot on
 * the caller's thread, the constructor hands it to the worker, and Write decodes the pictures and
 * adds them in order. Worker and object share one ExportResult without a lock, so it may be read
 * only once IsDone is true. A failure ends up there as text, with ok still false.
 */
#include "game/cameras/timelapse/TimelapseMp4Export.h"

#include "engine/base/Log.h"
#include "engine/services/Jpeg.h"
#include "engine/services/VideoWriter.h"

#include <chrono>
#include <filesystem>

namespace {

using ExportResult = TimelapseMp4Export::ExportResult;
using Sources = std::vector<TimelapseLibrary::Source>;

double MachineSeconds() {
    // The steady clock doesn't jump when the system time is changed. Only differences between two
    // values mean anything.
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

std::unique_ptr<VideoWriter> OpenVideo(ExportResult& result, int framesPerSecond, int bitsPerSecond) {
    // Needs the path and the size in the result. A size such as 1280x721 is refused before any
    // writer is opened.
    if (result.width % 2 || result.height % 2)
        throw std::runtime_error(
            fmt::format("bad frame size {}x{}, H.264 needs even and positive.", result.width, result.height));
    auto open = [&](bool hardware) {
        return std::make_unique<VideoWriter>(result.path, result.width, result.height, framesPerSecond,
                                             bitsPerSecond, hardware);
    };
    // If the hardware encoder can't be opened, the software one is tried. If that throws too, the
    // exception ends the export.
    try {
        auto video = open(true);
        // Set only after opening has worked, so that it stays false for the software encoder.
        result.hardware = true;
        return video;
    } catch (const std::exception&) {
        return open(false);
    }
}

// One damaged picture must not cost the run's whole video.
std::optional<JpegSize> TryDecode(const Bytes& jpg, std::vector<uint8_t>& pixels) {
    try {
        return DecodeJpeg(jpg, pixels);
    } catch (const std::exception& error) {
        LogWarning("[TimelapseMp4Export] a picture can't be read, skipping: {}", error.what());
        return {};
    }
}

void Write(ExportResult& result, const Sources& sources, int framesPerSecond, int bitsPerSecond) {
    std::unique_ptr<VideoWriter> video;
    std::vector<uint8_t> pixels;
    for (const auto& source : sources) {
        SharedJpeg jpg = source();
        if (!jpg) continue;
        std::optional<JpegSize> size = TryDecode(*jpg, pixels);
        if (!size) continue;
        auto [width, height] = *size;
        // The first readable picture sets the size of the video, so the writer can't be opened
        // earlier. Later pictures of another size are skipped, because the size can't change
        // within the video.
        if (!video) {
            result.width = width, result.height = height;
            video = OpenVideo(result, framesPerSecond, bitsPerSecond);
        } else if (width != result.width || height != result.height) {
            LogWarning("[TimelapseMp4Export] frame is {}x{}, expected {}x{}, skipping", width, height,
                       result.width, result.height);
            continue;
        }
        video->Add(pixels);
        ++result.frames;
    }
    // Reached when there were no sources, or when each picture was gone or unreadable.
    if (!video) throw std::runtime_error("no timelapse pictures to encode");
    video->Finish();
    video = nullptr; // closes the file
    // The size is right only after the file has been finished and closed. ok comes last, so that
    // an exception in any earlier step leaves it false.
    result.bytes = int64_t(std::filesystem::file_size(result.path));
    result.ok = true;
}
}

TimelapseMp4Export::TimelapseMp4Export(std::string path, Sources sources, int framesPerSecond,
                                       int bitsPerSecond)
    : _result(std::make_shared<ExportResult>()) {
    _result->path = std::move(path);
    // The thread holds its own share of the result and doesn't use the object itself.
    _worker = BackgroundThread("Timelapse MP4", [=, result = _result, sources = std::move(sources)] {
        double begin = MachineSeconds();
        try {
            Write(*result, sources, framesPerSecond, bitsPerSecond);
        } catch (const std::exception& error) {
            result->error = error.what();
        }
        // Also set after a failure, as the exception has been caught by then.
        result->seconds = MachineSeconds() - begin;
    });
}

std::shared_ptr<TimelapseMp4Export> TimelapseMp4Export::Start(std::string path, int framesPerSecond,
                                                              int bitsPerSecond) {
    // The snapshot asks the capture and the save slots, so it is taken here and not on the worker.
    return std::make_shared<TimelapseMp4Export>(std::move(path), TimelapseLibrary::Snapshot(),
                                                framesPerSecond, bitsPerSecond);
}

std::string TimelapseMp4Export::ExportResult::ToString() const {
    if (!ok) return "FAILED: " + error;
    // A megabyte is 1 << 20 bytes here: 3145728 bytes are shown as 3.0 MB.
    return fmt::format("{} frames {}x{}, {:.1f} MB in {:.1f}s ({}) {}", frames, width, height,
                       float(bytes) / (1 << 20), seconds, hardware ? "hardware" : "software", path);
}

Routine TimelapseMp4Export::DebugRun(std::string path, int framesPerSecond, int bitsPerSecond,
                                     std::function<void(std::string)> done) {
    double begin = MachineSeconds();
    auto video = Start(std::move(path), framesPerSecond, bitsPerSecond);
    // Covers only Start, that is the snapshot and the launch of the thread, in milliseconds: 0.004
    // seconds give 4.0. The encoding itself isn't part of it.
    double heldUp = (MachineSeconds() - begin) * 1000;
    co_await Until{[&] { return video->IsDone(); }};
    if (done) done(fmt::format("{}, main thread {:.1f}ms", video->Result().ToString(), heldUp));
}
