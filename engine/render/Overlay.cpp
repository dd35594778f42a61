#include "engine/render/Overlay.h"

#include "engine/render/DrawList.h"
#include "engine/render/FrameData.h"
#include "engine/render/Gpu.h"
#include "engine/render/Texture.h"
#include "engine/render/View.h"

#include <epoxy/gl.h>

void DrawOver(RenderTexture& target, Vector2 screen, std::span<const OverlayPart> parts) {
    GpuScope gpu;
    constexpr float depth = 10000;
    View view({0, 0, -depth}, {}, Matrix4::Orthographic(0, screen.x, 0, screen.y, 0, 2 * depth), 0,
              2 * depth);
    SetFrameView(view, target.width, target.height);

    // Colours blend as light does. The result stays opaque.
    glBindFramebuffer(GL_FRAMEBUFFER, target.Framebuffer());
    glViewport(0, 0, target.width, target.height);
    glEnable(GL_FRAMEBUFFER_SRGB);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_FALSE);
    glDepthMask(GL_FALSE);
    glDepthFunc(GL_ALWAYS);
    glFrontFace(GL_CW);
    for (const OverlayPart& part : parts) { // a list would sort them by depth
        DrawList list(view);
        list.Add(part.mesh, part.part, *part.material, {&part.pose, 1}, part.values);
        list.Sort();
        list.Upload();
        list.Draw(Shader::Color, DrawList::AllOfThem);
    }
    glDepthFunc(GL_LEQUAL);
    glDepthMask(GL_TRUE);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glDisable(GL_FRAMEBUFFER_SRGB);
}
