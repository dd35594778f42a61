// Which things this peer's player sees outlined, and in which style. The styles are in
// content/Settings/HoverOutline.json, counted from 0.
#pragma once

#include <vector>

class HoverOutlineTarget;
class Renderer;

namespace HoverOutlineManager {
constexpr int DefaultGroup = 0;

void Show(HoverOutlineTarget* target, int group = DefaultGroup); // again to change its group
void Hide(HoverOutlineTarget* target);
bool HasAny();
bool HasAnyInGroup(int group);
void CollectRenderers(int group, std::vector<Renderer*>& output); // only those that can be seen now
}
