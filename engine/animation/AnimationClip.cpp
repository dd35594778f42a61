#include "engine/animation/AnimationClip.h"

#include "engine/animation/Gait.h"
#include "engine/data/Json.h"
#include "engine/math/Curve.h"
#include "engine/objects/Assets.h"

#include <algorithm>
#include <fmt/format.h>
#include <map>

namespace {

Vector3 ReadVector(const Json& json) {
    const auto& numbers = json.Elements();
    if (numbers.size() != 3) json.Fail("three numbers are needed, [x, y, z]");
    return {float(numbers[0].AsReal()), float(numbers[1].AsReal()), float(numbers[2].AsReal())};
}

// The keys of one number. It changes smoothly between them and never overshoots.
class Track {
public:
    void Add(float time, float value) { _curve.keys.push_back({time, value, 0, 0}); }

    void Smooth(float length, bool loops) {
        auto& keys = _curve.keys;
        if (loops && keys.back().time < length) keys.push_back({length, keys[0].value, 0, 0});
        size_t count = keys.size(), last = count - 1;
        bool joins = loops && count > 2 && keys[0].time == 0;
        auto slope = [&](size_t from) {
            return (keys[from + 1].value - keys[from].value) / (keys[from + 1].time - keys[from].time);
        };
        for (size_t i = 0; i < count; ++i) {
            bool inside = i > 0 && i < last;
            if (!inside && !joins) continue;
            float before = slope(inside ? i - 1 : last - 1), after = slope(inside ? i : 0);
            // The harmonic mean: flat at turning points, otherwise closer to the gentler side.
            if (before * after > 0)
                keys[i].inTangent = keys[i].outTangent = 2 * before * after / (before + after);
        }
    }
    float At(float time, float otherwise) const {
        return _curve.HasKeys() ? _curve.Evaluate(time) : otherwise;
    }
    bool HasKeys() const { return _curve.HasKeys(); }

private:
    Curve _curve;
};

struct Part {
    Track turn[3], move[3];
    Quaternion restTurn; // without keys
    Vector3 restMove;
    bool Moves() const { return move[0].HasKeys() || restMove != Vector3(); }
};

class ClipReader {
public:
    explicit ClipReader(AnimationClip& clip) : _clip(clip) {}

    void Read(const Json& json) {
        for (const auto& [key, value] : json.GetMembers()) {
            if (key == "length")
                _clip.length = float(value.AsReal());
            else if (key == "loops")
                _clip.loops = value.AsBool();
            else if (key == "over")
                ReadBase(value);
            else if (key == "events")
                for (const Json& event : value.Elements()) {
                    event.CheckKeys("event", {"at", "call"});
                    _clip.events.push_back({float(event["at"].AsReal()), event["call"].AsText()});
                }
            else if (key != "keys" && key != "gait" && key != "like")
                value.Fail(fmt::format("a clip has no '{}'", key));
        }
        if (_clip.length <= 0) json["length"].Fail("a clip needs a length above 0");

        if (const Json* gaitJson = json.Find("gait")) {
            Gait gait;
            TypeOf<Gait>().ReadJson(*gaitJson, &gait, {.strict = true});
            MakeGait(gait, _clip);
        } else {
            if (const Json* keys = json.Find("keys"))
                for (const Json& key : keys->Elements()) ReadKey(key);
            MakePoses();
        }
        std::stable_sort(_clip.events.begin(), _clip.events.end(),
                         [](const auto& a, const auto& b) { return a.time < b.time; });
    }

private:
    void ReadBase(const Json& path) {
        auto base = LoadAsset(path, static_cast<const AnimationClip*>(nullptr));
        if (!base) path.Fail("there is no such clip");
        for (size_t i = 0; i < base->parts.size(); ++i) {
            Part& part = _parts[base->parts[i]];
            part.restTurn = base->turns[i];
            if (i < base->movingParts) part.restMove = base->moves[i];
        }
    }

    void ReadKey(const Json& key) {
        key.CheckKeys("key", {"at", "turn", "move"});
        float time = float(key["at"].AsReal());
        if (time < _lastTime || time > _clip.length)
            key.Fail("keys must be in order and within the clip's length");
        _lastTime = time;
        for (const auto& [name, turn] : key["turn"].IsNull() ? Json::Members() : key["turn"].GetMembers())
            Add(name, &Part::turn, time, ReadVector(turn), {1, -1, -1});
        for (const auto& [name, move] : key["move"].IsNull() ? Json::Members() : key["move"].GetMembers())
            Add(name, &Part::move, time, ReadVector(move), {-1, 1, 1});
    }

    void Add(const std::string& name, Track (Part::*channels)[3], float time, Vector3 value, Vector3 mirror) {
        if (name.starts_with('*')) {
            Add("Left" + name.substr(1), channels, time, value, mirror);
            return Add("Right" + name.substr(1), channels, time, value * mirror, mirror);
        }
        for (int i = 0; i < 3; ++i) (_parts[name].*channels)[i].Add(time, value[i]);
    }

    void MakePoses() {
        std::vector<Part*> order;
        for (bool moving : {true, false})
            for (auto& [name, part] : _parts)
                if (part.Moves() == moving) order.push_back(&part), _clip.parts.push_back(name);
        _clip.movingParts =
            size_t(std::count_if(order.begin(), order.end(), [](Part* p) { return p->Moves(); }));
        for (Part* part : order)
            for (auto* channels : {part->turn, part->move})
                for (int i = 0; i < 3; ++i)
                    if (channels[i].HasKeys()) channels[i].Smooth(_clip.length, _clip.loops);

        int last = std::max(RoundToInt(_clip.length * AnimationClip::PosesPerSecond), 1);
        for (int i = 0; i <= last; ++i) {
            float time = _clip.length * float(i) / float(last);
            for (Part* part : order) {
                auto& turn = part->turn;
                _clip.turns.push_back(
                    turn[0].HasKeys()
                        ? Quaternion::Euler(turn[0].At(time, 0), turn[1].At(time, 0), turn[2].At(time, 0))
                        : part->restTurn);
                if (!part->Moves()) continue;
                _clip.moves.push_back({part->move[0].At(time, part->restMove.x),
                                       part->move[1].At(time, part->restMove.y),
                                       part->move[2].At(time, part->restMove.z)});
            }
        }
    }

    AnimationClip& _clip;
    std::map<std::string, Part> _parts;
    float _lastTime = 0;
};

// Fills in what a description takes from the file that it is "like". Its gait can change individual values.
Json Complete(const Json& json) {
    const Json* like = json.Find("like");
    if (!like) return json;
    // Whatever is wrong with that clip itself is reported here, for its own file.
    if (!LoadAsset(*like, static_cast<const AnimationClip*>(nullptr))) like->Fail("there is no such clip");
    Json whole = Complete(Json::Load(Assets::FindFile(like->AsText(), {".json"})));
    for (const auto& [key, value] : json.GetMembers()) {
        const Json* gait = key == "gait" ? whole.Find("gait") : nullptr;
        Json merged = gait ? *gait : value;
        if (gait)
            for (const auto& [measure, number] : value.GetMembers()) merged.Set(measure, number);
        whole.Set(key, merged);
    }
    return whole;
}
}

void AnimationClip::Mix(float way, float weight, const std::vector<int>& as, PoseMix& mix) const {
    if (parts.empty()) return;
    size_t count = parts.size(), last = turns.size() / count - 1;
    float place = Clamp01(way) * float(last);
    size_t pose = std::min(size_t(place), last - 1);
    float between = place - float(pose);

    const Quaternion* a = &turns[pose * count];
    for (size_t i = 0; i < count; ++i) {
        // Neighbouring poses are so close together that a straight line between them is good enough.
        Quaternion from = a[i], to = a[i + count];
        float share = Dot(from, to) < 0 ? -between : between, rest = 1 - between;
        mix.AddTurn(size_t(as[i]),
                    {from.x * rest + to.x * share, from.y * rest + to.y * share, from.z * rest + to.z * share,
                     from.w * rest + to.w * share},
                    weight);
    }
    for (size_t i = 0; i < movingParts; ++i) {
        const Vector3* move = &moves[pose * movingParts + i];
        mix.AddMove(size_t(as[i]), LerpUnclamped(move[0], move[movingParts], between), weight);
    }
}

std::shared_ptr<AnimationClip> LoadAsset(const Json& source, const AnimationClip*) {
    return std::static_pointer_cast<AnimationClip>(
        Assets::LoadShared(source, "clip", [](const Json& json, std::string name) -> std::shared_ptr<void> {
            auto clip = std::make_shared<AnimationClip>();
            clip->name = std::move(name);
            ClipReader(*clip).Read(Complete(json));
            return clip;
        }));
}
