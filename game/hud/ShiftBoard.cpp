#include "game/hud/ShiftBoard.h"

#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(ShiftBoard) { FIELDS(phaseText, timeText, orderText, workRevealMinute); }

void ShiftBoard::Update() {
    const DayClock* clock = BreakManager::Clock();
    int minute = clock ? FloorToInt(clock->InGameMinutes()) : 0;
    if (!clock || std::exchange(_shownMinute, minute) == minute) return;
    std::string phase = PhaseKey(minute);
    phaseText->ShowWord(phase.empty() ? "" : LocalizationManager::Get(phase));
    timeText->ShowWord(DayClock::FormatTime(float(minute)));
    orderText->ShowWord(Order());
}

std::string ShiftBoard::PhaseKey(int minute) const {
    switch (BreakManager::Phase()) {
    case BreakManager::State::Work: return minute >= workRevealMinute ? "Board_Work" : "";
    case BreakManager::State::Break:
    case BreakManager::State::WaitingForExit: return "Board_Break";
    case BreakManager::State::Sleep: return "Board_Sleep";
    case BreakManager::State::WaitingForStart: break;
    }
    return "";
}

std::string ShiftBoard::Order() {
    const DailyTaskManager* tasks = DailyTaskManager::Instance();
    const WorkOrderStep* step = tasks ? tasks->CurrentStep() : nullptr;
    if (!step || !BreakManager::IsWorkHudShown()) return "";
    int target = tasks->StepTarget();
    return LocalizationManager::Get(step->descriptionKey, {step->FormatValue(target)}) + " " +
           step->FormatValue(tasks->Progress()) + "/" + step->FormatValue(target);
}
