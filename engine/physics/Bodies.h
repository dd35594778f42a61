// A Simulation's bodies: their shape and weight, what a step does with them, and how their transforms show
// it.
#pragma once

#include "engine/math/Quaternion.h"

#include <vector>

class Joint;
class Rigidbody;
class Simulation;
struct SurfaceHit;

class Bodies {
public:
    explicit Bodies(Simulation& simulation) : _simulation(simulation) {}

    std::vector<Joint*> joints;

    void Add(Rigidbody& body);
    void Remove(Rigidbody& body);
    void RefreshShape(Rigidbody& body); // including its mass and centre
    void PutIntoWorld(Rigidbody& body);
    void Place(Rigidbody& body, Vector3 position, Quaternion rotation);
    void MoveNow(Rigidbody& body, Vector3 position, Quaternion rotation); // kinematic, within a step

    void Sync(Rigidbody& body); // adopts the pose that code has set on its transform
    void PutBackNested();

    // The frame.
    void ShowAll(); // transforms show where bodies are
    void PrepareStep();
    void TakePoses(); // after a step
    void DrawAll();   // interpolated ones show where they are between two steps

private:
    void PlaceInList(Rigidbody& body);
    void Show(Rigidbody& body, Vector3 position, Quaternion rotation);
    static bool MovesItself(const Rigidbody& body);
    void FollowBody(Rigidbody& body);
    void Prepare(Rigidbody& body);
    void TakePose(Rigidbody& body);
    static void CalmDown(Rigidbody& body);
    void StopAtThinThings(Rigidbody& body, Vector3 from);
    bool KeepOutside(Rigidbody& body, Vector3 from);
    void FreeFromGround(Rigidbody& body);
    bool MeetsGround(const Rigidbody& body, Vector3 start, Vector3 direction, bool backFaces,
                     SurfaceHit& hit);

    Simulation& _simulation;
    std::vector<Rigidbody*> _all; // parents before children
};
