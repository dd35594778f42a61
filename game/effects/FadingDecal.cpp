#include "game/effects/FadingDecal.h"

#include "engine/effects/Decal.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

COMPONENT_CLASS(FadingDecal) { FIELDS(delay, fadeDuration, startOpacity); }

void FadingDecal::Awake() {
    _decal = gameObject.Get<Decal>();
    if (_decal) _decal->fade = startOpacity;
}

void FadingDecal::Update() {
    _age += Time::Delta();
    if (_age < delay) return;
    float share = fadeDuration > 0 ? Clamp01((_age - delay) / fadeDuration) : 1;
    if (_decal) _decal->fade = startOpacity * (1 - share);
    if (share == 1) Destroy(gameObject);
}
