// The menu that Escape opens over the running game. If nobody else can join the game, it pauses.
#pragma once

#include "engine/objects/Singleton.h"
#include "game/menus/PanelMenu.h"

class LocalizedText;

class GameMenu : public PanelMenu, public Singleton<GameMenu> {
    COMPONENT(GameMenu, PanelMenu);

public:
    static bool IsOpen();

    void Open();
    void BackToGame();
    void ShowMain() { Show(_mainPanel); }
    void ShowSettings() { Show(_settingsPanel); }
    void ShowControls() { Show(_controlsPanel); }
    void ShowPlayers() { Show(_playersPanel); }
    void InviteFriends();
    void Unstuck();
    void ExitToMenu();
    void QuitGame();

protected:
    void Awake() override;
    void Update() override;
    void LateUpdate() override;
    void OnDestroy() override;
    std::vector<CanvasGroup*> AllPanels() const override {
        return {&*_mainPanel, &*_settingsPanel, &*_controlsPanel, &*_playersPanel};
    }

private:
    bool GetsUpFirst();              // Escape makes a seated player stand up
    void TakeScreen(bool take);      // and the input
    void TellWhatIsKept();
    const char* WhatIsKept() const;  // of the world if its player leaves now, as a text's key
    bool AgreesToClose();            // the window

    // Set in content.
    Ref<GameObject> _cursor, _inviteButton, _unstuckButton, _playersButton, _closeNote;
    std::vector<Ref<LocalizedText>> _keptNotes;
    Ref<CanvasGroup> _root, _mainPanel, _settingsPanel, _controlsPanel, _playersPanel, _blackout;
    float _pausedWorldVolume = 0.4f, _pausedWorldMuffle = 0.5f;
    float _blackoutOutSeconds = 1;

    bool _isOpen = false, _quitting = false;
    std::string_view _kept; // what the menu says about it
    int _lastPaidOn = -1;   // the day on which anybody's balance has changed
    bool _sat = false;      // in the last frame
    static constexpr double Never = -1e9;
    double _seatLeftAt = Never; // real time, when left with Escape
    double _satAt = Never;      // the last time
};
