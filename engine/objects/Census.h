// All objects of this peer, with what is inactive and what outlives scenes; templates are none. For finding out what
// piles up.
#pragma once

#include <vector>

class GameObject;

std::vector<GameObject*> AllObjects();
