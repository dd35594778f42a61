// The night's results, shown step by step in front of the sleep screen: what the crew earned, each player, how the
// day went, what it unlocked, the work orders, and what good dreams were worth. Then everybody confirms.
#pragma once

#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/audio/SoundFX.h"
#include "game/daycycle/ShiftSummaryData.h"
#include "game/menus/RevealClock.h"

class ContinueGate;
class ShiftOverviewGraph;
class ShiftPlayerRow;
class ShiftTaskPanel;
class TimelapseSlideshow;

class ShiftCompleteUI : public Component {
    COMPONENT(ShiftCompleteUI, Component);

public:
    Ref<CanvasGroup> content, graphGroup, bonusGroup;
    Ref<UiText> dayText, earnedText, bonusText;
    Ref<GameObject> rowTemplate, rowContainer;
    Ref<ShiftOverviewGraph> graph;
    Ref<TimelapseSlideshow> timelapse; // the egg at the time that the graph has reached; can be null
    Ref<GameObject> hourTemplate, hourContainer;
    Ref<GameObject> unlockTemplate, unlockContainer;
    std::shared_ptr<Sprite> catalogIcon, areaIcon; // for what was unlocked
    Ref<ShiftTaskPanel> tasks;
    Ref<ContinueGate> gate;
    std::vector<Color> playerColors;
    float fastForwardSpeed = 4;
    Sound arriveSound, tickSound, graphLoop, unlockSound, bonusSound, departSound;

protected:
    void Awake() override;
    void Update() override;
    void OnDisable() override { _graphSound.Stop(); }

private:
    void Show(const ShiftSummaryData& summary);
    void Hide();
    Routine Leave();
    void Prepare();
    void BuildRows();
    void BuildHours();
    void BuildUnlocks();
    void PrepareTimelapse();

    Routine Reveal(float screenSeconds);
    Routine CountEarnings();
    void ShowEarned(int cents);
    int DreamBonus() const; // the whole crew's
    Routine RevealRows();
    Routine DrawGraph();
    void SetDrawProgress(float progress);
    Routine RevealBonus();

    bool _shown = false;
    ShiftSummaryData _summary;
    RevealClock _clock;
    std::vector<Ref<ShiftPlayerRow>> _rows;
    std::vector<Ref<CanvasGroup>> _unlocks;
    std::vector<Ref<GameObject>> _made; // for this summary
    RoutineHandle _reveal;
    SoundHandle _graphSound;
};
