#include "engine/audio/AudioSource.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/creatures/Grub.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/player/Player.h"
#include "game/simulations/testing/Worker.h"

// Their marks fade after two minutes.
void Worker::RememberFinds() {
    const auto* egg = GameObject::Find<TerrainDepositManager>();
    if (!egg) return;
    for (const Deposit& deposit : egg->Deposits())
        if (egg->RevealStrength01(deposit) > 0.2f) finds.insert(deposit.id);
}

// A grub that stays silent for long, even with the worker nearby, is gone.
void Worker::Update() {
    constexpr double Interval = 0.2, Patience = 25;
    constexpr float Near = 6;
    if (Time::Now() < _listensAgain || !Player::Local()) return;
    _listensAgain = Time::Now() + Interval;
    RememberFinds();
    for (const AudioSource* source : GameObject::FindAll<AudioSource>()) {
        if (!source->IsPlaying() || !source->clip || !source->clip->name.starts_with("GrubChatter")) continue;
        Vector3 place = source->transform.Position();
        bool isLoose = std::ranges::any_of(GameObject::FindAll<Grub>(), [&](const Grub* grub) {
            return grub->IsTicking() && Distance(grub->transform.Position(), place) < 1;
        });
        if (isLoose) continue;
        std::erase_if(grubs, [&](const Chatter& each) { return Distance(each.place, place) < 0.4f; });
        grubs.push_back({place, Time::Now()});
    }
    std::erase_if(grubs, [&](Chatter& each) {
        if (Distance(each.place, Feet()) > Near) each.time = Max(each.time, Time::Now() - Patience / 2);
        return Time::Now() > each.time + Patience;
    });
}
