// The air in front of the camera is divided into cells, in as many slices as Quality::Settings say. A program
// goes outwards from the eye through each column, and records how much light has been added and how much
// still gets through. All other shaders read that at the depth of whatever they draw.
#include "engine/render/FogGrid.h"

#include "engine/render/FrameData.h"
#include "engine/render/Program.h"
#include "engine/render/Quality.h"
#include "engine/render/RenderWorld.h"
#include "engine/render/SceneFog.h"
#include "engine/render/ShaderCode.h"
#include "engine/render/WholePicture.h"

#include <epoxy/gl.h>

#include <map>
#include <tuple>

namespace {

constexpr const char* GatherCode = R"glsl(
layout(local_size_x = 4, local_size_y = 4) in;
layout(binding = 0, rgba16f) uniform writeonly image3D cellsOfAir;
layout(binding = 3) uniform sampler2D sceneDepth;
uniform vec4 _Grid; // columns, rows, slices, octaves of noise
uniform vec4 _BaseColor;
uniform float _Density, _Unevenness, _PatchSize, _Distance;

// What a lamp contributes to a point in the air, which scatters a quarter of it to each side.
vec3 Glow(Light light, vec3 at, float cell) {
    bool isSun = light.place.w == 0;
    vec3 way = light.place.xyz - at * float(!isSun);
    float distance2 = dot(way, way), near = distance2 * light.place.w;
    float window = clamp(1 - near * near, 0, 1);
    float strength = isSun ? 1 : window * window / (distance2 + cell * cell + 0.1);
    float cone = clamp(dot(-way, light.direction.xyz) * inversesqrt(distance2) * light.direction.w + light.color.w, 0, 1);
    return light.color.rgb * (strength * cone * cone * 0.25);
}

void main() {
    ivec2 column = ivec2(gl_GlobalInvocationID.xy);
    if (column.x >= int(_Grid.x) || column.y >= int(_Grid.y)) return;
    vec2 at = (vec2(column) + 0.5) / _Grid.xy;
    vec3 across = vec3(viewProjection[0][0], viewProjection[1][0], viewProjection[2][0]);
    vec3 up = vec3(viewProjection[0][1], viewProjection[1][1], viewProjection[2][1]);
    vec3 way = cameraForward.xyz + across * ((at.x * 2 - 1) / dot(across, across)) +
               up * ((at.y * 2 - 1) / dot(up, up));
    ivec2 lampColumn = ivec2(at * screenSize.xy * cellScale.xy);

    // Nobody sees anything behind the farthest thing here.
    float farthest = 0;
    for (int i = 0; i < 25; ++i) {
        vec2 beside = at + (vec2(i % 5, i / 5) * 0.5 - 1) / _Grid.xy;
        float d = textureLod(sceneDepth, beside, 0).r * 2 - 1;
        farthest = max(farthest, (d * depthScale.w - depthScale.y) / (depthScale.x - d * depthScale.z));
    }
    int slices = min(int(ceil(sqrt(farthest / _Distance) * _Grid.z)) + 1, int(_Grid.z));

    float near = 0, through = 1;
    vec3 gathered = vec3(0);
    for (int i = 0; i < slices; ++i) {
        float far = float(i + 1) / _Grid.z;
        far *= far * _Distance;
        float depth = (near + far) / 2, size = (far - near) * length(way);
        vec3 p = cameraPosition.xyz + way * depth;

        float clouds = 0, share = 1;
        vec3 drift = p / _PatchSize + vec3(0.02, 0.03, 0.01) * cameraPosition.w;
        for (int octave = 0; octave < int(_Grid.w); ++octave) {
            clouds = mix(clouds, Noise(drift), share);
            share = 0.35, drift = drift * 2.7 + 5;
        }

        vec3 light = (skyLight.rgb + groundLight.rgb) * 0.5;
        if (sun.y > 0) light += Glow(GetLight(0), p, size) * SunShadow(p, vec3(0));
        for (uint n = uint(sun.y); n < uint(sun.z); ++n) light += Glow(GetLight(n), p, size);
        uvec4 list = LampsIn(lampColumn, depth);
        uint lamp = list.x & 255u, withoutShadow = uint(max(sun.w, 0));
        if (lamp < withoutShadow) do {
            Light shining = GetLight(lamp);
            light += Glow(shining, p, size) * Shadow(shining, p, vec3(0));
            lamp = NextLamp(list);
        } while (lamp < withoutShadow);
        if (lamp != 255u) do {
            light += Glow(GetLight(lamp), p, size);
            lamp = NextLamp(list);
        } while (lamp != 255u);

        float passes = exp(-_Density * (1 - _Unevenness * clouds) * size);
        gathered += light * _BaseColor.rgb * (through * (1 - passes));
        through *= passes;
        imageStore(cellsOfAir, ivec3(column, i), vec4(gathered, through));
        near = far;
    }
    for (int i = slices; i < int(_Grid.z); ++i) imageStore(cellsOfAir, ivec3(column, i), vec4(gathered, through));
}
)glsl";

// Where nothing but the background is visible, there is still fog.
constexpr const char* BackgroundCode = R"glsl(#version 420 core
in vec2 uv;
out vec4 result;
layout(binding = 6) uniform sampler3D air;
void main() { result = textureLod(air, vec3(uv, 1), 0); }
)glsl";

// Shared by cameras whose grids have the same size.
GLuint AirFor(int columns, int rows, int slices) {
    static auto& all = *new std::map<std::tuple<int, int, int>, GpuName>();
    std::tuple size(columns, rows, slices);
    if (auto found = all.find(size); found != all.end()) return found->second;
    if (all.size() >= 4) all.clear();
    GLuint name;
    glCreateTextures(GL_TEXTURE_3D, 1, &name);
    glTextureStorage3D(name, 1, GL_RGBA16F, columns, rows, slices);
    for (GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R})
        glTextureParameteri(name, side, GL_CLAMP_TO_EDGE);
    glTextureParameteri(name, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    return all.emplace(size, GpuName(GpuName::Texture, name)).first->second;
}
}

void PrepareFog(const SceneFog& fog, int width, int height, FrameLight& light) {
    const Quality::FogGrid& grid = Quality::Current().fog;
    int columns = (width + grid.pixelSize - 1) / grid.pixelSize;
    int rows = (height + grid.pixelSize - 1) / grid.pixelSize;
    GLuint air = AirFor(columns, rows, grid.slices);

    static Program& gather = *new Program("Fog", LampCode() + GatherCode);
    float distance = grid.distance > 0 ? grid.distance : fog.distance;
    MaterialValues values;
    values.Set("_Grid", Vector4(float(columns), float(rows), float(grid.slices), float(grid.octaves)));
    values.Set("_BaseColor", fog.color);
    values.Set("_Density", fog.density);
    values.Set("_Unevenness", fog.unevenness);
    values.Set("_PatchSize", fog.patchSize);
    values.Set("_Distance", distance);
    const MaterialValues* levels[] = {&values};
    gather.Use(levels);
    glBindImageTexture(0, air, 0, GL_TRUE, 0, GL_WRITE_ONLY, GL_RGBA16F);
    glDispatchCompute(GLuint(columns + 3) / 4, GLuint(rows + 3) / 4, 1);
    glMemoryBarrier(GL_TEXTURE_FETCH_BARRIER_BIT);
    glBindTextureUnit(AirUnit, air);
    light.fogDistance = distance, light.fogSlices = float(grid.slices);
}

void DrawFogBackground() {
    static Program& background = *new Program("Fog in the background", WholePicture, BackgroundCode);
    glDepthRange(1, 1);
    glEnable(GL_BLEND);
    glBlendFuncSeparate(GL_ONE, GL_SRC_ALPHA, GL_ZERO, GL_ONE);
    DrawWholePicture(background);
    glDisable(GL_BLEND);
    glDepthRange(0, 1);
}
