// Inserts and tightens scaffold bolts; its other swing loosens them, or removes a piece that nobody has bolted yet.
// It also knocks out the nails of boarded-up doors. Bolts near the line of sight don't need an exact aim, and neither
// do those of the piece that is struck; one blow works on all bolts that are close together.
#pragma once

#include "game/tools/SwingItem.h"

class DoorNail;
class ScaffoldBoltVisual;
class ScaffoldVisual;

class Hammer : public SwingItem {
    COMPONENT(Hammer, SwingItem);

public:
    int HitsPerBolt() const;

    HoverOutlineTarget* GetActionPreview() const override;
    void GetActionPrompts(std::vector<std::string>& prompts) const override;
    void GetShopDescription(std::vector<std::string>& lines) const override;

protected:
    SwingToolKind StrikeKind(bool) const override { return SwingToolKind::Hammer; }
    bool TryGetHitWithin(float range, RaycastHit& hit) const override;
    bool WouldAffect(const RaycastHit& hit) const override;
    Tips::Tip WhyMissed() const override;
    SwingOutcome OnSwingHit(const RaycastHit& hit) override;
    SwingOutcome OnAltSwingHit(const RaycastHit& hit) override;

private:
    bool IsWorkable(const ScaffoldBoltVisual& bolt) const; // by this swing
    bool TryGetAssistedBoltHit(float range, const ScaffoldVisual* piece, RaycastHit& hit) const;
    bool TryStrikeBolt(Vector3 eye, const ScaffoldBoltVisual& bolt, RaycastHit& hit) const;
    bool WorkBolt(const ScaffoldBoltVisual& bolt) const;
    int SplashBolts(const ScaffoldBoltVisual& struck) const;
    SwingOutcome HitNail(const DoorNail& nail);

    // Set in content
    float tightenAmount = 0.25f;                               // how much one blow tightens a bolt
    float boltAimAssistRadius = 0.5f, boltSplashRadius = 0.5f; // metres; 0: off
};
