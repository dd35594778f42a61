#include "engine/render/ShadowAtlas.h"

#include "engine/objects/Time.h"
#include "engine/objects/Transform.h"
#include "engine/render/DrawList.h"
#include "engine/render/FrameData.h"
#include "engine/render/Lamp.h"
#include "engine/render/Light.h"
#include "engine/render/View.h"

#include <epoxy/gl.h>

#include <cmath>
#include <cstring>
#include <utility>

namespace {

constexpr int Quarter = ShadowAtlas::Size / 2;

// For a point light's picture. The edges overlap a little, so that soft borders have what they need.
constexpr float FaceAngle = 92;
const Vector3 Faces[6] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {-1, 0, 0}, {0, -1, 0}, {0, 0, -1}};

float SpotAngle(const Light& light) { return Min(light.angle + 2, 170.0f); }
float Slope(float angle) { return Sin(angle / 2 * DegToRad) / Cos(angle / 2 * DegToRad); }

View ViewAlong(const Light& light, Vector3 forward, float angle) {
    Vector3 up = std::abs(forward.y) < 0.99f ? Vector3::Up() : Vector3::Forward();
    return View(light.transform.Position(), Quaternion::LookRotation(forward, up),
                Matrix4::Perspective(angle, 1, ShadowAtlas::NearPlane, light.range), ShadowAtlas::NearPlane,
                light.range);
}
}

void ShadowAtlas::Target::Open(int size) {
    GLuint names[2];
    glCreateTextures(GL_TEXTURE_2D, 1, &names[0]);
    texture = GpuName(GpuName::Texture, names[0]);
    glTextureStorage2D(texture, 1, GL_DEPTH_COMPONENT32F, size, size);
    glTextureParameteri(texture, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    glTextureParameteri(texture, GL_TEXTURE_COMPARE_FUNC, GL_LEQUAL);
    glTextureParameteri(texture, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTextureParameteri(texture, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glCreateFramebuffers(1, &names[1]);
    framebuffer = GpuName(GpuName::Framebuffer, names[1]);
    glNamedFramebufferTexture(framebuffer, GL_DEPTH_ATTACHMENT, texture, 0);
    glNamedFramebufferDrawBuffer(framebuffer, GL_NONE);
}

void ShadowAtlas::Target::Clear(int x, int y, int size) const {
    const float far = 1;
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glScissor(x, y, size, size);
    glEnable(GL_SCISSOR_TEST);
    glClearBufferfv(GL_DEPTH, 0, &far);
    glDisable(GL_SCISSOR_TEST);
}

void ShadowAtlas::Open() {
    _atlas.Open(Size);
    auto fill = [](std::vector<Place>& places, int left, int bottom, int width, int height) {
        for (int y = 0; y + height <= Quarter; y += height)
            for (int x = 0; x + width <= Quarter; x += width) places.push_back({left + x, bottom + y});
    };
    fill(_spots, Quarter, 0, SpotSize, SpotSize);
    fill(_spots, 0, Quarter, SpotSize, SpotSize);
    fill(_points, Quarter, Quarter, 3 * FaceSize, 2 * FaceSize);
}

// The lamp's place, or the one that has been idle longest.
ShadowAtlas::Place* ShadowAtlas::FindPlace(std::vector<Place>& places, int32_t light) {
    Place* oldest = nullptr;
    for (Place& place : places) {
        if (place.light == light) return &place;
        if (place.lastUse < _use && (!oldest || place.lastUse < oldest->lastUse)) oldest = &place;
    }
    if (oldest) *oldest = {oldest->x, oldest->y, light};
    return oldest;
}

void ShadowAtlas::Draw(const View& view, int x, int y, int size, Picture& picture) {
    uint64_t still = 1;
    for (const Vector4& column : view.toClip.columns)
        for (float number : {column.x, column.y, column.z, column.w}) {
            uint32_t bits;
            std::memcpy(&bits, &number, 4);
            still = (still ^ bits) * 0x100000001b3;
        }
    still += _stillCasters.Changes(view);
    uint64_t all = still + _otherCasters.Changes(view);
    if (std::exchange(picture.all, all) == all) return;

    SetFrameView(view, size, size);
    auto draw = [&](const Target& target, int left, int bottom, const RenderWorld::Casters& casters) {
        glBindFramebuffer(GL_FRAMEBUFFER, target.framebuffer);
        glViewport(left, bottom, size, size);
        DrawList list(view);
        casters.Collect(view, list);
        list.Sort();
        list.Upload();
        list.Draw(Shader::Depth, DrawList::OpaqueOnes);
    };
    if (_stillCasters.IsEmpty()) {
        _atlas.Clear(x, y, size);
    } else {
        Target& quarter = _still[x / Quarter + y / Quarter * 2];
        int left = x % Quarter, bottom = y % Quarter;
        if (std::exchange(picture.still, still) != still) {
            if (!quarter.texture) quarter.Open(Quarter);
            quarter.Clear(left, bottom, size);
            draw(quarter, left, bottom, _stillCasters);
        }
        glCopyImageSubData(quarter.texture, GL_TEXTURE_2D, 0, left, bottom, 0, _atlas.texture, GL_TEXTURE_2D,
                           0, x, y, 0, size, size, 1);
    }
    draw(_atlas, x, y, _otherCasters);
}

// The sun's picture is a square in front of the camera. It moves in steps, so that it remains valid for a
// while and its pixels don't crawl.
void ShadowAtlas::DrawSun(const Light& light, const View& camera, float distance) {
    constexpr float Behind = 200;
    float half = distance * 0.75f, step = half / 8;
    Quaternion rotation = light.transform.Rotation();
    Vector3 center = rotation.Inverse() * (camera.position + camera.forward * (distance * 0.5f));
    for (int i = 0; i < 3; ++i) center[i] = std::floor(center[i] / step + 0.5f) * step;
    View view(rotation * (center - Vector3(0, 0, Behind)), rotation,
              Matrix4::Orthographic(-half, half, -half, half, 0, Behind + half), 0, Behind + half);
    Draw(view, 0, 0, Quarter, _sun);

    // From OpenGL's cube to the first quarter, and depth to 0..1.
    _sunPose =
        Matrix4{{{0.25f, 0, 0, 0}, {0, 0.25f, 0, 0}, {0, 0, 0.5f, 0}, {0.25f, 0.25f, 0.5f, 1}}} * view.toClip;
    _sunPixelSize = 2 * half / Quarter;
}

void ShadowAtlas::Update(std::span<Lamp> lamps, const View& camera, float sunDistance) {
    if (!_atlas.texture) Open();
    ++_use;

    // Keeping unmoving things separately pays off when pictures follow each other.
    constexpr int64_t AWhile = 30; // frames
    int64_t frame = Time::FrameNumber(), since = frame - AWhile;
    if (std::exchange(_lastFrame, frame) < since) since = 0;
    const RenderWorld& world = RenderWorld::Current();
    _stillCasters = world.FindCasters(since, false), _otherCasters = world.FindCasters(since, true);

    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(1.5f, 2);
    for (Lamp& lamp : lamps) {
        const Light& light = *lamp.light;
        if (!light.shadows) continue;
        if (light.kind == Light::Directional) {
            if (&lamp != &lamps[0]) continue;
            DrawSun(light, camera, sunDistance);
            lamp.shadowSlope = 1;
            continue;
        }

        bool isSpot = light.kind == Light::Spot;
        Place* place = FindPlace(isSpot ? _spots : _points, light.InstanceId());
        if (!place) continue;
        place->lastUse = _use;
        lamp.shadowCorner = {float(place->x) / Size, float(place->y) / Size};
        lamp.shadowSlope = Slope(isSpot ? SpotAngle(light) : FaceAngle);
        if (isSpot) {
            Draw(ViewAlong(light, light.transform.Forward(), SpotAngle(light)), place->x, place->y, SpotSize,
                 place->pictures[0]);
            continue;
        }
        for (int face = 0; face < 6; ++face)
            Draw(ViewAlong(light, Faces[face], FaceAngle), place->x + face % 3 * FaceSize,
                 place->y + face / 3 * FaceSize, FaceSize, place->pictures[face]);
    }
    glDisable(GL_POLYGON_OFFSET_FILL);
}
