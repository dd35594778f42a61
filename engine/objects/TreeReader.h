// Builds object trees from content files: templates and scenes.
//
//     {
//       "name": "Door", "id": "garage-door", "tag": "Exit", "layer": "Default", "active": true,
//       "position": [0, 1, 2], "rotation": [0, 90, 0], "scale": 1,
//       "template": "Prefabs/Door",                  // start from a copy of this
//       "components": {"Door": {"speed": 2}, "BoxCollider": [{"size": [1, 2, 1]}, {"size": [1, 1, 1]}]},
//       "children": [ … ]
//     }
//
// All keys are optional. In a copy of a template, components and children that came with it are changed, and
// others are added; children are told apart by name. A template can also specify its "assetId", see
// NetworkTemplates.h. References are filled in once everything has been read.
#pragma once

#include "engine/data/Json.h"
#include "engine/objects/References.h"

#include <functional>
#include <string>
#include <unordered_map>
#include <vector>

class Class;
class Component;
class GameObject;
class Transform;

class TreeReader : ReferenceResolver {
public:
    explicit TreeReader(bool makesTemplate) : _template(makesTemplate) {}

    // From now on, everything is read from this file. Ids are shared between files.
    void BeginFile(std::string file) { _file = std::move(file); }

    // Nothing is awake and no scene is set. `made` gets the object before its fields are read, so that
    // templates can refer to themselves.
    GameObject& Read(const Json& json, Transform* parent = nullptr,
                     const std::function<void(GameObject&)>& made = nullptr);

    // Fills in the references. Throws JsonError for any mistake.
    void Finish();

private:
    void ReadInto(const Json& json, GameObject& object);
    void ReadChildren(const Json& json, Transform& parent);
    void ReadComponents(const Json& json, GameObject& object);
    Component& FindOrAdd(GameObject& object, const Class& type, size_t index);
    void Resolve(const Json& name, void* reference, Set set, const char* typeName) override;
    Object* Find(const Json& name) const;

    struct Pending {
        Json name;
        void* reference;
        Set set;
        std::string file;
    };
    void Fill(const Pending& pending) const;

    bool _template;
    std::string _file;
    std::unordered_map<std::string, GameObject*> _ids;
    std::vector<Pending> _pending;
};
