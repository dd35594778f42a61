// One piece of the egg's shell. While it is attached, the shell draws it together with the others; once hits have
// loosened it, it draws itself and can be peeled off.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/objects/Routine.h"

#include <memory>
#include <optional>
#include <vector>

class EggShellManager;
class Material;
class Mesh;
class MeshCollider;
class MeshRenderer;

class EggShellChunk : public Component {
    COMPONENT(EggShellChunk, Component);

public:
    void Init(EggShellManager* manager, int chunkId, std::vector<int> cellIds, float area, int splitDepth);

    EggShellManager* Manager() const { return _manager.Get(); } // null once it is off the shell
    int ChunkId() const { return _chunkId; }
    const std::vector<int>& CellIds() const { return _cellIds; }
    float ApproximateArea() const { return _approximateArea; }
    int SplitDepth() const { return _splitDepth; } // 0: as the shell was made
    Vector3 WorldCenter() const;

    const std::shared_ptr<Mesh>& GetMesh() const { return _mesh; }
    void SetMesh(std::shared_ptr<Mesh> mesh, bool collider = true);
    MeshRenderer& ShowItself(std::shared_ptr<Material> material);

    // A hit that no other peer is told about.
    void Hit(float threshold);
    // Scarred shell takes several hits; true until the last one.
    bool AbsorbHit(int hitsToBreak);

    // Peeling. Progress goes up to the resistance, while the piece swells to its full size.
    bool CanBePeeled() const { return _canBePeeled; }
    void SetCanBePeeled() { _canBePeeled = true; }
    float PeelProgress() const { return _peelProgress; }
    float PeelResistance() const { return _peelResistance; }
    bool IsFullyPeeled() const { return _peelProgress >= _peelResistance; }
    void SetPeelResistance(float resistance);
    bool AddPeelProgress(float amount); // true once it is fully peeled
    void SetPeelProgress(float progress);
    void StartPeelOut();   // makes it swell at once, before the server has answered
    void PrepareForPeel(); // takes the object off the shell, with its origin in its middle

    // Its cells in a form that another grid can find, stored when it came loose.
    bool HasDetachedGeometry() const { return !_detachedCellKeys.empty(); }
    const std::vector<int>& DetachedCellKeys() const { return _detachedCellKeys; }
    const std::vector<int>& DetachedCellPaths() const { return _detachedCellPaths; }
    float DetachedScar() const { return _detachedScar; }
    void SetDetachedGeometry(std::vector<int> keys, std::vector<int> paths, float scar);

private:
    void RecenterMesh();
    Routine Swell();

    Ref<EggShellManager> _manager;
    int _chunkId = 0, _splitDepth = 0;
    std::vector<int> _cellIds;
    float _approximateArea = 0;
    std::shared_ptr<Mesh> _mesh;
    int _hitsAbsorbed = 0; // on the server

    bool _canBePeeled = false;
    float _peelProgress = 0, _peelResistance = 0;
    RoutineHandle _peelingOut;
    float _peelOutSpeed = 10;               // a second
    std::optional<Vector3> _peelStartScale; // before the first progress

    std::vector<int> _detachedCellKeys, _detachedCellPaths;
    float _detachedScar = 0;
};
