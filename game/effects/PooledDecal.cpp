#include "game/effects/PooledDecal.h"

#include "engine/effects/Decal.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

COMPONENT_CLASS(PooledDecal) { FIELDS(hold, fade, maxActive, spriteSheetGrid, angleRange, scaleRange); }

static constexpr float QuickFade = 0.25f;

void PooledDecal::Init(std::function<void()> release) {
    _release = std::move(release);
    _decal = gameObject.Get<Decal>();
    _baseScale = transform.LocalScale();
    if (_decal) _baseFade = _decal->fade;
}

void PooledDecal::BeginFade() {
    _fading.Stop();
    if (_decal) {
        _decal->fade = _baseFade;
        ApplyRandomTile();
    }
    float angle = Dice().Float(angleRange.x, angleRange.y);
    transform.SetLocalRotation(transform.LocalRotation() * Quaternion::Euler(0, 0, angle));
    transform.SetLocalScale(_baseScale * Dice().Float(scaleRange.x, scaleRange.y));
    _fading = StartRoutine(FadeAndRelease(hold, fade));
}

void PooledDecal::ForceRelease() {
    _fading.Stop();
    _fading = StartRoutine(FadeAndRelease(0, Min(fade, QuickFade)));
}

void PooledDecal::Release() {
    _fading.Stop();
    _release();
}

void PooledDecal::ApplyRandomTile() {
    int columns = Max(spriteSheetGrid.x, 1), rows = Max(spriteSheetGrid.y, 1);
    if (columns == 1 && rows == 1) return;
    float column = float(Dice().Int(0, columns)), row = float(Dice().Int(0, rows));
    _decal->textureScale = {1 / float(columns), 1 / float(rows)};
    _decal->textureOffset = {column / float(columns), row / float(rows)};
}

Routine PooledDecal::FadeAndRelease(float hold, float fade) {
    if (hold > 0) co_await Seconds{hold};
    for (float time = 0; time < fade;) {
        time += Time::Delta();
        if (_decal) _decal->fade = _baseFade * (1 - Clamp01(time / fade));
        co_await NextFrame{};
    }
    _release();
}
