// Binds a model to a skeleton. Each corner names the bones that can move it; closer bones count more.
#pragma once

#include "engine/geometry/Model.h"

class Json;

class Skin {
public:
    std::vector<MeshBone> bones;

    // A list of {"bone": "LeftFoot", "of": "LeftLowerLeg", "at": [x, y, z]}, parents first.
    void ReadSkeleton(const Json& json);

    // The mesh's blend shapes: {"Open": {"Jaw": {"turn": [30, 0, 0]}}}.
    void ReadShapes(const Json& json);

    // The number of a set of bones, given by a name or a list of names; 0 means no set.
    int SetOf(const Json& names);
    // The same bones on the other side of the body: Left for Right.
    int MirroredSet(int set);

    void Weigh(Model& model) const;
    void Finish(Mesh& mesh) const;

private:
    int SetOf(std::vector<int> set);
    float SquaredDistance(Vector3 point, int bone) const;

    struct Shape {
        std::string name;
        std::vector<Matrix4> bones; // how each moves whatever is attached to it
    };
    std::vector<Shape> _shapes;

    std::vector<std::vector<int>> _sets{{}};
};
