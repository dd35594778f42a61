// A strike's mark, from a pool. Each time it is placed it picks a new angle and size, stays for a while, fades, and
// goes back.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Routine.h"

#include <functional>

class Decal;

class PooledDecal : public Component {
    COMPONENT(PooledDecal, Component);

public:
    float hold = 4, fade = 2;         // seconds
    int maxActive = 30;               // of one template; one more makes the oldest fade
    Vector2Int spriteSheetGrid{1, 1}; // columns and rows of its picture, of which it shows one part
    Vector2 angleRange{0, 360};       // degrees about its forward axis
    Vector2 scaleRange{1, 1};         // times its own scale

    void Init(std::function<void()> release); // once, when the pool makes it
    void BeginFade();                         // whenever it is placed
    void ForceRelease();                      // makes room for a newer one
    void Release();                           // at once

private:
    void ApplyRandomTile();
    Routine FadeAndRelease(float hold, float fade);

    std::function<void()> _release;
    RoutineHandle _fading;
    Ref<Decal> _decal;
    Vector3 _baseScale;
    float _baseFade = 1;
};
