/*
 * Turns scannable deposits in the ground into particles, rebuilt from nothing in each Update. The
 * particle system emits none of its own and works in local space, so the deposits' local positions
 * fit as they are. Until the manager is found and initialized, there are no spots.
 */
#include "game/deposits/DepositHeatmap.h"

#include "engine/effects/ParticleSystem.h"
#include "engine/objects/GameObject.h"
#include "game/deposits/TerrainDepositManager.h"

COMPONENT_CLASS(DepositHeatmap) {
    FIELDS(fogOfWar, valueForFull, alphaByValue, maxAlpha, minSize, maxSize);
    type.Requires<ParticleSystem>();
}

void DepositHeatmap::Awake() {
    _spots = gameObject.Get<ParticleSystem>();
    _spots->inWorld = false;
    _spots->rate = 0;
}

void DepositHeatmap::Update() {
    if (!_deposits) _deposits = GameObject::Find<TerrainDepositManager>();
    _spots->particles.clear();
    if (!_deposits || !_deposits->IsInitialized()) return;
    for (const Deposit& deposit : _deposits->Deposits()) {
        float strength = fogOfWar ? _deposits->RevealStrength01(deposit) : 1;
        const TerrainDepositType& type = _deposits->KindOf(deposit);
        if (!deposit.IsInGround() || !type.scannable || strength <= 0.001f) continue;
        // At scale 1.5, 10 base units with 25 for full strength give 15 / 25 = 0.6. Max avoids a
        // division by zero.
        float value = Clamp01(deposit.scale * float(type.baseUnits) / Max(valueForFull, 1e-4f));
        Color color = type.scanColor;
        color.a = strength * Clamp01(alphaByValue.Evaluate(value) * maxAlpha);
        _spots->particles.push_back({.position = deposit.localPosition,
                                     .color = color,
                                     .size = LerpUnclamped(minSize, maxSize, value)});
    }
}
