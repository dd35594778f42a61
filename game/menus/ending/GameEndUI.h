// What closes the story on every peer: which ending it was, a roll with what the crew has done and who made the
// game, the run's time, and at last a way out.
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
    float rollSpeed = 60; // points in a second
    std::vector<EndStat> stats;
    Ref<GameObject> statsParent, teamRowTemplate, playerRowTemplate;
    Ref<EndCredits> credits;
    Ref<TimelapseCreditsPlayer> timelapse; // the egg from the first day to the last
    Ref<CanvasGroup> timelapsePanel;
    Color cookedColor{1, 1, 1, 1}, escapedColor{0, 0, 0, 1};
    float cookedStartDelay = 8, escapedStartDelay = 3; // what happens in the world is seen first
    float fadeDuration = 1, holdBeforeRoll = 1, delayBeforeMenu = 1;

    EndStatistics ServerCollectStats() const override;
    EndStatistics DebugFakeStats(std::vector<std::string> names) const override;
    void ReceiveStats(EndStatistics received) override;
    void Play(GameEnding ending) override; // once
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
    bool HaveCreditsPassed() const; // the place where the egg is shown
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
    RankState _rankState = RankState::Waiting; // of the run's place in the world
    int _rank = 0;
    bool _newBest = false;
};
