#include "game/effects/LyingShadow.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Physics.h"
#include "engine/render/Renderer.h"
#include "engine/render/Shader.h"

COMPONENT_CLASS(LyingShadow) {}

static const Shader s_shadow("Lying shadow", R"glsl(
void Describe(inout Surface s) {
    vec2 inside = 1 - s.uv.xy * s.uv.xy;
    s.albedo = s.emission = vec3(0);
    s.alpha = s.color.a * inside.x * inside.y;
}
)glsl",
                             {.blend = Blend::Transparent, .isLit = false});

struct LyingShadows {
    std::vector<LyingShadow*> all;
    Swarm swarm;
    size_t turn = 0;

    LyingShadows() {
        auto square = std::make_shared<Mesh>();
        square->positions = {{-1, 0, -1}, {-1, 0, 1}, {1, 0, 1}, {1, 0, -1}};
        square->normals.assign(4, Vector3::Up());
        square->uv[0] = {{-1, -1, 0, 0}, {-1, 1, 0, 0}, {1, 1, 0, 0}, {1, -1, 0, 0}};
        square->indices = {0, 1, 2, 0, 2, 3};
        square->Changed();
        swarm.mesh = square;
        swarm.material = std::make_shared<Material>("Lying shadow");
        swarm.refresh = [this] { Refresh(); };
    }

    void Refresh() {
        constexpr size_t patience = 60; // frames between looks at the ground under a thing at rest
        turn = (turn + 1) % patience;
        swarm.poses.clear();
        Vector3 low = Vector3::One() * 1e9f, high = -low;
        for (LyingShadow* shadow : all) {
            if (!shadow->_thing || !shadow->_thing->IsActive()) continue;
            if (shadow->_index % patience == turn ||
                shadow->_thing->transform.LocalToWorld() != shadow->_seenAt)
                shadow->LookBelow();
            if (shadow->_strength <= 0) continue;
            const InstancePose& pose = swarm.poses.emplace_back(shadow->_pose);
            Vector3 middle(pose.rows[0].w, pose.rows[1].w, pose.rows[2].w);
            low = Min(low, middle), high = Max(high, middle);
        }
        swarm.bounds = {low, high};
        swarm.bounds.Expand(4);
    }
};

static PeerLocal<LyingShadows> s_shadows;

void LyingShadow::EnsureOn(GameObject& thing) {
    if (!thing.Get<LyingShadow>()) thing.Add<LyingShadow>();
}

void LyingShadow::Awake() { _thing = gameObject.GetInChildren<Renderer>(); }

void LyingShadow::OnEnable() {
    if (s_shadows->all.empty()) s_shadows->swarm.Show();
    _index = s_shadows->all.size();
    s_shadows->all.push_back(this);
}

void LyingShadow::OnDisable() {
    std::vector<LyingShadow*>& all = s_shadows->all;
    all.back()->_index = _index;
    all[_index] = all.back();
    all.pop_back();
    if (all.empty()) s_shadows->swarm.Hide();
}

void LyingShadow::Weigh(const Mesh& mesh) {
    _weighed = &mesh;
    _middle = {};
    for (Vector3& row : _spread) row = {};
    float area = 0;
    for (size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
        Vector3 a = mesh.positions[mesh.indices[i]], b = mesh.positions[mesh.indices[i + 1]],
                c = mesh.positions[mesh.indices[i + 2]], sum = a + b + c;
        float size = Cross(b - a, c - a).Length();
        area += size;
        _middle += sum * (size / 3);
        for (int k = 0; k < 3; ++k)
            _spread[k] += (a * a[k] + b * b[k] + c * c[k] + sum * sum[k]) * (size / 12);
    }
    _middle = _middle / Max(area, 1e-9f);
    for (int k = 0; k < 3; ++k) _spread[k] = _spread[k] / Max(area, 1e-9f) - _middle * _middle[k];
}

void LyingShadow::LookBelow() {
    constexpr float strength = 0.75f, fadeHeight = 0.25f;
    static const uint32_t ground =
        Physics::UsualLayers & ~Layers::Mask({"Items", "Debris", "Player", "IgnorePlayer", "Ragdoll"});
    _seenAt = _thing->transform.LocalToWorld();
    _strength = 0;
    const std::shared_ptr<Mesh>& mesh = _thing->GetMesh();
    if (!mesh) return;
    if (mesh.get() != _weighed) Weigh(*mesh);

    Bounds box = _thing->WorldBounds();
    Vector3 middle = _seenAt.Point(_middle);
    float height = middle.y - box.min.y;
    RaycastHit floor;
    if (!Physics::Raycast(middle, {0, -1, 0}, floor, height + fadeHeight, ground, Physics::Triggers::Ignore))
        return;
    _strength = strength * Clamp01(1 - (floor.distance - height) / fadeHeight);

    // How far it spreads on the ground: as far as a plank with the same covariance there.
    auto inMesh = [&](Vector3 way) {
        return Vector3(Dot(_seenAt.columns[0].Xyz(), way), Dot(_seenAt.columns[1].Xyz(), way),
                       Dot(_seenAt.columns[2].Xyz(), way));
    };
    auto covariance = [&](Vector3 a, Vector3 b) {
        a = inMesh(a), b = inMesh(b);
        return a.x * Dot(_spread[0], b) + a.y * Dot(_spread[1], b) + a.z * Dot(_spread[2], b);
    };
    Vector3 up = floor.normal,
            right = Cross(up, Abs(up.z) < 0.9f ? Vector3::Forward() : Vector3::Up()).Normalized(),
            ahead = Cross(right, up);
    float turn = Atan2(2 * covariance(right, ahead), covariance(right, right) - covariance(ahead, ahead)) / 2;
    Vector3 along = right * Cos(turn) + ahead * Sin(turn), across = Cross(along, up);
    float fade = Clamp(height * 0.9f, 0.05f, 0.18f);
    auto reach = [&](Vector3 way) { return way * (Sqrt(3 * Max(covariance(way, way), 0)) + fade); };
    Vector3 x = reach(along), z = reach(across), at = floor.point + up * Min(height, 0.012f);
    _pose = {{{x.x, up.x, z.x, at.x}, {x.y, up.y, z.y, at.y}, {x.z, up.z, z.z, at.z}}, _strength - 1};
}
