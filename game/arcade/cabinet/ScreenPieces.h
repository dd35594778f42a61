// Copies of one template that a game places again in each frame. Copies that a frame doesn't need stay hidden.
//
//     _bullets.Begin();
//     for (const Bullet& bullet : bullets) _bullets.Add(*bulletPrefab, *field).SetAnchoredPosition(bullet.place);
//     _bullets.End();
#pragma once

#include "engine/objects/References.h"

#include <vector>

class GameObject;
class RectTransform;

class ScreenPieces {
public:
    void Begin() { _used = 0; }
    RectTransform& Add(const GameObject& original, GameObject& parent);
    void End();

private:
    std::vector<Ref<RectTransform>> _pieces;
    size_t _used = 0;
};
