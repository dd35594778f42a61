/*
 * Draws a glowing hull around the egg and animates the rings on it. Start builds the hull once as
 * a child of the egg; Begin, Release and Stop then set targets, and Update moves the speed, phase
 * and intensity towards them. SetIntensity passes the results to the shader and turns the renderer
 * off when nothing would be visible.
 */
#include "game/events/mishaps/MagneticFieldRipple.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/Shader.h"
#include "game/terrain/EggMeshGenerator.h"

COMPONENT_CLASS(MagneticFieldRipple) {
    FIELDS(egg, rippleMaterial, outerLevel, resolution, pullSpeed, releaseSpeed, releaseRampSeconds,
           fadeInSeconds, fadeOutSeconds);
}

// Rings that run along the egg's axis, brighter at grazing angles
static const Shader s_ripple("MagneticField", R"glsl(
uniform vec4 _Color = vec4(0.25, 0.55, 1, 1);
uniform float _Intensity = 0;
uniform float _Phase = 0;
uniform float _Rings = 1.4; // per metre of the egg

void Describe(inout Surface s) {
    float rings = sin((length(s.local.xz) * 0.6 - abs(s.local.y)) * _Rings * 6.283 + _Phase * 6.283);
    float edge = 1 - clamp(abs(dot(s.normal, s.toCamera)), 0, 1);
    s.emission = _Color.rgb * 1.5;
    s.alpha = _Intensity * (pow(max(rings, 0), 4) * (0.3 + 0.7 * edge) + 0.15 * edge);
}
)glsl",
                             {.blend = Blend::Additive, .isLit = false, .isTwoSided = true});

void MagneticFieldRipple::Awake() {
    if (!egg) LogError("[MagneticFieldRipple] 'egg' not assigned");
    if (!rippleMaterial) LogError("[MagneticFieldRipple] 'rippleMaterial' not assigned");
}

void MagneticFieldRipple::Start() {
    // Without these there is no hull and _renderer stays null, which SetIntensity allows for.
    if (!egg || !rippleMaterial) return;
    GameObject& hull = GameObject::Create("MagneticFieldHull", &egg->transform);
    hull.transform.SetLocalScale(Vector3(1, 1, 1) * outerLevel);
    _renderer = hull.Add<MeshRenderer>();
    _renderer->mesh = BuildEggHull();
    _renderer->materials = {rippleMaterial};
    _renderer->castShadows = false;
    SetIntensity(0);
}

std::shared_ptr<Mesh> MagneticFieldRipple::BuildEggHull() const {
    auto mesh = std::make_shared<Mesh>();
    mesh->name = "MagneticFieldHull";
    // Each face has its own grid of vertices, one more per row than it has cells: a resolution of
    // 8 gives 9 x 9 per face and 486 in total. Normals come from the egg rather than from the
    // triangles, so the borders between faces don't show in the shading.
    uint32_t row = uint32_t(resolution) + 1;
    for (int face = 0; face < 6; ++face) {
        uint32_t first = uint32_t(mesh->positions.size());
        for (int j = 0; j <= resolution; ++j)
            for (int i = 0; i <= resolution; ++i) {
                Vector3 direction = EggMeshGenerator::CubePoint(face, i, j, resolution).Normalized();
                mesh->positions.push_back(egg->GetOuterPoint(direction));
                mesh->normals.push_back(egg->GetSurfaceNormal(direction));
            }
        for (uint32_t j = 0; j + 1 < row; ++j)
            for (uint32_t i = 0; i + 1 < row; ++i) {
                // Splits a cell into two triangles, with b one row beyond a. At resolution 8 the
                // first cell has a = 0 and b = 9, giving 0, 9, 1 and 1, 9, 10.
                uint32_t a = first + j * row + i, b = a + row;
                mesh->indices.insert(mesh->indices.end(), {a, b, a + 1, a + 1, b, b + 1});
            }
    }
    mesh->Changed();
    return mesh;
}

void MagneticFieldRipple::Begin() {
    _target = 1;
    _speed = _targetSpeed = pullSpeed;
}

void MagneticFieldRipple::Release() {
    _target = 0;
    // The negative sign makes the rings run the other way, whichever sign releaseSpeed has in the
    // scene.
    _targetSpeed = -Abs(releaseSpeed);
}

void MagneticFieldRipple::Stop() {
    _target = _speed = _targetSpeed = 0;
    SetIntensity(0);
}

void MagneticFieldRipple::SetIntensity(float intensity) {
    // Stored even without a renderer, so that the fade in Update still reaches its end.
    _intensity = intensity;
    if (!_renderer) return;
    _renderer->SetEnabled(intensity > 1e-4f);
    _renderer->Overrides().Set("_Intensity", intensity);
    // A whole turn of the phase looks the same in the shader's sine, so just the fraction is sent.
    _renderer->Overrides().Set("_Phase", Repeat(_phase, 1));
}

void MagneticFieldRipple::Update() {
    if (_intensity <= 0 && _target <= 0) return;
    auto step = [](float range, float seconds) {
        // A duration of 0 or less covers the whole range in one frame instead of dividing by zero.
        return seconds > 0 ? range * Time::Delta() / seconds : range;
    };
    // The range is the whole way from pulling to releasing: from 1.2 to -5 is 6.2, covered in
    // releaseRampSeconds.
    _speed = MoveTowards(_speed, _targetSpeed, step(Abs(pullSpeed) + Abs(releaseSpeed), releaseRampSeconds));
    _phase += _speed * Time::Delta();
    SetIntensity(MoveTowards(_intensity, _target, step(1, _target > 0 ? fadeInSeconds : fadeOutSeconds)));
}
