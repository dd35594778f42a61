#include "game/hud/ShiftBoard.h"

#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(ShiftBoard) { FIELDS(phase, time, order, workRevealMinute); }

void ShiftBoard::Update() {
    const DayClock* clock = BreakManager::Clock();
    if (!clock) return;
    int minute = FloorToInt(clock->InGameMinutes());
    if (std::exchange(_shownMinute, minute) != minute) time->SetTimeHHMM(minute / 60 % 24, minute % 60);
    if (std::string_view word = PhaseWord(minute); std::exchange(_shownWord, word) != word)
        word.empty() ? phase->ShowBlank() : phase->ShowWord(word);
    if (std::string text = Order(); std::exchange(_shownOrder, text) != text)
        order->TransitionText(text, 0.3f, 0.01f);
}

// The same in every language, as on real boards. Empty if there is nothing to show.
std::string_view ShiftBoard::PhaseWord(int minute) const {
    switch (BreakManager::Phase()) {
    case BreakManager::State::Work: return minute >= workRevealMinute ? "WORK:" : "";
    case BreakManager::State::Break:
    case BreakManager::State::WaitingForExit: return "BREAK";
    case BreakManager::State::Sleep: return "SLEEP";
    case BreakManager::State::WaitingForStart: break;
    }
    return "";
}

std::string ShiftBoard::Order() {
    const DailyTaskManager* tasks = DailyTaskManager::Instance();
    const WorkOrderStep* step = tasks ? tasks->CurrentStep() : nullptr;
    if (!step || !BreakManager::IsWorkHudShown()) return "";
    int target = tasks->StepTarget();
    // One letter for each of the board's cells.
    return "<mspace=0.149>" + LocalizationManager::Get(step->descriptionKey, {step->FormatValue(target)}) +
           " " + step->FormatValue(tasks->Progress()) + "/" + step->FormatValue(target);
}
