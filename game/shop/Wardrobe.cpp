/*
 * Keeps one synced index, the coat on the hanger, for the player whose index matches the room.
 * Only the server changes it: a button press steps it through the owned coats, and a change of
 * owner or of coats sets it back to the worn coat, or to a newly bought one. Each change reaches
 * OnPreviewChanged, which recolours the outfit after a delay, while RPCs bring the animation,
 * sounds and punch. Equipping goes from RequestEquip to CmdEquip, where the server checks the
 * sender again.
 */
#include "game/shop/Wardrobe.h"

#include "engine/animation/Animator.h"
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/render/Renderer.h"
#include "game/facility/PushButton.h"
#include "game/facility/QuartersRoom.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/save/SaveManager.h"
#include "game/shop/CoatWardrobeManager.h"

#include <algorithm>
#include <bit>

COMPONENT_CLASS(Wardrobe) {
    PRIVATE_FIELDS(cycleLeftButton, cycleRightButton, animator, hanger, outfitRenderer, changeDelay,
                   punchAxis, punchAmplitude, punchDuration, changeSound, equipSound);
    COMMAND(CmdEquip, AnyClient);
    RPC(RpcCycle);
    RPC(RpcEquipBump);
}

void Wardrobe::Awake() {
    const auto* room = gameObject.GetInParents<QuartersRoom>();
    if (room)
        _playerIndex = room->PlayerIndex();
    else
        LogWarning("[Wardrobe] '{}' is not parented to a QuartersRoom", gameObject.name);
    if (!_outfitRenderer) LogError("[Wardrobe] '{}' has no _outfitRenderer", gameObject.name);
}

// A wardrobe outside a QuartersRoom keeps the index -1 and so belongs to nobody, even if a
// player's own index were -1.
static bool LivesIn(int room, const PlayerController* player) {
    return room >= 0 && player && player->index == room;
}

uint64_t Wardrobe::OwnerSteamId() const {
    const GameManager* game = GameManager::Instance();
    const PlayerController* owner = game ? game->GetPlayerControllerFromIndex(_playerIndex) : nullptr;
    return owner ? owner->steamId.Get() : 0;
}

bool Wardrobe::IsAssignedPlayer(const PlayerItemHolder& holder) const {
    return holder.GetPlayer() && LivesIn(_playerIndex, holder.GetPlayer()->playerController.Get());
}

bool Wardrobe::CanEquip(const PlayerItemHolder& holder) const {
    const auto* coats = CoatWardrobeManager::Instance();
    if (!coats || !IsAssignedPlayer(holder) || holder.IsHoldingItem()) return false;
    uint64_t player = holder.GetPlayer()->playerController->steamId;
    return player != 0 && coats->GetEquipped(player) != _previewCoatIndex &&
           coats->IsOwned(player, _previewCoatIndex);
}

bool Wardrobe::ShowsWorn() const {
    const auto* coats = CoatWardrobeManager::Instance();
    return coats && coats->GetEquipped(OwnerSteamId()) == _previewCoatIndex;
}

// On the server

void Wardrobe::OnServerStart() {
    auto listen = [&](const Ref<PushButton>& button, int direction) {
        if (button)
            button->OnServerPressed.Add(this,
                                        [=, this](Player* presser) { ServerCycle(presser, direction); });
    };
    listen(_cycleLeftButton, -1);
    listen(_cycleRightButton, 1);
    CoatWardrobeManager::AnyCoatChanged().Add(this, [this](uint64_t player) {
        // An id of 0 is taken to concern every player, so this wardrobe looks again then too.
        if (IsServer() && (player == 0 || player == OwnerSteamId())) ServerShowBought();
    });
    ServerShowWorn();
}

// New occupants find the coat that they are wearing.
void Wardrobe::Update() {
    if (IsServer() && _lastOwner != OwnerSteamId()) ServerShowWorn();
}

void Wardrobe::ServerShowWorn() {
    // Set even when there is no coat manager; otherwise Update would see a new owner in every
    // frame.
    _lastOwner = OwnerSteamId();
    const auto* coats = CoatWardrobeManager::Instance();
    _previewCoatIndex = coats ? coats->GetEquipped(_lastOwner) : -1;
    _coatsOwned = coats ? coats->GetOwnedMask(_lastOwner) : 0;
}

// Owners who come for a new coat find it on the hanger.
void Wardrobe::ServerShowBought() {
    const auto* coats = CoatWardrobeManager::Instance();
    // Coats count as bought only if the same owner lived here at the last look and no save is
    // loading; otherwise another player's coats, or those from the save, would seem new.
    bool isKnown = _lastOwner == OwnerSteamId() && !SaveManager::LoadInProgress();
    // The coats owned now without those of the last look: with 0b0011 before and 0b0111 now,
    // 0b0100 is left, which is coat 2. This has to come before ServerShowWorn, which overwrites
    // _coatsOwned. Of several new coats, the one with the lowest index is shown.
    const uint64_t bought = coats && isKnown ? coats->GetOwnedMask(_lastOwner) & ~_coatsOwned : 0;
    ServerShowWorn();
    if (bought != 0) _previewCoatIndex = std::countr_zero(bought);
}

void Wardrobe::ServerCycle(const Player* presser, int direction) {
    const PlayerController* owner = presser ? presser->playerController.Get() : nullptr;
    if (!LivesIn(_playerIndex, owner)) return;
    const auto* coats = CoatWardrobeManager::Instance();
    std::vector<int> ring =
        coats && owner->steamId != 0u ? coats->GetOwnedIndices(owner->steamId) : std::vector<int>();
    if (!ring.empty()) {
        auto shown = std::ranges::find(ring, _previewCoatIndex.Get());
        // Adding the ring's size keeps a step left from the first coat from falling below zero: in
        // a ring of 3, 0 + 3 - 1 gives 2, the last coat. If the shown coat isn't in the ring, the
        // first one is taken instead.
        size_t next = size_t(shown - ring.begin()) + ring.size() + size_t(direction);
        _previewCoatIndex = shown == ring.end() ? ring.front() : ring[next % ring.size()];
    }
    // Sent even if the coat stays the same, so the owner's press is answered with one coat or
    // none.
    Send<&Wardrobe::RpcCycle>();
}

void Wardrobe::CmdEquip(Connection& sender) {
    const PlayerController* player = PlayerController::Of(&sender);
    auto* coats = CoatWardrobeManager::Instance();
    if (LivesIn(_playerIndex, player) && coats && coats->ServerEquip(player->steamId, _previewCoatIndex))
        Send<&Wardrobe::RpcEquipBump>();
}

// Picture and sound

void Wardrobe::OnPreviewChanged() {
    // Quick presses leave one pending change, which reads the index only when it fires and so
    // shows the latest coat.
    _colourDelay.Cancel();
    _colourDelay = CallLater(gameObject, _changeDelay, [this] { ApplyPreviewVisual(); });
}

void Wardrobe::ApplyPreviewVisual() {
    const auto* coats = CoatWardrobeManager::Instance();
    Color color = coats && coats->Catalog() ? coats->Catalog()->ColorAt(_previewCoatIndex) : Color(1, 1, 1);
    if (_outfitRenderer) _outfitRenderer->Overrides().Set("_CoatColor", color);
}

void Wardrobe::RpcCycle() {
    if (_animator) _animator->SetTrigger("Change");
    PlayAtHanger(_changeSound);
    _punchDelay.Cancel();
    _punchDelay = CallLater(gameObject, _changeDelay, [this] { PunchHanger(); });
}

void Wardrobe::RpcEquipBump() {
    PlayAtHanger(_equipSound);
    PunchHanger();
}

void Wardrobe::PlayAtHanger(const Sound& sound) const {
    SoundFX::PlayAt(sound, (_hanger ? _hanger->transform : transform).Position());
}

void Wardrobe::PunchHanger() {
    if (!_hanger) return;
    // Two punches at once would both write the hanger's rotation.
    _punch.Cancel();
    _punch = StartTween(*_hanger, 0.0f, _punchAmplitude, _punchDuration,
                        [this](float angle) {
                            _hanger->transform.SetLocalRotation(Quaternion::AngleAxis(angle, _punchAxis));
                        },
                        {.ease = Ease::Punch});
}
