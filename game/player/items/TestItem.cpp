#include "game/player/items/TestItem.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Renderer.h"

COMPONENT_CLASS(TestItem) {
    FIELDS(drainRate, lowChargeThreshold);
    COMMAND(CmdToggle);
}

void TestItem::Awake() {
    Super::Awake();
    _renderer = gameObject.GetInChildren<Renderer>();
    if (_renderer) _originalColor = _renderer->OwnMaterial().GetColor("_BaseColor");
}

void TestItem::OnUseStart() {
    if (!IsOwner() || (!EffectivelyActive() && charge <= 0)) return;
    _predicted = !EffectivelyActive();
    ShowColor();
    Send<&TestItem::CmdToggle>();
}

void TestItem::CmdToggle() {
    if (holder && (isActive || charge > 0)) isActive = !isActive;
}

void TestItem::Update() {
    Super::Update();
    if (!IsServer() || !isActive) return;
    charge = Max(0, charge - drainRate * Time::Delta());
    if (charge <= 0) isActive = false;
}

void TestItem::OnActiveChanged() { Forget(); }

void TestItem::Forget() {
    _predicted.reset();
    ShowColor();
}

void TestItem::ShowColor() {
    if (!_renderer) return;
    Color color = charge <= 0 ? Color(0.5f, 0.5f, 0.5f)
                  : EffectivelyActive()
                      ? charge <= lowChargeThreshold ? Color(1, 235 / 255.0f, 4 / 255.0f) : Color(1, 0, 0)
                  : holder ? Color(0, 1, 0)
                           : _originalColor;
    _renderer->OwnMaterial().Set("_BaseColor", color);
}
