#include "engine/render/Shader.h"

// The lines of a see-through model; those at the back are dimmer.
static const Shader s_net("ScanNet", R"glsl(
uniform vec4 _BaseColor = vec4(1);
uniform float _Behind = 0.22;

void Describe(inout Surface s) {
    float front = smoothstep(-0.2, 0.3, dot(s.normal, s.toCamera));
    s.emission = _BaseColor.rgb * mix(_Behind, 1, front);
}
)glsl",
                          {.isLit = false});
