#include "engine/render/ShadowAtlas.h"

#include "engine/objects/Transform.h"
#include "engine/render/DrawList.h"
#include "engine/render/FrameData.h"
#include "engine/render/Light.h"
#include "engine/render/RenderWorld.h"
#include "engine/render/View.h"

#include <epoxy/gl.h>

#include <cmath>
#include <cstring>

namespace {

// The lower left quarter belongs to the sun; lamps share the other tiles.
constexpr int SunSize = ShadowAtlas::Size / 2, TilesAcross = ShadowAtlas::Size / ShadowAtlas::Tile;
constexpr int SunTiles = SunSize / ShadowAtlas::Tile,
              TileCount = TilesAcross * TilesAcross - SunTiles * SunTiles;

void PlaceOfTile(int tile, int& x, int& y) {
    constexpr int Beside = (TilesAcross - SunTiles) * SunTiles;
    if (tile < Beside)
        x = SunTiles + tile % (TilesAcross - SunTiles), y = tile / (TilesAcross - SunTiles);
    else
        x = (tile - Beside) % TilesAcross, y = SunTiles + (tile - Beside) / TilesAcross;
    x *= ShadowAtlas::Tile, y *= ShadowAtlas::Tile;
}

// Of a point light's picture. Its edges overlap a little, so that soft borders find what they need.
constexpr float FaceAngle = 92;
const Vector3 Faces[6] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};

View ViewOf(const Light& light, int face) {
    Quaternion rotation = light.transform.Rotation();
    float angle = Min(light.angle + 2, 170.0f), nearPlane = 0.08f;
    if (light.kind == Light::Point) {
        Vector3 up = Faces[face].y != 0 ? Vector3::Forward() : Vector3::Up();
        rotation = Quaternion::LookRotation(Faces[face], up), angle = FaceAngle;
    }
    return View(light.transform.Position(), rotation, Matrix4::Perspective(angle, 1, nearPlane, light.range),
                nearPlane, light.range);
}

// A square in front of the camera. It moves in steps, so that its picture stays good for a while and its
// pixels don't crawl.
View ViewOfSun(const Light& light, const View& camera, float distance, float& pixelSize) {
    float half = distance * 0.75f, step = half / 8;
    Quaternion rotation = light.transform.Rotation(), back = rotation.Inverse();
    Vector3 center = back * (camera.position + camera.forward * (distance * 0.5f));
    for (int i = 0; i < 3; ++i) center[i] = std::floor(center[i] / step + 0.5f) * step;
    pixelSize = 2 * half / SunSize;
    constexpr float Behind = 200;
    Vector3 eye = rotation * (center - Vector3(0, 0, Behind));
    return View(eye, rotation, Matrix4::Orthographic(-half, half, -half, half, 0, Behind + half), 0,
                Behind + half);
}
}

ShadowAtlas::Place* ShadowAtlas::FindPlace(int32_t light, int face) {
    Place* oldest = nullptr;
    for (Place& place : _places) {
        if (place.light == light && place.face == face) return &place;
        if (&place != &_places[TileCount] && place.lastUse < _use &&
            (!oldest || place.lastUse < oldest->lastUse))
            oldest = &place;
    }
    if (oldest) *oldest = {light, face, -1, 0};
    return oldest;
}

void ShadowAtlas::AddPicture(Place& place, const View& view, int x, int y, int size) {
    // From OpenGL's cube to this part of the texture, and depth to 0..1.
    float half = float(size) * 0.5f / Size, border = 1.5f / Size;
    Matrix4 toAtlas{{{half, 0, 0, 0},
                     {0, half, 0, 0},
                     {0, 0, 0.5f, 0},
                     {float(x) / Size + half, float(y) / Size + half, 0.5f, 1}}};
    _pictures.push_back({toAtlas * view.toClip,
                         {float(x) / Size + border, float(y) / Size + border, float(x + size) / Size - border,
                          float(y + size) / Size - border}});

    DrawList casters(view);
    uint64_t change = 1;
    for (const Vector4& column : view.toClip.columns)
        for (float number : {column.x, column.y, column.z, column.w}) {
            uint32_t bits;
            std::memcpy(&bits, &number, 4);
            change = (change ^ bits) * 0x100000001b3;
        }
    RenderWorld::Current().CollectCasters(view, casters, change);
    place.lastUse = _use;
    if (place.change == change) return;
    place.change = change;

    glBindFramebuffer(GL_FRAMEBUFFER, _framebuffer);
    glViewport(x, y, size, size);
    glScissor(x, y, size, size);
    glEnable(GL_SCISSOR_TEST);
    glClear(GL_DEPTH_BUFFER_BIT);
    glDisable(GL_SCISSOR_TEST);
    casters.Sort();
    casters.Upload();
    SetFrameView(view, size, size);
    casters.Draw(Shader::Depth, DrawList::OpaqueOnes);
}

void ShadowAtlas::Update(std::vector<Lamp>& lamps, const View& camera, float shadowDistance) {
    if (!_texture) {
        GLuint texture, framebuffer;
        glCreateTextures(GL_TEXTURE_2D, 1, &texture);
        _texture = GpuName(GpuName::Texture, texture);
        glTextureStorage2D(texture, 1, GL_DEPTH_COMPONENT32F, Size, Size);
        glTextureParameteri(texture, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
        glTextureParameteri(texture, GL_TEXTURE_COMPARE_FUNC, GL_LEQUAL);
        glTextureParameteri(texture, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        glTextureParameteri(texture, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
        glCreateFramebuffers(1, &framebuffer);
        _framebuffer = GpuName(GpuName::Framebuffer, framebuffer);
        glNamedFramebufferTexture(framebuffer, GL_DEPTH_ATTACHMENT, texture, 0);
        glNamedFramebufferDrawBuffer(framebuffer, GL_NONE);
        _places.resize(TileCount + 1); // the last one is the sun's
    }
    ++_use;
    _pictures.clear();

    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(1.5f, 2);
    bool sunIsPlaced = false;
    for (Lamp& lamp : lamps) {
        const Light& light = *lamp.light;
        if (!light.shadows) continue;
        int first = int(_pictures.size());
        if (light.kind == Light::Directional) {
            if (sunIsPlaced) continue;
            sunIsPlaced = true;
            Place& place = _places[TileCount];
            if (place.light != light.InstanceId()) place = {light.InstanceId(), 0, -1, 0};
            AddPicture(place, ViewOfSun(light, camera, shadowDistance, lamp.pixelSize), 0, 0, SunSize);
            lamp.firstPicture = first, lamp.pictureCount = 1;
            continue;
        }

        int count = light.kind == Light::Point ? 6 : 1;
        if (_pictures.size() + size_t(count) > MostPictures) break;
        Place* places[6];
        int found = 0;
        while (found < count && (places[found] = FindPlace(light.InstanceId(), found)))
            places[found++]->lastUse = _use;
        if (found < count) continue; // no room: it shines through walls
        for (int face = 0; face < count; ++face) {
            int x, y;
            PlaceOfTile(int(places[face] - _places.data()), x, y);
            AddPicture(*places[face], ViewOf(light, face), x, y, Tile);
        }
        lamp.firstPicture = first, lamp.pictureCount = count;
        float angle = light.kind == Light::Point ? FaceAngle : Min(light.angle + 2, 170.0f);
        lamp.pixelSize = 2 * Sin(angle / 2 * DegToRad) / Cos(angle / 2 * DegToRad) / Tile;
    }
    glDisable(GL_POLYGON_OFFSET_FILL);
}
