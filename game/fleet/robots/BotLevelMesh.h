// Shows what a robot has learnt on its body.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <vector>

class BotLevel;
class Mesh;
class MeshRenderer;

class BotLevelMesh : public Component {
    COMPONENT(BotLevelMesh, Component);

protected:
    void OnEnable() override;
    void OnDisable() override;

private:
    void Apply();

    Ref<MeshRenderer> targetRenderer;
    std::vector<std::shared_ptr<Mesh>> meshesByLevel; // from level 1 on

    Ref<BotLevel> _level;
};
