// A machine's slot for badges: it says who is using the machine, and shows them its messages.
//
//     if (!_reader->HasBadgeAuthoritative()) return; // on the server
//     Player* seller = _reader->SignedInPlayer();
//
// Players insert badges through their PlayerDeviceSync. The hand is faster than the server: on the player's own peer,
// HasBadge is true as soon as the key is pressed.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"
#include "game/notices/Tips.h"

class Player;
class PlayerItemHolder;
class UiText;

enum class BadgeAccessResult : int32_t { None, Granted, Denied }; // the last two have sounds

class BadgeReader : public NetworkComponent {
    COMPONENT(BadgeReader, NetworkComponent);

public:
    Player* SignedInPlayer() const; // null without a badge
    bool HasBadge() const { return HasBadgeAuthoritative() || pendingLocalInsert; }
    bool HasBadgeAuthoritative() const { return signedInPlayerNetId != 0u; }
    Event<bool> OnDisplayStateChanged; // on or off; on every peer, whenever something is shown

    const Transform* SlideInStart() const; // the slot's opening, and the badge's final position in it
    const Transform* SlideInEnd() const;
    bool Locked = false; // accepts no badges, but one can still be removed; set separately on each peer

    // For the local player and its badge.
    bool CanInteract(const PlayerItemHolder& holder) const;
    Tips::Tip WhyNot(const PlayerItemHolder& holder) const;
    void Interact(PlayerItemHolder& holder);
    void SignIn(const Player& player); // or explains why not
    void SetPendingLocalInsert(bool pending) { pendingLocalInsert = pending; }
    void SetDisplayState(bool on);
    void UpdateDisplay();                             // the server's state
    void PlayRefusal() { RpcPlayAccessSound(false); } // only on this peer
    void ResolveLateJoinerBadge(Player& player);      // if it was inserted before this peer knew the player

    // On the server.
    double InsertRequestTime() const { return insertRequestTime; }
    void ServerInsertBadge(Player& player, double requestTime);
    void ServerRemoveBadge(bool playSound);
    void ServerRemoveBadgeDelayed(float delay);
    void ServerEvictBadge(); // sends it back to its player
    // A packed text, shown for this many seconds; 0: until replaced.
    void ServerShowTemporaryMessage(std::string message, float duration, BadgeAccessResult result);
    void ServerPlayAccessResult(bool granted) { Send<&BadgeReader::RpcPlayAccessSound>(granted); }

protected:
    void OnServerReload() override {} // badges and messages leave on their own
    void OnClientStart() override;
    void Update() override;
    void OnDestroy() override { _readLoop.Stop(); }

private:
    bool TakesBadgeOf(const PlayerItemHolder& holder) const;
    void OnSignedInPlayerChanged(uint32_t before, uint32_t now);
    Routine Activate(uint32_t playerNetId, bool playGranted);
    Routine RemoveLater(uint32_t playerNetId, float delay);
    Routine ClearMessage(float delay);
    void ServerClearTemporaryMessage();
    std::string DisplayText() const;
    void ShowWords();
    void StartReadLoop();
    void RpcPlayAccessSound(bool granted);
    void RpcPlayRemoveSound();

    // Set by the template.
    Ref<GameObject> slideInStart, slideInEnd;
    Sound insertSound, removeSound, accessGrantedSound, accessDeniedSound, readLoopSound;
    Ref<GameObject> displayOff, displayOn, displayError;
    Ref<UiText> playerNameText;
    float insertActivationDelay = 0.5f; // until the reader has read the badge

    Sync<uint32_t> signedInPlayerNetId{this, &BadgeReader::OnSignedInPlayerChanged};
    Sync<std::string> tempMessage{this, &BadgeReader::UpdateDisplay};
    Sync<BadgeAccessResult> tempResult{this, &BadgeReader::UpdateDisplay};

    double insertRequestTime = 0;
    bool pendingLocalInsert = false;
    bool _isOn = false;             // the display
    bool _soundInitialized = false; // joiners don't hear earlier events
    SoundHandle _readLoop;
    RoutineHandle _clearMessage, _activation;
};
