#include "engine/render/Screen.h"

#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/render/Camera.h"
#include "engine/render/Drawing.h"
#include "engine/render/Gpu.h"
#include "engine/render/Graphics.h"
#include "engine/render/Quality.h"
#include "engine/render/RenderWorld.h"
#include "engine/render/Sharpness.h"
#include "engine/render/Texture.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <chrono>
#include <utility>

namespace {

constexpr float FewestRows = 320; // with fewer, nobody could make out anything, however fast it is

struct PeerScreen {
    int width = 1280, height = 720;
    std::shared_ptr<RenderTexture> picture;
    Event<> beforeDrawing;
    std::string file; // the file for the next frame
    int times = 1;
    bool isHidden = false, isInterfaceHidden = false;

    Sharpness sharpness;
    double drawingSince = 0; // by the machine's clock; 0: the frame doesn't show how long one takes
    GLuint cardTimer = 0;
    double orderingTime = 0; // the processor's part of the picture that the card's timer measures
};
PeerLocal<PeerScreen> s_screen;

double MachineSeconds() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

void AdaptSharpness(double seconds) {
    Quality::Settings& quality = Quality::Current();
    float least = Min(1, FewestRows / float(s_screen->height));
    quality.sharpness =
        Max(least, s_screen->sharpness.After(quality.sharpness, seconds, quality.pictureTime));
}

// A card draws while the processor goes on, so its time is known some frames later, and until then no other
// picture is measured. Some of that time it may only wait for the processor, where fewer pixels don't help. Or it may
// still be busy with the last picture. So most of the processor's time counts, but never so much that it alone would
// make the picture less sharp, or keep it so.
bool StartCardTimer() {
    PeerScreen& screen = *s_screen;
    GpuScope gpu;
    if (screen.cardTimer) {
        GLuint isKnown;
        GLuint64 nanoseconds;
        glGetQueryObjectuiv(screen.cardTimer, GL_QUERY_RESULT_AVAILABLE, &isKnown);
        if (!isKnown) return false;
        glGetQueryObjectui64v(screen.cardTimer, GL_QUERY_RESULT, &nanoseconds);
        double counted = 0.6 * std::min(screen.orderingTime, Quality::Current().pictureTime);
        AdaptSharpness(std::max(double(nanoseconds) / 1e9 - screen.orderingTime + counted, 0.0));
    } else {
        glGenQueries(1, &screen.cardTimer);
    }
    glBeginQuery(GL_TIME_ELAPSED, screen.cardTimer);
    return true;
}

// A frame that is saved has a picture of its own size, which the window can still show afterwards.
void BeginFrame() {
    PeerScreen& screen = *s_screen;
    bool isKept = !screen.file.empty();
    int wanted = screen.width * (isKept ? screen.times : 1);
    if (screen.picture && screen.picture->width != wanted) screen.picture = nullptr;
    if (isKept) screen.picture = std::make_shared<RenderTexture>(wanted, screen.height * screen.times);
    bool isMeasured = !isKept && !screen.isHidden && Quality::Current().pictureTime > 0 && Graphics::IsOpen();
    if (isMeasured && !Graphics::GetDevice().isSoftware) isMeasured = StartCardTimer();
    screen.drawingSince = isMeasured ? MachineSeconds() : 0;
}
void FinishFrame() {
    s_screen->isInterfaceHidden = false;
    if (s_screen->drawingSince > 0) {
        GpuScope gpu;
        if (Graphics::GetDevice().isSoftware) {
            glFinish(); // the window would wait here anyway
            AdaptSharpness(MachineSeconds() - s_screen->drawingSince);
        } else {
            glEndQuery(GL_TIME_ELAPSED);
            s_screen->orderingTime = MachineSeconds() - s_screen->drawingSince;
        }
    }
    if (s_screen->file.empty()) return;
    SavePng(s_screen->picture->Read(), s_screen->file);
    s_screen->file.clear();
}
FrameHook s_begin(FrameStep::Present, "Screen", &BeginFrame, -1000);
FrameHook s_finish(FrameStep::Present, "Screen", &FinishFrame, 900);

void DrawFrame() {
    s_screen->beforeDrawing.Raise();
    RenderWorld& world = RenderWorld::Current();
    if (Graphics::IsOpen()) world.Refresh();
    std::vector<Camera*> cameras = world.cameras;
    std::stable_sort(cameras.begin(), cameras.end(), [](auto* a, auto* b) { return a->order < b->order; });
    // Without a camera, nothing else would cover the last frame.
    bool isCovered =
        std::any_of(cameras.begin(), cameras.end(), [](Camera* camera) { return !camera->target; });
    if (Graphics::IsOpen() && !isCovered) {
        GpuScope gpu;
        const float black[] = {0, 0, 0, 1};
        glClearNamedFramebufferfv(Screen::Picture()->Framebuffer(), GL_COLOR, 0, black);
    }
    bool isKept = !s_screen->file.empty(), isSeen = !std::exchange(s_screen->isHidden, false) || isKept;
    float sharpness = isKept ? 1 : Quality::Current().sharpness;
    for (Camera* camera : cameras) {
        if (Graphics::IsOpen() && (camera->target || isSeen)) {
            if (camera->target)
                DrawCamera(*camera, *camera->target);
            else
                DrawCamera(*camera, *Screen::Picture(), sharpness);
        } else {
            world.NoteGlance(*camera);
        }
    }
    world.instances.clear();
}
FrameHook s_draw(FrameStep::Present, "Cameras", &DrawFrame, 100);
}

namespace Screen {

Vector2 Size() { return {float(s_screen->width), float(s_screen->height)}; }

void SetSize(int width, int height) {
    s_screen->width = std::max(width, 1), s_screen->height = std::max(height, 1);
    s_screen->picture = nullptr;
}

std::shared_ptr<RenderTexture> Picture() {
    auto& picture = s_screen->picture;
    if (!picture && Graphics::IsOpen())
        picture = std::make_shared<RenderTexture>(s_screen->width, s_screen->height);
    return picture;
}

void Hide() { s_screen->isHidden = true; }
void HideAll() { s_screen->isHidden = s_screen->isInterfaceHidden = true; }
bool ShowsInterface() { return !s_screen->isInterfaceHidden || !s_screen->file.empty(); }

bool SaveNextFrame(std::string file, int times) {
    if (!Graphics::IsOpen()) return false;
    s_screen->file = std::move(file);
    s_screen->times = std::clamp(times, 1, std::max(1, 16384 / std::max(s_screen->width, s_screen->height)));
    return true;
}

void CopyToWindow(Vector2Int size) {
    std::shared_ptr<RenderTexture> picture = Picture();
    glBlitNamedFramebuffer(picture->Framebuffer(), 0, 0, 0, picture->width, picture->height, 0, 0, size.x,
                           size.y, GL_COLOR_BUFFER_BIT, GL_LINEAR);
}

Event<>& BeforeDrawing() { return s_screen->beforeDrawing; }
}
