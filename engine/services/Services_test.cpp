/*
 * The HTTP, socket, video and program tests hold a service against something independent of it: a
 * plain socket server, the video library's decoder, a file written by another program. OneAnswer
 * plays the server from its own thread, and Listen has the address bound before that thread
 * starts, so a client can't come too early. The pictures are red above blue, which reveals both a
 * flip and swapped channels, and damaged or oversized input must end in an exception.
 */
#include "engine/services/Desktop.h"
#include "engine/services/Http.h"
#include "engine/services/Jpeg.h"
#include "engine/services/LocalSocket.h"
#include "engine/services/VideoWriter.h"
#include "engine/testing/Damage.h"

#include <chrono>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <thread>
#include <unistd.h>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

namespace {

// The name has a space in it, so whatever gets a path from here must cope with one.
struct TemporaryFolder {
    std::filesystem::path path =
        std::filesystem::temp_directory_path() / fmt::format("services test {}", getpid());
    TemporaryFolder() { std::filesystem::create_directories(path); }
    ~TemporaryFolder() { std::filesystem::remove_all(path); }
    std::string operator/(const char* name) const { return (path / name).string(); }
};

// Accepts one connection, reads until `end` arrives, answers and closes.
struct OneAnswer {
    int listener;
    std::string request;
    // The thread writes request through this, so the object must stay where it is, and request may
    // be read only after a join.
    std::thread thread;

    OneAnswer(int listener, std::string end, std::string answer) : listener(listener) {
        thread = std::thread([this, end, answer] {
            int client = accept(this->listener, nullptr, nullptr);
            char buffer[4096];
            while (!request.ends_with(end)) {
                ssize_t count = recv(client, buffer, sizeof buffer, 0);
                if (count <= 0) break;
                request.append(buffer, size_t(count));
            }
            // Without MSG_NOSIGNAL a client that has already gone would end the whole test program
            // with SIGPIPE.
            send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
            close(client);
        });
    }
    ~OneAnswer() {
        // A test that reads request has joined already. Otherwise this waits, and it needs a
        // client to have connected, because accept blocks until then.
        if (thread.joinable()) thread.join();
        close(listener);
    }
};

template <class Address>
int Listen(Address& address) {
    int listener = socket(reinterpret_cast<sockaddr&>(address).sa_family, SOCK_STREAM, 0);
    REQUIRE(bind(listener, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0);
    REQUIRE(listen(listener, 1) == 0);
    socklen_t size = sizeof address;
    // With port 0 the system picks a free one; this writes it back into address for the caller.
    getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
    return listener;
}

// A picture that is red on top and blue below, the top row first.
std::vector<uint8_t> RedAboveBlue(int width, int height, bool bgra) {
    std::vector<uint8_t> pixels;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            uint8_t red = y < height / 2 ? 255 : 0, blue = uint8_t(255 - red);
            pixels.insert(pixels.end(), {bgra ? blue : red, 0, bgra ? red : blue, 255});
        }
    return pixels;
}

bool IsNear(const uint8_t* pixel, int a, int b, int c) {
    return std::abs(pixel[0] - a) < 12 && std::abs(pixel[1] - b) < 12 && std::abs(pixel[2] - c) < 12;
}
}

TEST_CASE("a POST returns the answer as it is, redirects included, and 0 without one") {
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    int listener = Listen(address);
    std::string url = fmt::format("http://127.0.0.1:{}/report?key=a", ntohs(address.sin_port));
    {
        // Following the redirect would lead to port 1 instead of this status and body.
        OneAnswer server(
            listener, "{\"a\":1}",
            "HTTP/1.1 302 Found\r\nLocation: http://127.0.0.1:1/\r\nContent-Length: 3\r\n\r\nok\n");
        HttpPost post(url, "{\"a\":1}", "application/json");
        while (!post.IsDone()) std::this_thread::yield();
        CHECK(post.Status() == 302);
        CHECK(post.Body() == "ok\n");
        server.thread.join();
        CHECK(server.request.starts_with("POST /report?key=a HTTP/1.1\r\n"));
        CHECK(server.request.find("\r\nContent-Type: application/json\r\n") != std::string::npos);
    }
    // The listener was closed with the block above, so the first address has nobody behind it. The
    // second names a file, which must not count as an answer.
    for (const std::string& nobody : {url, std::string("file:///etc/hostname")}) {
        HttpPost post(nobody, "", "text/plain");
        while (!post.IsDone()) std::this_thread::yield();
        CHECK(post.Status() == 0);
    }
}

TEST_CASE("a JPEG stays upright, and damaged ones are refused") {
    std::vector<uint8_t> picture = RedAboveBlue(32, 16, false), bottomUp;
    // A row is 32 * 4 = 128 bytes. EncodeJpeg takes the bottom row first, while DecodeJpeg gives
    // the top row first and in BGRA.
    for (size_t row = 16; row-- > 0;)
        bottomUp.insert(bottomUp.end(), picture.begin() + ptrdiff_t(row * 128),
                        picture.begin() + ptrdiff_t(row * 128 + 128));

    std::vector<uint8_t> jpeg = EncodeJpeg(bottomUp, 32, 16, 95), bgra(32 * 16 * 4);
    // A buffer that already has the right size, here 32 * 16 * 4 = 2048 bytes, is reused, not
    // replaced.
    const uint8_t* kept = bgra.data();
    JpegSize size = DecodeJpeg(jpeg, bgra);
    CHECK(size.width == 32);
    CHECK(size.height == 16);
    CHECK(bgra.data() == kept);
    CHECK(IsNear(&bgra[0], 0, 0, 255));
    CHECK(IsNear(&bgra[bgra.size() - 4], 255, 0, 0));
    CHECK(bgra[3] == 255);

    CHECK_THROWS(DecodeJpeg(std::vector<uint8_t>(100, 7), bgra));
    CHECK_THROWS(DecodeJpeg({}, bgra));
    Damage damage;
    for (int i = 0; i < 5000; ++i) {
        std::vector<uint8_t> pixels;
        try {
            // A damaged copy may still decode or may throw runtime_error; any other exception
            // escapes and fails the test.
            DecodeJpeg(damage.Copy(jpeg), pixels);
        } catch (const std::runtime_error&) {
        }
    }
    // A progressive picture whose only scan is repeated again and again.
    std::vector<uint8_t> endless = jpeg;
    auto find = [&](uint8_t marker) {
        const uint8_t bytes[] = {0xFF, marker};
        return std::search(endless.begin(), endless.end(), std::begin(bytes), std::end(bytes));
    };
    find(0xC0)[1] = 0xC2;
    find(0xDA)[12] = 0; // it has only the first of each block's 64 values
    DecodeJpeg(endless, bgra);
    // From the scan's marker up to the 2-byte end marker, before which the copies go: 1 + 200
    // scans, well over the 100 allowed.
    std::vector<uint8_t> scan(find(0xDA), endless.end() - 2);
    for (int i = 0; i < 200; ++i) endless.insert(endless.end() - 2, scan.begin(), scan.end());
    CHECK_THROWS_WITH(DecodeJpeg(endless, bgra), "more than 100 scans");

    // A header that claims 65,500 x 65,500 pixels.
    const uint8_t marker[] = {0xFF, 0xC0};
    auto sizeAt = std::search(jpeg.begin(), jpeg.end(), std::begin(marker), std::end(marker));
    REQUIRE(sizeAt != jpeg.end());
    // Counted from the marker, the height is at bytes 5 and 6 and the width at 7 and 8; 0xFFDC is
    // 65,500.
    for (int i = 5; i < 9; i += 2) sizeAt[i] = 0xFF, sizeAt[i + 1] = 0xDC;
    CHECK_THROWS(DecodeJpeg(jpeg, bgra));
    CHECK_THROWS(EncodeJpeg(bottomUp, 32, 17, 95));

    std::vector<uint8_t> large(1040 * 1024 * 4);
    // 1024 x 1024 = 1,048,576 pixels pass, 1040 x 1024 = 1,064,960 don't.
    CHECK(DecodeJpeg(EncodeJpeg(large, 1024, 1024, 50), bgra).width == 1024);
    CHECK_THROWS(DecodeJpeg(EncodeJpeg(large, 1040, 1024, 50), bgra));
}

TEST_CASE("a video holds its pictures, upright and in their colours") {
    TemporaryFolder folder;
    std::string path = folder / "video.mp4";
    std::vector<uint8_t> picture = RedAboveBlue(64, 48, true);
    VideoWriter video(path, 64, 48, 4, 1'000'000, false);
    for (int i = 0; i < 10; ++i) video.Add(picture);
    CHECK_THROWS(video.Add(std::span(picture).first(100)));
    video.Finish();

    // Read it back with the library itself.
    AVFormatContext* file = nullptr;
    REQUIRE(avformat_open_input(&file, path.c_str(), nullptr, nullptr) == 0);
    REQUIRE(avformat_find_stream_info(file, nullptr) >= 0);
    AVStream* stream = file->streams[0];
    CHECK(stream->codecpar->codec_id == AV_CODEC_ID_H264);
    CHECK(stream->nb_frames == 10);
    CHECK(file->duration == 2'500'000); // 10 frames of a quarter second
    AVCodecContext* codec = avcodec_alloc_context3(avcodec_find_decoder(AV_CODEC_ID_H264));
    avcodec_parameters_to_context(codec, stream->codecpar);
    REQUIRE(avcodec_open2(codec, codec->codec, nullptr) == 0);
    AVPacket* packet = av_packet_alloc();
    AVFrame* frame = av_frame_alloc();
    // The decoder may want several packets before it gives the first picture. At the end of the
    // file the null packet tells it to hand out what it still holds.
    while (avcodec_receive_frame(codec, frame) != 0) {
        avcodec_send_packet(codec, av_read_frame(file, packet) == 0 ? packet : nullptr);
        av_packet_unref(packet);
    }
    auto yuv = [&](int x, int y) {
        // The colour planes have half the size in both directions, and rows may be padded, so each
        // row is found by its plane's linesize.
        return std::array{frame->data[0][y * frame->linesize[0] + x],
                          frame->data[1][y / 2 * frame->linesize[1] + x / 2],
                          frame->data[2][y / 2 * frame->linesize[2] + x / 2]};
    };
    CHECK(IsNear(yuv(30, 6).data(), 63, 102, 240));  // red
    CHECK(IsNear(yuv(30, 42).data(), 32, 240, 118)); // blue
    av_frame_free(&frame);
    av_packet_free(&packet);
    avcodec_free_context(&codec);
    avformat_close_input(&file);

    CHECK_THROWS(VideoWriter(folder / "no such folder/video.mp4", 64, 48, 4, 1'000'000, false));
    CHECK_THROWS(VideoWriter(folder / "narrow.mp4", 6, 48, 4, 1'000'000, false));
}

TEST_CASE("local sockets talk to another program") {
    TemporaryFolder folder;
    std::string path = folder / "socket";
    CHECK(!LocalSocket::Connect(path));
    CHECK(!LocalSocket::Connect(std::string(500, 'x')));
    sockaddr_un address{.sun_family = AF_UNIX};
    // copy writes no final zero; the rest of address is zero already.
    path.copy(address.sun_path, path.size());
    OneAnswer server(Listen(address), "hello", "hi");
    auto connection = LocalSocket::Connect(path);
    REQUIRE(connection);
    connection->Write("hello");
    char answer[10];
    CHECK(connection->Read(answer) == 2);
    CHECK(std::string_view(answer, 2) == "hi");
    CHECK(connection->Read(answer) == 0);
}

TEST_CASE("programs get their arguments unaltered") {
    TemporaryFolder folder;
    // A shell would run the $(...), split at the semicolon and drop the quotes, so the file gets
    // this name only if no shell reads it.
    std::string path = folder / "$(echo x); 'file'";
    CHECK(!Desktop::Run("no-such-program-here", {}));
    REQUIRE(Desktop::Run("dd", {"of=" + path, "status=none"}, "some text"));
    std::string text;
    // Run may return before dd has written, so the file is read again for up to 500 * 10 ms = 5
    // seconds.
    for (int i = 0; i < 500 && text != "some text"; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        std::ifstream file(path);
        text.assign(std::istreambuf_iterator<char>(file), {});
    }
    CHECK(text == "some text");
    // A browser would take this as an option, not as a page.
    CHECK(!Desktop::OpenInBrowser("--help"));
}
