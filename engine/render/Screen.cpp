#include "engine/render/Screen.h"

#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"
#include "engine/render/Drawing.h"
#include "engine/render/Graphics.h"
#include "engine/render/RenderWorld.h"
#include "engine/render/Texture.h"

#include <algorithm>

namespace {

struct PeerScreen {
    int width = 1280, height = 720;
    std::shared_ptr<RenderTexture> picture;
    Event<> beforeDrawing;
};
PeerLocal<PeerScreen> s_screen;

void DrawFrame() {
    s_screen->beforeDrawing.Raise();
    RenderWorld& world = RenderWorld::Current();
    world.Refresh();
    std::vector<Camera*> cameras = world.cameras;
    std::stable_sort(cameras.begin(), cameras.end(), [](auto* a, auto* b) { return a->order < b->order; });
    for (Camera* camera : cameras) {
        if (Graphics::IsOpen()) {
            DrawCamera(*camera, camera->target ? *camera->target : *Screen::Picture());
        } else {
            // What can be seen is known without a device too.
            View view = camera->GetView();
            DrawList list(view);
            world.Collect(view, camera->layers, camera->renderingLayers, camera, list);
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

Event<>& BeforeDrawing() { return s_screen->beforeDrawing; }
}
