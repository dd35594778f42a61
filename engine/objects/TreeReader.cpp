/*
 * Turns JSON descriptions into sleeping game objects, in two phases. Read creates or copies an
 * object and goes through its keys, recursing into children and filling component fields. A field
 * that refers to another object comes back through Resolve, which only queues it. Finish looks the
 * queued names up once all ids are known, and writes the targets. The queue and the id table hold
 * raw pointers, so the objects must stay alive and in place from Read to Finish.
 */
#include "engine/objects/TreeReader.h"

#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/World.h"

#include <algorithm>
#include <fmt/format.h>

namespace {
template <class T>
T ReadValue(const Json& json) {
    T value;
    TypeOf<T>().ReadJson(json, &value, {.strict = true});
    return value;
}
}

// A copy already has the template's components and children, so the same ReadInto that fills an
// empty object here only changes what the description mentions.
GameObject& TreeReader::Read(const Json& json, Transform* parent,
                             const std::function<void(GameObject&)>& made) {
    GameObject* object;
    if (const Json* path = json.Find("template")) {
        const GameObject* original = Assets::LoadTemplate(path->AsText());
        // Fail must not return: the next line dereferences the template.
        if (!original) path->Fail(fmt::format("there is no template '{}'", path->AsText()));
        object = &World::CopyAsleep(*original, parent, _template);
    } else {
        object = &World::CreateAsleep(parent, _template);
    }
    if (made) made(*object);
    ReadInto(json, *object);
    return *object;
}

// Keys that are absent leave the object as it is, which is how a copy keeps the template's values.
void TreeReader::ReadInto(const Json& json, GameObject& object) {
    Transform& transform = object.transform;
    for (const auto& [key, value] : json.GetMembers()) {
        if (key == "name") {
            object.name = value.AsText();
        } else if (key == "id") {
            object.id = value.AsText();
            // emplace keeps the first owner of an id and returns false for a second one, even if
            // that comes from another file.
            if (!_ids.emplace(object.id, &object).second)
                value.Fail(fmt::format("the id '{}' is used twice", object.id));
            // The id stands in only for an empty name, so a copy keeps its template's name. A
            // "name" key that comes later still replaces it.
            if (object.name.empty()) object.name = object.id;
        } else if (key == "tag") {
            object.tag = value.AsText();
        } else if (key == "layer") {
            int layer = value.IsText() ? Layers::Number(value.AsText()) : int(value.AsInteger());
            // Layers are numbered 0 to 31. The check covers numbers from the file as well as those
            // looked up by name.
            if (layer < 0 || layer > 31) value.Fail(fmt::format("there is no layer {}", value.Dump()));
            object.SetLayer(layer);
        } else if (key == "active") {
            object.SetActive(value.AsBool());
        } else if (key == "position") {
            transform.SetLocalPosition(ReadValue<Vector3>(value));
        } else if (key == "rotation") {
            transform.SetLocalRotation(Quaternion::Euler(ReadValue<Vector3>(value)));
        } else if (key == "scale") {
            // A single number scales all axes alike: 2 becomes (2, 2, 2).
            float all = value.IsNumber() ? float(value.AsReal()) : 0;
            transform.SetLocalScale(value.IsNumber() ? Vector3(all, all, all) : ReadValue<Vector3>(value));
        } else if (key == "components") {
            ReadComponents(value, object);
        } else if (key == "children") {
            ReadChildren(value, transform);
        } else if (key != "template" && !(key == "assetId" && _template && !transform.Parent())) {
            // "template" passes silently because Read has already used it. "assetId" passes only
            // at the root of a template.
            value.Fail(fmt::format("an object has no '{}'", key));
        }
    }
}

// Each child that came with the template is changed by one description at most; all others are new.
void TreeReader::ReadChildren(const Json& json, Transform& parent) {
    // This is a snapshot, so children added by the loop are never matched. Two new descriptions
    // with the same name make two objects.
    std::vector<Transform*> brought = parent.Children();
    for (const Json& child : json.Elements()) {
        const Json* name = child.Find("name");
        auto present = child.Find("template") || !name
                           ? brought.end()
                           : std::find_if(brought.begin(), brought.end(), [&](Transform* each) {
                                 return each->gameObject.name == name->AsText();
                             });
        if (present == brought.end()) {
            Read(child, &parent);
            continue;
        }
        GameObject& changed = (*present)->gameObject;
        // If the template brought one "Hinge" and the file lists two, the first changes it and the
        // second finds no match and creates another.
        brought.erase(present);
        ReadInto(child, changed);
    }
}

void TreeReader::ReadComponents(const Json& json, GameObject& object) {
    for (const auto& [name, description] : json.GetMembers()) {
        const Class* type = Class::Find(name);
        if (!type || !type->create) description.Fail(fmt::format("there is no component '{}'", name));

        // A single description counts as a list of one. Entry i belongs to the object's i-th
        // component of this class, so a copy with one BoxCollider and a list of two gets the first
        // changed and the second added.
        size_t count = description.IsList() ? description.Elements().size() : 1;
        for (size_t i = 0; i < count; ++i) {
            const Json& fields = description.IsList() ? description.Elements()[i] : description;
            Component& component = FindOrAdd(object, *type, i);
            for (const auto& [key, value] : fields.GetMembers()) {
                if (key == "enabled") {
                    component.SetEnabled(value.AsBool());
                    continue;
                }
                auto& known = type->Fields();
                // The search runs from the back, so of two fields with the same name the later one
                // wins.
                auto field = std::find_if(known.rbegin(), known.rend(),
                                          [&](const Type::Field& f) { return key == f.name; });
                if (field == known.rend()) value.Fail(fmt::format("{} has no field '{}'", name, key));
                // The offset counts in bytes from the start of the Component. Passing this reader
                // as the resolver is what sends references to Resolve.
                field->type().ReadJson(value, reinterpret_cast<char*>(&component) + field->offset,
                                       {.strict = true, .references = this});
            }
        }
    }
}

Component& TreeReader::FindOrAdd(GameObject& object, const Class& type, size_t index) {
    // The index only counts down on an exact match of the class, as && skips the decrement
    // otherwise.
    for (Component* component : object.Components())
        if (&component->GetClass() == &type && index-- == 0) return *component;
    return object.Add(type);
}

// The address is written to only in Finish, so the field must not move until then. The file is
// kept for the errors found there.
void TreeReader::Resolve(const Json& name, void* reference, Set set, const char*) {
    _pending.push_back({name, reference, set, _file});
}

Object* TreeReader::Find(const Json& name) const {
    const std::string& text = name.AsText();
    if (text.empty()) return nullptr;
    if (text[0] != '#') {
        GameObject* found = Assets::LoadTemplate(text);
        if (!found) name.Fail(fmt::format("there is no template '{}'", text));
        return found;
    }
    // "#id", or "#id/Child/Grandchild" by names.
    size_t slash = std::min(text.find('/'), text.size());
    // In "#door/Frame/Hinge" the slash is at 5, so the id is "door" and the path "Frame/Hinge".
    // Without a slash, the minimum above gives the text's length and the id is all after the '#'.
    auto found = _ids.find(text.substr(1, slash - 1));
    if (found == _ids.end())
        name.Fail(fmt::format("no object here has the id '{}'", text.substr(1, slash - 1)));
    if (slash == text.size()) return found->second;
    Transform* child = found->second->transform.FindChild(text.c_str() + slash + 1);
    if (!child) name.Fail(fmt::format("there is no object '{}'", text));
    return &child->gameObject;
}

// The object itself is tried first, then its components in order, until the setter accepts one.
// The cast holds because Find only returns game objects or null.
void TreeReader::Fill(const Pending& pending) const {
    Object* target = Find(pending.name);
    if (pending.set(pending.reference, target)) return;
    // The field needs one of the object's components.
    for (Component* component : static_cast<GameObject*>(target)->Components())
        if (pending.set(pending.reference, component)) return;
    pending.name.Fail(fmt::format("'{}' has no component of the type needed here", pending.name.AsText()));
}

void TreeReader::Finish() {
    for (const Pending& pending : _pending) Assets::InFile(pending.file, [&] { Fill(pending); });
    _pending.clear();
}
