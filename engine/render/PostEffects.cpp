#include "engine/render/PostEffects.h"

#include "engine/render/Graphics.h"
#include "engine/render/PostVolume.h"
#include "engine/render/Program.h"
#include "engine/render/RenderPass.h"
#include "engine/render/Texture.h"
#include "engine/render/View.h"
#include "engine/render/WholePicture.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <memory>
#include <vector>

namespace {

// Looks at a few points around each one, in a spiral, and counts how far they rise above its plane.
constexpr const char* CornersCode = R"glsl(#version 420 core
in vec2 uv;
out float open;
layout(binding = 3) uniform sampler2D depth;
uniform vec4 _Depth;  // the projection's z and w: how depth becomes distance
uniform vec4 _Slopes; // the view's width and height at one metre; w: pixels for each unit of slope

vec3 Position(vec2 at) {
    float d = textureLod(depth, at, 0).r * 2 - 1;
    float z = (d * _Depth.w - _Depth.y) / (_Depth.x - d * _Depth.z);
    return vec3((at * 2 - 1) * _Slopes.xy * (_Depth.z * z + _Depth.w), z);
}
void main() {
    vec3 p = Position(uv);
    // On each side, the closer neighbour belongs to the same surface.
    vec2 pixel = 1.0 / vec2(textureSize(depth, 0));
    vec3 left = p - Position(uv - vec2(pixel.x, 0)), right = Position(uv + vec2(pixel.x, 0)) - p;
    vec3 below = p - Position(uv - vec2(0, pixel.y)), above = Position(uv + vec2(0, pixel.y)) - p;
    vec3 up = abs(below.z) < abs(above.z) ? below : above, side = abs(left.z) < abs(right.z) ? left : right;
    vec3 n = normalize(cross(up, side));
    const float radius = 0.6;
    vec2 reach = min(radius / (_Slopes.xy * 2 * max(_Depth.z * p.z + _Depth.w, 0.05)), vec2(0.25));
    int noise = (int(gl_FragCoord.x) & 3) * 4 + (int(gl_FragCoord.y) & 3);
    float turn = float((noise * 7) & 15) / 16 * 6.2832;
    float shut = 0;
    const int count = 8;
    for (int i = 0; i < count; ++i) {
        float angle = turn + float(i) * 2.4, distance = (float(i) + 0.5) / count;
        vec3 to = Position(uv + vec2(cos(angle), sin(angle)) * reach * distance) - p;
        float far = dot(to, to), rise = max(dot(to, n) - 0.015 - 0.002 * p.z, 0);
        shut += rise * inversesqrt(far + 1e-4) * clamp(1 - far / (radius * radius), 0, 1);
    }
    open = clamp(1 - shut * 2.2 / count, 0, 1);
    open *= open;
}
)glsl";

constexpr const char* SmoothCode = R"glsl(#version 420 core
in vec2 uv;
out float open;
layout(binding = 1) uniform sampler2D corners;
void main() {
    vec2 pixel = 1.0 / vec2(textureSize(corners, 0));
    // Four smoothed samples cover the 4 x 4 pixels of one noise pattern.
    vec4 at = vec4(uv - 0.5 * pixel, uv + 1.5 * pixel);
    open = 0.25 * (textureLod(corners, at.xy, 0).r + textureLod(corners, at.zy, 0).r +
                   textureLod(corners, at.xw, 0).r + textureLod(corners, at.zw, 0).r);
}
)glsl";

constexpr const char* GlowCode = R"glsl(#version 420 core
in vec2 uv;
out vec3 glow;
layout(binding = 2) uniform sampler2D light;
void main() {
    vec2 pixel = 1.0 / vec2(textureSize(light, 0));
    glow = vec3(0);
    for (int i = 0; i < 4; ++i) {
        vec2 corner = vec2(i & 1, i >> 1) * 2 - 1;
        glow += min(textureLod(light, uv + pixel * corner, 0).rgb, vec3(20));
    }
    glow *= 0.25;
}
)glsl";

// Passes on the values: software reads values that come from a vertex faster than uniforms, and there are
// only three vertices here.
constexpr const char* FilmVertex = R"glsl(#version 420 core
out vec2 uv;
flat out vec4 look, colors[3];
uniform vec4 _Look; // light, 0 without effects; haze, 0 without glow; vignette; noise
uniform vec4 _Colors[3]; // w of the first: contrast
void main() {
    uv = vec2(gl_VertexID >> 1, gl_VertexID & 1) * 2;
    gl_Position = vec4(uv * 2 - 1, 0, 1);
    look = _Look, colors = _Colors;
}
)glsl";

constexpr const char* FilmCode = R"glsl(#version 420 core
in vec2 uv;
out vec4 picture;
layout(binding = 2) uniform sampler2D light;
layout(binding = 4) uniform sampler2D glow;
flat in vec4 look, colors[3];

vec3 Film(vec3 x) { return clamp(x * (2.51 * x + 0.03) / (x * (2.43 * x + 0.59) + 0.14), 0, 1); }

void main() {
    vec4 seen = textureLod(light, uv, 0);
    vec3 c = seen.rgb;
    if (look.x > 0) {
        if (look.y > 0) c = mix(c, textureLod(glow, uv, 0).rgb / 3, look.y);
        vec2 off = uv - 0.5;
        c *= max(1 - dot(off, off) * look.z, 0);
        c = Film(c * look.x);
        c = vec3(dot(c, colors[0].rgb), dot(c, colors[1].rgb), dot(c, colors[2].rgb));
    }
    // The sRGB curve, from roots, which are cheaper than powers.
    c = clamp(c, 0, 1);
    vec3 root2 = sqrt(c), root4 = sqrt(root2), root8 = sqrt(root4);
    c = min(c * 12.92, 1) * step(c, vec3(0.0031)) +
        step(vec3(0.0031), c) * (0.585122381 * root2 + 0.783140355 * root4 - 0.368262736 * root8);
    c = (c - 0.5) * colors[0].w + 0.5;
    // A little noise hides the steps between dark shades.
    float noise = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
    picture = vec4(c + (noise - 0.5) * look.w / 255, seen.a);
}
)glsl";

GpuName MakeTexture(GLenum format, int width, int height) {
    GLuint name;
    glCreateTextures(GL_TEXTURE_2D, 1, &name);
    glTextureStorage2D(name, 1, format, std::max(width, 1), std::max(height, 1));
    glTextureParameteri(name, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTextureParameteri(name, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glTextureParameteri(name, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    return GpuName(GpuName::Texture, name);
}

GpuName MakeFramebuffer(GLuint color, GLuint depth) {
    GLuint name;
    glCreateFramebuffers(1, &name);
    glNamedFramebufferTexture(name, GL_COLOR_ATTACHMENT0, color, 0);
    if (depth) glNamedFramebufferTexture(name, GL_DEPTH_ATTACHMENT, depth, 0);
    return GpuName(GpuName::Framebuffer, name);
}

GpuName MakeSampledTexture(GLenum format, int width, int height, int samples) {
    if (samples <= 1) return MakeTexture(format, width, height);
    GLuint name;
    glCreateTextures(GL_TEXTURE_2D_MULTISAMPLE, 1, &name);
    glTextureStorage2DMultisample(name, samples, format, width, height, GL_TRUE);
    return GpuName(GpuName::Texture, name);
}
}

PictureBuffers::PictureBuffers(int width, int height, int samples)
    : _width(width), _height(height), _samples(samples) {
    _color = MakeSampledTexture(GL_RGBA16F, width, height, samples);
    _depth = MakeSampledTexture(GL_DEPTH_COMPONENT32F, width, height, samples);
    _scene = MakeFramebuffer(_color, _depth);
    if (samples > 1) {
        _resolvedColor = MakeTexture(GL_RGBA16F, width, height);
        _resolvedDepth = MakeTexture(GL_DEPTH_COMPONENT32F, width, height);
        _resolved = MakeFramebuffer(_resolvedColor, _resolvedDepth);
    }
    _corners = MakeTexture(GL_R8, width / 2, height / 2);
    _cornersTarget = MakeFramebuffer(_corners, 0);
    _smoothCorners = MakeTexture(GL_R8, width / 2, height / 2);
    _smoothCornersTarget = MakeFramebuffer(_smoothCorners, 0);
    for (int i = 0; i < 3; ++i) {
        _glow[i] = MakeTexture(GL_R11F_G11F_B10F, width >> (i + 2), height >> (i + 2));
        _glowTarget[i] = MakeFramebuffer(_glow[i], 0);
    }
}

PictureBuffers& PictureBuffers::For(int width, int height, int samples) {
    static const int most = [] {
        GLint count;
        glGetIntegerv(GL_MAX_SAMPLES, &count);
        return int(count);
    }();
    static auto& all = *new std::vector<std::unique_ptr<PictureBuffers>>();
    samples = std::clamp(samples, 1, most);

    // The most recently used one is first; only a few sizes are in use at a time.
    auto found = std::find_if(all.begin(), all.end(), [&](auto& one) {
        return one->_width == width && one->_height == height && one->_samples == samples;
    });
    if (found == all.end()) {
        if (all.size() >= 4) all.pop_back();
        all.emplace_back(new PictureBuffers(width, height, samples));
        found = all.end() - 1;
    }
    std::rotate(all.begin(), found, found + 1);
    return *all[0];
}

void PictureBuffers::Resolve(unsigned buffers) {
    if (_samples > 1)
        glBlitNamedFramebuffer(_scene, _resolved, 0, 0, _width, _height, 0, 0, _width, _height, buffers,
                               GL_NEAREST);
}

void PictureBuffers::BindDepth() {
    Resolve(GL_DEPTH_BUFFER_BIT);
    // Without that copy, shaders read the very texture that was just drawn into. Some cards must be told; a
    // processor would only lose time.
    static const bool mustTell =
        !Graphics::GetDevice().isSoftware &&
        (epoxy_gl_version() >= 45 || epoxy_has_gl_extension("GL_ARB_texture_barrier"));
    if (_samples == 1 && mustTell) glTextureBarrier();
    glBindTextureUnit(SceneDepthUnit, _samples > 1 ? _resolvedDepth : _depth);
}

void PictureBuffers::DarkenCorners(const View& view) {
    glDisable(GL_DEPTH_TEST);
    glViewport(0, 0, std::max(_width / 2, 1), std::max(_height / 2, 1));

    static Program& corners = *new Program("Corners", WholePicture, CornersCode);
    static Program& smooth = *new Program("Smooth corners", WholePicture, SmoothCode);
    const Vector4* p = view.projection.columns;
    MaterialValues values;
    values.Set("_Depth", Vector4(p[2].z, p[3].z, p[2].w, p[3].w));
    values.Set("_Slopes", Vector4(1 / p[0].x, 1 / p[1].y, 0, 0));
    glBindFramebuffer(GL_FRAMEBUFFER, _cornersTarget);
    DrawWholePicture(corners, values);
    glBindFramebuffer(GL_FRAMEBUFFER, _smoothCornersTarget);
    glBindTextureUnit(OcclusionUnit, _corners);
    DrawWholePicture(smooth);
    glBindTextureUnit(OcclusionUnit, _smoothCorners);
    glEnable(GL_DEPTH_TEST);
}

void PictureBuffers::Develop(RenderTexture& target, PictureLook look, bool hasEffects, bool hasBloom,
                             bool keepsBackground) {
    Resolve(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    GLuint color = _samples > 1 ? _resolvedColor : _color;
    glDisable(GL_DEPTH_TEST);
    hasBloom = hasBloom && hasEffects;
    if (hasBloom) {
        static Program& glow = *new Program("Glow", WholePicture, GlowCode);
        auto blur = [&](GLuint from, int to) {
            glBindTextureUnit(SceneColorUnit, from);
            glBindFramebuffer(GL_FRAMEBUFFER, _glowTarget[to]);
            glViewport(0, 0, std::max(_width >> (to + 2), 1), std::max(_height >> (to + 2), 1));
            DrawWholePicture(glow);
        };
        // Ever smaller and softer copies, which are then all added up in the largest.
        blur(color, 0), blur(_glow[0], 1), blur(_glow[1], 2);
        glEnable(GL_BLEND);
        glBlendFunc(GL_ONE, GL_ONE);
        blur(_glow[2], 1), blur(_glow[1], 0);
        glDisable(GL_BLEND);
    }

    static Program& film = *new Program("Film", FilmVertex, FilmCode);
    MaterialValues values;
    values.Set("_Look", Vector4(hasEffects ? 0.8f * look.light : 0, hasBloom ? Lerp(0.06f, 1, look.haze) : 0,
                                0.5f + look.vignette, RenderPasses::IsOn("ScreenDither") ? 1 : 0));
    look.red.w = hasEffects ? look.contrast : 1;
    values.Set("_Colors", std::vector{look.red, look.green, look.blue});
    glBindTextureUnit(SceneColorUnit, color);
    glBindTextureUnit(GlowUnit, _glow[0]);
    bool grows = _width < target.width && !keepsBackground; // a picture with fewer pixels is developed first
    if (grows && !_film) {
        _film = MakeTexture(GL_RGBA8, _width, _height);
        _filmTarget = MakeFramebuffer(_film, 0);
    }
    glBindFramebuffer(GL_FRAMEBUFFER, grows ? _filmTarget : target.Framebuffer());
    glViewport(0, 0, grows ? _width : target.width, grows ? _height : target.height);
    if (keepsBackground) glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    DrawWholePicture(film, values);
    glDisable(GL_BLEND);
    if (grows)
        glBlitNamedFramebuffer(_filmTarget, target.Framebuffer(), 0, 0, _width, _height, 0, 0, target.width,
                               target.height, GL_COLOR_BUFFER_BIT, GL_LINEAR);
    glEnable(GL_DEPTH_TEST);
}
