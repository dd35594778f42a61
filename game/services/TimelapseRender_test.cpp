/*
 * Collects events and log messages in one string, so that their order can be compared as a whole.
 * The first render runs without a device and tries a second one from inside, then come missing
 * arguments, and last a real picture with a listener that throws.
 */
#include "game/services/TimelapseRender.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/Texture.h"

#include <doctest/doctest.h>

TEST_CASE("the world changes for one picture at a time, and always changes back") {
    Peer peer{{}};
    Peer::Scope scope(peer);
    std::string log;
    // The brackets tell logged messages from the words that the event listeners write.
    LogListener listener([&](LogLevel, std::string_view text) { log += fmt::format("[{}] ", text); });
    Camera& camera = GameObject::Create("Eye").Add<Camera>();
    Camera& other = GameObject::Create("Other").Add<Camera>();
    RenderTexture texture(4, 4);
    TimelapseRender::Preparing().AddStatic(&log, [&](Camera&) { log += "preparing "; });
    TimelapseRender::Begun().AddStatic(&log, [&](Camera& drawn) {
        log += fmt::format("begun {}{} ", TimelapseRender::IsCurrent(&drawn),
                           TimelapseRender::IsCurrent(&other));
        // Refused, because the first render is still running. It must not raise any events of its
        // own, or the words would appear twice.
        TimelapseRender::Render(&other, &texture);
    });
    TimelapseRender::Ended().AddStatic(&log, [&] { log += "ended "; });

    // Refused without a device, but everyone is still told about the end.
    TimelapseRender::Render(&camera, &texture);
    CHECK(log ==
          "preparing begun truefalse [[TimelapseRender] Render called while another render is running] "
          "[[TimelapseRender] Render request refused for 'Eye'] ended ");
    CHECK(!TimelapseRender::Current());
    CHECK(!TimelapseRender::IsCurrent(nullptr));

    log.clear();
    TimelapseRender::Render(&camera, nullptr);
    TimelapseRender::Render(nullptr, &texture);
    CHECK(log == "");

    // A listener that fails doesn't keep the picture from being drawn.
    TimelapseRender::Begun().Remove(&log);
    TimelapseRender::Begun().AddStatic(&log, [](Camera&) { throw std::runtime_error("no hat"); });
    Graphics::Open();
    camera.background = Color(1, 0, 0);
    TimelapseRender::Render(&camera, &texture);
    CHECK(log.find("no hat") != std::string::npos);
    CHECK(log.ends_with("ended "));
    // The first channel is red, as in the background, so a high value shows that the camera has
    // drawn despite the exception.
    CHECK(texture.Read().At(2, 2)[0] > 100);
}
