#include "engine/base/Log.h"
#include "engine/navigation/Navigation.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/IdBadge.h"
#include "game/facility/PushButton.h"
#include "game/facility/SwingDoor.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/camera/PlayerCamera.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/motor/GroundLayers.h"
#include "game/settings/PlayerOptions.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"

#include <cfloat>

bool Worker::IsFit() const {
    const Player* me = Player::Local();
    return me && me->IsInputReady() && !me->IsAsleep() && !me->IsRagdolled() && !me->IsDetached() &&
           !me->CurrentStation();
}

Vector3 Worker::Feet() const { return Player::Local()->WorldPosition(); }
Vector3 Worker::Eyes() const { return Player::Local()->GetCamera()->transform.Position(); }
PlayerItemHolder& Worker::Hands() const { return *Player::Local()->GetItemHolder(); }

void Worker::LetGo() {
    for (InputDevice* device : {_keyboard, _mouse})
        for (const InputControl& control : device->Controls())
            if (control.kind == ControlKind::Button && control.IsHeld()) device->Set(control.path, 0);
}

void Worker::Hold(Key key, bool down) { _keyboard->Set(key, down); }
void Worker::HoldButton(const std::string& button, bool down) { _mouse->Set(button, down); }

Routine Worker::HoldFor(Key key, double seconds) {
    Hold(key);
    co_await Seconds{seconds};
    Hold(key, false);
}

Routine Worker::Tap(Key key) {
    co_await HoldFor(key, 0.06);
    co_await Seconds{0.1};
}

Routine Worker::Click(std::string button) {
    HoldButton(button);
    co_await Seconds{0.06};
    HoldButton(button, false);
}

Routine Worker::Scroll(float notches) {
    _mouse->Set("scroll", Vector2(0, notches));
    co_await Seconds{0.1};
}

// Hands overshoot when eyes lag, so they cover half the distance in each frame.
float Worker::TurnTo(Vector3 place) {
    const Transform& eyes = Player::Local()->GetCamera()->transform;
    Vector3 way = (place - eyes.Position()).Normalized(), view = eyes.Forward();
    float yaw = DeltaAngle(Atan2(view.x, view.z) * RadToDeg, Atan2(way.x, way.z) * RadToDeg);
    float pitch = (Asin(way.y) - Asin(view.y)) * RadToDeg;
    float pixels = 0.35f / PlayerOptions::Current().LookSensitivity;
    _mouse->Set("delta", Vector2(yaw, pitch) * pixels);
    return Angle(way, view);
}

Routine Worker::LookAt(Vector3 place) {
    for (double end = Time::Now() + 2; Time::Now() < end && IsFit();) {
        if (TurnTo(place) < 0.8f) co_return;
        co_await NextFrame{};
    }
}

Routine Worker::Strike(Vector3 place, std::string button, float seconds) {
    HoldButton(button);
    for (double end = Time::Now() + double(seconds); Time::Now() < end && IsFit();) {
        TurnTo(place);
        co_await NextFrame{};
    }
    HoldButton(button, false);
    co_await Seconds{0.6};
}

bool Worker::IsInSight(Vector3 eyes, Vector3 place) {
    Vector3 before = place - (place - eyes).Normalized() * 0.4f; // a bucket is itself solid
    return !Physics::Linecast(eyes, before, FirmLayers());       // in heaps, one piece hides another
}
static bool IsAtHand(Vector3 eyes, Vector3 place) {
    return Distance(eyes, place) < 2.4f && Worker::IsInSight(eyes, place);
}

// Whether the worker can get there, and then see it
bool Worker::CanReach(Vector3 place) const {
    auto start = Navigation::Sample(Feet(), 3), end = Navigation::Sample(place, 1.6f);
    NavigationPath path;
    if (!start || !end || !Navigation::FindPath(*start, *end, NavigationMesh::AllAreas, path)) return false;
    return IsAtHand(path.corners.back() + Vector3(0, 1.6f, 0), place);
}

// With its button, if there is one on this side
Routine Worker::OpenDoorTo(Vector3 place, bool& isOpen) {
    Ref<PushButton> button;
    for (SwingDoor* door : GameObject::FindAll<SwingDoor>())
        if (!door->IsOpen())
            for (PushButton* each : door->transform.Parent()->gameObject.GetAllInChildren<PushButton>()) {
                Vector3 at = each->transform.Position();
                if (CanReach(at) &&
                    (!button || Distance(at, place) < Distance(button->transform.Position(), place)))
                    button = each;
            }
    isOpen = false;
    if (!button) co_return;
    co_await WalkTo(button->transform.ToWorldPoint({0, 0, 0.9f}));
    co_await Use(button, isOpen);
    co_await Seconds{1};
}

// Whether somebody has parked in front of a bay, or across it
static bool IsShutInByCart() {
    constexpr float Near = 4;
    Vector3 feet = Player::Local()->WorldPosition();
    return std::ranges::any_of(GolfCart::All(), [&](const GolfCart* cart) {
        return Distance(cart->transform.Position(), feet) < Near;
    });
}

static bool CanStandAt(Vector3 place) {
    constexpr float Radius = 0.3f, Step = 0.35f, Height = 1.8f;
    Vector3 ground = Navigation::Sample(place, 1.6f).value_or(place);
    return !Physics::CheckCapsule(ground + Vector3(0, Step + Radius, 0),
                                  ground + Vector3(0, Height - Radius, 0), Radius, GroundLayers(),
                                  Physics::Triggers::Ignore);
}

// Nobody can stand below the egg's rim. But a worker who gets stuck on other ways too, again and again without having
// been anywhere else, is shut in.
void Worker::GiveUpWay(Vector3 place) {
    if (!CanStandAt(place)) return;
    Vector3 feet = Feet();
    _jams = Distance(feet, _jam) < 1.5f ? _jams + 1 : 1;
    _jam = feet;
    if (IsShutInByCart())
        Player::Local()->Unstuck();
    else if (_jams == 3)
        LogError("[Worker] is stuck at {}, {}, {} on the way to {}, {}, {}", feet.x, feet.y, feet.z, place.x,
                 place.y, place.z);
}

namespace {
// A way on foot, from corner to corner
struct Way {
    Vector3 place, ground;
    float near;
    NavigationPath path;
    size_t corner = 1;
    float nearest = FLT_MAX; // to the next corner: a slipping worker could circle around it
    int jumps = 0;
    bool leadsThere = false;

    bool Find(Vector3 feet);
    void PassCorner() { ++corner, nearest = FLT_MAX; }
};

// From a place beyond the navigation map, such as a bed, the worker first walks straight ahead. False if a door may be
// closed.
bool Way::Find(Vector3 feet) {
    constexpr int MostJumps = 4;
    corner = 1;
    nearest = FLT_MAX;
    bool leads = Navigation::FindPath(feet, ground, NavigationMesh::AllAreas, path);
    bool isIsland = !leads || (path.status == NavigationPath::Partial && path.Length() < 1.5f);
    if (isIsland && !leadsThere && jumps++ < MostJumps) {
        path.corners = {feet, feet + (place - feet).Flat().Normalized() * 1.5f};
        return true;
    }
    if (!leads || Distance(path.corners.back(), ground) > near + 1.5f) return false;
    leadsThere = true;
    return true;
}
}

// Around somebody or an open door, or under something that hangs too low
Routine Worker::StepAside(int tries) {
    Key aside = random.Value() < 0.5f ? Key::A : Key::D;
    Hold(Key::S), Hold(Key::W, false), Hold(aside);
    Hold(Key::LeftCtrl, tries % 2 == 1);
    co_await Seconds{double(random.Float(0.2f, 0.6f)) * (1 + 0.3 * tries)};
    Hold(Key::S, false), Hold(aside, false);
    if (random.Value() < 0.3f) co_await Tap(Key::Space);
}

// Along the ways between the rooms, through doors that have a button, and around people in the way
Routine Worker::WalkTo(Vector3 place, float near) {
    bool hasClimbed = !_footholds.empty() && Distance(Feet(), _footholds.back()) < 2.5f;
    if (hasClimbed || IsInFlesh(*this)) co_await ComeDown();
    Way way{place, Navigation::Sample(place, 1.6f).value_or(place), near};
    std::vector<Vector3>& corners = way.path.corners;
    int doors = 0, asides = 0;
    double lastNearer = Time::Now();
    while (IsFit()) {
        Vector3 feet = Feet();
        if ((place - feet).Flat().Length() < near) break;
        if (corners.empty() && !way.Find(feet)) {
            bool isOpen = false;
            if (doors++ < 3) co_await OpenDoorTo(place, isOpen);
            if (!isOpen) break;
            corners.clear();
            lastNearer = Time::Now();
            continue;
        }
        if (way.corner >= corners.size()) {
            if (way.leadsThere) break; // can't get any nearer
            corners.clear();
            continue;
        }
        Vector3 ahead = (corners[way.corner] - feet).Flat();
        // Somebody in the way may be standing right on the corner.
        bool isBeyond = asides > 0 && ahead.Length() < 1.5f && way.corner + 1 < corners.size() &&
                        !Navigation::Raycast(feet, corners[way.corner + 1], NavigationMesh::AllAreas);
        if (isBeyond || ahead.Length() < Min(near, 0.25f)) {
            way.PassCorner();
            continue;
        }
        float left = TurnTo(Eyes() + ahead);
        Hold(Key::W, left < 25);
        Hold(Key::LeftShift, left < 8 && ahead.Length() > 3);
        if (ahead.Length() < way.nearest - 0.3f) {
            way.nearest = ahead.Length();
            lastNearer = Time::Now();
            if (Distance(feet, _jam) > 3) _jams = 0; // it got free
        }
        if (Time::Now() > lastNearer + 1.5) {
            co_await StepAside(asides);
            corners.clear();
            lastNearer = Time::Now();
            if (++asides == 7) {
                GiveUpWay(place);
                break;
            }
        }
        co_await NextFrame{};
    }
    for (Key key : {Key::W, Key::LeftShift, Key::LeftCtrl}) Hold(key, false);
    co_await NextFrame{};
}

// Aims at the place until a key press would reach what is meant, in the next frame too, and presses.
Routine Worker::Press(Vector3 place, Meant isMeant, bool& done) {
    done = false;
    int steady = 0; // frames
    for (double end = Time::Now() + 2; Time::Now() < end && IsFit();) {
        if (steady == 0) TurnTo(place); // then it keeps looking there
        auto target = Hands().Aim().Target();
        steady = isMeant(target) ? steady + 1 : 0;
        if (steady > 2) {
            co_await Tap(Key::E);
            done = true;
            co_return;
        }
        co_await NextFrame{};
    }
}

Routine Worker::Use(Ref<Component> thing, bool& done) {
    const auto* collider = thing->gameObject.GetInChildren<Collider>();
    Vector3 place = collider ? collider->GetBounds().Center() : thing->transform.Position();
    auto isMeant = [thing](const AimTarget& target) {
        auto isThing = [&](const auto& found) {
            return found && thing && &found->gameObject == &thing->gameObject;
        };
        return isThing(target.interactable) || isThing(target.station);
    };
    co_await Press(place, isMeant, done);
    if (done || !IsFit() || !Hands().CurrentItem()) co_return;
    co_await FreeHands(); // buttons and levers need a free hand
    co_await Press(place, isMeant, done);
}

// What they held goes into a pocket, or onto the ground.
Routine Worker::FreeHands() {
    if (int slot = Hands().FirstFreeSlot(); slot >= 0 && Hands().CurrentItem()->CanPocket())
        co_await Tap(Key(int(Key::Digit1) + slot));
    else
        co_await Tap(Key::Q);
    co_await Seconds{0.4};
}

// From whatever reader it is in, as its cord lets nobody go far
Routine Worker::TakeBadge() {
    for (int tries = 0; tries < 3 && IsFit(); ++tries) {
        Ref<BadgeReader> reader = IdBadge::Of(Hands())->CurrentReader();
        if (!reader || !reader->HasBadge()) break;
        Vector3 before = reader->transform.Forward().Flat(); // some are mounted flat on a console
        co_await WalkTo(reader->transform.Position() + before.Normalized() * 0.8f);
        bool isTaken;
        if (reader) co_await Use(reader, isTaken);
        co_await Seconds{0.8};
    }
}

Routine Worker::Keep(Choice choice) {
    for (int slot = 0; slot < Hands().UnlockedSlots() && IsFit(); ++slot) {
        HeldItem* item = slot == Hands().SelectedSlot() ? Hands().CurrentItem() : Hands().SlotItem(slot);
        if (!item || choice(*item)) continue;
        co_await Tap(Key(int(Key::Digit1) + slot));
        co_await Seconds{0.3};
        if (Hands().CurrentItem() && !choice(*Hands().CurrentItem())) co_await Tap(Key::Q);
        co_await Seconds{0.3};
    }
}

Routine Worker::Take(Choice choice, bool& has) {
    has = false;
    PlayerItemHolder& hands = Hands();
    auto isInHand = [&] { return hands.CurrentItem() && choice(*hands.CurrentItem()); };
    for (int slot = 0; slot < PlayerItemHolder::HotbarSlotCount && !isInHand(); ++slot) {
        HeldItem* item = hands.SlotItem(slot);
        if (!item || !choice(*item)) continue;
        co_await Tap(Key(int(Key::Digit1) + slot));
        for (double end = Time::Now() + 0.5; Time::Now() < end && !isInHand();) co_await NextFrame{};
    }
    if ((has = isInHand())) co_return;
    auto findFree = [&] {
        std::vector<HeldItem*> free = GameObject::FindAll<HeldItem>();
        std::erase_if(free, [&](HeldItem* item) {
            return !item->IsFree() || item->IsBroken() || !choice(*item) ||
                   std::ranges::find(_outOfReach, item) != _outOfReach.end();
        });
        return free;
    };
    std::vector<HeldItem*> free = findFree();
    auto isAtHand = [&](HeldItem* item) { return IsAtHand(Eyes(), item->transform.Position()); };
    if (!Navigation::Sample(Feet(), 1) && std::ranges::none_of(free, isAtHand)) {
        co_await ComeDown();
        free = findFree();
    }
    std::ranges::sort(free, {}, [&](HeldItem* item) { return Distance(Feet(), item->transform.Position()); });
    auto found = std::ranges::find_if(
        free, [&](HeldItem* item) { return isAtHand(item) || CanReach(item->transform.Position()); });
    if (found == free.end()) co_return _outOfReach.clear();
    Ref<HeldItem> item = *found;
    if (!hands.CanTakeAnotherItem()) co_await Tap(Key::Q); // here, where it was needed
    if (item && !IsAtHand(Eyes(), item->transform.Position()))
        co_await WalkTo(item->transform.Position(), 1.3f);
    Vector3 aside = item ? item->transform.Position() - Feet() : Vector3();
    if (aside.Flat().Length() < 0.7f) co_await HoldFor(Key::S, 0.4); // it is at the worker's feet
    if (!item) co_return;
    auto isMeant = [choice](const AimTarget& target) {
        return target.kind == InteractTarget::Pickup && choice(*target.item);
    };
    for (int tries = 0; tries < 2 && item && !isInHand(); ++tries) { // it can roll away
        const auto* collider = item->gameObject.GetInChildren<Collider>();
        Vector3 place = collider ? collider->GetBounds().Center() : item->transform.Position();
        if (!IsAtHand(Eyes(), place)) co_await WalkTo(place, 1.3f);
        co_await Press(place, isMeant, has);
        co_await Seconds{0.3};
    }
    has = isInHand();
    if (has) co_return;
    constexpr size_t Remembered = 12;
    _outOfReach.emplace_back(item); // something is in front of it; another one will do, if there is one
    if (_outOfReach.size() > Remembered) _outOfReach.erase(_outOfReach.begin());
}
