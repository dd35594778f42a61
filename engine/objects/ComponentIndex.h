// The components of all scenes by class, so that a search looks at candidates instead of the whole world.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <unordered_set>
#include <vector>

class Class;
class Component;

class ComponentIndex {
public:
    using Match = bool (*)(const Component&); // gives the same answer for all components of a class

    void Add(Component& component); // once it is in a scene; further calls have no effect
    void Remove(Component& component);

    // Those that match, in the order of a walk through all scenes. False if there are more than `most`.
    bool Find(Match match, bool inactive, std::vector<Component*>& found, size_t most = SIZE_MAX);

private:
    using Set = std::unordered_set<Component*>;
    std::unordered_map<const Class*, Set> _ofClass;
    std::unordered_map<Match, std::vector<const Set*>> _matching; // valid until another class has components
};
