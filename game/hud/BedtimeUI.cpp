/*
 * Shows the seconds left until the gas, with the number of sleepers below if there are at least
 * two players, and hides the panel once no time is left.
 */
#include "game/hud/BedtimeUI.h"

#include "engine/ui/canvas/UiText.h"
#include "game/daycycle/BreakManager.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>

COMPONENT_CLASS(BedtimeUI) { FIELDS(text); }

std::string BedtimeUI::Sleepers() {
    std::vector<Player*> crew = GameManager::GetAllPlayerCharacters();
    if (crew.size() < 2) return "";
    return LocalizationManager::Get(
        "Sleep_WaitingForPlayers",
        {int(std::ranges::count_if(crew, &Player::IsSleepingInBed)), int(crew.size())});
}

void BedtimeUI::Update() {
    float left = BreakManager::GasTriggered() ? 0 : BreakManager::SecondsUntilGas();
    if (left > 0) {
        std::string sleepers = Sleepers();
        // Rounded up, so 12.3 seconds show as 13 and the text never says 0 while time is left.
        text->text = LocalizationManager::Get("Sleep_GasTimer", {CeilToInt(left)}) +
                     (sleepers.empty() ? "" : "\n" + sleepers);
    }
    Show(left > 0);
}
