#include "engine/render/FrameData.h"

#include "engine/objects/Time.h"
#include "engine/render/LightCells.h"
#include "engine/render/Program.h"
#include "engine/render/View.h"

#include <epoxy/gl.h>

#include <array>
#include <vector>

void SetBlock(BlockPlace place, const void* data, size_t size) {
    static const auto buffers = [] {
        std::array<GLuint, BlockCount> names;
        glCreateBuffers(BlockCount, names.data());
        // Anything that hasn't been set yet reads as zeros.
        std::vector<char> zeros(65536);
        for (GLuint i = 0; i < BlockCount; ++i) {
            glNamedBufferData(names[i], GLsizeiptr(zeros.size()), zeros.data(), GL_STREAM_DRAW);
            glBindBufferBase(GL_UNIFORM_BUFFER, i, names[i]);
        }
        // Shaders look up lights by number, which software does faster in a texture.
        GLuint lights;
        glCreateTextures(GL_TEXTURE_BUFFER, 1, &lights);
        glTextureBuffer(lights, GL_RGBA32F, names[LightsBlock]);
        glBindTextureUnit(LightsUnit, lights);
        return names;
    }();
    glNamedBufferData(buffers[place], GLsizeiptr(size), data, GL_STREAM_DRAW);
    glBindBufferBase(GL_UNIFORM_BUFFER, place, buffers[place]);
}

void SetUsualState() {
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    glDepthMask(GL_TRUE);
    glEnable(GL_CULL_FACE);
    glFrontFace(GL_CW); // with x right, y up and z away, fronts run clockwise in the picture
    glDisable(GL_BLEND);
}

void SetFrameView(const View& view, int width, int height, const FrameLight& light) {
    // As in the shaders' block of the same name.
    struct {
        Matrix4 viewProjection;
        Vector4 cameraPosition, cameraForward, screenSize, cellScale;
        Color skyLight, groundLight;
        Matrix4 sunShadow;
        Vector4 depthScale, sun, fog, shade, shadeScale;
    } frame;
    float w = float(width), h = float(height);
    frame.viewProjection = view.toClip;
    frame.cameraPosition = Vector4(view.position, float(Time::Now()));
    frame.cameraForward = Vector4(view.forward, light.hasOcclusion ? 1 : 0);
    frame.screenSize = {w, h, 1 / w, 1 / h};
    frame.cellScale = {LightCells::Columns / w, LightCells::Rows / h, light.sliceScale, light.sliceOffset};
    frame.skyLight = light.sky, frame.groundLight = light.ground;
    frame.shade = light.shade;
    frame.shadeScale = {1 / light.shadeSize.x, 1 / light.shadeSize.y, 1 / light.shadeSize.z, 0};
    frame.sunShadow = light.sunShadow;
    frame.sun = {light.sunPixelSize, float(light.shadowSuns), float(light.suns), float(light.shadowLamps)};
    const Vector4* p = view.projection.columns;
    frame.depthScale = {p[2].z, p[3].z, p[2].w, p[3].w};
    if (light.fogDistance > 0) frame.fog = {1 / light.fogDistance, 0.5f / light.fogSlices, 1, 0};
    SetBlock(FrameBlock, &frame, sizeof frame);
}
