#include "engine/animation/AnimatorController.h"

#include "engine/data/Json.h"
#include "engine/objects/Assets.h"

#include <algorithm>
#include <charconv>
#include <fmt/format.h>

namespace {

class ControllerReader {
public:
    explicit ControllerReader(AnimatorController& controller) : _controller(controller) {}

    void Read(const Json& json) {
        json.CheckKeys("controller", {"parameters", "states", "transitions", "parts", "layers"});
        if (const Json* parameters = json.Find("parameters"))
            for (const auto& [name, value] : parameters->GetMembers()) ReadParameter(name, value);
        ReadLayer(json);
        if (const Json* layers = json.Find("layers"))
            for (const Json& layer : layers->Elements()) {
                layer.CheckKeys("layer", {"states", "transitions", "parts"});
                ReadLayer(layer);
            }
        for (auto& layer : _controller.layers)
            if (!layer.moves.empty()) layer.moves.resize(_controller.parts.size());
    }

private:
    using Controller = AnimatorController;

    void ReadParameter(const std::string& name, const Json& value) {
        Controller::Parameter parameter{name, name, Controller::Parameter::Number, 0};
        if (value.IsText() && value.AsText() == "trigger")
            parameter.kind = Controller::Parameter::Trigger;
        else if (value.IsNumber())
            parameter.initial = float(value.AsReal());
        else
            parameter.kind = Controller::Parameter::Bool, parameter.initial = value.AsBool();
        _controller.parameters.push_back(parameter);
    }

    int Parameter(const Json& name) const {
        int found = _controller.FindParameter(name.AsText());
        if (found < 0) name.Fail(fmt::format("there is no parameter '{}'", name.AsText()));
        return found;
    }

    int Part(const std::string& name) {
        auto& parts = _controller.parts;
        auto known = std::find(parts.begin(), parts.end(), name);
        if (known == parts.end()) known = parts.insert(known, name);
        return int(known - parts.begin());
    }

    Controller::Motion ReadMotion(const Json& json) {
        Controller::Motion motion;
        if (const Json* at = json.Find("at")) {
            if (at->IsList())
                for (size_t i = 0; i < std::min<size_t>(at->Elements().size(), 3); ++i)
                    motion.at[int(i)] = float(at->Elements()[i].AsReal());
            else
                motion.at.x = float(at->AsReal());
        }
        if (const Json* clip = json.Find("clip")) {
            motion.clip = LoadAsset(*clip, static_cast<const AnimationClip*>(nullptr));
            if (!motion.clip) clip->Fail(fmt::format("there is no clip '{}'", clip->AsText()));
            for (const std::string& part : motion.clip->parts) motion.clipParts.push_back(Part(part));
        }
        if (const Json* by = json.Find("blend")) {
            for (const Json& name : by->Elements()) motion.blendBy.push_back(Parameter(name));
            if (motion.blendBy.empty() || motion.blendBy.size() > 3)
                by->Fail("one to three parameters can blend");
            for (const Json& each : json["motions"].Elements()) {
                each.CheckKeys("motion", {"at", "clip", "blend", "motions"});
                motion.motions.push_back(ReadMotion(each));
            }
        }
        return motion;
    }

    void ReadLayer(const Json& json) {
        Controller::Layer layer;
        for (const auto& [name, state] : json["states"].GetMembers()) {
            state.CheckKeys("state", {"clip", "blend", "motions", "speed", "speedBy"});
            Controller::State made{name, name, ReadMotion(state)};
            if (const Json* speed = state.Find("speed")) made.speed = float(speed->AsReal());
            if (const Json* by = state.Find("speedBy")) made.speedBy = Parameter(*by);
            layer.states.push_back(std::move(made));
        }
        if (layer.states.empty()) json.Fail("at least one state is needed");
        if (const Json* transitions = json.Find("transitions"))
            for (const Json& transition : transitions->Elements())
                layer.transitions.push_back(ReadTransition(transition, layer));
        if (const Json* parts = json.Find("parts"))
            for (const Json& part : parts->Elements()) {
                auto index = size_t(Part(part.AsText())); // a new one if no clip has moved it so far
                layer.moves.resize(_controller.parts.size());
                layer.moves[index] = true;
            }
        _controller.layers.push_back(std::move(layer));
    }

    Controller::Transition ReadTransition(const Json& json, const Controller::Layer& layer) const {
        json.CheckKeys("transition", {"from", "to", "when", "after", "over", "at"});
        auto state = [&](const Json& name) {
            int found = layer.Find(name.AsText());
            if (found < 0) name.Fail(fmt::format("there is no state '{}'", name.AsText()));
            return found;
        };
        Controller::Transition transition;
        if (const Json* from = json.Find("from")) transition.from = state(*from);
        transition.to = state(json["to"]);
        if (const Json* after = json.Find("after")) transition.after = float(after->AsReal());
        if (const Json* over = json.Find("over")) transition.over = float(over->AsReal());
        if (const Json* at = json.Find("at")) transition.at = float(at->AsReal());
        if (const Json* when = json.Find("when"))
            for (const auto& [name, value] : when->GetMembers())
                transition.conditions.push_back(ReadCondition(name, value));
        if (transition.conditions.empty() && transition.after <= 0)
            json.Fail("a transition needs a condition, or \"after\"");
        return transition;
    }

    Controller::Condition ReadCondition(const std::string& name, const Json& value) const {
        int parameter = _controller.FindParameter(name);
        if (parameter < 0) value.Fail(fmt::format("there is no parameter '{}'", name));
        if (!value.IsText()) return {parameter, Controller::Condition::Is, value.AsBool() ? 1.0f : 0.0f};
        const std::string& text = value.AsText();
        float limit = 0;
        bool compares = text.starts_with('>') || text.starts_with('<');
        const char* end = text.data() + text.size();
        if (!compares || std::from_chars(text.data() + 1, end, limit).ptr != end)
            value.Fail("a condition is true, false, \">0.5\" or \"<0.5\"");
        return {parameter, text[0] == '>' ? Controller::Condition::Above : Controller::Condition::Below,
                limit};
    }

    AnimatorController& _controller;
};
}

int AnimatorController::Layer::Find(AnimationName state) const {
    for (size_t i = 0; i < states.size(); ++i)
        if (states[i].name == state) return int(i);
    return -1;
}

int AnimatorController::FindParameter(AnimationName name) const {
    for (size_t i = 0; i < parameters.size(); ++i)
        if (parameters[i].name == name) return int(i);
    return -1;
}

std::shared_ptr<AnimatorController> LoadAsset(const Json& source, const AnimatorController*) {
    return std::static_pointer_cast<AnimatorController>(
        Assets::LoadShared(source, "animator", [](const Json& json, std::string) -> std::shared_ptr<void> {
            auto controller = std::make_shared<AnimatorController>();
            ControllerReader(*controller).Read(json);
            return controller;
        }));
}
