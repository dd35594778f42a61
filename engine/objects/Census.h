// All of this peer's objects, including inactive ones and those that outlive scenes, but not templates. For
// finding out what piles up.
#pragma once

#include <vector>

class GameObject;

std::vector<GameObject*> AllObjects();
