// Whether this peer's player might see a screen: work on a screen that nobody sees can wait.
#pragma once

class RectTransform;

bool IsScreenInView(const RectTransform& screen, float maxDistance);
