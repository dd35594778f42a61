// While parameters change, they are sent some 30 times a second, unreliably; once they settle, reliably. The
// others show them with the same delay as the object's motion, so that feet stop when the body does.
#include "engine/animation/NetworkAnimator.h"

#include "engine/animation/Animator.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

DESCRIBE_RECORD(AnimatorValues, number, values)

COMPONENT_CLASS(NetworkAnimator) {
    type.order = 100; // after the components that set parameters
    type.Requires<Animator>();
    COMMAND(CmdChange, Unreliable);
    COMMAND(CmdRest);
    COMMAND(CmdTrigger);
    RPC(RpcChange, ExcludeOwner | Unreliable);
    RPC(RpcTrigger, ExcludeOwner);
}

namespace {
constexpr double Interval = 1.0 / 30;
constexpr double Lag = 0.1; // as in NetworkTransform
}

void NetworkAnimator::Awake() { _animator = gameObject.Get<Animator>(); }

bool NetworkAnimator::MovesHere() const { return IsOwner() || (IsServer() && !Owner()); }

void NetworkAnimator::Update() {
    Follow();
    if (!MovesHere() || !_animator->controller || Time::Unscaled() < _nextSend) return;
    const auto& parameters = _animator->controller->parameters;
    bool changed = _last.values.size() != parameters.size();
    _last.values.resize(parameters.size());
    for (size_t i = 0; i < parameters.size(); ++i) {
        if (parameters[i].kind == AnimatorController::Parameter::Trigger) continue;
        float value = _animator->GetFloat(parameters[i].name);
        changed |= Abs(value - _last.values[i]) > 0.001f;
        _last.values[i] = value;
    }
    if (!changed && !_isChanging) return;
    _isChanging = changed;
    _nextSend = Time::Unscaled() + Interval - 0.001;
    ++_last.number;
    SendValues(!changed);
}

void NetworkAnimator::SendValues(bool rest) {
    if (IsServer())
        rest ? void(_rest = _last) : Send<&NetworkAnimator::RpcChange>(_last);
    else
        rest ? Send<&NetworkAnimator::CmdRest>(_last) : Send<&NetworkAnimator::CmdChange>(_last);
}

void NetworkAnimator::CmdChange(AnimatorValues values) {
    Receive(values);
    Send<&NetworkAnimator::RpcChange>(std::move(values));
}

void NetworkAnimator::CmdRest(AnimatorValues values) { _rest = std::move(values); }

void NetworkAnimator::Receive(const AnimatorValues& values) {
    if (MovesHere() || !_animator || !_animator->controller) return;
    const auto& parameters = _animator->controller->parameters;
    if (values.values.size() != parameters.size()) return;
    if (int32_t(values.number - _last.number) <= 0 && !_last.values.empty())
        return; // a newer one overtook it
    // The first values aren't motion but the state that the object is found in.
    _shown.push_back({_shown.empty() ? 0 : Time::Unscaled() + Lag, values.values});
    _last = values;
    Follow();
}

void NetworkAnimator::Follow() {
    if (_shown.empty()) return;
    if (MovesHere()) return _shown.clear();
    double now = Time::Unscaled();
    while (_shown.size() > 1 && _shown[1].due <= now) _shown.pop_front();

    // Numbers glide to their next value. A change after a long rest starts as late as any other.
    const Timed &from = _shown.front(), &to = _shown[_shown.size() > 1];
    double start = std::max(from.due, to.due - 2 * Interval);
    float way = to.due > start ? Clamp01(float((now - start) / (to.due - start))) : 0;
    const auto& parameters = _animator->controller->parameters;
    for (size_t i = 0; i < parameters.size(); ++i) {
        float value = from.values[i];
        if (parameters[i].kind == AnimatorController::Parameter::Number)
            value = Lerp(value, to.values[i], way);
        if (parameters[i].kind != AnimatorController::Parameter::Trigger)
            _animator->SetFloat(parameters[i].name, value);
    }
}

void NetworkAnimator::SetTrigger(AnimationName parameter) {
    _animator->SetTrigger(parameter);
    if (IsServer())
        Send<&NetworkAnimator::RpcTrigger>(parameter.Number());
    else
        Send<&NetworkAnimator::CmdTrigger>(parameter.Number());
}

void NetworkAnimator::CmdTrigger(uint32_t parameter) { Send<&NetworkAnimator::RpcTrigger>(parameter); }

void NetworkAnimator::RpcTrigger(uint32_t parameter) {
    if (!_animator->controller || MovesHere()) return;
    for (const auto& known : _animator->controller->parameters)
        if (known.name.Number() == parameter) _animator->SetTrigger(known.name);
}
