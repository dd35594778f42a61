// The screen that shows how angry the egg is, where it minds most, and who is standing there. While something happens,
// or is about to, its lamp flashes.
#pragma once

#include "engine/math/Gradient.h"
#include "engine/objects/Component.h"

class EggMeshGenerator;
class Graphic;
class Player;
class RectTransform;
class TerminalAlarm;
class UiImage;
class UiText;

class DangerApp : public Component {
    COMPONENT(DangerApp, Component);

protected:
    void Update() override;

private:
    std::string InspectCrew() const;
    std::string Inspect(const Player& player) const;
    void ShowThreat(bool flashes);
    std::string ThreatText(bool flashes) const;
    void ShowSteps();

    // Set by the template.
    float maxViewDistance = 25;
    Ref<UiText> inspectText, threatText;
    Ref<UiImage> threatFill;
    Gradient threatGradient{{{0, {0.25f, 0.85f, 0.4f}}, {1, {1, 0.25f, 0.2f}}}, {}};
    float warnFlashHz = 4;
    Ref<RectTransform> stepLinePrefab; // marks on the meter where the calming station calls
    Color stepLineAvailable, stepLineUsed{1, 1, 1, 0.25f};
    Ref<TerminalAlarm> hazardAlarm;

    Ref<EggMeshGenerator> _egg;
    std::vector<Ref<Graphic>> _steps;
};
