// What there is to do beside the egg: desks with computers, the scaffold, and pipes that leak.
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/ui/controls/Button.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/computer/ComputerStation.h"
#include "game/computer/testing/Desk.h"
#include "game/events/damage/BurstPipe.h"
#include "game/events/damage/PipeLeak.h"
#include "game/facility/BadgeReader.h"
#include "game/items/PlayerItemHolder.h"
#include "game/player/Player.h"
#include "game/scaffold/PlacementGhost.h"
#include "game/scaffold/ScaffoldBoltVisual.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/Toolbox.h"
#include "game/simulations/testing/Worker.h"
#include "game/tools/Hammer.h"

// Sits down at a computer and presses what is there: shops, upgrades, mail.
Routine Worker::UseDesk() {
    auto desks = GameObject::FindAll<ComputerStation>();
    ComputerStation* desk = desks[size_t(_random.Int(0, int(desks.size())))];
    if (desk->IsOccupied()) co_return;
    Note("goes to the desk '" + desk->gameObject.id + "'");
    Vector3 seat = desk->SeatPoint()->Position();
    co_await WalkTo(seat, 1);
    if (Distance(Feet(), seat) > 2) co_return;
    bool isReady = true;
    BadgeReader* reader = desk->GetBadgeReader();
    if (reader && !reader->HasBadge()) co_await Use(reader, isReady);
    co_await Seconds{0.8};
    co_await Use(desk, isReady);
    co_await Seconds{0.8};
    if (Player::Local()->CurrentStation() == desk) Note("works at the desk '" + desk->gameObject.id + "'");
    for (int clicks = _random.Int(2, 9); clicks > 0 && Player::Local()->CurrentStation() == desk; --clicks) {
        std::vector<Ref<Button>> buttons;
        for (Button* button : desk->gameObject.GetAllInChildren<Button>()) buttons.push_back(button);
        if (buttons.empty()) break;
        Ref<Button> button = buttons[size_t(_random.Int(0, int(buttons.size())))];
        for (int moves = 0; moves < 10 && button; ++moves) {
            Vector2 way =
                Desk::WayTo(*desk, *Player::Local()->ViewCamera(), *button->gameObject.Get<RectTransform>());
            if (way.Length() < 2) break;
            _mouse->Set("delta", way);
            co_await NextFrame{};
        }
        co_await Click("leftButton");
        co_await Seconds{double(_random.Float(0.2f, 1))};
    }
    for (int tries = 0; tries < 5 && Player::Local()->CurrentStation(); ++tries) {
        co_await Tap(Key::Escape);
        co_await Seconds{0.5};
    }
    if (Player::Local()->CurrentStation())
        throw std::runtime_error("nobody can leave the desk " + desk->gameObject.id);
    if (reader && reader->SignedInPlayer() == Player::Local()) co_await Use(reader, isReady);
}

// A tower of one storey, three metres wide, in the pit: what is missing of it is built, from the ground up.
Routine Worker::BuildScaffold() {
    using enum PieceType;
    struct Part {
        PieceType type;
        Vector3 aim; // from the first pole's foot
        Vector3Int cell;
    };
    static const std::vector<std::vector<Part>> steps{
        {{Pole, {0, 0, 0}, {11, 0, 7}},
         {Pole, {3, 0, 0}, {12, 0, 7}},
         {Pole, {0, 0, 3}, {11, 0, 8}},
         {Pole, {3, 0, 3}, {12, 0, 8}}},
        {{CrossBeamH, {1.5f, 3, 0}, {24, 2, 15}},
         {CrossBeamH, {0, 3, 1.5f}, {23, 2, 16}},
         {CrossBeamH, {1.5f, 3, 3}, {24, 2, 17}},
         {CrossBeamH, {3, 3, 1.5f}, {25, 2, 16}}},
        {{FullFloor, {1.5f, 3, 1.5f}, {24, 2, 16}}, {Ladder, {1.5f, 3, 0}, {24, 2, 15}}}};
    const ScaffoldGrid& grid = ScaffoldManager::Instance()->Grid();
    const Vector3 foot = grid.CellToWorld({11, 0, 7});
    auto stands = [&](const Part& part) {
        for (const auto& [id, piece] : grid.pieces)
            if (piece.type == part.type && piece.gridCell == part.cell) return true;
        return false;
    };
    PlayerItemHolder& hands = *Player::Local()->GetItemHolder();
    for (const auto& step : steps) {
        bool isReady = false;
        if (!std::ranges::all_of(step, stands)) {
            Note("fetches a toolbox");
            co_await Take([](HeldItem& item) { return dynamic_cast<Toolbox*>(&item); }, isReady);
            if (!isReady) co_return;
            Note("builds");
            co_await WalkTo(foot + Vector3(1.2f, 0, -2.6f));
            for (const Part& part : step) {
                auto* box = dynamic_cast<Toolbox*>(hands.CurrentItem());
                if (stands(part) || !box || box->IsEmpty()) continue;
                for (int turns = 0; turns < 20 && box->CurrentPieceType() != part.type; ++turns) {
                    _mouse->Set("scroll", Vector2(0, -1));
                    co_await Seconds{0.1};
                }
                co_await LookAt(foot + part.aim);
                co_await Seconds{0.3};
                auto* ghost = GameObject::Find<PlacementGhost>(true);
                if (ghost && ghost->IsValid() && ghost->TargetCell() == part.cell)
                    co_await Click("leftButton");
                co_await Seconds{0.4};
            }
        }
        auto isLoose = [](const ScaffoldBoltVisual* bolt) { return bolt->Tightness() < 1; };
        if (std::ranges::any_of(ScaffoldBoltVisual::Active(), isLoose)) {
            Note("fetches a hammer");
            co_await Take([](HeldItem& item) { return dynamic_cast<Hammer*>(&item); }, isReady);
            if (!isReady) co_return;
            Note("bolts");
            for (int bolts = 0; bolts < 30; ++bolts) {
                auto loose = std::ranges::find_if(ScaffoldBoltVisual::Active(), isLoose);
                if (loose == ScaffoldBoltVisual::Active().end()) break;
                Vector3 place = (*loose)->AimPoint(), middle = foot + Vector3(1.5f, 0, 1.5f);
                Vector3 inward = middle - place;
                inward.y = 0;
                co_await WalkTo(Vector3(place.x, -1.5f, place.z) + inward.Normalized() * 0.9f, 0.2f);
                if (Distance(Eyes(), place) > 3) co_return;
                co_await Strike(place, "leftButton", 2.5f);
            }
        }
        if (!std::ranges::all_of(step, stands)) co_return;
    }
    if (Feet().y > foot.y + 2) co_return; // is up there
    Note("climbs the scaffold");
    co_await WalkTo(foot + Vector3(1.5f, 0, -0.8f), 0.2f);
    co_await LookAt(foot + Vector3(1.5f, 1.6f, 3));
    _keyboard->Set(Key::W, true);
    co_await Seconds{4};
    _keyboard->Set(Key::W, false);
}

// With a bucket of what the pipe takes, one leak after the other.
Routine Worker::PatchPipe() {
    auto pipes = BurstPipe::All();
    auto leaking = std::ranges::find_if(pipes, &BurstPipe::IsLeaking);
    if (leaking == pipes.end()) co_return;
    BurstPipe& pipe = **leaking;
    bool isReady = false;
    Note("fetches something for a leak");
    co_await Take([&](HeldItem& item) { return pipe.Accepts(&item); }, isReady);
    if (!isReady) co_return;
    Note("patches a pipe");
    co_await WalkTo(pipe.transform.ToWorldPoint({0, 0, 1.4f}), 0.5f);
    for (PipeLeak* leak : pipe.gameObject.GetAllInChildren<PipeLeak>())
        if (pipe.IsLeakOpen(*leak) && pipe.Accepts(Player::Local()->GetItemHolder()->CurrentItem()))
            co_await Use(leak, isReady);
}
