// How it arrives: head first out of the flesh, down the egg or the stand below it, and with a hop onto the floor
#include "engine/base/Log.h"
#include "engine/math/Noise.h"
#include "engine/math/Random.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/agitation/EggSurfaceSampler.h"
#include "game/creatures/beetles/Beetle.h"
#include "game/facility/EggStand.h"
#include "game/terrain/EggMeshGenerator.h"

static constexpr float DropSearchRadius = 12;

// From here on the path is described by a height and an azimuth around the egg; the surface point
// itself is used again only if no surface is found at that height. The agent stays off until
// ServerGoLive, because the arrival code sets the transform itself.
void Beetle::ServerArriveFromEgg(const EggMeshGenerator* egg, const EggStand* stand, Vector3 surfacePoint,
                                 Vector3 surfaceNormal) {
    SERVER_ONLY();
    Random& random = Dice();
    _arrival = Arrival::Descending;
    _arrivalTime = _emergence = 0;
    _descentEgg = egg;
    _descentStand = stand;
    _descentY = surfacePoint.y;
    Vector3 aside = egg ? (surfacePoint - egg->transform.Position()).Flat() : Vector3();
    // A spot straight above the middle, or a missing egg, gives no direction, so one is drawn at
    // random. The order z, x must match the cosine for x and sine for z in TryEggSurfaceAtHeight.
    _descentAzimuth = aside.SqrLength() > 1e-4f ? Atan2(aside.z, aside.x) : random.Float(0, 2 * Pi);
    _descentWanderPhase = random.Float(0, 100);
    Vector3 normal = surfaceNormal.SqrLength() > 1e-4f ? surfaceNormal.Normalized() : Vector3::Up();
    Surface surface = TryDescentSurface(_descentY, _descentAzimuth).value_or(Surface{surfacePoint, normal});
    _depth = DepthAt(surface);
    PlaceOn(surface, emergeProfile.Evaluate(0), 0);
    // Makes this pose the baseline for the animation, so the jump to the starting place does not
    // count as movement.
    RememberPose();
    if (agent) agent->SetEnabled(false);
}

// Landing is tested first, so climbTimeout limits only the descent. BeginLanding sets the clock
// back to zero and TickLanding then reads it as the time since the hop began.
void Beetle::ServerTickArrival(float delta) {
    _arrivalTime += delta;
    if (_arrival == Arrival::Landing)
        TickLanding();
    else if (_arrivalTime > climbTimeout)
        ServerDropToFloor();
    else
        TickDescent(delta);
}

void Beetle::TickDescent(float delta) {
    // Emergence rises linearly from 0 to 1 and also scales the descent and the wander, so it
    // barely moves along while still coming out. Halfway through emergeSeconds it climbs down at
    // half of descentSpeed.
    _emergence = MoveTowards(_emergence, 1, delta / emergeSeconds);
    _descentY -= _emergence * descentSpeed * delta;
    _descentWanderPhase += descentWanderFrequency * delta;
    float astray = descentWander * (2 * GradientNoise(_descentWanderPhase, _noiseSeed) - 1);
    // The noise is an offset from a fixed azimuth and is not added up, so the beetle swings around
    // its line but never strays further than descentWander degrees.
    float azimuth = _descentAzimuth + _emergence * astray * DegToRad;
    std::optional<Surface> surface = TryDescentSurface(_descentY, azimuth);
    // No surface at this height means that it has climbed past the end of the egg and the stand.
    if (!surface) return BeginLanding();
    FollowHoles(*surface, azimuth, delta);
    PlaceOn(*surface, emergeProfile.Evaluate(_emergence), _emergence);
    if (_emergence >= 1 && Navigation::Sample(transform.Position(), landingRadius)) BeginLanding();
}

// Where it climbs

// Whichever sticks out further: the egg or its stand
std::optional<Beetle::Surface> Beetle::TryDescentSurface(float worldY, float azimuth) const {
    // Compares horizontal distances from the egg's middle at the same height and azimuth; a tie
    // goes to the egg. Where the stand does not span the height, the egg's answer stands alone,
    // even if it is empty.
    std::optional<Surface> egg = TryEggSurfaceAtHeight(worldY, azimuth);
    if (!_descentStand || !_descentStand->Spans(worldY)) return egg;
    Surface stand;
    stand.point = _descentStand->SurfacePoint(worldY, azimuth, stand.normal);
    Vector3 middle = _descentEgg ? _descentEgg->transform.Position() : transform.Position();
    bool eggStandsOut =
        egg && (egg->point - middle).Flat().Length() >= (stand.point - middle).Flat().Length();
    return eggStandsOut ? egg : stand;
}

std::optional<Beetle::Surface> Beetle::TryEggSurfaceAtHeight(float worldY, float azimuth) const {
    if (!_descentEgg) return {};
    Vector3 middle = _descentEgg->transform.Position();
    float height = worldY - middle.y;
    // Above the top or below the bottom of the egg there is nothing to search for, and the
    // bisection would just settle on a pole.
    if (height > _descentEgg->GetOuterPoint(Vector3::Up()).y ||
        height < _descentEgg->GetOuterPoint(-Vector3::Up()).y)
        return {};
    auto directionAt = [&](float y) {
        // Keeps the direction at unit length: y = 0.6 gives a side of 0.8.
        float side = Sqrt(1 - y * y);
        return Vector3(Cos(azimuth) * side, y, Sin(azimuth) * side);
    };
    // Bisects for the direction whose surface point lies at the wanted height. This needs the
    // height to rise steadily with y along the azimuth. Fourteen halvings narrow the range from 2
    // to about 0.0001.
    float low = -1, high = 1;
    for (int i = 0; i < 14; ++i) {
        float y = (low + high) / 2;
        (_descentEgg->GetOuterPoint(directionAt(y)).y < height ? low : high) = y;
    }
    Vector3 direction = directionAt((low + high) / 2);
    return Surface{middle + _descentEgg->GetOuterPoint(direction), _descentEgg->GetSurfaceNormal(direction)};
}

// Where the crew has dug, the flesh is deeper than the egg's original surface.
float Beetle::DepthAt(const Surface& surface) {
    // The ray starts half a unit outside the original surface and reaches 2.5 below it. A hit one
    // unit down gives a depth of 1, flesh standing proud gives a negative depth, and a miss counts
    // as 0.
    constexpr float Above = 0.5f, Deepest = 2.5f;
    auto spot =
        EggSurfaceSampler::Cast(surface.point + surface.normal * Above, -surface.normal, Above + Deepest);
    return spot ? Dot(surface.point - spot->point, surface.normal) : 0;
}

// It sees a hole's edge before it gets there.
void Beetle::FollowHoles(const Surface& surface, float azimuth, float delta) {
    constexpr float Foresight = 0.35f, Softness = 0.15f;
    float depth = DepthAt(surface);
    // The shallower of the two depths wins. With a depth of 1 here and 0 just below, it already
    // starts to rise and so clears the edge instead of running into it. Going into a hole, it
    // waits until the place it is on is deep as well.
    if (auto ahead = TryDescentSurface(_descentY - Foresight, azimuth)) depth = Min(depth, DepthAt(*ahead));
    // Until it is fully out, the depth stays as measured on arrival, so the emergence curve alone
    // moves it along the normal.
    if (_emergence >= 1) _depth = SmoothDamp(_depth, depth, _depthSpeed, Softness, delta);
}

// `shove` goes from 0, deep inside and upright, to 1, flat on the surface.
void Beetle::PlaceOn(const Surface& surface, float shove, float out01) {
    float buried = -emergeDepth * Max(2 * _mouthReach, 0.05f);
    // Unclamped, so a profile that overshoots 1 lifts it briefly above climbHover. Depth is
    // measured along the normal and can simply be subtracted.
    float height = LerpUnclamped(buried, climbHover, shove) - _depth;
    // Tilts the body to match its path out of or into a hole. If the depth shrinks as fast as it
    // descends, the nose comes up 45 degrees.
    float uphill = Atan2(-_depthSpeed, descentSpeed) * RadToDeg;
    transform.SetPose(surface.point + surface.normal * height,
                      DescentRotation(surface.normal, shove, out01) * Quaternion::Euler(-uphill, 0, 0));
}

Quaternion Beetle::DescentRotation(Vector3 normal, float shove, float out01) const {
    // On level ground there is no downhill, so the current heading is used, then an arbitrary
    // direction across the normal. Each must be long enough to normalize; if all fail, the
    // rotation stays as it is.
    Vector3 downhill = ProjectOnPlane(-Vector3::Up(), normal);
    if (downhill.SqrLength() < 1e-4f) downhill = ProjectOnPlane(transform.Forward(), normal);
    if (downhill.SqrLength() < 1e-4f) downhill = Cross(normal, Vector3::Right());
    if (downhill.SqrLength() < 1e-4f) return transform.Rotation();
    float wiggle = emergeWiggle * (2 * GradientNoise(_arrivalTime * emergeWiggleFrequency, _noiseSeed) - 1);
    // At shove 0 the pitch of -90 degrees points the head straight out along the normal; at 1 it
    // lies along the slope. The wiggle fades out as the beetle emerges.
    return Quaternion::LookRotation(downhill.Normalized(), normal) *
           Quaternion::Euler((1 - shove) * -90, (1 - out01) * wiggle, 0);
}

// The floor

Quaternion Beetle::Upright() const {
    // If it looks straight up or down, the flattened forward vanishes, so its right side gives the
    // heading instead.
    Vector3 facing = transform.Forward().Flat();
    if (facing.SqrLength() < 1e-4f) facing = transform.Right().Flat();
    return Quaternion::LookRotation(facing.SqrLength() < 1e-4f ? Vector3::Forward() : facing.Normalized());
}

void Beetle::BeginLanding() {
    _arrival = Arrival::Landing;
    _arrivalTime = 0;
    _landFrom = transform.Position();
    _landFromRotation = transform.Rotation();
    // With no floor in reach, the target is the spot where it already is. The hop then only turns
    // it upright, and ServerGoLive finds out whether the agent can stand there.
    _landTo = Navigation::Sample(_landFrom, DropSearchRadius).value_or(_landFrom);
    _landToRotation = Upright();
}

void Beetle::TickLanding() {
    float share = Clamp01(_arrivalTime / landingSeconds), eased = SmoothStep(0, 1, share);
    transform.SetPose(Lerp(_landFrom, _landTo, eased), Slerp(_landFromRotation, _landToRotation, eased));
    if (share >= 1) ServerGoLive();
}

void Beetle::ServerDropToFloor() {
    Vector3 place = transform.Position();
    transform.SetPose(Navigation::Sample(place, DropSearchRadius).value_or(place), Upright());
    ServerGoLive();
}

// Hands the beetle over from the arrival code to normal movement. The agent only plans; it must
// not write the transform, so both update flags go off before it is enabled. Bearing, home and
// stuck anchor restart from the landing place, and no destination is picked if the warp fails.
void Beetle::ServerGoLive() {
    _arrival = Arrival::None;
    if (!agent || _dead) return;
    agent->updatePosition = agent->updateRotation = false;
    agent->SetEnabled(true);
    _bearing = transform.EulerAngles().y;
    _home = _prevDestination = _stuckAnchor = transform.Position();
    if (!agent->Warp(_home))
        return LogError("Beetle '{}' went live off the navigation mesh at ({:.1f}, {:.1f}, {:.1f})",
                        gameObject.name, _home.x, _home.y, _home.z);
    PickDestination();
}
