/*
 * Blends from a captured pose into whatever the animator plays, over a given time. Begin must run
 * while the starting pose is still on the bones; after that, OnAnimated changes each newly
 * animated pose until the time is up or Stop is called.
 */
#include "game/player/ragdoll/GettingUp.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

COMPONENT_CLASS(GettingUp) { type.Requires<Animator>(); }

void GettingUp::Awake() { _animator = gameObject.Get<Animator>(); }

void GettingUp::Begin(float seconds) {
    _seconds = seconds;
    _time = 0;
    for (int number = 0; number < int(HumanBone::Count); ++number)
        if (const Transform* bone = _animator->Bone(HumanBone(number)))
            _turns[number] = bone->LocalRotation();
    // The hips carry the whole body, so they are kept in world space and start from the same spot
    // even if the object has moved.
    if (const Transform* hips = _animator->Bone(HumanBone::Hips))
        _hipsPosition = hips->Position(), _hipsRotation = hips->Rotation();
}

static float Share(float time, float begin, float end) {
    float share = Clamp01((time - begin) / (end - begin));
    return share * share * (3 - 2 * share);
}

// It turns upright with bent knees, which then straighten.
void GettingUp::OnAnimated() {
    if (!IsUnderWay()) return;
    _time += Time::Delta();
    // The two overlap: at half time the body is 80% upright but has only 20% of its height, so it
    // turns first and rises later.
    float upright = Share(_time / _seconds, 0, 0.7f), standing = Share(_time / _seconds, 0.3f, 1);
    Transform* hips = _animator->Bone(HumanBone::Hips);
    if (!hips) return;
    Vector3 stands = hips->Position(), place = Lerp(_hipsPosition, stands, upright);
    place.y = Lerp(_hipsPosition.y, stands.y, standing);
    float height = (place.y - transform.Position().y) / Max(stands.y - transform.Position().y, 0.1f);
    // Treats thigh and shin as equally long. At half the standing height this gives 60 degrees:
    // thighs -60, knees 120, feet -60, which add up to 0 and keep the soles level. The lower limit
    // of 0.3 stops the bend at about 73 degrees.
    float bent = Acos(Clamp(height, 0.3f, 1.0f)) * RadToDeg;

    auto bend = [bent](HumanBone bone) -> float {
        if (bone == HumanBone::LeftLowerLeg || bone == HumanBone::RightLowerLeg) return 2 * bent;
        bool isEnd = bone == HumanBone::LeftUpperLeg || bone == HumanBone::RightUpperLeg ||
                     bone == HumanBone::LeftFoot || bone == HumanBone::RightFoot;
        return isEnd ? -bent : 0;
    };
    for (int number = 0; number < int(HumanBone::Count); ++number)
        if (Transform* bone = _animator->Bone(HumanBone(number)); bone && bone != hips)
            bone->SetLocalRotation(
                Slerp(_turns[number],
                      bone->LocalRotation() * Quaternion::Euler(bend(HumanBone(number)), 0, 0), upright));
    hips->SetPose(place, Slerp(_hipsRotation, hips->Rotation(), upright));
}
