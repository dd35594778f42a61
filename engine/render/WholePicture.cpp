#include "engine/render/WholePicture.h"

#include "engine/render/Program.h"

#include <epoxy/gl.h>

const char* const WholePicture = R"glsl(#version 420 core
out vec2 uv;
void main() {
    uv = vec2(gl_VertexID >> 1, gl_VertexID & 1) * 2;
    gl_Position = vec4(uv * 2 - 1, 0, 1);
}
)glsl";

void DrawWholePicture(Program& program, const MaterialValues& values) {
    static const GLuint empty = [] {
        GLuint array;
        glCreateVertexArrays(1, &array);
        return array;
    }();
    const MaterialValues* levels[] = {&values};
    program.Use(levels);
    glBindVertexArray(empty);
    glDrawArrays(GL_TRIANGLES, 0, 3);
}
