// A piece of scaffolding as players see it, walk on it and strike it. The ScaffoldManager creates one for each piece
// and tells it what happens to the piece.
//
// Until its last bolt is inserted, a piece is a hologram that players walk through. It then becomes solid once nobody
// is standing in it. A piece that is barely stable shakes and creaks.
//
//     ScaffoldVisual.cpp              bolts, and becoming solid
//     ScaffoldVisual_Connections.cpp  details where it meets others
//     ScaffoldVisual_Shake.cpp        shaking
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"

#include <vector>

class BoxCollider;
class Collider;
class Material;
class Renderer;
class ScaffoldBoltPoint;
class ScaffoldBoltVisual;
class ScaffoldGrid;
class ScaffoldStructuralPoint;
struct ConnectionPointId;
struct ScaffoldPieceData;
struct ScaffoldPieceDefinition;

// Shared by all pieces.
struct ScaffoldLooks {
    Ref<GameObject> boltPrefab;
    std::shared_ptr<Material> pendingBoltMaterial, pendingPieceMaterial, blockedPieceMaterial;
};

class ScaffoldVisual : public Component {
    COMPONENT(ScaffoldVisual, Component);

public:
    int PieceId() const { return _pieceId; }
    const std::vector<ScaffoldBoltVisual*>& Bolts() const { return _bolts; }
    ScaffoldBoltVisual* Bolt(int boltIndex) const; // null beyond the last one
    GameObject* ImpactEffect() const { return impactEffect.Get(); }
    Transform* VisualMesh() const;
    bool IsPending() const { return _isPiecePending; }

    void Initialize(const ScaffoldPieceData& piece, const ScaffoldPieceDefinition& definition,
                    const ScaffoldLooks& looks);
    void PlaceBolt(int boltIndex, float initialTightness);
    void UpdateBolt(int boltIndex, float tightness);
    void UpdateConnectionVisuals(const ScaffoldGrid& grid);
    void SetStability(float stability);
    static bool IsShakeable(float stability);

    void LetFall(); // solid at once, whoever is in the way, and nothing can be attached any more

    // For developers.
    void SetDebugColor(Color color);
    void ClearDebugColor();

protected:
    void Awake() override;
    void Update() override;

private:
    void CollectParts();
    void CreateBolts(const ScaffoldPieceData& piece, const ScaffoldPieceDefinition& definition,
                     const ScaffoldLooks& looks);
    void Wear(const std::shared_ptr<Material>& material);
    void SetSolid(bool solid);
    void Activate();
    Routine WaitUntilClear();
    bool IsBlocked() const;
    void StartShake();
    void RestVisualMesh();

    // Set in the template.
    std::vector<Ref<GameObject>> groundVisuals; // only shown on the ground
    Ref<GameObject> impactEffect;               // shown where its remains shatter
    Ref<GameObject> visualMesh;                 // the part that shakes
    Ref<BoxCollider> unsupportBounds;           // things inside it are resting on the piece
    Sound creakBurstSound;

    struct Look {
        Ref<Renderer> renderer;
        std::vector<std::shared_ptr<Material>> materials;
    };
    int _pieceId = -1;
    std::vector<ScaffoldBoltVisual*> _bolts;
    std::vector<ScaffoldStructuralPoint*> _structuralPoints;
    std::vector<ScaffoldBoltPoint*> _boltPoints;
    std::vector<Ref<Collider>> _bodyColliders;
    std::vector<Look> _looks;
    std::shared_ptr<Material> _blockedPieceMaterial;
    bool _isPiecePending = false;
    RoutineHandle _waiting;

    float _stability = 99;
    Vector3 _shakeBaseLocalPos;
    float _shakeTimer = 0, _nextShakeIn = 0; // seconds
};
