/*
 * Leads an app through its life on the server: it is prepared or opened again with two callbacks,
 * then completed or cancelled, and finally closed. Complete and Cancel each take out their own
 * callback and drop the other, so an opening is answered at most once, and Answer delivers that
 * after the delay. A client's wish to cancel counts only if the sender sits at the station. The
 * last part deals puzzles from a shuffled bag, one for each list of templates.
 */
#include "game/computer/ComputerApp.h"

#include "engine/base/OrderedMap.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/ui/canvas/UiText.h"
#include "game/computer/ComputerStation.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/effects/ShuffleBag.h"

#include <algorithm>

COMPONENT_CLASS(ComputerApp) {
    FIELDS(appearDay, instructionsKey, instructionsText, waypointTargetId, slideDuration, startSound,
           completeSound, failSound);
    COMMAND(CmdRequestCancel, AnyClient);
    RPC(RpcSetDifficulty);
    OPERATION(RequestCancel);
}

ComputerApp::ComputerApp() = default;

// Difficulty

float ComputerApp::DifficultyLerp(float easy, float hard) const {
    // Levels 1, 2 and 3 become 0, 0.5 and 1: from 10 to 20 they give 10, 15 and 20.
    return Lerp(easy, hard, float(Difficulty() - 1) * 0.5f);
}

int ComputerApp::DifficultyLerp(int easy, int hard) const {
    return RoundToInt(DifficultyLerp(float(easy), float(hard)));
}

void ComputerApp::RpcSetDifficulty(int level) {
    difficulty = Clamp(level, 1, 3);
    ApplyDifficulty();
}

// An app's life, as the server leads it

void ComputerApp::PrepareForSpawn(ComputerStation& station, int level, Callback onComplete,
                                  Callback onCancel) {
    // Only stores values: the app isn't spawned yet, so there is nobody to send an RPC to, unlike
    // in Open.
    ownerStation = station;
    difficulty = Clamp(level, 1, 3);
    onCompleted = std::move(onComplete);
    onCancelled = std::move(onCancel);
}

void ComputerApp::Open(int level, Callback onComplete, Callback onCancel) {
    // Complete ignores an app that is already completed, so one that is used again has to start
    // afresh.
    completed = false;
    difficulty = Clamp(level, 1, 3);
    onCompleted = std::move(onComplete);
    onCancelled = std::move(onCancel);
    ApplyDifficulty();
    // The synced difficulty has no change handler, so this call is what makes peers that already
    // show the app apply it.
    Send<&ComputerApp::RpcSetDifficulty>(difficulty.Get());
    OnOpen();
}

void ComputerApp::Complete(float delay) {
    SERVER_ONLY();
    if (completed) return;
    completed = closeSlideForward = true;
    // Apps of the scene have no station, and so no occupant to credit.
    if (ComputerStation* station = OwnerStation())
        ShiftSummaryManager::ServerReportWork(NetworkServer::Find(station->OccupantNetId()),
                                              WorkCategory::Puzzler, 1);
    // From here on Cancel finds nothing to call and returns.
    onCancelled = nullptr;
    // Taken out before the wait, so an Open in the meantime can set new callbacks without
    // disturbing this answer.
    if (Callback callback = std::exchange(onCompleted, nullptr)) StartRoutine(Answer(callback, delay));
}

void ComputerApp::Cancel(float delay) {
    SERVER_ONLY();
    // Empty once the app has been answered, or if the spawner gave no way to cancel.
    if (!onCancelled) return;
    closeSlideForward = false;
    onCompleted = nullptr;
    StartRoutine(Answer(std::exchange(onCancelled, nullptr), delay));
}

// Takes the callback by value, since the routine needs it after the caller has returned.
Routine ComputerApp::Answer(Callback callback, float delay) {
    co_await Seconds{double(delay)};
    callback();
}

void ComputerApp::BeginClose() {
    if (closing) return;
    closing = true;
    StartRoutine(CloseAfterSlide());
}

Routine ComputerApp::CloseAfterSlide() {
    // A little longer than the slide, so that it can finish on the screens: 0.25 s becomes 0.3 s.
    // Without a slide the app goes at once.
    if (slideDuration > 0) co_await Seconds{slideDuration + 0.05};
    Destroy(gameObject);
}

void ComputerApp::ServerSetContainment(float calmTo01) {
    SERVER_ONLY();
    containment = true;
    containmentCalmTo01 = calmTo01;
}

void ComputerApp::ServerSetDiscount(int percent) {
    SERVER_ONLY();
    discountPercent = percent;
}

// Requests

bool ComputerApp::IsSenderTheOccupant(const Connection& sender) const {
    SERVER_ONLY(false);
    const ComputerStation* station = OwnerStation();
    return station && station->IsOccupiedBy(sender);
}

void ComputerApp::RequestCancel() {
    if (isLocalUser) Send<&ComputerApp::CmdRequestCancel>();
}

void ComputerApp::CmdRequestCancel(Connection& sender) {
    // Checked again here, because isLocalUser is only what the client believes.
    if (IsSenderTheOccupant(sender)) Cancel(0);
}

// Shop puzzles, and which one comes next

int ComputerApp::ShopDiscounted(int cents) { return cents - int(int64_t(cents) * ShopDiscountPercent / 100); }

namespace {
struct PuzzleBag {
    std::vector<const ComputerApp*> remaining; // the last one is dealt next
    const ComputerApp* lastDealt = nullptr;
};
struct PeerPuzzleBags {
    // The key is the list's address, so a caller must pass the same list each time, not a copy, to
    // go on with its bag.
    OrderedMap<const void*, PuzzleBag> bags; // by the list of templates
};
PeerLocal<PeerPuzzleBags> s_puzzles;
}

const ComputerApp* ComputerApp::PickPuzzlePrefab(const std::vector<Ref<ComputerApp>>& templates,
                                                 int currentDay) {
    Random& random = Dice();
    std::vector<const ComputerApp*> all, eligible;
    for (const Ref<ComputerApp>& each : templates) {
        if (!each) continue;
        all.push_back(each.Get());
        if (each->appearDay <= currentDay) eligible.push_back(each.Get());
    }
    if (all.empty()) return nullptr;
    // If all are meant for later days, one of them is dealt at random and the bag is left alone.
    if (eligible.empty()) return all[size_t(random.Int(0, int(all.size())))];

    PuzzleBag& bag = s_puzzles->bags[&templates];
    // The bag outlives the call, so it may hold templates that are no longer eligible.
    std::erase_if(bag.remaining, [&](const ComputerApp* each) {
        return std::find(eligible.begin(), eligible.end(), each) == eligible.end();
    });
    if (bag.remaining.empty()) {
        // Templates that became eligible since the last refill come in only now, once the old bag
        // is used up.
        bag.remaining = std::move(eligible);
        ShuffleBag(bag.remaining, bag.lastDealt);
    }
    // Kept beyond the refill, since ShuffleBag is told which template came last.
    bag.lastDealt = bag.remaining.back();
    bag.remaining.pop_back();
    return bag.lastDealt;
}
