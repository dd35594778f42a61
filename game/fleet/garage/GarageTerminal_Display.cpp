// What a garage terminal shows and how it sounds, on each peer.
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/facility/BadgeReader.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/fleet/garage/GarageTerminalPlugins.h"
#include "game/words/LocalizationManager.h"
#include "game/words/Money.h"

// Listens to unlocks of all terminals, since one terminal's unlock can change another's price:
// BotFleetManager charges by how many pads of a kind are already unlocked.
void GarageTerminal::OnEnable() {
    AnyUnlockChanged().Add(this, [this] { RefreshDisplay(); });
    LocalizationManager::LanguageChanged().Add(this, [this] { RefreshDisplay(); });
}

// Both handlers capture this, so they must go before the terminal does.
void GarageTerminal::OnDisable() {
    AnyUnlockChanged().Remove(this);
    LocalizationManager::LanguageChanged().Remove(this);
    _charge.Stop();
}

void GarageTerminal::OnClientStart() {
    // Each peer with a reader registers the handler, but only the server acts on it. Without that
    // check, clients would try to start purchases too.
    if (_badgeReader)
        _badgeReader->OnDisplayStateChanged.Add(this, [this](bool inserted) {
            if (IsServer()) ServerReadBadge(inserted);
        });
    RefreshDisplay();
}

// Runs for unlocking and for locking again. The terminal brings its own screen up to date before
// it tells others, and OnUnlocked follows only when it was opened.
void GarageTerminal::OnUnlockedChanged() {
    if (_unlocked) {
        _charge.Stop();
        // A message outranks everything else in StatusText, so one left over, such as that of a
        // failed payment, would hide the unlocked text.
        if (IsServer()) _tempMessage = "";
    }
    RefreshDisplay();
    AnyUnlockChanged().Raise();
    if (_unlocked) OnUnlocked.Raise();
}

// The screen

void GarageTerminal::RefreshDisplay() {
    if (_statusText) _statusText->text = StatusText();
    if (_costText) _costText->text = PriceText();
    // A terminal with nothing left to sell keeps a full bar. With an upgrade left, the bar is free
    // for the next purchase.
    if (_unlocked && !HasUpgradeLeft()) MoveBar(1, 0);
}

// The first match wins: a temporary message, then the work order that holds back a locked
// terminal, then the upgrade's own text, then the plain locked or unlocked text.
std::string GarageTerminal::StatusText() const {
    if (!_tempMessage->empty()) return LocalizationManager::Get(_tempMessage.Get());
    if (!_unlocked && IsWorkOrderGated()) return LocalizationManager::Get(_workOrderLockedKey);
    if (_upgrade) return _upgrade->StatusText(_unlocked);
    return LocalizationManager::Get(_unlocked ? _unlockedKey : _lockedKey);
}

std::string GarageTerminal::PriceText() const {
    // Blank while a message shows, when there is nothing more to buy, or while a work order holds
    // the terminal back.
    if (!_tempMessage->empty() || (_unlocked ? !HasUpgradeLeft() : IsWorkOrderGated())) return "";
    return Money::Exact(CurrentPrice());
}

// The card

bool GarageTerminal::ShowInfo() const { return _unlocked ? bool(_upgrade) : !IsWorkOrderGated(); }

std::string GarageTerminal::GetInfoTitle() const { return LocalizationManager::Get(_nameKey); }

void GarageTerminal::GetInfoAttributes(std::vector<ItemAttribute>& attributes) const {
    attributes.push_back(ItemAttribute::Plain(StatusText()));
    if (int price = CurrentPrice(); price > 0) // even if there isn't enough money for it
        attributes.push_back(ItemAttribute::Text("Attr_Price", Money::Exact(price)));
    // Relies on ShowInfo having been true: for an unlocked terminal that means there is an
    // upgrade, so the pointer isn't checked again.
    if (_unlocked) _upgrade->Describe(attributes);
}

// The bar and the hum

void GarageTerminal::MoveBar(float to, float seconds) {
    if (!_fillBar) return;
    // An earlier tween would go on writing fillAmount and fight the new one. It has to stop even
    // if the bar is set at once.
    CancelTweens(_fillBar->gameObject);
    if (seconds <= 0) {
        _fillBar->fillAmount = to;
        return;
    }
    StartTween(_fillBar->gameObject, _fillBar->fillAmount, to, seconds,
               [bar = _fillBar](float share) { bar->fillAmount = share; });
}

void GarageTerminal::RpcBeginFill(float duration) {
    StartHum(duration);
    // Empties the bar first, because the timed move starts from wherever the bar stands.
    MoveBar(0, 0);
    MoveBar(1, duration);
}

void GarageTerminal::RpcCancelFill() {
    FadeHum();
    bool isSoldOut = _unlocked && !HasUpgradeLeft(); // in a world that has just been loaded
    MoveBar(isSoldOut ? 1 : 0, _fillResetDuration);
}

void GarageTerminal::RpcCompleteFill(bool keepFull) {
    _charge.Stop();
    MoveBar(1, 0);
    // Runs the bar back from full, unless the caller wants it to stay that way.
    if (!keepFull) MoveBar(0, _fillResetDuration);
}

void GarageTerminal::StartHum(float duration) {
    _charge.Stop();
    const Transform& source = _chargeSource ? _chargeSource->transform : transform;
    _charge = SoundFX::PlayLoopAttached(_chargeLoop, source);
    // BendHum starts from this value, so it must be reset before the call, or the hum would begin
    // at the pitch where the last one ended.
    _chargePitchNow = _chargePitch.x;
    BendHum(_chargePitch.y, duration);
}

void GarageTerminal::FadeHum() {
    _charge.Stop(_fillResetDuration);
    // The pitch sinks from wherever it had got to, over the same time as the sound fades.
    BendHum(_chargePitch.x, _fillResetDuration);
}

void GarageTerminal::BendHum(float pitch, float seconds) {
    // Only one bend may run at a time, since both would write _chargePitchNow.
    _chargePitchTween.Cancel();
    _chargePitchTween = StartTween(gameObject, _chargePitchNow, pitch, seconds, [this](float now) {
        _chargePitchNow = now;
        _charge.SetPitch(now);
    });
}
