// Where a player hosts a game: the three saved worlds, and how to play them.
#pragma once

#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Toggle.h"
#include "game/settings/Settings.h"

class SaveSlotUI;

class HostPanelController : public Component {
    COMPONENT(HostPanelController, Component);

public:
    void PlaySlot(int slot);
    void AskToScrap(int slot);
    void Scrap(); // the world that the player was asked about

protected:
    void Awake() override;
    void OnEnable() override;
    void Update() override;

private:
    void Refresh();
    void Connect(const Ref<Toggle>& toggle, int Settings::*option);
    void Choose(int Settings::*option, bool on);
    static void StartHost();

    // Set in the scene.
    Ref<SaveSlotUI> _slotTemplate; // the rows are its siblings
    Ref<Toggle> _inviteOnlyToggle, _publicToggle, _offlineModeToggle, _chillModeToggle, _holidayThemeToggle;
    Ref<UiText> _scrapTitle, _scrapContents; // of the question

    std::vector<Ref<SaveSlotUI>> _slots;
    std::vector<std::pair<Ref<Toggle>, int Settings::*>> _options;
    int _scrapped = 0;    // the slot in question
    bool _starts = false; // whether a game is starting
};
