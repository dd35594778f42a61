#include "engine/render/SceneFog.h"

#include "engine/render/RenderWorld.h"

COMPONENT_CLASS(SceneFog) { FIELDS(density, unevenness, patchSize, distance, color); }

void SceneFog::OnEnable() { RenderWorld::Current().fogs.push_back(this); }
void SceneFog::OnDisable() { std::erase(RenderWorld::Current().fogs, this); }

const SceneFog* SceneFog::Current() {
    auto& fogs = RenderWorld::Current().fogs;
    return fogs.empty() ? nullptr : fogs[0];
}
