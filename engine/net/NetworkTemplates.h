// The templates that a server can spawn: all those in the content folder's "Prefabs" whose object has a loose
// NetworkIdentity. A template's asset id is made from its path, so it is the same in every build. A template
// that was moved can keep its old id with `"assetId": "Prefabs/Its/Old/Path"`.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

class GameObject;

namespace NetworkTemplates {
uint32_t IdOf(std::string_view path);      // of the template at that path
uint32_t IdOf(const GameObject& original); // 0 if it isn't a loaded template
GameObject* Find(uint32_t assetId);        // null if there is none
std::vector<GameObject*> All();            // by path
}
