// The templates that a server may spawn: all in the content folder's "Prefabs" whose object has a loose
// NetworkIdentity. A template's asset id comes from its path, so it is the same in every build. One that was
// moved keeps its old one by saying `"assetId": "Prefabs/Its/Old/Path"`.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

class GameObject;

namespace NetworkTemplates {
uint32_t IdOf(std::string_view path);      // of the template there
uint32_t IdOf(const GameObject& original); // 0 for what is no loaded template
GameObject* Find(uint32_t assetId);        // none if there is none
std::vector<GameObject*> All();            // by path
}
