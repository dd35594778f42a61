#include "game/facility/PlayerDeviceSync.h"

#include "engine/net/NetworkClock.h"
#include "engine/objects/GameObject.h"
#include "game/daycycle/BreakManager.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/Bed.h"
#include "game/facility/IdBadge.h"
#include "game/facility/Lever.h"
#include "game/facility/PushButton.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/ClientHands.h"

COMPONENT_CLASS(PlayerDeviceSync) {
    COMMAND(CmdBadgeInsert);
    COMMAND(CmdBadgeRetrieve);
    COMMAND(CmdButtonPress);
    COMMAND(CmdLeverPull);
    COMMAND(CmdRequestSleepInBed);
    RPC(RpcBadgeInsert);
    RPC(RpcBadgeRetrieve, ExcludeOwner);
    RPC(RpcEvictBadge);
    TARGET(TargetRejectBadgeInsert);
}

IdBadge* PlayerDeviceSync::Badge() const { return gameObject.GetInChildren<IdBadge>(); }

// Buttons and levers

void PlayerDeviceSync::RequestButtonPress(PushButton& button) {
    if (IsOwner()) Send<&PlayerDeviceSync::CmdButtonPress>(&button);
}

void PlayerDeviceSync::CmdButtonPress(Ref<PushButton> button) {
    if (button && ClientHands::Reach(*Owner(), button->transform.Position()))
        button->ServerPress(gameObject.Get<Player>());
}

void PlayerDeviceSync::RequestLeverPull(Lever& lever) {
    if (IsOwner()) Send<&PlayerDeviceSync::CmdLeverPull>(&lever);
}

void PlayerDeviceSync::CmdLeverPull(Ref<Lever> lever) {
    if (lever && ClientHands::Reach(*Owner(), lever->transform.Position())) lever->ServerPull();
}

// Beds

void PlayerDeviceSync::RequestSleepInBed() {
    if (IsOwner()) Send<&PlayerDeviceSync::CmdRequestSleepInBed>();
}

void PlayerDeviceSync::CmdRequestSleepInBed() {
    auto* player = gameObject.Get<Player>();
    Bed* bed = player->playerController ? Bed::GetForPlayer(player->playerController->index) : nullptr;
    if (!bed || !bed->SleepPoint() || !BreakManager::IsSleepPhase() || player->IsSleepingInBed()) return;
    const Transform& place = *bed->SleepPoint();
    if (ClientHands::Reach(*Owner(), place.Position()))
        player->ServerSleepInBed(place.Position(), 0, true, place.Rotation());
}

// Inserting a badge. Of two players who reach for one slot, the earlier one gets it, whoever's request arrives first.

void PlayerDeviceSync::RequestBadgeInsert(BadgeReader& reader) {
    if (IsOwner()) Send<&PlayerDeviceSync::CmdBadgeInsert>(&reader, Network::Time());
}

void PlayerDeviceSync::CmdBadgeInsert(Ref<BadgeReader> reader, double requestTime) {
    requestTime = Network::RequestTime(requestTime);
    auto* player = gameObject.Get<Player>();
    bool isFree = reader && !reader->Locked && player && Badge() && Badge()->Reaches(*reader) &&
                  (!reader->HasBadgeAuthoritative() || requestTime < reader->InsertRequestTime());
    // Either way, the badge has left the reader that it was in.
    for (BadgeReader* other : GameObject::FindAll<BadgeReader>())
        if (other != reader && other->SignedInPlayer() == player)
            isFree ? other->ServerRemoveBadge(false) : other->ServerEvictBadge();
    if (!isFree) {
        if (Owner()) Send<&PlayerDeviceSync::TargetRejectBadgeInsert>(*Owner(), reader);
        return;
    }
    reader->ServerEvictBadge();
    reader->ServerInsertBadge(*player, requestTime);
    Send<&PlayerDeviceSync::RpcBadgeInsert>(reader);
}

void PlayerDeviceSync::RpcBadgeInsert(Ref<BadgeReader> reader) {
    if (!reader) return;
    if (IsOwner()) return reader->SetPendingLocalInsert(false);
    IdBadge* badge = Badge();
    if (badge && (badge->CurrentReader() != reader || badge->IsReturning())) badge->InsertIntoReader(*reader);
}

void PlayerDeviceSync::TargetRejectBadgeInsert(Connection&, Ref<BadgeReader> reader) {
    TakeBadgeBack(reader.Get());
}

void PlayerDeviceSync::ServerEvictBadge(BadgeReader& reader) {
    Send<&PlayerDeviceSync::RpcEvictBadge>(&reader);
}

void PlayerDeviceSync::RpcEvictBadge(Ref<BadgeReader> reader) { TakeBadgeBack(reader.Get()); }

// Tells the owner that the slot was taken.
void PlayerDeviceSync::TakeBadgeBack(BadgeReader* reader) {
    if (reader && IsOwner()) {
        reader->SetPendingLocalInsert(false);
        reader->PlayRefusal();
    }
    // Over a slow connection, its owner can have put it into another one by now.
    if (IdBadge* badge = Badge(); badge && badge->CurrentReader() == reader) badge->SnapToPocket();
    if (reader) reader->UpdateDisplay(); // which could have shown the badge as read already
}

// Removing it

void PlayerDeviceSync::RequestBadgeRetrieve(BadgeReader& reader) {
    if (IsOwner()) Send<&PlayerDeviceSync::CmdBadgeRetrieve>(&reader);
}

void PlayerDeviceSync::CmdBadgeRetrieve(Ref<BadgeReader> reader) {
    if (!reader || !reader->HasBadgeAuthoritative() || reader->SignedInPlayer() != gameObject.Get<Player>())
        return;
    reader->ServerRemoveBadgeDelayed(Badge() ? Badge()->ReturnSlideDuration() : 0.35f);
    Send<&PlayerDeviceSync::RpcBadgeRetrieve>();
}

void PlayerDeviceSync::RpcBadgeRetrieve() {
    if (IdBadge* badge = Badge(); badge && !badge->IsPocketed()) badge->ReturnFromReader();
}
