#include "engine/render/FrameLights.h"

#include "engine/objects/Peer.h"
#include "engine/objects/Transform.h"
#include "engine/render/FrameData.h"
#include "engine/render/Lamp.h"
#include "engine/render/Light.h"
#include "engine/render/LightCells.h"
#include "engine/render/Program.h"
#include "engine/render/Quality.h"
#include "engine/render/RenderWorld.h"
#include "engine/render/ShadowAtlas.h"
#include "engine/render/View.h"

#include <epoxy/gl.h>

#include <algorithm>

namespace {

PeerLocal<ShadowAtlas> s_atlas;

// As in the shaders.
struct ShaderLight {
    Vector4 place, color, direction, shadow;
};
constexpr size_t MostSuns = 4, MostLights = 255;

ShaderLight ToShader(const Lamp& lamp) {
    const Light& light = *lamp.light;
    ShaderLight out;
    Color color = light.color * light.intensity;
    bool isSun = light.kind == Light::Directional;
    out.place = isSun ? Vector4(-lamp.direction, 0) : Vector4(lamp.position, 1 / (light.range * light.range));
    float scale = 0, offset = 1;
    if (light.kind == Light::Spot) {
        float outer = Cos(light.angle / 2 * DegToRad),
              inner = Cos(Min(light.innerAngle, light.angle) / 2 * DegToRad);
        scale = 1 / Max(inner - outer, 1e-3f), offset = -outer * scale;
    }
    out.direction = Vector4(lamp.direction, scale);
    out.color = {color.r, color.g, color.b, offset};
    out.shadow = {lamp.shadowCorner.x, lamp.shadowCorner.y, lamp.shadowSlope, 0};
    return out;
}

// Suns first, then lamps by how much of the view they fill. Within each kind, those with shadows come first.
std::vector<Lamp> ChooseLamps(const View& view, size_t& suns) {
    std::vector<Lamp> lamps;
    for (const Light* light : RenderWorld::Current().lights) {
        if (light->intensity <= 0) continue;
        Lamp lamp{light, light->transform.Position(), light->transform.Forward()};
        if (light->kind == Light::Directional) {
            lamp.weight = light->shadows ? 2e6f : 1e6f;
            lamps.push_back(lamp);
            continue;
        }
        lamp.range = light->range;
        lamp.cone = light->kind == Light::Spot ? light->angle / 2 * DegToRad : 0;
        lamp.center = light->ReachCenter();
        float r = lamp.radius = light->ReachRadius();
        if (r <= 0 || !view.Sees(Bounds::Around(lamp.center, {2 * r, 2 * r, 2 * r}))) continue;
        lamp.weight = r / Max(Distance(lamp.center, view.position), r);
        lamps.push_back(lamp);
    }
    std::stable_sort(lamps.begin(), lamps.end(),
                     [](const Lamp& a, const Lamp& b) { return a.weight > b.weight; });
    suns = size_t(
        std::count_if(lamps.begin(), lamps.end(), [](const Lamp& lamp) { return lamp.weight >= 1e6f; }));
    if (suns > MostSuns)
        lamps.erase(lamps.begin() + MostSuns, lamps.begin() + ptrdiff_t(suns)), suns = MostSuns;
    if (lamps.size() > MostLights) lamps.resize(MostLights);
    return lamps;
}
}

FrameLight SetLights(const View& view, bool hasShadows) {
    size_t suns;
    std::vector<Lamp> lamps = ChooseLamps(view, suns);
    float shadowDistance = Quality::Current().shadowDistance;
    if (hasShadows && shadowDistance > 0) s_atlas->Update(lamps, view, shadowDistance);
    auto hasShadow = [](const Lamp& lamp) { return lamp.shadowSlope > 0; };
    auto plain = std::stable_partition(lamps.begin() + ptrdiff_t(suns), lamps.end(), hasShadow);
    glBindTextureUnit(ShadowUnit, s_atlas->Texture());

    std::vector<ShaderLight> lights(MostLights);
    std::transform(lamps.begin(), lamps.end(), lights.begin(), ToShader);
    SetBlock(LightsBlock, lights.data(), lights.size() * sizeof lights[0]);

    // On the heap, because every thread's own storage must stay small, or the microphone's thread can't
    // start.
    static thread_local const auto kept = std::make_unique<LightCells>();
    LightCells& cells = *kept;
    cells.Fill(view, std::span(lamps).subspan(suns), int(suns));
    SetBlock(CellsBlock, cells.lights, sizeof cells.lights);

    Material::Global().SetKeyword("_Sun", suns > 0);
    FrameLight frame;
    frame.hasOcclusion = true;
    frame.shadowSuns = suns > 0 && hasShadow(lamps[0]);
    frame.suns = int(suns);
    frame.shadowLamps = int(plain - lamps.begin());
    frame.sliceScale = cells.sliceScale, frame.sliceOffset = cells.sliceOffset;
    frame.sunShadow = s_atlas->SunPose(), frame.sunPixelSize = s_atlas->SunPixelSize();

    auto& ambients = RenderWorld::Current().ambients;
    const AmbientLight* ambient = ambients.empty() ? nullptr : ambients[0];
    frame.sky = ambient ? ambient->Sky() : Color(0.3f, 0.32f, 0.35f);
    frame.ground = ambient ? ambient->Ground() : Color(0.18f, 0.16f, 0.14f);
    auto& shades = RenderWorld::Current().shades;
    if (!shades.empty()) {
        frame.shade = Vector4(shades[0]->transform.Position(), shades[0]->strength);
        frame.shadeSize = shades[0]->size;
    }
    return frame;
}
