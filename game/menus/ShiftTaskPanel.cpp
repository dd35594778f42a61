#include "game/menus/ShiftTaskPanel.h"

#include "engine/objects/GameObject.h"
#include "game/daycycle/ShiftSummaryData.h"
#include "game/menus/RevealClock.h"
#include "game/menus/RollingFigure.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>

COMPONENT_CLASS(ShiftTaskPanel) {
    FIELDS(group, stamp, descriptionText, figureText, fill, tickSound, stampSound, fillDuration,
           stampHoldSeconds);
}

void ShiftTaskPanel::Hide() { group->alpha = stamp->alpha = 0; }

void ShiftTaskPanel::Show(const ShiftTaskResult& task, float share) {
    int target = std::max(1, task.target);
    int progress = RollingFigure::At(std::min(task.progress, target), share);
    fill->fillAmount = float(progress) / float(target);
    std::string whole = WorkOrderVerbs::Format(task.verb, target);
    figureText->text = RollingFigure::FixedWidth(WorkOrderVerbs::Format(task.verb, progress) + "/" + whole,
                                                 whole + "/" + whole);
}

Routine ShiftTaskPanel::Reveal(RevealClock& clock, std::vector<ShiftTaskResult> tasks) {
    for (size_t i = 0; i < tasks.size(); ++i) {
        const ShiftTaskResult& task = tasks[i];
        descriptionText->text =
            LocalizationManager::Get(task.descriptionKey, {WorkOrderVerbs::Format(task.verb, task.target)});
        stamp->alpha = 0;
        Show(task, 0);
        if (i == 0) co_await clock.Pop(*group);

        float reached = Clamp01(float(task.progress) / float(std::max(1, task.target)));
        RisingTicks ticks(tickSound);
        co_await clock.Play(fillDuration * Max(0.25f, reached), [&](float share) {
            Show(task, share);
            ticks.At(share * reached);
        });
        if (!task.completed) continue;
        SoundFX::Play(stampSound);
        co_await clock.Pop(*stamp);
        if (i + 1 < tasks.size()) co_await clock.Wait(stampHoldSeconds);
    }
}
