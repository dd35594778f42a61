#include "engine/render/ShaderCode.h"

#include "engine/render/LightCells.h"
#include "engine/render/Shader.h"
#include "engine/render/ShadowAtlas.h"

#include <fmt/format.h>

namespace {

// What all stages know about the frame. FrameData.cpp has its mirror.
constexpr const char* Common = R"glsl(
layout(std140, binding = 0) uniform Frame {
    mat4 viewProjection;
    vec4 cameraPosition; // w: time
    vec4 cameraForward; // w: 1 with ambient occlusion
    vec4 screenSize;     // and one divided by it
    vec4 cellScale;      // pixels to cells; scale and offset of the logarithm of depth
    vec4 skyLight, groundLight;
    mat4 sunShadow; // from the world into the shadow atlas
    vec4 depthScale; // the projection's z and w: how depth becomes distance
    // The pixel size of the sun's shadow; then where these end in the list of lights: the sun with a shadow,
    // all suns, lamps with shadows.
    vec4 sun;
    vec4 fog; // 1 / its distance; half a slice; z: 1 if there is any
    vec4 shade, shadeScale; // the middle and strength of a place with less ambient light; 1 / its size
};
)glsl";

constexpr const char* Vertex = R"glsl(
layout(location = 0) in vec3 inPosition;
layout(location = 1) in vec3 inNormal;
layout(location = 2) in vec4 inTangent;
layout(location = 3) in vec4 inColor;
layout(location = 4) in vec4 inUv[4];
layout(location = 8) in vec4 inPose[4]; // see InstancePose: rows of a matrix; bones or opacity, and colour
layout(location = 12) in uvec4 inBones;
layout(location = 13) in vec4 inBoneWeights;
layout(binding = 5) uniform samplerBuffer poses; // four texels each

struct Vertex {
    vec3 position, normal; // in the world
    vec3 local;            // in the mesh
    vec4 color;
    vec4 uv;
    mat3 pose;
};

out vec3 worldPosition;
out vec3 worldNormal;
out vec3 localPosition; // scaled to metres, so that patterns keep their size
out vec3 localNormal;
out vec4 vertexColor;
out vec4 vertexUv;
invariant gl_Position;
)glsl";

constexpr const char* VertexMain = R"glsl(
void main() {
    vec4 rows[3] = vec4[3](inPose[0], inPose[1], inPose[2]);
#ifdef HAS_Bones
    // Their poses replace the instance's, if it has any.
    int firstBone = int(inPose[3].x) - 1;
    if (firstBone >= 0) {
        rows = vec4[3](vec4(0), vec4(0), vec4(0));
        for (int i = 0; i < 4; ++i) {
            int at = (firstBone + int(inBones[i])) * 4;
            for (int row = 0; row < 3; ++row) rows[row] += inBoneWeights[i] * texelFetch(poses, at + row);
        }
    }
#endif
    mat3 pose = transpose(mat3(rows[0].xyz, rows[1].xyz, rows[2].xyz));
    Vertex v;
    v.position = pose * inPosition + vec3(rows[0].w, rows[1].w, rows[2].w);
    // The cofactors transform normals correctly under uneven scales, even in mirrored objects.
    mat3 turn = mat3(cross(pose[1], pose[2]), cross(pose[2], pose[0]), cross(pose[0], pose[1]));
    v.normal = normalize(turn * inNormal * sign(dot(pose[0], turn[0])));
    v.local = inPosition, v.color = inColor * vec4(inPose[3].yzw, min(inPose[3].x, 0) + 1), v.uv = inUv[0], v.pose = pose;
    Move(v);
    worldPosition = v.position, worldNormal = v.normal;
    localPosition = v.local * vec3(length(pose[0]), length(pose[1]), length(pose[2])), localNormal = inNormal;
    vertexColor = v.color, vertexUv = v.uv;
    gl_Position = viewProjection * vec4(v.position, 1);
}
)glsl";

constexpr const char* Fragment = R"glsl(
in vec3 worldPosition;
in vec3 worldNormal;
in vec3 localPosition;
in vec3 localNormal;
in vec4 vertexColor;
in vec4 vertexUv;
out vec4 result;

// A point on a surface. Describe() changes the part below the line.
struct Surface {
    vec3 position, local, localNormal, toCamera;
    float pixelSize; // how many metres of it a pixel covers
    vec4 uv, color;
    // ----
    vec3 normal;
    vec3 albedo;
    float roughness, metalness, occlusion, alpha;
    vec3 emission;
};

// How far ahead the opaque thing in this pixel is. For transparent things that fade where they meet others,
// or that lie on them.
layout(binding = 3) uniform sampler2D sceneDepth;
float SceneDistance() {
    float d = texelFetch(sceneDepth, ivec2(gl_FragCoord.xy), 0).r * 2 - 1;
    return (d * depthScale.w - depthScale.y) / (depthScale.x - d * depthScale.z);
}

)glsl";

constexpr const char* Patterns = R"glsl(
// Cheap noise, 0..1.
float Hash(vec3 p) {
    p = fract(p * 0.1031);
    p += dot(p, p.zyx + 31.32);
    return fract((p.x + p.y) * p.z);
}
float Noise(vec3 p) {
    vec3 cell = floor(p), f = p - cell;
    f = f * f * (3 - 2 * f);
    const vec3 x = vec3(1, 0, 0), y = vec3(0, 1, 0), z = vec3(0, 0, 1);
    vec4 low = vec4(Hash(cell), Hash(cell + x), Hash(cell + y), Hash(cell + x + y));
    vec4 high = vec4(Hash(cell + z), Hash(cell + x + z), Hash(cell + y + z), Hash(cell + 1));
    vec4 layer = mix(low, high, f.z);
    vec2 row = mix(layer.xy, layer.zw, f.y);
    return mix(row.x, row.y, f.x);
}

// Noise with finer noise in it, which fades where pixels are too coarse for it.
float Clouds(vec3 p, float size, float pixelSize) {
    float coarse = Noise(p / size), fine = Noise(p / size * 3.7 + 5);
    fine = mix(fine, 0.5, clamp(pixelSize * 8 / size, 0, 1));
    return mix(coarse, 0.5, clamp(pixelSize * 2 / size - 0.5, 0, 1)) * 0.65 + fine * 0.35;
}

// 1 on the lines of a grid with cells of this size, 0 between them; soft where pixels are coarse.
float Lines(vec2 p, vec2 size, float width, float pixelSize) {
    vec2 d = (0.5 - abs(fract(p / size) - 0.5)) * size;
    vec2 line = clamp((width * 0.5 - d) / pixelSize + 0.5, 0, 1) * min(width / pixelSize, 1);
    return max(line.x, line.y);
}

// Projects a flat pattern onto the side that a surface faces, so that floors and walls get their own
// directions.
vec2 Flatten(vec3 p, vec3 normal) {
    vec3 n = abs(normal);
    return n.y > max(n.x, n.z) ? p.xz : n.x > n.z ? p.zy : p.xy;
}
)glsl";

constexpr const char* Relief = R"glsl(
// Tilts the normal as if the surface had this height, in metres.
void Emboss(inout Surface s, float height) {
    vec3 px = dFdx(s.position), py = dFdy(s.position);
    vec3 a = cross(py, s.normal), b = cross(s.normal, px);
    float d = dot(px, a);
    s.normal = normalize(abs(d) * s.normal - sign(d) * (dFdx(height) * a + dFdy(height) * b));
}
)glsl";

// Sizes that these programs share with the C++ code.
std::string LampSizes() {
    static_assert(LightCells::Most == sizeof(uint32_t[4]), "a cell is one uvec4");
    return fmt::format("const float AtlasSize = {}, SpotSize = {}, FaceSize = {}, NearPlane = {};\n"
                       "const int CellColumns = {}, CellRows = {}, CellSlices = {};\n",
                       ShadowAtlas::Size, ShadowAtlas::SpotSize, ShadowAtlas::FaceSize,
                       ShadowAtlas::NearPlane, LightCells::Columns, LightCells::Rows, LightCells::Slices);
}

constexpr const char* Lamps = R"glsl(
struct Light {
    vec4 place;     // or, for a sun, the direction to it; w: 1 / range²
    vec4 color;     // w and next w: offset and scale of the cone's edge
    vec4 direction;
    vec4 shadow;    // xy: where its shadows are in the atlas; z: half their width at one metre, or 0
};
layout(binding = 7) uniform samplerBuffer lights; // four texels each
Light GetLight(uint number) {
    int at = int(number) * 4;
    return Light(texelFetch(lights, at), texelFetch(lights, at + 1), texelFetch(lights, at + 2),
                 texelFetch(lights, at + 3));
}
// Up to 16 lights for each cell of the view, one byte each; 255 ends the list.
layout(std140, binding = 2) uniform Cells { uvec4 cells[CellSlices * CellRows * CellColumns]; };
uvec4 LampsIn(ivec2 column, float depth) {
    int slice = int(clamp(log2(max(depth, 0.001)) * cellScale.z + cellScale.w, 0, CellSlices - 1));
    return sun.w < 0 ? uvec4(~0u) : cells[(slice * CellRows + column.y) * CellColumns + column.x];
}
uint NextLamp(inout uvec4 list) {
    list = (list >> 8) | uvec4(list.yzw << 24, 0xff000000u);
    return list.x & 255u;
}
layout(binding = 0) uniform sampler2DShadow shadowAtlas;

float SoftShadow(vec3 p, vec4 area) {
    const float pixel = 0.75 / AtlasSize;
    float lit = 0;
    for (int i = 0; i < 4; ++i) {
        vec2 offset = (vec2(i & 1, i >> 1) * 2 - 1) * pixel;
        lit += textureLod(shadowAtlas, vec3(clamp(p.xy + offset, area.xy, area.zw), p.z), 0);
    }
    return lit * 0.25;
}

// How much of a lamp's light arrives, 0..1. A spot looks along its axis, a point light along six, whose
// pictures are in two rows of three. Everything is computed rather than read, since reading costs more.
float Shadow(Light light, vec3 position, vec3 normal) {
    bool around = light.direction.w == 0;
    float size = (around ? FaceSize : SpotSize) / AtlasSize, slope = light.shadow.z;
    vec3 from = position - light.place.xyz;
    from += normal * (length(from) * slope * 4 / AtlasSize / size);

    vec3 f = light.direction.xyz, r = normalize(cross(abs(f.y) < 0.99 ? vec3(0, 1, 0) : vec3(0, 0, 1), f));
    vec3 p = vec3(dot(from, r), dot(from, cross(f, r)), dot(from, f));
    vec2 origin = light.shadow.xy;
    if (around) {
        vec3 far = abs(from), side = sign(from);
        bool x = far.x >= far.y && far.x >= far.z, y = !x && far.y >= far.z;
        p = x ? vec3(-side.x * from.z, from.y, far.x)
              : y ? vec3(-side.y * from.x, from.z, far.y) : vec3(side.z * from.x, from.y, far.z);
        origin += size * vec2(x ? 0 : y ? 1 : 2, (x ? side.x : y ? side.y : side.z) < 0);
    }
    vec2 at = origin + (p.xy / (p.z * slope) * 0.5 + 0.5) * size;
    float range = inversesqrt(light.place.w), border = 1.5 / AtlasSize;
    float depth = range / (range - NearPlane) * (1 - NearPlane / p.z);
    return SoftShadow(vec3(at, depth), vec4(origin + border, origin + size - border));
}

float SunShadow(vec3 position, vec3 normal) {
    vec4 p = sunShadow * vec4(position + normal * sun.x * 2, 1);
    return SoftShadow(p.xyz, vec4(vec2(1.5 / AtlasSize), vec2(0.5 - 1.5 / AtlasSize)));
}

)glsl";

constexpr const char* Lighting = R"glsl(
layout(binding = 1) uniform sampler2D ambientOcclusion;

const int Sun = 0, Plain = 1, Shadowing = 2;

vec3 Shine(Light light, Surface s, vec3 reflective, int kind) {
    vec3 toLight = light.place.xyz - s.position * float(kind != Sun);
    float distance2 = dot(toLight, toLight), near = distance2 * light.place.w;
    vec3 l = toLight * inversesqrt(distance2);
    float window = clamp(1 - near * near, 0, 1);
    float strength = kind == Sun ? 1 : window * window / (distance2 + 0.25); // lamps aren't points
    float cone = clamp(dot(-l, light.direction.xyz) * light.direction.w + light.color.w, 0, 1);
    strength *= cone * cone * clamp(dot(s.normal, l), 0, 1);
    if (kind == Shadowing) strength *= Shadow(light, s.position, s.normal);

    // The highlight, in the simplified form that phones use.
    vec3 h = normalize(l + s.toCamera);
    float nh = clamp(dot(s.normal, h), 0, 1), lh = clamp(dot(l, h), 0, 1);
    float a = s.roughness * s.roughness, d = nh * nh * (a * a - 1) + 1;
    float highlight = a * a / (4 * d * d * max(lh * lh, 0.1) * (s.roughness + 0.5));
    return light.color.rgb * strength * (s.albedo + reflective * highlight);
}

vec3 Illuminate(Surface s) {
    s.roughness = clamp(s.roughness, 0.08, 1);
    vec3 reflective = mix(vec3(0.04), s.albedo, s.metalness);
    s.albedo *= 1 - s.metalness;

    // Ambient light: sky above, ground below, less of it in corners.
    float corner = textureLod(ambientOcclusion, gl_FragCoord.xy * screenSize.zw, 0).r;
    float open = s.occlusion * mix(1, corner, cameraForward.w);
    vec3 mirrored = reflect(-s.toCamera, s.normal);
    vec3 soft = mix(groundLight.rgb, skyLight.rgb, s.normal.y * 0.5 + 0.5);
    float blur = 0.5 + s.roughness;
    vec3 sharp = mix(groundLight.rgb, skyLight.rgb, smoothstep(-blur, blur, mirrored.y));
    float edge = pow(1 - clamp(dot(s.normal, s.toCamera), 0, 1), 4) * (1 - s.roughness);
    vec3 inShade = (s.position - shade.xyz) * shadeScale.xyz;
    float sheltered = shade.w * clamp(2 - 2 * dot(inShade, inShade), 0, 1);
    vec3 light = open * (1 - sheltered) * (soft * s.albedo + sharp * (reflective + edge * 0.5));

#ifdef HAS_Sun
    if (sun.y > 0) light += Shine(GetLight(0), s, reflective, Sun) * SunShadow(s.position, s.normal);
    for (uint i = uint(sun.y); i < uint(sun.z); ++i) light += Shine(GetLight(i), s, reflective, Sun);
#endif
    float depth = dot(s.position - cameraPosition.xyz, cameraForward.xyz);
    uvec4 list = LampsIn(ivec2(gl_FragCoord.xy * cellScale.xy), depth);
    uint lamp = list.x & 255u, withoutShadow = uint(max(sun.w, 0));
    // Software that stands in for a graphics card does the work of all branches, hence a loop for each kind
    // of lamp. It also runs one iteration too many, unless the loop's condition is at its end.
    vec3 shadowed = vec3(0), plain = vec3(0);
    if (lamp < withoutShadow) do {
        shadowed += Shine(GetLight(lamp), s, reflective, Shadowing);
        lamp = NextLamp(list);
    } while (lamp < withoutShadow);
    if (lamp != 255u) do {
        plain += Shine(GetLight(lamp), s, reflective, Plain);
        lamp = NextLamp(list);
    } while (lamp != 255u);
    // Without shadows, things on the floor seem to float; darker corners ground them a little.
    return light + shadowed * mix(1, open, 0.3) + plain * open;
}
)glsl";

constexpr const char* FragmentMain = R"glsl(
layout(binding = 6) uniform sampler3D air; // see FogGrid.cpp

void main() {
    Surface s;
    s.position = worldPosition;
    s.local = localPosition, s.localNormal = localNormal;
    s.toCamera = normalize(cameraPosition.xyz - worldPosition);
    s.uv = vertexUv, s.color = vertexColor;
    s.pixelSize = max(length(dFdx(worldPosition)), length(dFdy(worldPosition)));
    s.normal = normalize(worldNormal);
#ifdef TWO_SIDED
    if (dot(s.normal, s.toCamera) < 0) s.normal = -s.normal;
#endif
    s.albedo = vec3(0.5), s.roughness = 0.6, s.metalness = 0;
    s.occlusion = 1, s.alpha = 1, s.emission = vec3(0);
    Describe(s);
#ifdef LIT
    s.emission += Illuminate(s);
#endif
#ifdef OPAQUE
    s.alpha = 1;
#endif
    if (fog.z > 0) {
        float depth = dot(s.position - cameraPosition.xyz, cameraForward.xyz);
        vec3 at = vec3(gl_FragCoord.xy * screenSize.zw, sqrt(clamp(depth * fog.x, 0, 1)) - fog.y);
        vec4 before = textureLod(air, at, 0);
#ifdef ADDITIVE
        before.rgb = vec3(0);
#endif
        s.emission = s.emission * before.a + before.rgb;
    }
    result = vec4(s.emission, s.alpha);
}
)glsl";

constexpr const char* Version = "#version 420 core\n";
}

std::string VertexCode(const Shader& shader, const std::string& defines) {
    bool moves = shader.options.vertexCode[0] != 0;
    return std::string(Version) + defines + Common + Vertex +
           (moves ? shader.options.vertexCode : "void Move(inout Vertex v) {}") + VertexMain;
}

std::string FragmentCode(const Shader& shader, const std::string& defines) {
    std::string code = std::string(Version) + defines;
    if (shader.options.isLit) code += "#define LIT\n";
    if (shader.options.blend == Blend::Opaque) code += "#define OPAQUE\n";
    if (shader.options.blend == Blend::Additive) code += "#define ADDITIVE\n";
    if (shader.options.isTwoSided) code += "#define TWO_SIDED\n";
    code = code + Common + Fragment + Patterns + Relief;
    if (shader.options.isLit) code += LampSizes() + Lamps + Lighting;
    return code + shader.code + FragmentMain;
}

std::string LampCode() {
    return std::string(Version) + "#extension GL_ARB_compute_shader : require\n" + Common + Patterns +
           LampSizes() + Lamps;
}
