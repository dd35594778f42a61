// Closes the story on every peer: which ending it was, credits that show what the crew did and who made the game, the
// run's time, and finally a way out.
#pragma once

#include "engine/objects/Routine.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"
#include "game/daycycle/GameEndController.h"
#include "game/menus/ending/EndStat.h"

class EndCredits;
class TimelapseCreditsPlayer;

class GameEndUI : public Component, public IEndScreen {
    COMPONENT(GameEndUI, Component);

public:
    Ref<GameObject> content;
    Ref<CanvasGroup> group, roll, menu;
    Ref<UiText> endingLabel, speedrunText;
    Ref<GameObject> cursor; // for the buttons at the end, unless another menu is open
    float rollSpeed = 60; // points per second
    std::vector<EndStat> stats;
    Ref<GameObject> statsParent, teamRowTemplate, playerRowTemplate;
    Ref<EndCredits> credits;
    Ref<TimelapseCreditsPlayer> timelapse; // the egg from the first day to the last
    Ref<CanvasGroup> timelapsePanel;
    Color cookedColor{1, 1, 1, 1}, escapedColor{0, 0, 0, 1};
    float cookedStartDelay = 8, escapedStartDelay = 3; // so that players first see what happens in the world
    float fadeDuration = 1, holdBeforeRoll = 1, delayBeforeMenu = 1;

    EndStatistics ServerCollectStats() const override;
    EndStatistics DebugFakeStats(std::vector<std::string> names) const override;
    void ReceiveStats(EndStatistics received) override;
    void Play(GameEnding ending) override; // only once
    bool IsPlaying() const override { return _playing; }

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void Update() override;

private:
    void CheckScene() const;
    Routine Sequence(GameEnding ending);
    Routine LastWords();
    Routine Fade(CanvasGroup& element);
    Routine Roll();
    bool HaveCreditsPassed() const; // the gap where the egg is shown
    void StartTimelapse();
    Routine PlayTimelapse();
    void BuildStatRows() const;
    void Tint(Color color) const;
    std::string SpeedrunLine() const;
    std::string RankLine() const;
    void BackToMenu();

    bool _playing = false, _timelapseStarted = false, _timelapseDone = false;
    std::optional<EndStatistics> _stats;
    enum class RankState { Waiting, Got, Failed };
    RankState _rankState = RankState::Waiting; // of the run's rank in the world
    int _rank = 0;
    bool _newBest = false;
};
