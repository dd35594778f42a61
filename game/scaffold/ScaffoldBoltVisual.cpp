#include "game/scaffold/ScaffoldBoltVisual.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "game/effects/HoverOutlineTarget.h"

COMPONENT_CLASS(ScaffoldBoltVisual) { FIELDS(boltLength); }

namespace {
constexpr Color ColorTight{0.2f, 0.8f, 0.2f}, ColorLoose{0.9f, 0.9f, 0.1f}, ColorMissing{0.9f, 0.2f, 0.2f},
    ColorWithoutHold{1, 0.18f, 0}; // looks red on the glowing blue of a plan, and lighter than it without red
PeerLocal<std::vector<ScaffoldBoltVisual*>> s_active;
}

const std::vector<ScaffoldBoltVisual*>& ScaffoldBoltVisual::Active() { return *s_active; }

void ScaffoldBoltVisual::Awake() {
    HoverOutlineTarget::EnsureOn(gameObject);
    _collider = gameObject.Get<Collider>();
}

void ScaffoldBoltVisual::OnEnable() { s_active->push_back(this); }
void ScaffoldBoltVisual::OnDisable() { std::erase(*s_active, this); }

Vector3 ScaffoldBoltVisual::AimPoint() const {
    return _collider ? _collider->GetBounds().Center() : transform.Position();
}

void ScaffoldBoltVisual::Initialize(int boltIndex, int pieceId, std::shared_ptr<Material> pendingMaterial) {
    _boltIndex = boltIndex, _pieceId = pieceId;
    _pendingMaterial = std::move(pendingMaterial);
    _renderer = gameObject.Get<Renderer>();
    if (_renderer) _placedMaterials = _renderer->materials;
    _baseLocalPos = transform.LocalPosition();
}

void ScaffoldBoltVisual::SetPending(bool pending) {
    _isPending = pending;
    if (!_renderer) return;
    if (!pending)
        _renderer->materials = _placedMaterials;
    else if (_pendingMaterial)
        _renderer->materials = {_pendingMaterial};
    Refresh();
}

void ScaffoldBoltVisual::SetHold(bool hasHold) {
    if (std::exchange(_hasHold, hasHold) != hasHold) Refresh();
}

void ScaffoldBoltVisual::SetTightness(float tightness) {
    _tightness = Clamp01(tightness);
    Refresh();
}

void ScaffoldBoltVisual::Refresh() {
    if (!_renderer) return;
    Color color = _tightness < 0.5f ? Lerp(ColorMissing, ColorLoose, _tightness * 2)
                                    : Lerp(ColorLoose, ColorTight, (_tightness - 0.5f) * 2);
    if (_isPending && _hasHold)
        _renderer->Overrides().Remove("_BaseColor");
    else
        _renderer->Overrides().Set("_BaseColor", _hasHold ? color : ColorWithoutHold);
    StandOut(_isPending ? 1 : 1 - _tightness);
}

void ScaffoldBoltVisual::StandOut(float share) {
    transform.SetLocalPosition(_baseLocalPos + transform.LocalRotation() * Vector3{0, share * boltLength, 0});
}
