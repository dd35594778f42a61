// Splits shell, pulls off loose shell, and digs into everything else.
#pragma once

#include "game/tools/PowerTool.h"

struct TerrainType;

class Jackhammer : public PowerTool {
    COMPONENT(Jackhammer, PowerTool);

public:
    SwingToolKind StrikeKind() const override { return SwingToolKind::Pickaxe; }
    bool StrikesAs(SwingToolKind kind) const override { // it peels too
        return kind == SwingToolKind::Peel || Super::StrikesAs(kind);
    }
    void GetShopDescription(std::vector<std::string>& lines) const override;
    void GetInfoAttributes(std::vector<ItemAttribute>& attributes) const override;
    void GetActionPrompts(std::vector<std::string>& prompts) const override;

protected:
    void Awake() override;
    SwingOutcome DoWork(const RaycastHit& hit) override;
    SwingOutcome PredictWork(const RaycastHit& hit) const override;
    void AnimateMechanism(float spin, float strikePhase) override;

private:
    bool TryPeel(const RaycastHit& hit);

    float hitThreshold = 1, peelStrength = 1;
    std::vector<std::shared_ptr<TerrainType>> breakableTypes; // empty: it can't dig
    float digStrength = 0.5f, digRadius = 0.25f;
    Ref<GameObject> tip; // the bit, which moves along z
    float tipTravel = 0.04f;

    Vector3 _tipRest;
};
