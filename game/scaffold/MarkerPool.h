// Copies of one mesh that only the local player sees. They are created as needed, and reused.
#pragma once

#include "engine/objects/References.h"

#include <vector>

class MeshRenderer;
class Transform;
class Mesh;

class MarkerPool {
public:
    // Shows the first `count` copies and hides the others.
    void Show(size_t count, const char* name, Transform& parent, const std::shared_ptr<Mesh>& mesh);
    MeshRenderer& operator[](size_t index) { return *_markers[index]; }
    size_t Count() const { return _count; }

private:
    std::vector<Ref<MeshRenderer>> _markers;
    size_t _count = 0;
};
