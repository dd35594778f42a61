#include "game/menus/GameMenu.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/ui/controls/Dropdown.h"
#include "game/audio/WorldAudioDucker.h"
#include "game/day/Day.h"
#include "game/day/GamePause.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/GameEndController.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/hosting/SteamLobby.h"
#include "game/hud/HudCurtain.h"
#include "game/menus/ConsoleWindow.h"
#include "game/menus/DreamUI.h"
#include "game/menus/UIShatter.h"
#include "game/notices/LoadingScreen.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/save/SaveManager.h"
#include "game/save/SaveSlots.h"
#include "game/words/LocalizedText.h"

#include <algorithm>

COMPONENT_CLASS(GameMenu) {
    PRIVATE_FIELDS(cursor, inviteButton, playersButton, root, mainPanel, settingsPanel, controlsPanel,
                   keptNotes, playersPanel, blackout, pausedWorldVolume, pausedWorldMuffle,
                   blackoutOutSeconds);
    OPERATION(BackToGame);
    OPERATION(ShowMain);
    OPERATION(ShowSettings);
    OPERATION(ShowControls);
    OPERATION(ShowPlayers);
    OPERATION(InviteFriends);
    OPERATION(Unstuck);
    OPERATION(ExitToMenu);
    OPERATION(QuitGame);
}

static PeerLocal<Ref<GameMenu>> s_instance;

bool GameMenu::IsOpen() { return *s_instance && (*s_instance)->_isOpen; }

void GameMenu::Awake() {
    *s_instance = this;
    _input.emplace();
    _input->Menu.Enable();
    _root->gameObject.SetActive(false);
    _blackout->gameObject.SetActive(false);
}

void GameMenu::Update() {
    if (!WantsToggle()) return;
    if (_isOpen)
        BackToGame();
    else
        Open();
}

static bool HasOpenList() {
    return std::ranges::any_of(Selectable::All(), [](Selectable* control) {
        auto* list = dynamic_cast<Dropdown*>(control);
        return list && list->IsOpen();
    });
}

// What Escape does in the next frame, in which the station, list or console is left before anyone could look.
void GameMenu::LateUpdate() {
    constexpr double Moment = 0.3;
    const Player* player = Player::Local();
    bool sits = player && player->CurrentStation();
    _escapeIsTaken = ConsoleWindow::IsOpen() || (_isOpen && HasOpenList());
    _leavesSeat = !_isOpen && sits;
    if (sits)
        _satAt = Time::Unscaled();
    else if (Time::Unscaled() - _satAt > Moment)
        _seatLeftAt = Never; // who sits down now wants to
}

bool GameMenu::WantsToggle() {
    const InputAction& pause = _input->Menu.Pause;
    if (_quitting || !pause.WasPressed() || LoadingScreen::Current().IsVisible()) return false;
    if (!pause.ActiveControl()->device.layout.Is("Keyboard")) return true;
    if (_escapeIsTaken || !_leavesSeat) return !_escapeIsTaken;
    // A host may put somebody back into a seat at once, for ever. Whoever soon presses it again gets
    // the menu.
    constexpr double Soon = 5;
    return Time::Unscaled() - std::exchange(_seatLeftAt, Time::Unscaled()) < Soon;
}

void GameMenu::Open() {
    _isOpen = true;
    TakeScreen(true);
    const SteamLobby* lobby = SteamLobby::Instance();
    _inviteButton->SetActive(lobby && lobby->currentLobbyID != 0);
    _playersButton->SetActive(!MyNetworkManager::IsOfflineSession());
    for (const Ref<LocalizedText>& note : _keptNotes) note->SetKey(WhatIsKept());
    SnapTo(_mainPanel);
    Fade(*_root, true);
    if (!MyNetworkManager::IsOfflineSession()) return;
    GamePause::Pause();
    if (WorldAudioDucker* ducker = WorldAudioDucker::Instance())
        ducker->Duck(*this, _pausedWorldVolume, _pausedWorldMuffle, _fadeDuration);
}

const char* GameMenu::WhatIsKept() {
    const SaveManager* save = SaveManager::Instance();
    if (!NetworkServer::IsActive()) return "Menu_Kept_ByHost";
    if (!save || !SaveSlots::KeepsFiles() || save->CurrentDay() == 0) return "Menu_Kept_Nothing";
    return Day::IsDayActive() ? "Menu_Kept_LastNight" : "Menu_Kept_All";
}

void GameMenu::BackToGame() {
    _isOpen = false;
    GamePause::Resume();
    if (WorldAudioDucker* ducker = WorldAudioDucker::Instance()) ducker->Release(*this, _fadeDuration);
    Fade(*_root, false);
    TakeScreen(false);
}

void GameMenu::TakeScreen(bool take) {
    HudCurtain::Draw(HudCurtain::Menu, take);
    _cursor->SetActive(take);
    bool isOver = Day::IsGameOver(); // the last screen has the cursor
    bool freesCursor = take || isOver || DreamUI::HoldsCursor();
    Input::Current().cursorLock = freesCursor ? CursorLock::None : CursorLock::Locked;
    Input::Current().cursorVisible = freesCursor;

    Player* player = Player::Local();
    auto* input = player ? player->GameplayInput() : nullptr;
    if (!input) return;
    if (take || isOver)
        input->Disable();
    else
        input->Enable();
}

void GameMenu::OnDestroy() {
    if (WorldAudioDucker* ducker = WorldAudioDucker::Instance()) ducker->Release(*this, 0);
    GamePause::Resume();
}

// The buttons

void GameMenu::InviteFriends() {
    if (SteamLobby* lobby = SteamLobby::Instance()) lobby->OpenInviteDialog();
    _inviteButton->Get<UIShatter>()->Reassemble(); // for the next friend
}

void GameMenu::Unstuck() {
    if (Player* player = Player::Local()) player->Unstuck();
    BackToGame();
}

void GameMenu::ExitToMenu() {
    if (GameManager* manager = GameManager::Instance()) manager->BackToMenu();
}

void GameMenu::QuitGame() {
    if (std::exchange(_quitting, true)) return;
    GameObject& cover = _blackout->gameObject;
    cover.SetActive(true);
    StartTween(cover, 0.0f, 1.0f, _blackoutOutSeconds, [this](float alpha) { _blackout->alpha = alpha; },
               {.ease = Ease::InOutSine, .realTime = true});
    MyNetworkManager::Instance()->QuitGame(_blackoutOutSeconds);
}
