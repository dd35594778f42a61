#include "game/menus/HostPanelController.h"

#include "engine/objects/GameObject.h"
#include "game/hosting/LanDiscovery.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/hosting/SteamLobby.h"
#include "game/menus/MainMenuController.h"
#include "game/menus/SaveSlotUI.h"
#include "game/menus/UIShatter.h"
#include "game/notices/LoadingScreen.h"
#include "game/services/SteamManager.h"
#include "game/session/GameMode.h"
#include "game/session/Season.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(HostPanelController) {
    PRIVATE_FIELDS(slotTemplate, inviteOnlyToggle, publicToggle, offlineModeToggle, chillModeToggle,
                   holidayThemeToggle, scrapTitle, scrapContents);
    OPERATION(Scrap);
}

void HostPanelController::Awake() {
    Connect(_inviteOnlyToggle, &Settings::inviteOnlyLobby);
    Connect(_publicToggle, &Settings::publicLobby);
    Connect(_offlineModeToggle, &Settings::offlineMode);
    Connect(_chillModeToggle, &Settings::chillMode);
    Connect(_holidayThemeToggle, &Settings::holidayTheme);
    _slotTemplate->gameObject.SetActive(false);
    for (int i = 0; i < SaveSlots::SlotCount; ++i) {
        _slots.push_back(Instantiate(*_slotTemplate, _slotTemplate->transform.Parent()));
        _slots.back()->gameObject.SetActive(true);
    }
}

void HostPanelController::Connect(const Ref<Toggle>& toggle, int Settings::*option) {
    _options.emplace_back(toggle, option);
    toggle->changed.Add(this, [this, option](bool on) { Choose(option, on); });
}

// A public game can't be invite-only or offline.
void HostPanelController::Choose(int Settings::*option, bool on) {
    Settings& settings = SettingsManager::Instance()->GetSettings();
    settings.*option = on;
    if (on && option == &Settings::publicLobby) settings.inviteOnlyLobby = settings.offlineMode = 0;
    if (on && (option == &Settings::inviteOnlyLobby || option == &Settings::offlineMode))
        settings.publicLobby = 0;
    SettingsManager::Instance()->PersistSettings();
    Refresh();
}

void HostPanelController::OnEnable() {
    Refresh();
    _holidayThemeToggle->gameObject.SetActive(Season::OnCalendar(Season::Date::Today()) != Holiday::None);
}

// Back from a failed start: the buttons that it broke are needed again.
void HostPanelController::Update() {
    bool starts = LoadingScreen::Current().IsVisible();
    if (!std::exchange(_starts, starts) || starts) return;
    for (UIShatter* button : gameObject.GetAllInChildren<UIShatter>()) button->Reassemble();
}

void HostPanelController::Refresh() {
    for (const auto& [toggle, option] : _options)
        toggle->SetOnSilently(SettingsManager::Current()->*option == 1);
    for (int i = 0; i < SaveSlots::SlotCount; ++i)
        _slots[size_t(i)]->Bind(
            i, SaveSlots::SlotExists(i), SaveSlots::ReadMeta(i), [this](int slot) { PlaySlot(slot); },
            [this](int slot) { AskToScrap(slot); });
}

void HostPanelController::AskToScrap(int slot) {
    _scrapped = slot;
    _scrapTitle->text = LocalizationManager::Get("Slot_Scrap", {slot + 1});
    _scrapContents->text = LocalizationManager::Get("Slot_Scrap_Loses", {_slots[size_t(slot)]->Contents()});
    gameObject.GetInParents<MainMenuController>()->ShowScrap();
}

void HostPanelController::Scrap() {
    if (!SaveSlots::Current().DeleteSlot(_scrapped)) LoadingScreen::Current().ShowError("Error_SlotInUse");
    Refresh();
}

void HostPanelController::PlaySlot(int slot) {
    GameMode::Set(GameModeKind::Story);
    std::string problem = SaveSlots::Current().Choose(slot);
    problem.empty() ? StartHost() : LoadingScreen::Current().ShowError(problem);
}

void HostPanelController::StartHost() {
    MyNetworkManager& manager = *MyNetworkManager::Instance();
    if (SettingsManager::Current()->offlineMode == 1) return SteamLobby::Instance()->HostOffline();
    if (SteamManager::Initialized()) return manager.Host();
    LoadingScreen::Current().Show("Loading_World");
    manager.gameObject.Get<LANDiscovery>()->HostLAN();
}
