// Dust, sparks, splinters, steam: many small things that fly for a while and vanish. Content describes what
// they look like; code says when they appear. They fly along the object's forward axis, away from a surface
// that was hit:
//
//     GameObject& dust = Instantiate(*dustTemplate, hit.point, Quaternion::LookRotation(hit.normal));
//
// Effects can have more systems on child objects. `withChildren` then reaches all of them.
#pragma once

#include "engine/math/Curve.h"
#include "engine/math/Gradient.h"
#include "engine/objects/Component.h"
#include "engine/render/Swarm.h"

#include <optional>

struct Particle {
    Vector3 position, velocity; // in the world, or relative to the object: see `inWorld`
    Quaternion rotation;        // pictures that face the camera only turn around z
    Vector3 spin;               // radians a second around each axis
    Color color;
    float size = 1;
    float age = 0, lifetime = 1;
};

class ParticleSystem : public Component {
    COMPONENT(ParticleSystem, Component);

public:
    // When particles appear. A cycle lasts for `duration`.
    float duration = 5;
    bool loop = true;
    bool playOnAwake = true;
    float rate = 10; // a second
    Vector2 burst;   // and this many at the start of each cycle
    int maxParticles = 1000;

    // Where they come from, and where they go.
    enum class Source : uint8_t {
        Cone,     // from a disc with `radius`, up to `angle` away from forward
        Ball,     // from within `radius`, outward
        HalfBall, // the same on the forward side
        Box,      // from within `box`, forward
    };
    Source source = Source::Cone;
    float radius = 0.05f, angle = 25;
    Vector3 box{1, 1, 1};

    // How they start: each gets a value between the two.
    Vector2 lifetime{1, 1}, speed{1, 1}, size{0.1f, 0.1f};
    Vector2 spin; // degrees a second
    Color color;
    Gradient colors; // each gets one of these, times `color`

    // How they change over their life.
    float gravity = 0; // as a share of the world's
    float drag = 0;    // the share of its speed that a particle loses to the air in a second, at first
    Gradient colorOverLife;
    Curve sizeOverLife;
    bool inWorld = true; // otherwise they move with the object

    // How they look: pieces of a mesh, or pictures whose material has the shader "Puff", "Spark" or "Flame".
    std::shared_ptr<Mesh> mesh;
    std::shared_ptr<Material> material; // null: plain pieces or soft puffs
    enum class Facing : uint8_t { Camera, Flight, Own };
    Facing facing = Facing::Camera;
    float stretch = 0.03f; // those that face their flight are as long as the distance they cover in this time

    bool removesItself = false; // and its object, once it has played and nothing is left

    void Play(bool withChildren = true);  // does nothing if it is playing
    void Stop(bool withChildren = true);  // no new particles; existing ones live on
    void Clear(bool withChildren = true); // all particles vanish; one that is playing starts again
    bool IsPlaying() const { return _isPlaying; }
    bool IsAlive(bool withChildren = true) const; // is playing, or has particles

    void Emit(int count);
    // Emits one in the world, whatever `inWorld` says, with a random rotation unless one is given.
    void Emit(Vector3 position, Vector3 velocity, std::optional<Quaternion> rotation = {});

    // All living particles, free to be changed or replaced. `maxParticles` doesn't apply here.
    std::vector<Particle> particles;

    // Leaves its parent, so that it outlives it, and removes itself when it is finished.
    void Detach();

    // A random value between the two.
    static float Pick(Vector2 range);

protected:
    void Awake() override;
    void OnEnable() override;
    void LateUpdate() override;
    void OnDisable() override;

private:
    Particle& Make(); // with everything but its position and velocity
    void EmitFromSource(float age);
    void EmitOverTime(float step);
    void Move(float step);
    void FillSwarm();
    void ReadLife();
    std::vector<ParticleSystem*> All(bool withChildren) const;

    bool _isPlaying = false, _hasPlayed = false;
    float _time = 0; // in this cycle; below 0 before its start
    float _due = 0;  // the fraction of a particle that is still due

    // `colorOverLife` and `sizeOverLife` in steps.
    static constexpr int LifeSteps = 32;
    struct LifeStep {
        Color color;
        float size = 1;
    };
    LifeStep _life[LifeSteps + 1];

    Swarm _swarm;
    bool _isStale = true;
};
ENUM(ParticleSystem::Source);
ENUM(ParticleSystem::Facing);
