#include "engine/render/ShaderCode.h"

#include "engine/render/Shader.h"

namespace {

// What all stages know of the frame. FrameData in View.h is its mirror.
constexpr const char* Common = R"glsl(
layout(std140, binding = 0) uniform Frame {
    mat4 viewProjection;
    vec4 cameraPosition; // w: time
    vec4 cameraForward;  // w: how many of the lights shine from afar
    vec4 screenSize;     // and one divided by it
    vec4 cellScale;      // pixels to cells; scale and offset of the logarithm of depth
    vec4 skyLight, groundLight;
};
)glsl";

constexpr const char* Vertex = R"glsl(
layout(location = 0) in vec3 inPosition;
layout(location = 1) in vec3 inNormal;
layout(location = 2) in vec4 inTangent;
layout(location = 3) in vec4 inColor;
layout(location = 4) in vec4 inUv[4];
layout(location = 8) in vec4 inPose[3]; // rows of the instance's matrix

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
    mat3 pose = transpose(mat3(inPose[0].xyz, inPose[1].xyz, inPose[2].xyz));
    Vertex v;
    v.position = pose * inPosition + vec3(inPose[0].w, inPose[1].w, inPose[2].w);
    // The cofactors turn normals rightly under uneven scales, and also in mirrored objects.
    mat3 turn = mat3(cross(pose[1], pose[2]), cross(pose[2], pose[0]), cross(pose[0], pose[1]));
    v.normal = normalize(turn * inNormal * sign(dot(pose[0], turn[0])));
    v.local = inPosition, v.color = inColor, v.uv = inUv[0], v.pose = pose;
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

// A point of a surface. Describe() changes what is below the line.
struct Surface {
    vec3 position, local, localNormal, toCamera;
    vec4 uv, color;
    // ----
    vec3 normal;
    vec3 albedo;
    float roughness, metalness, occlusion, alpha;
    vec3 emission;
};

// Cheap noise, 0..1.
float Hash(vec3 p) {
    p = fract(p * 0.1031);
    p += dot(p, p.zyx + 31.32);
    return fract((p.x + p.y) * p.z);
}
float Noise(vec3 p) {
    vec3 cell = floor(p), f = p - cell;
    f = f * f * (3 - 2 * f);
    vec4 low = vec4(Hash(cell), Hash(cell + vec3(1, 0, 0)), Hash(cell + vec3(0, 1, 0)), Hash(cell + vec3(1, 1, 0)));
    vec4 high = vec4(Hash(cell + vec3(0, 0, 1)), Hash(cell + vec3(1, 0, 1)), Hash(cell + vec3(0, 1, 1)),
                     Hash(cell + vec3(1, 1, 1)));
    vec4 z = mix(low, high, f.z);
    vec2 y = mix(z.xy, z.zw, f.y);
    return mix(y.x, y.y, f.x);
}

// Lays a flat pattern onto the side that a surface turns to: floors and walls get their own directions.
vec2 Flatten(vec3 p, vec3 normal) {
    vec3 n = abs(normal);
    return n.y > max(n.x, n.z) ? p.xz : n.x > n.z ? p.zy : p.xy;
}
)glsl";

constexpr const char* Lighting = R"glsl(
struct Light {
    vec4 position;  // w: 0 when it shines from afar
    vec4 color;     // w: 1 / range²
    vec4 direction; // w and next x: scale and offset of the cone's edge
    vec4 cone;      // y: its first shadow picture, or -1; z: how many; w: world size of a shadow pixel, per metre
};
layout(std140, binding = 1) uniform Lights { Light lights[255]; };
// For each cell of the view up to 16 lights, a byte each; 255 ends the list.
layout(std140, binding = 2) uniform Cells { uvec4 cells[16 * 9 * 24]; };
struct ShadowPicture {
    mat4 pose; // from the world into the atlas
    vec4 area; // its part of the atlas
};
layout(std140, binding = 3) uniform Shadows { ShadowPicture shadowPictures[64]; };
layout(binding = 0) uniform sampler2DShadow shadowAtlas;
layout(binding = 1) uniform sampler2D ambientOcclusion;

// How much of a light arrives, 0..1. Loops skip their work on this renderer's usual host, branches do not.
float Shadow(Light light, vec3 position, vec3 normal, vec3 toLight) {
    float lit = 1;
    for (int once = 0; once < int(light.cone.z > 0); ++once) {
        int picture = int(light.cone.y);
        vec3 away = -toLight, size = abs(away);
        if (light.cone.z > 1) {
            if (size.x >= size.y && size.x >= size.z) picture += away.x > 0 ? 0 : 1;
            else if (size.y >= size.z) picture += away.y > 0 ? 2 : 3;
            else picture += away.z > 0 ? 4 : 5;
        }
        float distance = light.position.w == 0 ? 1 : max(size.x, max(size.y, size.z));
        vec4 area = shadowPictures[picture].area;
        vec4 p = shadowPictures[picture].pose * vec4(position + normal * (light.cone.w * distance * 2), 1);
        p.xyz /= p.w;
        vec2 pixel = vec2(1.0 / 4096);
        lit = 0;
        for (int i = 0; i < 4; ++i) {
            vec2 offset = (vec2(i & 1, i >> 1) * 2 - 1) * pixel * 0.75;
            lit += texture(shadowAtlas, vec3(clamp(p.xy + offset, area.xy, area.zw), p.z));
        }
        lit *= 0.25;
    }
    return lit;
}

vec3 Shine(Light light, Surface s, vec3 reflective) {
    vec3 toLight = light.position.xyz - s.position * light.position.w;
    float distance2 = dot(toLight, toLight), near = distance2 * light.color.w;
    vec3 l = toLight * inversesqrt(distance2);
    float window = clamp(1 - near * near, 0, 1);
    float strength = light.position.w == 0 ? 1 : window * window / max(distance2, 0.01);
    float cone = clamp(dot(-l, light.direction.xyz) * light.direction.w + light.cone.x, 0, 1);
    strength *= cone * cone * clamp(dot(s.normal, l), 0, 1);
    strength *= Shadow(light, s.position, s.normal, toLight);

    // The highlight in the short form that phones use.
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

    // What comes from all sides: sky above, ground below, less of it in corners.
    float open = s.occlusion * texture(ambientOcclusion, gl_FragCoord.xy * screenSize.zw).r;
    vec3 mirrored = reflect(-s.toCamera, s.normal);
    vec3 soft = mix(groundLight.rgb, skyLight.rgb, s.normal.y * 0.5 + 0.5);
    vec3 sharp = mix(groundLight.rgb, skyLight.rgb, smoothstep(-0.5 - s.roughness, 0.5 + s.roughness, mirrored.y));
    float edge = pow(1 - clamp(dot(s.normal, s.toCamera), 0, 1), 4) * (1 - s.roughness);
    vec3 light = open * (soft * s.albedo + sharp * (reflective + edge * 0.5));

    for (int i = 0; i < int(cameraForward.w); ++i) light += Shine(lights[i], s, reflective);

    float depth = dot(s.position - cameraPosition.xyz, cameraForward.xyz);
    int slice = int(clamp(log2(max(depth, 0.001)) * cellScale.z + cellScale.w, 0, 23));
    ivec2 column = ivec2(gl_FragCoord.xy * cellScale.xy);
    uvec4 list = cells[(slice * 9 + column.y) * 16 + column.x];
    for (uint light_ = list.x & 255u; light_ != 255u; light_ = list.x & 255u) {
        light += Shine(lights[light_], s, reflective);
        list = (list >> 8) | uvec4(list.yzw << 24, 0xff000000u);
    }
    return light;
}
)glsl";

constexpr const char* FragmentMain = R"glsl(
void main() {
    Surface s;
    s.position = worldPosition;
    s.local = localPosition, s.localNormal = localNormal;
    s.toCamera = normalize(cameraPosition.xyz - worldPosition);
    s.uv = vertexUv, s.color = vertexColor;
    s.normal = normalize(worldNormal);
#ifdef TWO_SIDED
    if (dot(s.normal, s.toCamera) < 0) s.normal = -s.normal;
#endif
    s.albedo = vec3(0.5), s.roughness = 0.6, s.metalness = 0, s.occlusion = 1, s.alpha = 1, s.emission = vec3(0);
    Describe(s);
#ifdef LIT
    s.emission += Illuminate(s);
#endif
    result = vec4(s.emission, s.alpha);
}
)glsl";

constexpr const char* Version = "#version 450 core\n";
}

std::string VertexCode(const Shader& shader, const std::string& defines) {
    bool moves = shader.options.vertexCode[0] != 0;
    return std::string(Version) + defines + Common + Vertex +
           (moves ? shader.options.vertexCode : "void Move(inout Vertex v) {}") + VertexMain;
}

std::string FragmentCode(const Shader& shader, const std::string& defines) {
    std::string code = std::string(Version) + defines;
    if (shader.options.isLit) code += "#define LIT\n";
    if (shader.options.isTwoSided) code += "#define TWO_SIDED\n";
    return code + Common + Fragment + (shader.options.isLit ? Lighting : "") + shader.code + FragmentMain;
}
