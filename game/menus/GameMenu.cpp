#include "game/menus/GameMenu.h"

#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/window/Window.h"
#include "game/audio/WorldAudioDucker.h"
#include "game/day/Day.h"
#include "game/day/GamePause.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/GameEndController.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/economy/FinanceManager.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/hosting/SteamLobby.h"
#include "game/hud/HudCurtain.h"
#include "game/menus/UIShatter.h"
#include "game/notices/LoadingScreen.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerKeys.h"
#include "game/save/SaveManager.h"
#include "game/save/SaveSlots.h"
#include "game/words/LocalizedText.h"

COMPONENT_CLASS(GameMenu) {
    PRIVATE_FIELDS(cursor, inviteButton, unstuckButton, playersButton, closeNote, root, mainPanel,
                   settingsPanel, controlsPanel, keptNotes, playersPanel, blackout, pausedWorldVolume,
                   pausedWorldMuffle, blackoutOutSeconds);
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

bool GameMenu::IsOpen() { return *s_instance && (*s_instance)->_isOpen; }

void GameMenu::Awake() {
    Super::Awake();
    *s_instance = this;
    _root->gameObject.SetActive(false);
    _blackout->gameObject.SetActive(false);
    Window::CloseAsked().Add(this, [this](bool& closes) { closes = closes && AgreesToClose(); });
    FinanceManager::ServerOnTransaction().Add(
        this, [this](uint64_t, int, const std::string&) { _lastPaidOn = SaveManager::Today(); });
}

void GameMenu::Update() {
    const InputControl* pressed = _quitting ? nullptr : PressedPause();
    if (!pressed) return;
    bool isEscape = pressed->key == Key::Escape;
    if (_isOpen) {
        if (!isEscape || !GoBack()) BackToGame();
    } else if (!isEscape || !GetsUpFirst()) {
        Open();
    }
}

void GameMenu::LateUpdate() {
    Super::LateUpdate();
    if (_isOpen && NetworkClient::IsActive()) TellWhatIsKept(); // with others, the game goes on
    constexpr double Moment = 0.3;
    const Player* player = Player::Local();
    _sat = player && player->CurrentStation();
    if (_sat)
        _satAt = Time::Unscaled();
    else if (Time::Unscaled() - _satAt > Moment)
        _seatLeftAt = Never; // a player who sits down now means to
}

// A host could keep putting a player back into a seat. Pressing Escape again soon opens the menu instead.
bool GameMenu::GetsUpFirst() {
    constexpr double Soon = 5;
    return _sat && !Day::IsGameOver() &&
           Time::Unscaled() - std::exchange(_seatLeftAt, Time::Unscaled()) >= Soon;
}

void GameMenu::Open() {
    _isOpen = true;
    TakeScreen(true);
    const SteamLobby* lobby = SteamLobby::Instance();
    _inviteButton->SetActive(lobby && lobby->currentLobbyID != 0);
    _unstuckButton->SetActive(!Day::IsGameOver());
    _playersButton->SetActive(!MyNetworkManager::IsOfflineSession());
    _closeNote->SetActive(false);
    TellWhatIsKept();
    SnapTo(_mainPanel);
    Fade(*_root, true);
    if (!MyNetworkManager::IsOfflineSession()) return;
    GamePause::Pause();
    if (WorldAudioDucker* ducker = WorldAudioDucker::Instance())
        ducker->Duck(*this, _pausedWorldVolume, _pausedWorldMuffle, _fadeDuration);
}

void GameMenu::TellWhatIsKept() {
    std::string_view kept = WhatIsKept();
    if (std::exchange(_kept, kept) == kept) return;
    for (const Ref<LocalizedText>& note : _keptNotes) note->SetKey(std::string(kept));
}

const char* GameMenu::WhatIsKept() const {
    const SaveManager* save = SaveManager::Instance();
    if (!NetworkServer::IsActive()) return "Menu_Kept_ByHost";
    if (!save || !SaveSlots::KeepsFiles() || save->CurrentDay() == 0) return "Menu_Kept_Nothing";
    if (!save->HasSaved() && !save->IsSaving()) return "Menu_Kept_Failed";
    if (Day::IsGameOver()) return "Menu_Kept_Ending";
    const ShiftSummaryManager* results = ShiftSummaryManager::Instance();
    bool isAtWork = Day::IsDayActive() && !(results && results->IsPresented());
    bool hasPaid = _lastPaidOn == save->CurrentDay(); // for a coat, before the shift
    return isAtWork || hasPaid || save->IsSaving() ? "Menu_Kept_LastNight" : "Menu_Kept_All";
}

// The first click on the window's close button only opens the menu, which says what would be lost.
bool GameMenu::AgreesToClose() {
    bool isKept = std::string_view(WhatIsKept()) == "Menu_Kept_All";
    bool harmsNobody = Day::IsGameOver() || (isKept && GameManager::PlayerCount() <= 1);
    if (harmsNobody || _closeNote->IsActive() || _quitting || LoadingScreen::Current().IsVisible())
        return true;
    if (!_isOpen) Open();
    ShowMain();
    _closeNote->SetActive(true);
    return false;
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
    PlayerKeys::Hold(PlayerKeys::Menu, take);
    PlayerKeys::HoldCursor(PlayerKeys::Menu, take);
}

void GameMenu::OnDestroy() {
    if (WorldAudioDucker* ducker = WorldAudioDucker::Instance()) ducker->Release(*this, 0);
    GamePause::Resume();
    PlayerKeys::Hold(PlayerKeys::Menu, false);
    PlayerKeys::HoldCursor(PlayerKeys::Menu, false);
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
