#include "game/computer/ComputerStation.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/computer/ComputerSystem.h"
#include "game/facility/BadgeReader.h"
#include "game/input/ActiveInput.h"
#include "game/input/ControlGlyphs.h"
#include "game/player/Player.h"
#include "game/words/LocalizedText.h"

#include <algorithm>

COMPONENT_CLASS(ComputerStation) {
    FIELDS(keyboardOnly, mouseObject, mouseHandTarget, mouseAreaCenter, mouseAreaSize, keyboardPoint,
           rightKeyboardPoint, keyboardAreaCenter, keyboardAreaSize, keyboardHandLift, keystrokeDuration,
           computerSystem, screenRect, cursorRect, appContainer, badgeReader, loginPanel, loginCard,
           loginText, loginName, nameKey, shopDispenser, refillMachine, keyboardClickSound, mouseClickSound,
           loginSound, logoutSound);
    COMMAND(CmdSyncCursor, AnyClient);
    COMMAND(CmdTriggerKeystroke, AnyClient);
    RPC(RpcKeystroke);
}

void ComputerStation::Awake() {
    Super::Awake();
    for (ComputerApp* app : gameObject.GetAllInChildren<ComputerApp>()) apps.emplace_back(app);
    if (cursorRect) cursorRect->gameObject.SetActive(!keyboardOnly);
    if (loginText) _loginTextDefaultKey = loginText->Id();
    if (loginName) loginName->SetKey(nameKey);
    badgeInserted = badgeReader && badgeReader->HasBadge();
    UpdateLoginPanel();
}

// Apps

ComputerApp* ComputerStation::SpawnApp(const ComputerApp* original, int difficulty,
                                       ComputerApp::Callback onComplete, ComputerApp::Callback onCancel) {
    SERVER_ONLY(nullptr);
    if (!original) return nullptr;
    ComputerApp& app = Instantiate(*original);
    app.PrepareForSpawn(*this, difficulty, std::move(onComplete), std::move(onCancel));
    NetworkServer::Spawn(app.gameObject);
    return &app;
}

void ComputerStation::OpenApp(ComputerApp* app, int difficulty, ComputerApp::Callback onComplete,
                              ComputerApp::Callback onCancel) {
    SERVER_ONLY();
    if (app) app->Open(difficulty, std::move(onComplete), std::move(onCancel));
}

void ComputerStation::CloseApp(ComputerApp* app) {
    SERVER_ONLY();
    if (app) app->BeginClose();
}

std::vector<ComputerApp*> ComputerStation::AllApps() const {
    std::vector<ComputerApp*> all;
    for (const auto* list : {&apps, &activeApps})
        for (const Ref<ComputerApp>& app : *list)
            if (app && std::find(all.begin(), all.end(), app.Get()) == all.end()) all.push_back(app.Get());
    return all;
}

void ComputerStation::RegisterApp(ComputerApp& app) {
    if (std::find(activeApps.begin(), activeApps.end(), &app) == activeApps.end()) {
        activeApps.emplace_back(app);
        if (IsLocalOccupant()) app.SetLocalUser(true);
    }
    UpdateLoginPanel();
}

void ComputerStation::UnregisterApp(ComputerApp& app) {
    std::erase_if(activeApps, [&](const Ref<ComputerApp>& each) { return !each || each == &app; });
    UpdateLoginPanel();
}

bool ComputerStation::InteractExits() const {
    std::vector<ComputerApp*> all = AllApps();
    return std::none_of(all.begin(), all.end(), [](ComputerApp* app) { return app->IsKeyboardTerminal(); });
}

bool ComputerStation::ClaimsKey(Key key) const {
    if (computerSystem && computerSystem->IsTyping() && key != Key::Escape) return true;
    std::vector<ComputerApp*> all = AllApps();
    return std::any_of(all.begin(), all.end(), [&](ComputerApp* app) { return app->ClaimsKey(key); });
}

void ComputerStation::AddPrompts(std::vector<std::string>& into) const {
    if (!keyboardOnly && ActiveInput::UsingGamepad())
        into.push_back(ControlGlyphs::Prompt("LookStick", "Prompt_Pointer"));
    if (!keyboardOnly) into.push_back(ControlGlyphs::Prompt("LeftHandUse", "Prompt_Click"));
    for (ComputerApp* app : AllApps()) app->AddPrompts(into);
}

// The user

void ComputerStation::OnPlayerEnter(Player& player) {
    bool isLocal = &player == Player::Local();
    if (!isLocal && IsLocalOccupant()) return; // one of them was too late, and has to leave
    cursorPosition = remoteCursorSmoothed = syncedCursorPosition;
    if (!keyboardOnly) PlaceCursor(cursorPosition);
    BeginTyping();
    if (!isLocal) return;
    if (badgeReader) badgeReader->SignIn(player);
    if (computerSystem) computerSystem->LookThrough(player.ViewCamera());
    for (ComputerApp* app : AllApps()) app->SetLocalUser(true);
}

void ComputerStation::OnPlayerExit(Player& player) {
    if (!IsLocalOccupant()) return;
    bool stays = &player != Player::Local(); // the other one was too late, but could have done something here
    if (!stays) EndTyping();
    if (!stays && computerSystem) computerSystem->ClearFocus();
    for (ComputerApp* app : AllApps()) app->SetLocalUser(stays);
}

// Badges

void ComputerStation::OnEnable() {
    if (badgeReader) badgeReader->OnDisplayStateChanged.Add(this, [this](bool) { OnBadgeChanged(); });
}

void ComputerStation::OnDisable() {
    if (badgeReader) badgeReader->OnDisplayStateChanged.Remove(this);
}

bool ComputerStation::IsBadgeInserted() const { return !badgeReader || badgeInserted; }

void ComputerStation::OnBadgeChanged() {
    bool before = std::exchange(badgeInserted, badgeReader->HasBadgeAuthoritative());
    UpdateLoginPanel();
    if (badgeInserted != before)
        SoundFX::PlayAt(badgeInserted ? loginSound : logoutSound, transform.Position());
    for (ComputerApp* app : AllApps()) app->NotifyBadgeState(badgeInserted);
}

void ComputerStation::SetBadgeLock(const std::string& key) {
    if (key == _lockedKey) return;
    if (!badgeReader)
        return LogError("[ComputerStation] {} was asked to lock its badge reader but has none",
                        gameObject.name);
    _lockedKey = key;
    badgeReader->Locked = !key.empty();
    UpdateLoginPanel();
}

void ComputerStation::SetStatusMessage(const std::string& key) {
    if (key == _statusKey) return;
    if (!key.empty() && !(loginPanel && loginText))
        return LogError("[ComputerStation] {} was asked to show status '{}' but has no loginPanel/loginText",
                        gameObject.name, key);
    _statusKey = key;
    UpdateLoginPanel();
}

void ComputerStation::UpdateLoginPanel() {
    if (!loginPanel) return;
    bool asksForBadge = !IsBadgeInserted(), tellsStatus = !_statusKey.empty() && activeApps.empty();
    loginPanel->SetActive(asksForBadge || tellsStatus);
    // Signed-in players who read that there is nothing to do want to get up, not to use the panel.
    if (auto* reach = loginPanel->Get<Collider>()) reach->SetEnabled(asksForBadge);
    const std::string& key = !asksForBadge && tellsStatus ? _statusKey
                             : _lockedKey.empty()         ? _loginTextDefaultKey
                                                          : _lockedKey;
    if (loginText && !key.empty()) loginText->SetKey(key);
    if (loginCard) loginCard->SetActive(key == _loginTextDefaultKey);
}
