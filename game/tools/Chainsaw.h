// Cuts flesh, faster than any shovel.
#pragma once

#include "game/tools/PowerTool.h"

class Renderer;
struct TerrainType;

class Chainsaw : public PowerTool {
    COMPONENT(Chainsaw, PowerTool);

public:
    SwingToolKind StrikeKind() const override { return SwingToolKind::Shovel; }
    void GetShopDescription(std::vector<std::string>& lines) const override;
    void GetInfoAttributes(std::vector<ItemAttribute>& attributes) const override;
    void GetActionPrompts(std::vector<std::string>& prompts) const override;

protected:
    SwingOutcome DoWork(const RaycastHit& hit) override;
    SwingOutcome PredictWork(const RaycastHit& hit) const override;
    void AnimateMechanism(float spin, float strikePhase) override;

private:
    std::vector<std::shared_ptr<TerrainType>> breakableTypes; // empty: it cuts everything
    float digStrength = 0.7f, digRadius = 0.3f;
    Ref<Renderer> chainRenderer;
    float chainSpeed = 17; // links per second

    float _chainOffset = 0; // in links
};
