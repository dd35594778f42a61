#include "engine/render/FrameData.h"

#include "engine/objects/Time.h"
#include "engine/render/LightCells.h"
#include "engine/render/View.h"

#include <epoxy/gl.h>

#include <array>

void SetBlock(BlockPlace place, const void* data, size_t size) {
    static const auto buffers = [] {
        std::array<GLuint, BlockCount> names;
        glCreateBuffers(BlockCount, names.data());
        return names;
    }();
    glNamedBufferData(buffers[place], GLsizeiptr(size), data, GL_STREAM_DRAW);
    glBindBufferBase(GL_UNIFORM_BUFFER, place, buffers[place]);
}

void SetFrameView(const View& view, int width, int height, const FrameLight& light) {
    // As in the shaders' block of the same name.
    struct {
        Matrix4 viewProjection;
        Vector4 cameraPosition, cameraForward, screenSize, cellScale;
        Color skyLight, groundLight;
    } frame;
    float w = float(width), h = float(height);
    frame.viewProjection = view.toClip;
    frame.cameraPosition = Vector4(view.position, float(Time::Now()));
    frame.cameraForward = Vector4(view.forward, float(light.farLights));
    frame.screenSize = {w, h, 1 / w, 1 / h};
    frame.cellScale = {LightCells::Columns / w, LightCells::Rows / h, light.sliceScale, light.sliceOffset};
    frame.skyLight = light.sky, frame.groundLight = light.ground;
    SetBlock(FrameBlock, &frame, sizeof frame);
}
