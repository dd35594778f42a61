// Where a player hosts a game: the three saved worlds, and how to play them.
#pragma once

#include "engine/ui/controls/Toggle.h"
#include "game/settings/Settings.h"

class SaveSlotUI;

class HostPanelController : public Component {
    COMPONENT(HostPanelController, Component);

public:
    void PlaySlot(int slot);
    void DeleteSlot(int slot);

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
    Ref<SaveSlotUI> _slotTemplate; // the rows stand beside it
    Ref<Toggle> _inviteOnlyToggle, _publicToggle, _offlineModeToggle, _chillModeToggle, _holidayThemeToggle;
    Ref<GameObject> _holidayThemeRow;

    std::vector<Ref<SaveSlotUI>> _slots;
    std::vector<std::pair<Ref<Toggle>, int Settings::*>> _options;
    bool _starts = false; // a game
};
