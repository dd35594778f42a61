#include "engine/render/Drawing.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"
#include "engine/render/FrameData.h"
#include "engine/render/Gpu.h"
#include "engine/render/Light.h"
#include "engine/render/LightCells.h"
#include "engine/render/PostEffects.h"
#include "engine/render/Program.h"
#include "engine/render/Quality.h"
#include "engine/render/RenderWorld.h"
#include "engine/render/ShadowAtlas.h"
#include "engine/render/Texture.h"

#include <epoxy/gl.h>

#include <algorithm>

namespace {

struct PeerShadows {
    ShadowAtlas atlas;
};
PeerLocal<PeerShadows> s_shadows;
PeerLocal<Quality::Settings> s_quality;

// As in the shaders' block `Lights`.
struct ShaderLight {
    Vector4 position, color, direction, cone;
};
constexpr size_t MostLights = 255;

struct Candidate {
    const Light* light;
    LightReach reach;
    float weight; // how much of the view it fills
};

LightReach ReachOf(const Light& light) {
    bool isNarrow = light.kind == Light::Spot;
    return {light.transform.Position(),
            light.transform.Forward(),
            light.range,
            isNarrow ? light.angle / 2 * DegToRad : 0,
            light.ReachCenter(),
            light.ReachRadius()};
}

ShaderLight Describe(const Light& light, const ShadowAtlas::Lamp& lamp) {
    ShaderLight out;
    Vector3 forward = light.transform.Forward();
    Color color = light.color * light.intensity;
    bool isSun = light.kind == Light::Directional;
    out.position = isSun ? Vector4(-forward, 0) : Vector4(light.transform.Position(), 1);
    out.color = {color.r, color.g, color.b, isSun ? 0 : 1 / (light.range * light.range)};
    float scale = 0, offset = 1;
    if (light.kind == Light::Spot) {
        float outer = Cos(light.angle / 2 * DegToRad),
              inner = Cos(Min(light.innerAngle, light.angle) / 2 * DegToRad);
        scale = 1 / Max(inner - outer, 1e-3f), offset = -outer * scale;
    }
    out.direction = Vector4(forward, scale);
    out.cone = {offset, float(lamp.firstPicture), float(lamp.pictureCount), lamp.pixelSize};
    return out;
}

// Chooses the lights that reach the view and hands them to the shaders, those from afar first.
FrameLight SetLights(const Camera& camera, const View& view) {
    RenderWorld& world = RenderWorld::Current();
    std::vector<Candidate> near;
    std::vector<ShadowAtlas::Lamp> lamps;
    for (const Light* light : world.lights) {
        if (light->intensity <= 0) continue;
        if (light->kind == Light::Directional) {
            lamps.push_back({light});
            continue;
        }
        LightReach reach = ReachOf(*light);
        float r = reach.radius;
        if (r > 0 && view.Sees(Bounds::Around(reach.center, {2 * r, 2 * r, 2 * r})))
            near.push_back({light, reach, r / Max(Distance(reach.center, view.position), r)});
    }
    int farLights = int(std::min(lamps.size(), size_t(4)));
    lamps.resize(size_t(farLights));
    std::stable_sort(near.begin(), near.end(), [](auto& a, auto& b) { return a.weight > b.weight; });
    if (near.size() > MostLights - lamps.size()) near.resize(MostLights - lamps.size());
    std::vector<LightReach> reaches;
    for (const Candidate& candidate : near) {
        lamps.push_back({candidate.light});
        reaches.push_back(candidate.reach);
    }

    ShadowAtlas& atlas = s_shadows->atlas;
    if (camera.drawsShadows) atlas.Update(lamps, view, Quality::Current().shadowDistance);
    std::vector<ShadowAtlas::Picture> pictures = atlas.Pictures();
    pictures.resize(ShadowAtlas::MostPictures);
    SetBlock(ShadowsBlock, pictures.data(), pictures.size() * sizeof pictures[0]);
    glBindTextureUnit(ShadowUnit, atlas.Texture());

    std::vector<ShaderLight> lights(MostLights);
    for (size_t i = 0; i < lamps.size(); ++i) lights[i] = Describe(*lamps[i].light, lamps[i]);
    SetBlock(LightsBlock, lights.data(), lights.size() * sizeof lights[0]);

    static thread_local LightCells cells;
    cells.Fill(view, reaches, farLights);
    SetBlock(CellsBlock, cells.lights, sizeof cells.lights);

    static const AmbientLight* none = nullptr;
    const AmbientLight* ambient = world.ambients.empty() ? none : world.ambients[0];
    FrameLight frame{
        {0.3f, 0.32f, 0.35f}, {0.18f, 0.16f, 0.14f}, farLights, cells.sliceScale, cells.sliceOffset};
    if (ambient) frame.sky = ambient->Sky(), frame.ground = ambient->Ground();
    return frame;
}

void SetUsualState() {
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    glDepthMask(GL_TRUE);
    glEnable(GL_CULL_FACE);
    glFrontFace(GL_CW); // x right, y up and z away make fronts turn clockwise in the picture
    glDisable(GL_BLEND);
}
}

Quality::Settings& Quality::Current() { return *s_quality; }

void DrawCamera(const Camera& camera, RenderTexture& target) {
    GpuScope gpu;
    RenderWorld& world = RenderWorld::Current();
    int width = target.width, height = target.height;
    View view = camera.GetView({float(width), float(height)});
    SetUsualState();

    DrawList list(view);
    world.Collect(view, camera.layers, camera.renderingLayers, &camera, list);
    list.Sort();
    FrameLight light = SetLights(camera, view);
    SetFrameView(view, width, height, light);
    list.Upload();

    // Depth first: then each pixel is lit only once, however much lies behind it.
    PictureBuffers& buffers =
        PictureBuffers::For(width, height, camera.isAntiAliased ? Quality::Current().samples : 1);
    glBindFramebuffer(GL_FRAMEBUFFER, buffers.Scene());
    glViewport(0, 0, width, height);
    Color back = camera.background;
    glClearColor(back.r, back.g, back.b, back.a);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    list.Draw(Shader::Depth, DrawList::OpaqueOnes);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);

    buffers.DarkenCorners(view, Quality::Current().ambientOcclusion);
    glBindFramebuffer(GL_FRAMEBUFFER, buffers.Scene());
    glViewport(0, 0, width, height);
    glDepthMask(GL_FALSE);
    list.Draw(Shader::Color, DrawList::OpaqueOnes);
    list.Draw(Shader::Color, DrawList::TransparentOnes);
    glDepthMask(GL_TRUE);

    buffers.Develop(target, camera.drawsPostProcessing, Quality::Current().bloom);
}
