// What is shown: the clips of each layer, mixed, and the rest of a transition on top.
#include "engine/animation/Animator.h"
#include "engine/objects/GameObject.h"

#include <cmath>

void Animator::MixLayer(size_t index) {
    const AnimatorController::Layer& description = _bound->layers[index];
    const Layer& layer = _layers[index];
    _shares.clear();
    Flatten(description.states[size_t(layer.state)].motion, 1);
    if (_shares.empty()) return;

    _mix.Reset(_parts.size());
    float way = float(layer.time - std::floor(layer.time));
    for (const Share& share : _shares) {
        const AnimationClip& clip = *share.motion->clip;
        float at = clip.loops || layer.time < 1 ? way : 1;
        clip.Mix(at, share.weight, share.motion->clipParts, _mix);
    }
    _mix.Finish(_layerPose);
    for (size_t part = 0; part < _parts.size(); ++part)
        if (description.moves.empty() || description.moves[part])
            _pose.turns[part] = _layerPose.turns[part], _pose.moves[part] = _layerPose.moves[part];
}

void Animator::FadeDifference(float seconds) {
    if (_takesDifference) {
        _takesDifference = false;
        for (size_t part = 0; part < _parts.size(); ++part) {
            _difference.turns[part] = _difference.turns[part] * _pose.turns[part].Inverse();
            _difference.moves[part] = _difference.moves[part] - _pose.moves[part];
        }
    } else {
        _fade = Max(_fade - seconds, 0);
    }
    if (_fade <= 0) return;
    float share = SmoothStep(0, 1, _fade / _fadeLength);
    for (size_t part = 0; part < _parts.size(); ++part) {
        _pose.turns[part] = Slerp({}, _difference.turns[part], share) * _pose.turns[part];
        _pose.moves[part] += _difference.moves[part] * share;
    }
}

void Animator::WritePose(const std::vector<const Part*>& parts, const Pose& pose) const {
    for (size_t i = 0; i < parts.size(); ++i) {
        if (!parts[i] || !parts[i]->object) continue;
        const Part& part = *parts[i];
        Quaternion toParent = part.parent.Inverse();
        part.object->transform.SetLocalPose(part.position + toParent * pose.moves[i],
                                            toParent * pose.turns[i] * part.turn);
    }
}

void Animator::Sample(const AnimationClip& clip, float seconds) {
    std::vector<const Part*> parts;
    std::vector<int> numbers;
    for (const std::string& name : clip.parts) {
        numbers.push_back(int(parts.size()));
        parts.push_back(FindPart(name));
    }
    Pose pose(parts.size());
    _mix.Reset(parts.size());
    clip.Mix(seconds / clip.length, 1, numbers, _mix);
    _mix.Finish(pose);
    WritePose(parts, pose);
}
