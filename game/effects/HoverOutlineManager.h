// Which things this peer's player sees outlined, and in which style: content/Settings/HoverOutline.json lists
// those, counted from 0.
#pragma once

#include <vector>

class HoverOutlineTarget;
class Renderer;

namespace HoverOutlineManager {
constexpr int DefaultGroup = 0;

void Show(HoverOutlineTarget* target, int group = DefaultGroup); // one that is shown changes its group
void Hide(HoverOutlineTarget* target);
bool HasAny();
bool HasAnyInGroup(int group);
void CollectRenderers(int group, std::vector<Renderer*>& output); // those that can be seen now
}
