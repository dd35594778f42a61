// The slots: which item is in the hands, which ones are in pockets, and what the server says about it.
#include "engine/animation/Animator.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/body/PlayerHandIK.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/items/SatchelItem.h"

static uint32_t IdOf(const Ref<HeldItem>& item) { return item ? item->NetId() : 0; }

int PlayerItemHolder::UnlockedSlots() const { return networkSync ? networkSync->UnlockedSlots() : 2; }

int PlayerItemHolder::FirstFreeSlot() const {
    for (int slot = 0; slot < UnlockedSlots(); ++slot)
        if (slot != _selectedSlot && !_pocketItems[size_t(slot)]) return slot;
    return -1;
}

bool PlayerItemHolder::CanTakeAnotherItem() const {
    return !_currentItem || (_currentItem->CanPocket() && FirstFreeSlot() >= 0);
}

// For something burning, hands let go of anything else.
bool PlayerItemHolder::CanTake(const HeldItem& item) const { return item.IsUrgent() || CanTakeAnotherItem(); }

HeldItem* PlayerItemHolder::SlotItem(int slot) const {
    if (slot < 0 || slot >= SlotCount) return nullptr;
    return slot == _selectedSlot ? _currentItem.Get() : _pocketItems[size_t(slot)].Get();
}

bool PlayerItemHolder::HasItems() const {
    return _currentItem || std::ranges::any_of(_pocketItems, [](const auto& item) { return bool(item); });
}

int PlayerItemHolder::PocketSlotOf(const HeldItem* item) const {
    for (int slot = 0; slot < SlotCount; ++slot)
        if (item && _pocketItems[size_t(slot)] == item) return slot;
    return -1;
}

// Selecting

void PlayerItemHolder::UpdateHotbarInput(Input& input) {
    int before = _selectedSlot;
    bool itemScrolls = _currentItem && _currentItem->UsesScroll();
    if (input.slot >= 0) {
        _scrollSlot = -1;
        RequestSelectSlot(input.slot);
    } else if (!itemScrolls && input.scroll != 0 && !(_player && _player->IsDetached())) {
        if (_currentItem && !_currentItem->CanPocket()) {
            _currentItem->OnPocketRefused();
        } else {
            int count = UnlockedSlots(), step = input.scroll < 0 ? 1 : -1;
            _scrollSlot = (HighlightedSlot() + step + count) % count;
            _scrollCommitTime = Time::Now() + double(scrollSettleSeconds);
        }
    }
    if (!itemScrolls) input.scroll = 0;
    if (_scrollSlot >= 0 && Time::Now() >= _scrollCommitTime)
        RequestSelectSlot(std::exchange(_scrollSlot, -1));
    if (_selectedSlot != before) Tips::MarkSeenQuietly("Tip_Inventory");
}

void PlayerItemHolder::RequestSelectSlot(int slot) {
    if (_player && _player->IsDetached()) return;
    if (slot < 0 || slot >= UnlockedSlots() || slot == _selectedSlot) return;
    if (_currentItem && !_currentItem->CanPocket()) return _currentItem->OnPocketRefused();
    int from = _selectedSlot;
    uint32_t hand = IdOf(_currentItem), pocket = IdOf(_pocketItems[size_t(slot)]);
    SelectSlotLocal(slot);
    if (networkSync) networkSync->RequestSelectSlot(slot, from, hand, pocket);
}

void PlayerItemHolder::SelectSlotLocal(int slot) {
    SwapHand(slot, _selectedSlot);
    _selectedSlot = slot;
}

// The item that was in the hands goes into the other slot.
void PlayerItemHolder::SwapHand(int nextFrom, int previousTo) {
    Ref<HeldItem> next = std::exchange(_pocketItems[size_t(nextFrom)], nullptr), previous = _currentItem;
    LetGoWithHands();
    if (next) {
        next->TakeOutOfPocket();
        TakeIntoHands(*next);
    }
    if (previous) {
        _pocketItems[size_t(previousTo)] = previous;
        previous->PutInPocket();
    }
}

void PlayerItemHolder::LetGoWithHands() {
    CancelCharge();
    StopUses();
    _currentItem = nullptr;
}

// A button that is already down doesn't start anything with the new item.
void PlayerItemHolder::TakeIntoHands(HeldItem& item) {
    _currentItem = item;
    _grabbedAt = {item.transform.Position(), item.transform.Rotation()};
    _pickupBlend = 0;
    _wasUsing = _use;
    _wasSecondaryUsing = _secondaryUse;
}

bool PlayerItemHolder::EmptyHands() {
    _scrollSlot = -1;
    if (_currentItem && CanTakeAnotherItem()) RequestSelectSlot(FirstFreeSlot());
    return !_currentItem;
}

// At a station

bool PlayerItemHolder::PutAwayForStation() {
    _scrollSlot = -1;
    if (!_currentItem || !_currentItem->CanPocket() || HasStationItem()) return false;
    SwapStationSlot();
    return true;
}

void PlayerItemHolder::SwapStationSlot() {
    uint32_t hand = IdOf(_currentItem), station = IdOf(_pocketItems[StationSlot]);
    _stationDropSent = nullptr;
    SwapHand(StationSlot, StationSlot);
    if (networkSync) networkSync->RequestSwapStationSlot(hand, station);
}

void PlayerItemHolder::TakeOutAfterStation() {
    if (!HasStationItem()) return;
    EmptyHands() ? SwapStationSlot() : DropStationItem();
}

void PlayerItemHolder::DropStationItem() {
    Ref<HeldItem> item = _pocketItems[StationSlot];
    if (!item || item == _stationDropSent) return;
    _stationDropSent = item;
    if (networkSync) networkSync->RequestDrop(*item, {}); // the answer empties the slot
}

void PlayerItemHolder::RequestWearSatchel(SatchelItem& satchel) {
    if (networkSync) networkSync->RequestWearSatchel(satchel);
}

// The server's version

void PlayerItemHolder::ApplySlotsLocal(HeldItem* hand, const Slots& slots, int selected, bool takeMissing) {
    if (selected < 0 || selected >= SlotCount) return;
    if (_currentItem && _currentItem->holder != this) LetGoWithHands(); // somebody else had it for a moment
    Slots target, old = _pocketItems;
    for (int i = 0; i < SlotCount; ++i) {
        const Ref<HeldItem>& item = slots[size_t(i)];
        bool isElsewhere =
            i == selected || item == hand || std::find(target.begin(), target.end(), item) != target.end();
        if (item && !isElsewhere) target[size_t(i)] = item;
    }
    if (_currentItem == hand && selected == _selectedSlot && target == _pocketItems) return;

    Ref<HeldItem> previous = _currentItem;
    auto wasHere = [&](const HeldItem* item) {
        return previous == item || std::find(old.begin(), old.end(), item) != old.end();
    };
    if (previous && previous != hand) LetGoWithHands();
    for (size_t i = 0; i < SlotCount; ++i) {
        if (_pocketItems[i] == target[i]) continue;
        Ref<HeldItem> item = std::exchange(_pocketItems[i], nullptr);
        if (item && std::find(target.begin(), target.end(), item) == target.end()) item->TakeOutOfPocket();
    }
    for (size_t i = 0; i < SlotCount; ++i) {
        HeldItem* item = target[i].Get();
        if (!item || _pocketItems[i] == item) continue;
        if (!wasHere(item)) {
            if (!takeMissing) continue;
            if (item->holder != this) item->PickUp(*this); // whoever seems to have it, the server knows best
        }
        _pocketItems[i] = item;
        item->PutInPocket();
    }
    _selectedSlot = selected;
    if (hand && _currentItem != hand) {
        if (wasHere(hand)) {
            hand->TakeOutOfPocket();
            TakeIntoHands(*hand);
        } else if (takeMissing) {
            PickUp(*hand);
        }
    }
    LetGoIfStray(previous.Get());
    for (const Ref<HeldItem>& item : old) LetGoIfStray(item.Get());
}

void PlayerItemHolder::LetGoIfStray(HeldItem* item) {
    if (!item || _currentItem == item || PocketSlotOf(item) >= 0 || item->holder != this) return;
    item->Drop({});
}

void PlayerItemHolder::ForgetItem(const HeldItem& item) {
    if (_currentItem == &item) LetGoWithHands();
    if (int slot = PocketSlotOf(&item); slot >= 0) _pocketItems[size_t(slot)] = nullptr;
}

void PlayerItemHolder::ReleaseItemLocal(HeldItem& item) {
    if (_currentItem == &item) return LetFall({});
    if (int slot = PocketSlotOf(&item); slot >= 0) ReleasePocketLocal(slot);
}

void PlayerItemHolder::ReleasePocketLocal(int slot) {
    Ref<HeldItem> item = std::exchange(_pocketItems[size_t(slot)], nullptr);
    if (!item) return;
    item->TakeOutOfPocket();
    LetGoIfStray(item.Get());
}

void PlayerItemHolder::KeepPocketItemsWithBody() {
    if (!motorTransform) return;
    std::optional<Vector3> place;
    for (Ref<HeldItem>& slot : _pocketItems) {
        if (!slot) continue;
        if (slot->holder != this) {
            Ref<HeldItem> gone = std::exchange(slot, nullptr);
            gone->TakeOutOfPocket();
            continue;
        }
        if (!place) {
            const Animator* animator = handIK ? handIK->gameObject.Get<Animator>() : nullptr;
            const Transform* hips = animator ? animator->Bone(HumanBone::Hips) : nullptr;
            place = hips ? hips->Position() : motorTransform->transform.Position() + Vector3::Up();
        }
        slot->transform.SetPose(*place, motorTransform->transform.Rotation());
    }
}

void PlayerItemHolder::OnDestroy() {
    for (Ref<HeldItem>& slot : _pocketItems)
        if (Ref<HeldItem> item = std::exchange(slot, nullptr)) item->TakeOutOfPocket();
}
