#include "engine/services/VideoWriter.h"

#include <fmt/format.h>
#include <stdexcept>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

namespace {

int Check(int result, const char* what) {
    if (result >= 0) return result;
    char reason[AV_ERROR_MAX_STRING_SIZE] = "";
    av_strerror(result, reason, sizeof reason);
    throw std::runtime_error(fmt::format("{} failed: {}", what, reason));
}

template <class T>
T* Check(T* made, const char* what) {
    if (!made) throw std::runtime_error(fmt::format("{} failed", what));
    return made;
}

// Encoders in graphics cards that accept pictures from main memory.
constexpr const char* HardwareEncoders[] = {"h264_nvenc", "h264_qsv"};
}

struct VideoWriter::Encoder {
    AVFormatContext* file = nullptr;
    AVStream* stream = nullptr; // belongs to the file
    AVCodecContext* codec = nullptr;
    SwsContext* convert = nullptr;
    AVFrame* frame = nullptr;
    AVPacket* packet = nullptr;
    int64_t frames = 0;

    ~Encoder() {
        av_packet_free(&packet);
        av_frame_free(&frame);
        sws_freeContext(convert);
        avcodec_free_context(&codec);
        if (file) avio_closep(&file->pb);
        avformat_free_context(file);
    }

    // Whether an encoder with that name exists and works here.
    bool Open(const char* name, int width, int height, int framesPerSecond, int bitsPerSecond) {
        const AVCodec* type = avcodec_find_encoder_by_name(name);
        if (!type) return false;
        avcodec_free_context(&codec);
        codec = Check(avcodec_alloc_context3(type), "making the encoder");
        codec->width = width;
        codec->height = height;
        codec->time_base = {1, std::max(1, framesPerSecond)};
        codec->framerate = {std::max(1, framesPerSecond), 1};
        codec->bit_rate = bitsPerSecond;
        codec->gop_size = 4 * codec->framerate.num; // viewers can jump to every fourth second
        codec->pix_fmt = std::string_view(name) == "h264_qsv" ? AV_PIX_FMT_NV12 : AV_PIX_FMT_YUV420P;
        codec->colorspace = AVCOL_SPC_BT709;
        codec->color_primaries = AVCOL_PRI_BT709;
        codec->color_trc = AVCOL_TRC_BT709;
        codec->color_range = AVCOL_RANGE_MPEG;
        codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER; // needed for MP4
        return avcodec_open2(codec, type, nullptr) >= 0;
    }

    // Encodes a frame, or with null whatever is still held back, and writes what is ready.
    void Encode(const AVFrame* next) {
        Check(avcodec_send_frame(codec, next), "encoding a frame");
        while (true) {
            int result = avcodec_receive_packet(codec, packet);
            if (result == AVERROR(EAGAIN) || result == AVERROR_EOF) return;
            Check(result, "encoding a frame");
            av_packet_rescale_ts(packet, codec->time_base, stream->time_base);
            packet->stream_index = stream->index;
            packet->duration = av_rescale_q(1, codec->time_base, stream->time_base);
            Check(av_interleaved_write_frame(file, packet), "writing the video");
        }
    }
};

VideoWriter::VideoWriter(const std::string& path, int width, int height, int framesPerSecond,
                         int bitsPerSecond, bool hardware)
    : _encoder(std::make_unique<Encoder>()) {
    av_log_set_level(AV_LOG_FATAL); // errors are returned as results
    Encoder& e = *_encoder;

    // Colours are converted eight pixels at a time. A host could send narrower pictures, and the conversion
    // would read past their end.
    constexpr int Narrowest = 8;
    if (width < Narrowest) throw std::runtime_error("the pictures are too narrow");

    bool open = false;
    auto tryOpen = [&](const char* name) {
        open = open || e.Open(name, width, height, framesPerSecond, bitsPerSecond);
    };
    if (hardware) {
        for (const char* name : HardwareEncoders) tryOpen(name);
    } else {
        tryOpen("libx264");
    }
    if (!open)
        throw std::runtime_error(hardware ? "no hardware encoder for H.264"
                                          : "the H.264 encoder does not open");

    Check(avformat_alloc_output_context2(&e.file, nullptr, "mp4", path.c_str()), "making the video file");
    e.stream = Check(avformat_new_stream(e.file, nullptr), "making the video file");
    e.stream->time_base = e.codec->time_base;
    e.stream->avg_frame_rate = e.codec->framerate;
    Check(avcodec_parameters_from_context(e.stream->codecpar, e.codec), "making the video file");
    Check(avio_open(&e.file->pb, path.c_str(), AVIO_FLAG_WRITE), "opening the video file");
    av_opt_set(e.file->priv_data, "movflags", "+faststart", 0); // to play before all of it has arrived
    Check(avformat_write_header(e.file, nullptr), "writing the video");

    e.packet = Check(av_packet_alloc(), "making a packet");
    e.frame = Check(av_frame_alloc(), "making a frame");
    e.frame->format = e.codec->pix_fmt;
    e.frame->width = width;
    e.frame->height = height;
    Check(av_frame_get_buffer(e.frame, 0), "making a frame");
    e.convert = Check(sws_getContext(width, height, AV_PIX_FMT_BGRA, width, height, e.codec->pix_fmt,
                                     SWS_BILINEAR, nullptr, nullptr, nullptr),
                      "preparing the colours");
    const int* colors = sws_getCoefficients(SWS_CS_ITU709);
    sws_setColorspaceDetails(e.convert, colors, 1, colors, 0, 0, 1 << 16, 1 << 16);
}

VideoWriter::~VideoWriter() = default;

void VideoWriter::Add(std::span<const uint8_t> bgra) {
    Encoder& e = *_encoder;
    if (bgra.size() < size_t(e.codec->width) * size_t(e.codec->height) * 4)
        throw std::runtime_error("frame size mismatch.");
    Check(av_frame_make_writable(e.frame), "making a frame"); // the encoder can still be holding the last one
    const uint8_t* pixels = bgra.data();
    int stride = e.codec->width * 4;
    sws_scale(e.convert, &pixels, &stride, 0, e.codec->height, e.frame->data, e.frame->linesize);
    e.frame->pts = e.frames++;
    e.Encode(e.frame);
}

void VideoWriter::Finish() {
    _encoder->Encode(nullptr);
    Check(av_write_trailer(_encoder->file), "finishing the video");
    Check(avio_closep(&_encoder->file->pb), "finishing the video");
}
