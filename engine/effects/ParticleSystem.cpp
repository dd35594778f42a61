#include "engine/effects/ParticleSystem.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"

DESCRIBE_ENUM(ParticleSystem::Source, Cone, Ball, HalfBall, Box)
DESCRIBE_ENUM(ParticleSystem::Facing, Camera, Flight, Own)

COMPONENT_CLASS(ParticleSystem) {
    FIELDS(duration, loop, playOnAwake, rate, burst, maxParticles, source, radius, angle, box, lifetime,
           speed, size, spin, color, colors, gravity, drag, colorOverLife, sizeOverLife, inWorld, mesh,
           material, facing, stretch, removesItself);
    type.order = 9000; // after whatever carries it has moved
}

namespace {

// A square of size 1, as a camera sees it from the front.
const std::shared_ptr<Mesh>& Picture() {
    static const auto& picture = *new std::shared_ptr<Mesh>([] {
        auto mesh = std::make_shared<Mesh>();
        mesh->positions = {{-0.5f, -0.5f, 0}, {-0.5f, 0.5f, 0}, {0.5f, 0.5f, 0}, {0.5f, -0.5f, 0}};
        mesh->normals.assign(4, {0, 0, -1});
        mesh->uv[0] = {{0, 0, 0, 0}, {0, 1, 0, 0}, {1, 1, 0, 0}, {1, 0, 0, 0}};
        mesh->indices = {0, 1, 2, 0, 2, 3};
        mesh->Changed();
        return mesh;
    }());
    return picture;
}

const std::shared_ptr<Material>& PlainMaterial(bool isPicture) {
    static const auto &puff = *new std::shared_ptr<Material>(std::make_shared<Material>("Puff")),
                      &solid = *new std::shared_ptr<Material>(std::make_shared<Material>("Lit"));
    return isPicture ? puff : solid;
}

Random& Chance() { return Dice(); }
}

float ParticleSystem::Pick(Vector2 range) { return Chance().Float(range.x, range.y); }

void ParticleSystem::Awake() {
    _swarm.refresh = [this] { FillSwarm(); };
}

void ParticleSystem::OnEnable() {
    _swarm.Show();
    ReadLife();
    if (playOnAwake) Play(false);
}

void ParticleSystem::OnDisable() {
    _swarm.Hide();
    _isPlaying = false;
    particles.clear();
}

std::vector<ParticleSystem*> ParticleSystem::All(bool withChildren) const {
    if (withChildren) return gameObject.GetAllInChildren<ParticleSystem>();
    return {const_cast<ParticleSystem*>(this)};
}

void ParticleSystem::Play(bool withChildren) {
    for (ParticleSystem* system : All(withChildren)) {
        if (system->_isPlaying || !system->IsActive()) continue;
        system->ReadLife();
        system->_isPlaying = system->_hasPlayed = true;
        system->_time = -1;
        system->_due = 0;
    }
}

void ParticleSystem::Stop(bool withChildren) {
    for (ParticleSystem* system : All(withChildren)) system->_isPlaying = false;
}

void ParticleSystem::Clear(bool withChildren) {
    for (ParticleSystem* system : All(withChildren)) {
        system->particles.clear();
        system->_time = -1;
    }
}

bool ParticleSystem::IsAlive(bool withChildren) const {
    for (const ParticleSystem* system : All(withChildren))
        if (system->_isPlaying || !system->particles.empty()) return true;
    return false;
}

void ParticleSystem::Detach() {
    transform.SetParent(nullptr);
    removesItself = _hasPlayed = true;
}

void ParticleSystem::ReadLife() {
    for (int i = 0; i <= LifeSteps; ++i) {
        float time = float(i) / LifeSteps;
        _life[i] = {colorOverLife.Evaluate(time), sizeOverLife.HasKeys() ? sizeOverLife.Evaluate(time) : 1};
    }
}

// Birth

Particle& ParticleSystem::Make() {
    _hasPlayed = true;
    Particle& particle = particles.emplace_back();
    particle.lifetime = Pick(lifetime);
    particle.size = Pick(size);
    particle.color = color * colors.Evaluate(Chance().Value());
    float turn = Pick(spin) * DegToRad;
    if (mesh) {
        particle.rotation = Quaternion::AngleAxis(Chance().Float(0, 360), Chance().OnSphere());
        particle.spin = Chance().OnSphere() * turn;
    } else {
        particle.rotation = Quaternion::Euler(0, 0, Chance().Float(0, 360));
        particle.spin = {0, 0, turn};
    }
    return particle;
}

void ParticleSystem::EmitFromSource(float age) {
    // In the object's space.
    Vector3 from, way = Vector3::Forward();
    switch (source) {
    case Source::Cone: {
        Vector2 spot = Chance().InCircle();
        float lean = spot.Length() * angle * DegToRad;
        Vector2 side = spot.Normalized() * Sin(lean);
        from = Vector3(spot.x, spot.y, 0) * radius;
        way = {side.x, side.y, Cos(lean)};
        break;
    }
    case Source::Ball:
    case Source::HalfBall:
        from = Chance().InSphere();
        if (source == Source::HalfBall) from.z = Abs(from.z);
        way = from.Normalized();
        from *= radius;
        break;
    case Source::Box:
        from = Vector3(Pick({-0.5f, 0.5f}), Pick({-0.5f, 0.5f}), Pick({-0.5f, 0.5f})) * box;
        break;
    }
    Particle& particle = Make();
    particle.velocity = way * Pick(speed);
    if (inWorld) {
        from = transform.ToWorldPoint(from);
        particle.velocity = transform.ToWorldDirection(particle.velocity);
    }
    particle.position = from + particle.velocity * age;
    particle.age = age;
}

void ParticleSystem::Emit(int count) {
    for (int i = 0; i < count && particles.size() < size_t(maxParticles); ++i) EmitFromSource(0);
}

void ParticleSystem::Emit(Vector3 position, Vector3 velocity, std::optional<Quaternion> rotation) {
    if (particles.size() >= size_t(maxParticles)) return;
    Particle& particle = Make();
    particle.position = inWorld ? position : transform.ToLocalPoint(position);
    particle.velocity = inWorld ? velocity : transform.ToLocalVector(velocity);
    if (rotation) particle.rotation = inWorld ? *rotation : transform.Rotation().Inverse() * *rotation;
}

void ParticleSystem::EmitOverTime(float step) {
    if (_time < 0) {
        _time = 0;
        Emit(RoundToInt(Pick(burst)));
    }
    // Each one at its own moment within this frame, so that a stream has no gaps.
    float length = Min(step, duration - _time);
    _due += rate * length;
    for (; _due >= 1; --_due)
        if (particles.size() < size_t(maxParticles)) EmitFromSource(Chance().Float(0, length));
    _time += step;
    if (_time < duration) return;
    _time = -1;
    _isPlaying = loop;
}

// Life

void ParticleSystem::LateUpdate() {
    float step = Time::Delta();
    Move(step);
    if (_isPlaying && step > 0) EmitOverTime(step);
    _isStale = true;
    if (removesItself && _hasPlayed && !IsAlive()) Destroy(gameObject);
}

void ParticleSystem::Move(float step) {
    Vector3 pull = Physics::Gravity() * (gravity * step);
    if (!inWorld) pull = transform.ToLocalVector(pull);
    float keeps = drag > 0 ? Exp(-drag * step) : 1;
    auto kept = particles.begin();
    for (Particle& particle : particles) {
        particle.age += step;
        if (particle.age >= particle.lifetime) continue;
        particle.velocity = (particle.velocity + pull) * keeps;
        particle.position += particle.velocity * step;
        // A small turn, added to the rotation as its derivative.
        Vector3 half = particle.spin * (step * 0.5f);
        Quaternion& q = particle.rotation;
        Quaternion turn = Quaternion(half.x, half.y, half.z, 0) * q;
        q = {q.x + turn.x, q.y + turn.y, q.z + turn.z, q.w + turn.w};
        // Back to length 1, approximated for small turns. After a long frame that would blow the piece up.
        float length2 = Dot(q, q), shrink = length2 < 1.3f ? 1.5f - 0.5f * length2 : 1 / Sqrt(length2);
        q = {q.x * shrink, q.y * shrink, q.z * shrink, q.w * shrink};
        if (&*kept != &particle) *kept = particle;
        ++kept;
    }
    particles.erase(kept, particles.end());
}

// Looks

// A picture is flat, so the third column of its pose is free to say which way it faces.
void ParticleSystem::FillSwarm() {
    if (!_isStale) return;
    _isStale = false;
    _swarm.mesh = mesh ? mesh : Picture();
    _swarm.material = material ? material : PlainMaterial(!mesh);
    _swarm.layer = gameObject.Layer();
    _swarm.poses.resize(particles.size());
    if (_swarm.poses.empty()) return;

    const Matrix4& toWorld = transform.LocalToWorld();
    Quaternion turn = transform.Rotation();
    float scale = inWorld ? 1 : toWorld.columns[0].Xyz().Length();
    bool isOwn = mesh || facing == Facing::Own;
    Vector3 low(1e9f, 1e9f, 1e9f), high = -low;
    float largest = 0;
    InstancePose* pose = _swarm.poses.data();
    for (const Particle& particle : particles) {
        float life = Clamp01(particle.age / particle.lifetime) * LifeSteps;
        int index = Min(int(life), LifeSteps - 1);
        const LifeStep &before = _life[index], &after = _life[index + 1];
        float t = life - float(index);
        float s = particle.size * scale * (before.size + (after.size - before.size) * t);
        Color c = particle.color * (before.color * (1 - t) + after.color * t);

        Vector3 p = particle.position;
        Quaternion q = particle.rotation;
        if (!inWorld) {
            p = toWorld.Point(p);
            if (isOwn) q = turn * q;
        }
        Vector3 x, y, z;
        if (isOwn || facing == Facing::Camera) {
            float xx = q.x * q.x, yy = q.y * q.y, zz = q.z * q.z;
            float xy = q.x * q.y, xz = q.x * q.z, yz = q.y * q.z;
            float wx = q.w * q.x, wy = q.w * q.y, wz = q.w * q.z;
            x = Vector3(1 - 2 * (yy + zz), 2 * (xy + wz), 2 * (xz - wy)) * s;
            y = Vector3(2 * (xy - wz), 1 - 2 * (xx + zz), 2 * (yz + wx)) * s;
            z = isOwn ? Vector3(2 * (xz + wy), 2 * (yz - wx), 1 - 2 * (xx + yy)) * s : Vector3();
        } else {
            Vector3 flight = inWorld ? particle.velocity : toWorld.Direction(particle.velocity);
            y = flight * stretch;
            x.x = s, z.z = -1;
        }
        pose->rows[0] = {x.x, y.x, z.x, p.x};
        pose->rows[1] = {x.y, y.y, z.y, p.y};
        pose->rows[2] = {x.z, y.z, z.z, p.z};
        pose->bones = Clamp01(c.a) - 1;
        pose->red = c.r, pose->green = c.g, pose->blue = c.b;
        ++pose;
        low = Min(low, p), high = Max(high, p);
        largest = Max(largest, s + Abs(y.x) + Abs(y.y) + Abs(y.z));
    }
    _swarm.bounds = {low, high};
    _swarm.bounds.Expand(largest * (mesh ? mesh->GetBounds().Size().Length() : 1));
}
