// Cloth in the colour of the coat on show.
#include "engine/render/Shader.h"

static const Shader s_coat("Coat", R"glsl(
uniform vec4 _CoatColor = vec4(1);

void Describe(inout Surface s) {
    s.albedo = s.color.rgb * _CoatColor.rgb;
    s.roughness = 0.9;
}
)glsl");
