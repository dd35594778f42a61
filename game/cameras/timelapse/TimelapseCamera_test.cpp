#include "game/cameras/timelapse/TimelapseCamera.h"

#include "engine/objects/Time.h"
#include "engine/render/Testing.h"
#include "engine/services/Jpeg.h"
#include "game/services/TimelapseRender.h"

TEST_CASE("cameras take turns, and show the world upright to everyone who asked") {
    Studio studio;
    if (!studio.Open()) return;
    studio.Put(R"({"box": [4, 4, 1]})", {0, 0, 5}, Red);
    studio.Put(R"({"box": [4, 4, 1]})", {0, -4, 5}, Blue);

    std::vector<int64_t> frames; // in which one was drawn
    TimelapseRender::Begun().AddStatic(&frames, [&](Camera&) { frames.push_back(Time::FrameNumber()); });
    std::vector<SharedJpeg> pictures;
    for (int i = 0; i < 2; ++i) {
        GameObject& object = GameObject::Create("Eye");
        object.SetActive(false);
        object.Add<Camera>().SetEnabled(false);
        auto& camera = object.Add<TimelapseCamera>();
        camera.resolution = 64;
        object.SetActive(true);
        for (int request = 0; request < 3; ++request)
            camera.RequestCapture([&](SharedJpeg jpg) { pictures.push_back(jpg); });
        CHECK(camera.Sees({0, 0, 5}));
        CHECK(!camera.Sees({0, 0, -5}));
        CHECK(!camera.Sees({0, 0, 501}));
        CHECK(!camera.Sees({4, 0, 5}));
    }
    for (int i = 0; i < 120; ++i) studio.peer.Frame(0.02);

    REQUIRE(frames.size() == 2);
    CHECK(frames[1] > frames[0]);
    if (Graphics::GetDevice().isSoftware) CHECK(frames[1] >= frames[0] + 50); // a second later
    REQUIRE(pictures.size() == 6);
    CHECK(pictures[0] == pictures[2]);
    CHECK(pictures[0] != pictures[3]);
    std::vector<uint8_t> pixels;
    REQUIRE(pictures[0]);
    CHECK(DecodeJpeg(*pictures[0], pixels).width == 64);
    auto color = [&](int x, int y) { return &pixels[size_t(y * 64 + x) * 4]; };
    CHECK(color(32, 20)[2] > 150); // blue, green, red
    CHECK(color(32, 20)[0] < 100);
    CHECK(color(32, 44)[0] > 150);
    TimelapseRender::Begun().Remove(&frames);
}
