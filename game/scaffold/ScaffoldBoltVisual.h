// One bolt of a piece, as players see and strike it: it sticks out and turns red as it comes loose. Without another
// piece to hold, it stays red, and can be inserted but not tightened.
#pragma once

#include "engine/objects/Component.h"

#include <vector>

class Collider;
class Renderer;
class Material;

class ScaffoldBoltVisual : public Component {
    COMPONENT(ScaffoldBoltVisual, Component);

public:
    float boltLength = 0.15f; // how far a loose one sticks out

    // All bolts that can be worked on, in the order of creation.
    static const std::vector<ScaffoldBoltVisual*>& Active();

    int BoltIndex() const { return _boltIndex; }
    int PieceId() const { return _pieceId; }
    float Tightness() const { return _tightness; }
    bool IsPending() const { return _isPending; } // not inserted yet
    bool CanTighten() const { return !_isPending && _hasHold && _tightness < 1; }
    bool HasHold() const { return _hasHold; }
    Vector3 AimPoint() const;

    void Initialize(int boltIndex, int pieceId, std::shared_ptr<Material> pendingMaterial);
    void SetPending(bool pending);
    void SetTightness(float tightness); // clamped to 0..1
    void SetHold(bool hasHold);

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    void Refresh();
    void StandOut(float share);

    int _boltIndex = 0, _pieceId = 0;
    float _tightness = 0;
    bool _isPending = true, _hasHold = true;
    Ref<Renderer> _renderer;
    Ref<Collider> _collider;
    std::shared_ptr<Material> _pendingMaterial;
    std::vector<std::shared_ptr<Material>> _placedMaterials;
    Vector3 _baseLocalPos; // when tight
};
