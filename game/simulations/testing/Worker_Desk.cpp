#include "engine/objects/GameObject.h"
#include "engine/ui/controls/Selectable.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/computer/ComputerStation.h"
#include "game/computer/testing/Desk.h"
#include "game/facility/BadgeReader.h"
#include "game/player/Player.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/simulations/testing/Worker.h"

ComputerStation* Worker::Computer() const {
    return dynamic_cast<ComputerStation*>(Player::Local()->CurrentStation());
}

Routine Worker::SitDown(Ref<ComputerStation> desk, bool& sits) {
    sits = false;
    Vector3 seat = desk->SeatPoint()->Position();
    if (desk->IsOccupied()) co_return;
    co_await WalkTo(seat, 1);
    if (Distance(Feet(), seat) > 2) co_return;
    bool isUsed;
    co_await Use(desk, isUsed);
    co_await Seconds{0.8};
    BadgeReader* reader = desk->GetBadgeReader();
    if (Computer() && reader && !reader->HasBadge()) { // the screen asks for it
        co_await Tap(Key::E);
        co_await Seconds{1.5};
    }
    sits = Computer() == desk.Get();
}

// From a desk, or any other seat
Routine Worker::StandUp() {
    const Ref<InteractionStation> seat = Player::Local()->CurrentStation();
    for (int tries = 0; tries < 8 && Player::Local()->CurrentStation(); ++tries) {
        co_await Tap(Key::Escape);
        co_await Seconds{0.5};
    }
    if (seat && Player::Local()->CurrentStation() == seat.Get())
        throw std::runtime_error("nobody can leave the seat '" + seat->gameObject.name + "'");
    co_await Until{
        [] { return !Player::Local()->GetCharacter()->IsSnappingToStation(); }}; // it is on its feet
}

RectTransform* Worker::Find(const std::string& element) const {
    if (!Computer()) return nullptr;
    for (RectTransform* each : Computer()->gameObject.GetAllInChildren<RectTransform>()) {
        if (each->gameObject.name != element) continue;
        const auto* control = each->gameObject.Get<Selectable>();
        if (!control || control->IsUsable()) return each;
    }
    return nullptr;
}

Routine Worker::ClickOn(Ref<RectTransform> element, Vector2 place) {
    for (int moves = 0; moves < 10 && element && Computer(); ++moves) {
        Vector2 way = Desk::WayTo(*Computer(), *Player::Local()->ViewCamera(), *element, place);
        if (way.Length() < 2) break;
        _mouse->Set("delta", way);
        co_await NextFrame{};
    }
    if (!element) co_return;
    co_await Click();
    co_await Seconds{double(random.Float(0.2f, 1))};
}

Routine Worker::ClickOn(std::string element) {
    if (RectTransform* found = Find(element)) co_await ClickOn(found);
}
