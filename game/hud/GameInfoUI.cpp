#include "game/hud/GameInfoUI.h"

#include "engine/objects/Time.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/save/SaveManager.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(GameInfoUI) { FIELDS(canvasGroup, dayText, timeText, fadeDuration); }

void GameInfoUI::LateUpdate() {
    bool isShown = BreakManager::Instance() && BreakManager::IsDayActive();
    canvasGroup->alpha = MoveTowards(canvasGroup->alpha, isShown ? 1.0f : 0.0f, Time::Delta() / fadeDuration);
    const ShiftSummaryManager* shifts = ShiftSummaryManager::Instance();
    int day = shifts ? shifts->HudDay() : 0; // the server's, once it is known
    dayText->text = LocalizationManager::Get("GameInfo_Day", {day >= 1 ? day : SaveManager::Today() + 1});
    const DayClock* clock = BreakManager::Clock();
    timeText->text = DayClock::FormatTime(clock ? clock->InGameMinutes() : 0);
}
