// The surface of crew members: it fades close to the eyes, and the coat has its owner's colour and, on the back, name
// and number. Positions are those of the mesh at rest, with the arms stretched out.
#include "engine/render/Shader.h"

// At a wall, the owner's arms move back with the eyes, and closer to them: this looks the same, and no wall hides them.
static constexpr const char* MoveArms = R"glsl(
uniform vec4 _ArmsSeenFrom = vec4(0, 0, 0, 1); // the owner's eyes; w: the share of the way from them that is left
uniform vec4 _ArmsBack;

void Move(inout Vertex v) {
    if (distance(cameraPosition.xyz, _ArmsSeenFrom.xyz) > 0.01) return;
    float arm = smoothstep(0.14, 0.22, abs(v.local.x)) * smoothstep(1.18, 1.27, v.local.y);
    v.position = mix(cameraPosition.xyz, v.position + _ArmsBack.xyz * arm, mix(1, _ArmsSeenFrom.w, arm));
}
)glsl";

static const Shader s_crew("Crew", R"glsl(
uniform float _Roughness = 0.8;
uniform vec4 _CoatColor = vec4(1, 1, 1, 0); // only coats have one
uniform sampler2D _NameTex;
uniform vec4 _NamePlace = vec4(0, 1.19, 0.27, 0.27); // its middle and size on the back
uniform float _FadeStart = 0; // metres from the eyes; anything nearer is invisible
uniform float _FadeEnd = 0;
uniform float _EyesBack = 0; // metres that walls push the eyes back: they would see into all but the arms
uniform float _ArmsFrom = 0.14; // metres from the body's middle; nearer to it, a sleeve fades like the body
uniform float _ArmsOnly = 0; // metres from eyes inside the body; nearer than that, only arms are visible
uniform vec4 _ArmsSeenFrom = vec4(0, 0, 0, 1); // see above

void Describe(inout Surface s) {
    float fromEyes = length(cameraPosition.xyz - s.position), distance = fromEyes;
    bool showsArmsOnly = fromEyes < _ArmsOnly;
    float arm = smoothstep(_ArmsFrom, _ArmsFrom + 0.08, abs(s.local.x)) * smoothstep(1.18, 1.27, s.local.y);
    float limb = max(arm, 1 - smoothstep(0.65, 0.8, s.local.y));
    distance *= (1 + 5 * limb) / mix(1, _ArmsSeenFrom.w, arm); // arms stay, and so do the legs of tumbling players
    if (s.local.y > 1.33 && abs(s.local.x) < 0.13)
        distance *= 0.6; // players shouldn't look down their own collars
    if (_CoatColor.a == 0 && s.local.y > 0.85 && abs(s.local.x) < 0.6)
        distance *= 0.45; // the shirt fades before the coat over it
    if (distance < _FadeEnd) {
        float seen = (distance - _FadeStart) / max(_FadeEnd - _FadeStart, 1e-4);
        if (seen <= Hash(vec3(gl_FragCoord.xy, 1))) discard;
    }
    // At a wall, the coat's sleeves end in a soft edge at the shoulder, and hide where the shirt's end. Eyes inside the
    // body see sleeves from all sides, so there they fade out gradually, instead of ending in an open funnel.
    float along = abs(s.local.x);
    float sleeve = _CoatColor.a == 0 ? step(0.5, along) : smoothstep(0.225, 0.28, along);
    float armsOnly = _FadeEnd > 0 ? smoothstep(0.02, 0.08, _EyesBack) : 0;
    if (showsArmsOnly) {
        sleeve = arm * smoothstep(0.2, 0.45, along) * smoothstep(0.2, 0.45, fromEyes); // none flies past the eyes
        armsOnly = 1;
    }
    if (Hash(vec3(gl_FragCoord.xy, 2)) >= mix(1, sleeve, armsOnly)) discard;
    s.albedo = s.color.rgb * _CoatColor.rgb;
    s.roughness = _Roughness;
#ifdef HAS_NameTex
    vec2 at = (s.local.xy - _NamePlace.xy) / _NamePlace.zw + 0.5;
    if (s.localNormal.z < -0.3 && all(greaterThan(at, vec2(0))) && all(lessThan(at, vec2(1)))) {
        vec4 print = texture(_NameTex, at);
        s.albedo = mix(s.albedo, print.rgb, print.a);
    }
#endif
}
)glsl",
                           {.vertexCode = MoveArms});
