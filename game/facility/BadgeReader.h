// A machine's slot for badges: it tells who works with the machine, and shows them its messages.
//
//     if (!_reader->HasBadgeAuthoritative()) return; // on the server
//     Player* seller = _reader->SignedInPlayer();
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"

class Player;

enum class BadgeAccessResult : int32_t { None, Granted, Denied }; // the last two have sounds

class BadgeReader : public NetworkComponent {
    COMPONENT(BadgeReader, NetworkComponent);

public:
    Player* SignedInPlayer() const;                           // none without a badge
    bool HasBadge() const { return HasBadgeAuthoritative(); } // also while the own badge is on its way
    bool HasBadgeAuthoritative() const { return _signedInPlayerNetId != 0u; }
    Event<bool> OnDisplayStateChanged; // on or off; on every peer, whenever something is shown

    // On the server.
    void ServerInsertBadge(Player& player, double requestTime);
    void ServerRemoveBadge(bool playSound);
    // A packed text, for so many seconds; 0 leaves it there.
    void ServerShowTemporaryMessage(std::string message, float duration, BadgeAccessResult result);

protected:
    void Update() override;

private:
    void UpdateDisplay();
    Routine ClearMessage(float delay);

    Sync<uint32_t> _signedInPlayerNetId{this, &BadgeReader::UpdateDisplay};
    Sync<std::string> _tempMessage{this, &BadgeReader::UpdateDisplay};
    Sync<BadgeAccessResult> _tempResult{this};
    RoutineHandle _clearMessage;
};
