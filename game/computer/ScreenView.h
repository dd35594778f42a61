// Whether this peer's player may see a screen: work on what nobody sees can wait.
#pragma once

class RectTransform;

bool IsScreenInView(const RectTransform& screen, float maxDistance);
