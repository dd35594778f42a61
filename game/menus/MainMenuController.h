// The first screen. It starts black, and appears once the frame rate is steady.
#pragma once

#include "engine/objects/Routine.h"
#include "game/menus/PanelMenu.h"

class MainMenuController : public PanelMenu {
    COMPONENT(MainMenuController, PanelMenu);

public:
    static bool HasRevealed(); // since its scene was last loaded

    void ShowMain() { Show(_mainPanel); }
    void ShowHost() { Show(_hostPanel); }
    void ShowScrap() { Show(_scrapPanel); }
    void ShowJoin() { Show(_joinPanel); }
    void ShowSettings() { Show(_settingsPanel); }
    void ShowControls() { Show(_controlsPanel); }
    void ShowLeaderboards() { Show(_leaderboardsPanel); }
    void OpenSteamReview();
    void Quit();

protected:
    void Awake() override;
    void Start() override;
    void Update() override;
    std::vector<CanvasGroup*> AllPanels() const override {
        return {&*_mainPanel,     &*_hostPanel,     &*_scrapPanel,       &*_joinPanel,
                &*_settingsPanel, &*_controlsPanel, &*_leaderboardsPanel};
    }
    void OnPanelShown(CanvasGroup& target, bool instant) override;

private:
    Routine Reveal();
    Routine DarkenAndQuit();
    void FadeBlackout(float alpha, float seconds);

    // Set in the scene.
    Ref<CanvasGroup> _mainPanel, _hostPanel, _joinPanel, _settingsPanel, _controlsPanel, _leaderboardsPanel;
    Ref<CanvasGroup> _scrapPanel; // asks before a saved world is deleted
    Ref<CanvasGroup> _logo;       // hidden behind the large panels, which need its room
    Ref<CanvasGroup> _blackout;
    Ref<GameObject> _waitingEgg; // shown on the blackout until the menu appears
    Ref<GameObject> _reviewButton;
    std::string _reviewUrl; // where players review the game; if empty, there is no button
    float _steadyFrameSeconds = 0.05f, _steadyForSeconds = 0.5f, _maxBlackoutHoldSeconds = 8;
    float _blackoutInSeconds = 1, _blackoutOutSeconds = 1;

    bool _logoShown = true, _quitting = false;
};
