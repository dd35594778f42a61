// First the feet: on the ground each moves back with it, in the air it swings ahead. Then the hips: as high
// as the legs allow at their farthest reach, where they are nearly straight. The legs follow from both.
#include "engine/animation/Gait.h"

#include "engine/animation/AnimationClip.h"
#include "engine/animation/Limb.h"
#include "engine/data/Json.h"
#include "engine/geometry/Skin.h"
#include "engine/objects/Assets.h"

#include <algorithm>
#include <stdexcept>

DESCRIBE_RECORD(Gait, skeleton, speed, direction, period, contact, width, lift, heelStrike, pushOff, crouch,
                bounce, sway, hipTurn, lean, armSwing, elbows, armsOut, leftStep, rightStep)

namespace {

struct Foot {
    Vector3 ankle;
    float pitch; // degrees, positive with the heel up
};

class GaitMaker {
public:
    explicit GaitMaker(const Gait& gait) : _gait(gait) {
        std::string file = Assets::FindFile(gait.skeleton, {".json"});
        if (file.empty()) throw std::runtime_error("there is no skeleton '" + gait.skeleton + "'");
        Assets::InFile(file, [&] { _skin.ReadSkeleton(Json::Load(file)); });
        _hips = At("Hips"), _hip = At("RightUpperLeg"), _knee = At("RightLowerLeg");
        _ankle = At("RightFoot"), _toes = At("RightToes");

        // People walk sideways with hips half turned that way, backwards with hips half turned the other way.
        float way = DeltaAngle(0, gait.direction);
        _facing = (Abs(way) <= 90.5f ? way : way - 180 * Sign(way)) * 0.5f;
        Quaternion ahead = Quaternion::Euler(0, way - _facing, 0);
        _travel = ahead.Forward();
        _forwardness = _travel.z;
    }

    void Make(AnimationClip& clip) {
        static const char* const parts[] = {
            "Hips",          "Spine",        "Chest",         "Neck",         "Head",         "LeftUpperLeg",
            "RightUpperLeg", "LeftLowerLeg", "RightLowerLeg", "LeftFoot",     "RightFoot",    "LeftToes",
            "RightToes",     "LeftUpperArm", "RightUpperArm", "LeftLowerArm", "RightLowerArm"};
        clip.length = _gait.period, clip.loops = true;
        clip.parts.assign(std::begin(parts), std::end(parts));
        clip.movingParts = 1;
        if (!_gait.leftStep.empty()) clip.events.push_back({0, _gait.leftStep});
        if (!_gait.rightStep.empty()) clip.events.push_back({clip.length * 0.5f, _gait.rightStep});

        int last = std::max(RoundToInt(clip.length * AnimationClip::PosesPerSecond), 2);
        float lowered = 0;
        for (int i = 0; i < last; ++i) lowered = Max(lowered, MissingReach(float(i) / float(last)));
        for (int i = 0; i <= last; ++i) AddPose(float(i) / float(last), lowered, clip);
    }

private:
    Vector3 At(const char* name) const {
        for (const MeshBone& bone : _skin.bones)
            if (bone.name == name) return bone.position;
        throw std::runtime_error(std::string("a gait needs the bone ") + name);
    }

    static float Wave(float way) { return Cos(way * 2 * Pi); }

    // Relative to where the hips face. `way` runs from 0 to 1, starting when this foot touches down.
    Foot FootAt(float way, float side) const {
        way -= float(FloorToInt(way));
        float ground = _gait.speed * _gait.period * _gait.contact; // how far it moves on the ground
        float front = ground * 0.37f, back = front - ground;       // the body runs ahead of its feet
        float strike = -_gait.heelStrike * _forwardness;
        float leave = _gait.pushOff * _forwardness * (_forwardness < 0 ? 0.3f : 1);
        float along, pitch, height = 0;
        if (way < _gait.contact) {
            float u = way / _gait.contact;
            along = front - ground * u;
            pitch = strike * (1 - SmoothStep(0, 1, u / 0.2f)) + leave * SmoothStep(0, 1, (u - 0.5f) / 0.5f);
        } else {
            // It leaves the ground and meets it again at the ground's own speed.
            float v = (way - _gait.contact) / (1 - _gait.contact);
            float speed = -_gait.speed * _gait.period * (1 - _gait.contact);
            float v2 = v * v, v3 = v2 * v;
            along = back * (2 * v3 - 3 * v2 + 1) + front * (3 * v2 - 2 * v3) + speed * (2 * v3 - 3 * v2 + v);
            pitch = leave * (1 - SmoothStep(0, 1, v / 0.7f)) + strike * SmoothStep(0, 1, (v - 0.5f) / 0.5f);
            float up = Sin(v * Pi);
            height = _gait.lift * up * up;
        }
        // It rolls over the heel, then over the ball.
        Vector3 pivot(0, 0, pitch < 0 ? -0.06f : _toes.z - _ankle.z);
        Vector3 ankle = pivot + Quaternion::Euler(pitch, 0, 0) * (Vector3(0, _ankle.y, 0) - pivot);
        // When the feet pass each other sideways, one goes in front of the other.
        float apart = 0.07f * _travel.x * side;
        return {ankle + _travel * along + Vector3(side * _gait.width, height, _ankle.z + apart), pitch};
    }

    // 1 when standing on the left foot, -1 on the right.
    float Standing(float way) const { return Wave(way - _gait.contact * 0.5f); }

    Vector3 HipsAt(float way) const {
        float up = Wave(2 * (way - _gait.contact * 0.5f)) * (_gait.contact < 0.5f ? -1 : 1);
        return _hips + Vector3(-_gait.sway * Standing(way), _gait.bounce * (up - 1) * 0.5f - _gait.crouch, 0);
    }
    // Relative to where they face.
    Quaternion HipsTurn(float way) const {
        return Quaternion::Euler(_gait.lean * 0.4f, _gait.hipTurn * Wave(way) * _forwardness,
                                 -3 * Standing(way));
    }
    Vector3 HipJoint(float way, float side) const {
        Vector3 joint = _hip - _hips;
        return HipsAt(way) + HipsTurn(way) * Vector3(joint.x * side, joint.y, joint.z);
    }

    // How much too high the hips are for a foot on the ground.
    float MissingReach(float way) const {
        float leg = (Distance(_hip, _knee) + Distance(_knee, _ankle)) * 0.99f, missing = 0;
        for (float side : {-1.0f, 1.0f}) {
            float own = side < 0 ? way : way + 0.5f;
            if (own - float(FloorToInt(own)) > _gait.contact) continue;
            Vector3 reach = HipJoint(way, side) - FootAt(own, side).ankle;
            float level = reach.x * reach.x + reach.z * reach.z;
            missing = Max(missing, reach.y - Sqrt(leg * leg - level));
        }
        return missing;
    }

    void AddPose(float way, float lowered, AnimationClip& clip) const {
        Quaternion facing = Quaternion::Euler(0, _facing, 0);
        float swing = Wave(way); // 1 with the left foot in front

        // The body: the shoulders turn against the hips, the head stays calm.
        Quaternion hips = facing * HipsTurn(way);
        Quaternion chest = Quaternion::Euler(_gait.lean, -_gait.hipTurn * 0.7f * swing * _forwardness, 0);
        Quaternion spine = Slerp(hips, chest, 0.5f), head = Quaternion::Euler(_gait.lean * 0.3f, 0, 0);
        Quaternion neck = Slerp(chest, head, 0.5f);
        Vector3 hipsAt = HipsAt(way) - Vector3(0, lowered, 0);
        clip.moves.push_back(facing * (hipsAt - _hips));
        auto add = [&](Quaternion parent, Quaternion turn) { clip.turns.push_back(parent.Inverse() * turn); };
        add({}, hips), add(hips, spine), add(spine, chest), add(chest, neck), add(neck, head);

        // The legs.
        Quaternion upper[2], lower[2], foot[2], toes[2];
        for (int i = 0; i < 2; ++i) {
            float side = i == 0 ? -1 : 1;
            Foot at = FootAt(i == 0 ? way : way + 0.5f, side);
            Quaternion turn = HipsTurn(way);
            Vector3 joint = HipJoint(way, side) - Vector3(0, lowered, 0);
            auto mirrored = [&](Vector3 v) { return turn * Vector3(v.x * side, v.y, v.z); };
            Vector3 knee = joint + mirrored(_knee - _hip), ankle = joint + mirrored(_ankle - _hip);
            LimbBend bend = BendLimb(joint, knee, ankle, turn.Right(), at.ankle);
            upper[i] = facing * bend.upper * turn;
            lower[i] = facing * bend.lower * turn;
            foot[i] = facing * Quaternion::Euler(at.pitch, side * 4, 0);
            toes[i] = facing * Quaternion::Euler(Min(at.pitch, 0.0f), side * 4, 0); // they stay on the ground
        }
        for (Quaternion turn : upper) add(hips, turn);
        for (int i = 0; i < 2; ++i) add(upper[i], lower[i]);
        for (int i = 0; i < 2; ++i) add(lower[i], foot[i]);
        for (int i = 0; i < 2; ++i) add(foot[i], toes[i]);

        // The arms swing against the legs; the elbow gives way in front.
        float arm = _gait.armSwing * (0.3f + 0.7f * Abs(_forwardness)) * Sign(_forwardness + 0.01f);
        for (float side : {-1.0f, 1.0f})
            clip.turns.push_back(
                Quaternion::Euler(-side * arm * swing + _gait.elbows * 0.15f, 0, side * _gait.armsOut));
        for (float side : {-1.0f, 1.0f})
            clip.turns.push_back(Quaternion::Euler(-_gait.elbows - arm * 0.25f * (side * swing + 1), 0, 0));
    }

    const Gait& _gait;
    Skin _skin;
    Vector3 _hips, _hip, _knee, _ankle, _toes; // of the right side
    float _facing;                             // of the hips
    Vector3 _travel;                           // relative to where they face
    float _forwardness;
};
}

void MakeGait(const Gait& gait, AnimationClip& clip) { GaitMaker(gait).Make(clip); }
