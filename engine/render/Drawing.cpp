#include "engine/render/Drawing.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Camera.h"
#include "engine/render/CoveredThings.h"
#include "engine/render/DrawList.h"
#include "engine/render/FogGrid.h"
#include "engine/render/FrameData.h"
#include "engine/render/FrameLights.h"
#include "engine/render/Gpu.h"
#include "engine/render/Graphics.h"
#include "engine/render/Painter.h"
#include "engine/render/PostEffects.h"
#include "engine/render/PostVolume.h"
#include "engine/render/Quality.h"
#include "engine/render/RenderPass.h"
#include "engine/render/RenderWorld.h"
#include "engine/render/SceneFog.h"
#include "engine/render/Texture.h"

#include <epoxy/gl.h>

namespace {

PeerLocal<Quality::Settings> s_quality;
}

Quality::Settings& Quality::Current() { return *s_quality; }

void DrawCamera(const Camera& camera, RenderTexture& target, float sharpness) {
    GpuScope gpu;
    RenderWorld& world = RenderWorld::Current();
    int width = RoundToInt(float(target.width) * sharpness);
    int height = RoundToInt(float(target.height) * sharpness);
    View view = camera.GetView({float(width), float(height)});
    SetUsualState();

    bool leavesOut = !camera.target && !camera.orthographicSize && Graphics::GetDevice().isSoftware;
    DrawList list(view, leavesOut);
    CoveredThings covered;
    bool hasFog = camera.drawsFog && Quality::Current().fog.isOn;
    world.Collect(view, camera.layers, camera.renderingLayers & ~(hasFog ? 0 : FogLayer), &camera, list,
                  leavesOut ? &covered : nullptr);
    list.Sort();
    FrameLight light = SetLights(view, camera.drawsShadows);
    light.hasOcclusion = camera.drawsPostProcessing && RenderPasses::IsOn("AmbientOcclusion");
    SetFrameView(view, width, height, light);
    list.Upload();

    // Depth first, so that each pixel is only lit once, however much is behind it.
    int samples = camera.isAntiAliased ? Quality::Current().samples : 1;
    PictureBuffers& buffers = PictureBuffers::For(width, height, samples);
    auto drawScene = [&] {
        glBindFramebuffer(GL_FRAMEBUFFER, buffers.Scene());
        glViewport(0, 0, width, height);
    };
    drawScene();
    Color back = camera.keepsBackground ? Color(0, 0, 0, 0) : camera.background;
    glClearColor(back.r, back.g, back.b, back.a);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    list.Draw(Shader::Depth, DrawList::OpaqueOnes);
    if (leavesOut) covered.AddWhatShows(view, list);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    buffers.BindDepth();
    if (light.hasOcclusion) buffers.DarkenCorners(view);

    const SceneFog* fog = SceneFog::Current();
    if (fog && hasFog && !camera.keepsBackground && !camera.orthographicSize) {
        PrepareFog(*fog, width, height, light);
        SetFrameView(view, width, height, light);
    }

    drawScene();
    glDepthMask(GL_FALSE);
    list.Draw(Shader::Color, DrawList::OpaqueOnes);
    if (light.fogDistance > 0) DrawFogBackground();
    list.Draw(Shader::Color, DrawList::TransparentOnes);
    glDepthMask(GL_TRUE);

    if (RenderPasses::HasAny()) {
        Painter painter(buffers.Scene(), width, height, view, light);
        RenderPasses::Draw(camera, painter);
    }
    buffers.Develop(target, camera.sharesMoods ? PictureLook::Current() : PictureLook(),
                    camera.drawsPostProcessing, RenderPasses::IsOn("Bloom"), camera.keepsBackground);
}
