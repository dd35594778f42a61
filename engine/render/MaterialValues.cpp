#include "engine/render/MaterialValues.h"

#include <algorithm>
#include <deque>
#include <mutex>
#include <unordered_map>

namespace {
struct Names {
    std::mutex lock;
    std::deque<std::string> texts;
    std::unordered_map<std::string_view, int> numbers;
};
Names& AllNames() {
    static Names& names = *new Names();
    return names;
}
}

ValueName::ValueName(std::string_view name) {
    Names& names = AllNames();
    std::lock_guard lock(names.lock);
    auto known = names.numbers.find(name);
    if (known == names.numbers.end()) {
        int number = int(names.texts.size());
        known = names.numbers.emplace(names.texts.emplace_back(name), number).first;
    }
    _number = known->second;
}

const std::string& ValueName::Text() const {
    Names& names = AllNames();
    std::lock_guard lock(names.lock);
    return names.texts[size_t(_number)];
}

MaterialValues::Value& MaterialValues::Make(ValueName name, Value::Kind kind) {
    ++_version;
    auto* known = const_cast<Value*>(FindOwn(name));
    if (!known) known = &_values.emplace_back(Value{name, kind, {}, {}, {}});
    known->kind = kind;
    return *known;
}

void MaterialValues::Set(ValueName name, Vector4 value) { Make(name, Value::Vector).vector = value; }

void MaterialValues::Set(ValueName name, std::vector<Vector4> values) {
    Make(name, Value::List).list = std::move(values);
}

void MaterialValues::Set(ValueName name, const Matrix4& matrix) {
    Set(name, std::vector<Vector4>(std::begin(matrix.columns), std::end(matrix.columns)));
}

void MaterialValues::Set(ValueName name, std::shared_ptr<Texture> texture) {
    Make(name, Value::Picture).texture = std::move(texture);
}

void MaterialValues::SetKeyword(ValueName name, bool on) {
    Make(name, Value::Keyword).vector = Vector4(on ? 1.0f : 0.0f, 0, 0, 0);
}

const MaterialValues::Value* MaterialValues::FindOwn(ValueName name) const {
    auto found =
        std::find_if(_values.begin(), _values.end(), [&](const Value& value) { return value.name == name; });
    return found == _values.end() ? nullptr : &*found;
}

Vector4 MaterialValues::GetVector(ValueName name, Vector4 otherwise) const {
    const Value* value = Find(name);
    return value ? value->vector : otherwise;
}

Color MaterialValues::GetColor(ValueName name, Color otherwise) const {
    const Value* value = Find(name);
    return value ? Color(value->vector.x, value->vector.y, value->vector.z, value->vector.w) : otherwise;
}

void MaterialValues::Remove(ValueName name) {
    ++_version;
    std::erase_if(_values, [&](const Value& value) { return value.name == name; });
}
