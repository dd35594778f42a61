// The screen that tells how much the egg has had enough, and who stands where on it.
#pragma once

#include "engine/math/Gradient.h"
#include "engine/objects/Component.h"

class EggMeshGenerator;
class Player;
class TerminalAlarm;
class UiImage;
class UiText;

class DangerApp : public Component {
    COMPONENT(DangerApp, Component);

protected:
    void Start() override;
    void Update() override;

private:
    std::string InspectCrew() const;
    void ShowThreat();

    // Set by the template.
    float maxViewDistance = 25;
    Ref<UiText> inspectText, threatText;
    Ref<UiImage> threatFill;
    Gradient threatGradient{{{0, {0.25f, 0.85f, 0.4f}}, {1, {1, 0.25f, 0.2f}}}, {}};
    Ref<TerminalAlarm> hazardAlarm;

    Ref<EggMeshGenerator> _egg;
};
