#include "game/facility/BadgeReader.h"

#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "game/economy/LocalizedSyncedString.h"
#include "game/facility/IdBadge.h"
#include "game/facility/PlayerDeviceSync.h"
#include "game/notices/Tips.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(BadgeReader) {
    FIELDS(slideInStart, slideInEnd, insertSound, removeSound, accessGrantedSound, accessDeniedSound,
           readLoopSound, displayOff, displayOn, displayError, playerNameText, insertActivationDelay);
    RPC(RpcPlayAccessSound);
    RPC(RpcPlayRemoveSound);
}

const Transform* BadgeReader::SlideInStart() const {
    return slideInStart ? &slideInStart->transform : &transform;
}
const Transform* BadgeReader::SlideInEnd() const { return slideInEnd ? &slideInEnd->transform : &transform; }

Player* BadgeReader::SignedInPlayer() const {
    NetworkIdentity* identity = GameManager::GetIdentityFromNetId(signedInPlayerNetId);
    return identity ? identity->gameObject.Get<Player>() : nullptr;
}

// Players who leave take their badge with them.
void BadgeReader::Update() {
    if (IsServer() && HasBadgeAuthoritative() && !SignedInPlayer()) ServerRemoveBadge(true);
}

// The local player

// Accepts a badge that was forgotten in another reader, so that nobody has to go back for it.
bool BadgeReader::TakesBadgeOf(const PlayerItemHolder& holder) const {
    IdBadge* badge = IdBadge::Of(holder);
    return badge && (badge->IsPocketed() || badge->IsInReader()) && !HasBadge() && !Locked;
}

bool BadgeReader::CanInteract(const PlayerItemHolder& holder) const {
    IdBadge* badge = IdBadge::Of(holder);
    return badge && (TakesBadgeOf(holder) || (badge->CurrentReader() == this && badge->IsInReader()));
}

Tips::Tip BadgeReader::WhyNot(const PlayerItemHolder& holder) const {
    const IdBadge* badge = IdBadge::Of(holder);
    return {badge && badge->CurrentReader() != this && HasBadge() ? "Tip_ReaderTaken" : ""};
}

void BadgeReader::Interact(PlayerItemHolder& holder) {
    IdBadge* badge = IdBadge::Of(holder);
    auto* sync = holder.gameObject.GetInParents<PlayerDeviceSync>();
    if (!badge || !sync) return;
    if (TakesBadgeOf(holder)) {
        pendingLocalInsert = true;
        badge->InsertIntoReader(*this);
        sync->RequestBadgeInsert(*this);
    } else if (badge->CurrentReader() == this) {
        badge->ReturnFromReader();
        Tips::MarkSeenQuietly("Tip_BadgeTether"); // the player now knows how to free themselves from the cord
        sync->RequestBadgeRetrieve(*this);
    }
}

void BadgeReader::SignIn(const Player& player) {
    PlayerItemHolder& hands = *player.GetItemHolder();
    if (TakesBadgeOf(hands)) return Interact(hands);
    if (Tips::Tip why = WhyNot(hands)) Tips::Explain(why);
}

void BadgeReader::ResolveLateJoinerBadge(Player& player) {
    auto* badge = player.gameObject.GetInChildren<IdBadge>();
    if (SignedInPlayer() != &player || !badge || badge->CurrentReader() == this) return;
    badge->SnapToReader(*this);
    UpdateDisplay();
}

// The server

void BadgeReader::ServerInsertBadge(Player& player, double requestTime) {
    SERVER_ONLY();
    insertRequestTime = requestTime;
    signedInPlayerNetId = player.NetId();
}

void BadgeReader::ServerRemoveBadge(bool playSound) {
    SERVER_ONLY();
    if (playSound && HasBadgeAuthoritative()) Send<&BadgeReader::RpcPlayRemoveSound>();
    signedInPlayerNetId = 0;
    insertRequestTime = 0;
    ServerClearTemporaryMessage();
}

void BadgeReader::ServerRemoveBadgeDelayed(float delay) {
    SERVER_ONLY();
    if (!HasBadgeAuthoritative()) return;
    Send<&BadgeReader::RpcPlayRemoveSound>();
    StartRoutine(RemoveLater(signedInPlayerNetId, delay));
}

// Somebody else's badge could have taken its place in the meantime; that one stays.
Routine BadgeReader::RemoveLater(uint32_t playerNetId, float delay) {
    co_await Seconds{double(delay)};
    if (signedInPlayerNetId == playerNetId) ServerRemoveBadge(false);
}

void BadgeReader::ServerEvictBadge() {
    SERVER_ONLY();
    if (!HasBadgeAuthoritative()) return;
    Player* player = SignedInPlayer();
    auto* sync = player ? player->gameObject.Get<PlayerDeviceSync>() : nullptr;
    if (sync) sync->ServerEvictBadge(*this);
    ServerRemoveBadge(true);
}

void BadgeReader::ServerShowTemporaryMessage(std::string message, float duration, BadgeAccessResult result) {
    SERVER_ONLY();
    bool isNew = tempMessage != message;
    _clearMessage.Stop();
    tempMessage = std::move(message);
    tempResult = result;
    if (duration > 0) _clearMessage = StartRoutine(ClearMessage(duration));
    if (isNew && result != BadgeAccessResult::None)
        ServerPlayAccessResult(result == BadgeAccessResult::Granted);
}

Routine BadgeReader::ClearMessage(float delay) {
    co_await Seconds{double(delay)};
    tempMessage = "";
    tempResult = BadgeAccessResult::None;
}

void BadgeReader::ServerClearTemporaryMessage() {
    _clearMessage.Stop();
    tempMessage = "";
    tempResult = BadgeAccessResult::None;
}

// Displays and sounds

void BadgeReader::OnClientStart() {
    UpdateDisplay();
    LocalizationManager::LanguageChanged().Add(this, [this] { ShowWords(); });
    if (HasBadgeAuthoritative()) StartReadLoop();
    _soundInitialized = true;
}

void BadgeReader::OnSignedInPlayerChanged(uint32_t before, uint32_t now) {
    _activation.Stop();
    if (now == 0) _readLoop.Stop();
    if (before != 0 || now == 0) return UpdateDisplay();
    if (_soundInitialized) {
        SoundFX::PlayAt(insertSound, transform.Position());
        StartReadLoop();
    }
    if (insertActivationDelay > 0)
        _activation = StartRoutine(Activate(now, _soundInitialized));
    else
        UpdateDisplay();
}

Routine BadgeReader::Activate(uint32_t playerNetId, bool playGranted) {
    co_await Seconds{double(insertActivationDelay)};
    if (signedInPlayerNetId != playerNetId) co_return;
    if (playGranted && tempMessage->empty()) SoundFX::PlayAt(accessGrantedSound, transform.Position());
    UpdateDisplay();
}

void BadgeReader::StartReadLoop() {
    if (!_readLoop.IsPlaying()) _readLoop = SoundFX::PlayLoopAttached(readLoopSound, transform);
}

void BadgeReader::RpcPlayAccessSound(bool granted) {
    SoundFX::PlayAt(granted ? accessGrantedSound : accessDeniedSound, transform.Position());
}

void BadgeReader::RpcPlayRemoveSound() {
    SoundFX::PlayAt(removeSound, transform.Position());
    _readLoop.Stop();
}

void BadgeReader::UpdateDisplay() { SetDisplayState(!tempMessage->empty() || SignedInPlayer()); }

void BadgeReader::ShowWords() {
    if (playerNameText) playerNameText->text = DisplayText();
}

void BadgeReader::SetDisplayState(bool on) {
    _isOn = on;
    bool error = on && displayError && tempResult == BadgeAccessResult::Denied && !tempMessage->empty();
    if (displayOff) displayOff->SetActive(!on);
    if (displayOn) displayOn->SetActive(on && !error);
    if (displayError) displayError->SetActive(error);
    ShowWords();
    OnDisplayStateChanged.Raise(on);
}

std::string BadgeReader::DisplayText() const {
    if (!tempMessage->empty()) return LocalizedSyncedString::Localize(tempMessage.Get());
    Player* player = _isOn ? SignedInPlayer() : nullptr;
    if (!player || !player->playerController) return LocalizationManager::Get("BadgeReader_InsertCard");
    const PlayerController& controller = *player->playerController;
    if (controller.steamName->empty()) return controller.DisplayName();
    return LocalizationManager::Get("BadgeReader_HelloPlayer", {controller.steamName.Get()});
}
