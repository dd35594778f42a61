#include "engine/animation/Animator.h"

#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

#include <algorithm>

DESCRIBE_RECORD(AnimatedPart, object, position, parent, turn)

COMPONENT_CLASS(Animator) {
    FIELDS(controller, speed);
    PRIVATE_FIELDS(rest); // so that a copy of a moving body can find its rest
}

struct Animators {
    std::vector<Animator*> active;

    void Animate();

private:
    template <class Function>
    void Each(Function&& function);
    void Tell(const char* what, void (AnimationListener::*notice)());

    std::vector<Ref<Animator>> _present;
};

namespace {
PeerLocal<Animators> s_animators;
FrameHook s_animate(FrameStep::Animation, "Animators", [] { s_animators->Animate(); });
}

// Listeners can switch off or destroy any of them along the way.
template <class Function>
void Animators::Each(Function&& function) {
    for (const Ref<Animator>& animator : _present)
        if (animator && animator->IsActive()) function(*animator);
}

void Animators::Tell(const char* what, void (AnimationListener::*notice)()) {
    Each([&](Animator& animator) {
        for (size_t i = 0; i < animator.gameObject.Components().size(); ++i) {
            Component* component = animator.gameObject.Components()[i];
            auto* listener = component->IsActive() ? dynamic_cast<AnimationListener*>(component) : nullptr;
            if (listener) Peer::Current().Run(what, component, [&] { (listener->*notice)(); });
        }
    });
}

void Animators::Animate() {
    _present.assign(active.begin(), active.end());
    Each([](Animator& animator) { animator.Advance(Time::Delta()); });
    Each([](Animator& animator) { animator.BeginGoals(); });
    Tell("OnAnimatorIK", &AnimationListener::OnAnimatorIK);
    Each([](Animator& animator) { animator.SolveGoals(); });
    Tell("OnAnimated", &AnimationListener::OnAnimated);
}

// Life

void Animator::Awake() {
    auto add = [&](auto& self, Transform& parent) -> void {
        Quaternion turn = transform.Rotation().Inverse() * parent.Rotation();
        for (Transform* child : parent.Children()) {
            _rest.push_back({child->gameObject, child->LocalPosition(), turn, turn * child->LocalRotation()});
            self(self, *child);
        }
    };
    if (_rest.empty()) add(add, transform);
    for (size_t i = 0; i < std::size(_bones); ++i)
        if (const char* name = NameOf(HumanBone(i)); *name) _bones[i] = FindPart(name);
    Bind();
}

void Animator::OnEnable() { s_animators->active.push_back(this); }

void Animator::OnDisable() { std::erase(s_animators->active, this); }

const Animator::Part* Animator::FindPart(const std::string& name) const {
    const Transform* named =
        name.find('/') == std::string::npos ? nullptr : transform.FindChild(name.c_str());
    for (const Part& part : _rest)
        if (part.object && (named ? &part.object->transform == named : part.object->name == name))
            return &part;
    return nullptr;
}

void Animator::Bind() {
    if (_bound == controller) return;
    _bound = controller;
    _parts.clear(), _values.clear(), _layers.clear();
    if (!controller) return;
    for (const std::string& part : controller->parts) _parts.push_back(FindPart(part));
    for (const auto& parameter : controller->parameters) _values.push_back(parameter.initial);
    _rates.assign(_values.size(), 0);
    _layers.assign(controller->layers.size(), {});
    _pose = _difference = _layerPose = Pose(_parts.size());
    _shown = _pose.turns;
    _fade = 0, _takesDifference = false;
}

void Animator::Rebind() {
    _bound = nullptr;
    Bind();
    WritePose(_parts, Pose(_parts.size()));
}

Transform* Animator::Bone(HumanBone bone) const {
    if (size_t(bone) >= std::size(_bones)) return nullptr;
    if (const Part* part = _bones[size_t(bone)]) return part->object ? &part->object->transform : nullptr;
    if (!_rest.empty()) return nullptr;

    // On a template, or before it wakes up.
    auto find = [name = std::string_view(NameOf(bone))](auto& self, const Transform& parent) -> Transform* {
        for (Transform* child : parent.Children()) {
            if (child->gameObject.name == name) return child;
            if (Transform* found = self(self, *child)) return found;
        }
        return nullptr;
    };
    return *NameOf(bone) ? find(find, transform) : nullptr;
}

Quaternion Animator::RestOf(HumanBone bone) const {
    const Part* part = _bones[size_t(bone)];
    return part ? part->parent.Inverse() * part->turn : Quaternion();
}

// Parameters

float Animator::GetFloat(AnimationName name) const {
    int found = controller ? controller->FindParameter(name) : -1;
    if (found < 0) return 0;
    return _bound == controller ? _values[size_t(found)] : controller->parameters[size_t(found)].initial;
}

void Animator::SetFloat(AnimationName name, float value) {
    Bind();
    int found = controller ? controller->FindParameter(name) : -1;
    if (found >= 0) _values[size_t(found)] = value, _rates[size_t(found)] = 0;
}

void Animator::SetFloat(AnimationName name, float target, float dampTime, float deltaTime) {
    Bind();
    int found = controller ? controller->FindParameter(name) : -1;
    if (found < 0) return;
    float& value = _values[size_t(found)];
    value = SmoothDamp(value, target, _rates[size_t(found)], dampTime, deltaTime);
}

// States

AnimationName Animator::State(size_t layer) const {
    if (layer >= _layers.size()) return "";
    return _bound->layers[layer].states[size_t(_layers[layer].state)].name;
}

bool Animator::IsInTransition(size_t layer) const {
    return layer < _layers.size() && _layers[layer].transition > 0;
}

float Animator::NormalizedTime(size_t layer) const {
    return layer < _layers.size() ? float(_layers[layer].time) : 0;
}

float Animator::StateSpeed(size_t layer) const { return layer < _layers.size() ? _layers[layer].pace : 0; }
float Animator::StateLength(size_t layer) const { return layer < _layers.size() ? _layers[layer].length : 0; }

void Animator::Play(AnimationName state, float normalizedTime) {
    Bind();
    for (size_t layer = 0; layer < _layers.size(); ++layer) {
        int found = controller->layers[layer].Find(state);
        if (found >= 0) return Enter(layer, found, normalizedTime, 0);
    }
}

void Animator::Enter(size_t layer, int state, double time, float over) {
    _layers[layer] = {state, time, true, over};
    _fade = _fadeLength = over;
    _takesDifference = over > 0;
}

bool Animator::Applies(const AnimatorController::Transition& transition, const Layer& layer) const {
    if (transition.from < 0 ? transition.to == layer.state : transition.from != layer.state) return false;
    if (layer.time < double(transition.after)) return false;
    for (const auto& condition : transition.conditions) {
        float value = _values[size_t(condition.parameter)];
        if (condition.test == AnimatorController::Condition::Is      ? (value != 0) != (condition.value != 0)
            : condition.test == AnimatorController::Condition::Above ? value <= condition.value
                                                                     : value >= condition.value)
            return false;
    }
    return true;
}

// The clips that a motion consists of, with their weights.
void Animator::Flatten(const AnimatorController::Motion& motion, float weight) {
    if (weight < 0.001f) return;
    if (motion.clip) return _shares.push_back({&motion, weight});

    Vector3 at;
    for (size_t i = 0; i < motion.blendBy.size(); ++i) at[int(i)] = _values[size_t(motion.blendBy[i])];
    // A motion loses weight towards each of the others, and has none where another plays alone.
    auto weightOf = [&](const AnimatorController::Motion& own) {
        float least = 1;
        for (const auto& other : motion.motions) {
            Vector3 way = other.at - own.at;
            if (way != Vector3()) least = Min(least, 1 - Dot(at - own.at, way) / way.SqrLength());
        }
        return Max(least, 0);
    };
    float sum = 0;
    for (const auto& each : motion.motions) sum += weightOf(each);
    if (sum > 0)
        for (const auto& each : motion.motions) Flatten(each, weight * weightOf(each) / sum);
}

void Animator::AdvanceLayer(size_t index, float seconds) {
    const AnimatorController::Layer& description = _bound->layers[index];
    Layer& layer = _layers[index];
    layer.transition = Max(layer.transition - seconds, 0);
    for (const auto& transition : description.transitions) {
        if (!Applies(transition, layer)) continue;
        for (const auto& condition : transition.conditions)
            if (_bound->parameters[size_t(condition.parameter)].kind ==
                AnimatorController::Parameter::Trigger)
                _values[size_t(condition.parameter)] = 0;
        Enter(index, transition.to, double(transition.at), transition.over);
        seconds = 0;
        break;
    }

    const AnimatorController::State& state = description.states[size_t(layer.state)];
    _shares.clear();
    Flatten(state.motion, 1);
    if (_shares.empty()) return;

    // Blended clips run at one pace, so that their steps coincide.
    float length = 0;
    const Share* heaviest = &_shares[0];
    for (const Share& share : _shares) {
        length += share.motion->clip->length * share.weight;
        if (share.weight > heaviest->weight) heaviest = &share;
    }
    float pace = state.speed * (state.speedBy < 0 ? 1 : _values[size_t(state.speedBy)]);
    layer.pace = pace, layer.length = length;
    double before = layer.time;
    layer.time += double(seconds * pace / length);
    const AnimationClip& clip = *heaviest->motion->clip;
    if (!clip.loops) layer.time = std::clamp(layer.time, 0.0, 1.0);
    if (layer.begins && seconds > 0) before -= 1e-9; // so that an event at the very beginning counts
    if (seconds > 0) layer.begins = false;
    RaiseEvents(clip, before, layer.time);
}

// Those after `from` and up to `to`, in cycles of the clip.
void Animator::RaiseEvents(const AnimationClip& clip, double from, double to) {
    if (clip.events.empty() || from == to) return;
    for (const AnimationClip::Event& event : clip.events) {
        double at = double(event.time / clip.length);
        bool passed = clip.loops ? std::floor(from - at) != std::floor(to - at) : from < at && at <= to;
        if (!passed) continue;
        for (Component* component : gameObject.Components()) {
            auto& operations = component->GetClass().operations;
            auto found = operations.find(event.call);
            if (found == operations.end()) continue;
            Peer::Current().Run(event.call.c_str(), component, [&] { found->second(*component); });
            break;
        }
    }
}

void Animator::Advance(float seconds) {
    Bind();
    if (!controller) return;
    seconds *= speed;
    for (size_t layer = 0; layer < _layers.size(); ++layer) AdvanceLayer(layer, seconds);
    if (_bound != controller) return; // an event changed it
    if (_takesDifference) _difference.turns = _shown, _difference.moves = _pose.moves;
    for (size_t layer = 0; layer < _layers.size(); ++layer) MixLayer(layer);
    FadeDifference(seconds);
    _shown = _pose.turns;
    WritePose(_parts, _pose);
}
