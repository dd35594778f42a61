#include "engine/base/Log.h"
#include "engine/navigation/Navigation.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/items/HeldItem.h"
#include "game/items/PlayerItemHolder.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/camera/PlayerCamera.h"
#include "game/player/motor/GroundLayers.h"
#include "game/settings/PlayerOptions.h"
#include "game/simulations/testing/Worker.h"

bool Worker::IsFit() const {
    const Player* me = Player::Local();
    return me && me->IsInputReady() && !me->IsAsleep() && !me->IsRagdolled() && !me->IsDetached() &&
           !me->CurrentStation();
}

Vector3 Worker::Feet() const { return Player::Local()->WorldPosition(); }
Vector3 Worker::Eyes() const { return Player::Local()->GetCamera()->transform.Position(); }

void Worker::LetGo() {
    for (InputDevice* device : {_keyboard, _mouse})
        for (const InputControl& control : device->Controls())
            if (control.kind == ControlKind::Button && control.IsHeld()) device->Set(control.path, 0);
}

Routine Worker::Tap(Key key) {
    _keyboard->Set(key, true);
    co_await Seconds{0.06};
    _keyboard->Set(key, false);
    co_await Seconds{0.1};
}

Routine Worker::Click(std::string button) {
    _mouse->Set(button, 1);
    co_await Seconds{0.06};
    _mouse->Set(button, 0);
}

// Hands overshoot when eyes lag: they go half of the way in each frame.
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

// Whether one gets there, and sees it then.
bool Worker::CanReach(Vector3 place) const {
    auto ground = Navigation::Sample(Feet(), 3);
    NavigationPath path;
    if (!ground || !Navigation::FindPath(*ground, place, NavigationMesh::AllAreas, path)) return false;
    Vector3 eyes = path.corners.back() + Vector3(0, 1.6f, 0);
    return Distance(eyes, place) < 2.2f && !Physics::Linecast(eyes, Lerp(eyes, place, 0.8f), GroundLayers());
}

// Along the ways between the rooms, round who stands in them. Doors are for others to open. What one stands on that no
// way leads from, such as a bed, is left straight ahead.
Routine Worker::WalkTo(Vector3 place, float near) {
    NavigationPath path;
    size_t corner = 0;
    int jumps = 0;
    Vector3 last = Feet();
    double lastMoved = Time::Now(), start = lastMoved;
    while (IsFit()) {
        Vector3 feet = Feet(), way = place - feet;
        way.y = 0;
        if (way.Length() < near) break;
        if (path.corners.empty()) {
            corner = 1;
            bool leads = Navigation::FindPath(feet, place, NavigationMesh::AllAreas, path);
            bool isIsland = !leads || (path.status == NavigationPath::Partial && path.Length() < 1.5f);
            if (isIsland && jumps++ < 4)
                path.corners = {feet, feet + way.Normalized() * 1.5f};
            else if (!leads || Distance(path.corners.back(), place) > near + 1.5f)
                break; // behind a door
            else
                jumps = 9;
        }
        if (corner >= path.corners.size()) {
            if (jumps > 4) break; // no nearer
            path.corners.clear();
            continue;
        }
        way = path.corners[corner] - feet;
        way.y = 0;
        if (way.Length() < Min(near, 0.25f)) {
            ++corner;
            continue;
        }
        float left = TurnTo(Eyes() + way);
        _keyboard->Set(Key::W, left < 25);
        _keyboard->Set(Key::LeftShift, left < 8 && way.Length() > 3);
        if (Distance(feet, last) > 0.5f) {
            last = feet;
            lastMoved = Time::Now();
        }
        if (Time::Now() > lastMoved + 1.5) { // somebody is in the way
            Key aside = _random.Value() < 0.5f ? Key::A : Key::D;
            _keyboard->Set(Key::S, true), _keyboard->Set(Key::W, false), _keyboard->Set(aside, true);
            co_await Seconds{double(_random.Float(0.2f, 0.6f))};
            _keyboard->Set(Key::S, false), _keyboard->Set(aside, false);
            if (_random.Value() < 0.3f) co_await Tap(Key::Space);
            path.corners.clear();
            lastMoved = Time::Now();
        }
        if (Time::Now() > start + 60) {
            LogError("[Worker] is stuck at {}, {}, {} on the way to {}, {}, {}", feet.x, feet.y, feet.z,
                     place.x, place.y, place.z);
            break;
        }
        co_await NextFrame{};
    }
    _keyboard->Set(Key::W, false), _keyboard->Set(Key::LeftShift, false);
    co_await NextFrame{};
}

// Aims at the place until a key press would reach what is meant, also in the next frame, and presses.
Routine Worker::Press(Vector3 place, Meant isMeant, bool& done) {
    done = false;
    int steady = 0; // frames
    for (double end = Time::Now() + 2; Time::Now() < end && IsFit();) {
        TurnTo(place);
        auto target = Player::Local()->GetItemHolder()->FindInteractTarget();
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
    auto isMeant = [thing](const PlayerItemHolder::Target& target) {
        auto isThing = [&](const auto& found) {
            return found && thing && &found->gameObject == &thing->gameObject;
        };
        return isThing(target.interactable) || isThing(target.station);
    };
    co_await Press(place, isMeant, done);
}

Routine Worker::Take(Choice choice, bool& has) {
    has = false;
    PlayerItemHolder& hands = *Player::Local()->GetItemHolder();
    for (int slot = 0; slot < PlayerItemHolder::HotbarSlotCount; ++slot)
        if (HeldItem* item = hands.SlotItem(slot); item && choice(*item))
            co_await Tap(Key(int(Key::Digit1) + slot));
    if (hands.CurrentItem() && choice(*hands.CurrentItem())) {
        has = true;
        co_return;
    }
    std::vector<HeldItem*> free = GameObject::FindAll<HeldItem>();
    std::erase_if(free, [&](HeldItem* item) {
        return item->holder || item->IsBroken() || item->PickupLocked || !choice(*item);
    });
    std::ranges::sort(free, {}, [&](HeldItem* item) { return Distance(Feet(), item->transform.Position()); });
    auto found =
        std::ranges::find_if(free, [&](HeldItem* item) { return CanReach(item->transform.Position()); });
    if (found == free.end()) co_return;
    Ref<HeldItem> item = *found;
    co_await WalkTo(item->transform.Position(), 1.3f);
    if (!hands.CanTakeAnotherItem()) co_await Tap(Key::Q);
    if (!item) co_return;
    const auto* collider = item->gameObject.GetInChildren<Collider>();
    auto isMeant = [choice](const PlayerItemHolder::Target& target) {
        return target.kind == PlayerItemHolder::InteractTarget::Pickup && choice(*target.item);
    };
    co_await Press(collider ? collider->GetBounds().Center() : item->transform.Position(), isMeant, has);
    co_await Seconds{0.3};
    has = hands.CurrentItem() && choice(*hands.CurrentItem());
    co_await LeaveRoom(); // where one took it to bed
}
