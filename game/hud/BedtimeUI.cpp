#include "game/hud/BedtimeUI.h"

#include "engine/ui/canvas/UiText.h"
#include "game/daycycle/BreakManager.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(BedtimeUI) { FIELDS(gasText); }

void BedtimeUI::Update() {
    float left = BreakManager::GasTriggered() ? 0 : BreakManager::SecondsUntilGas();
    if (left > 0) gasText->text = LocalizationManager::Get("Sleep_GasTimer", {CeilToInt(left)});
    Show(left > 0);
}
