/*
 * Plays the shredder's side of a sale: turning rollers, their hum, the item's ride and the
 * coloured chunks. An item comes in two steps, first seized and drawn to the entrance, then shaken
 * along to the far end while the effects run. The badge sets the speed that the rollers head for
 * and the hum follows the speed they have, so Update turns them before it sets the sound. The
 * effects run until a deadline that RpcStartShred pushes forward and Update compares with the
 * clock.
 */
#include "engine/effects/ParticleSystem.h"
#include "engine/math/Noise.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkTransform.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "game/machines/MachineIndicator.h"
#include "game/machines/ShredderHintWaypoint.h"
#include "game/machines/ShreddingMachine.h"
#include "game/player/GameManager.h"

namespace {
constexpr size_t MaxChunkColors = 4;

GameObject* FindItem(uint32_t netId) {
    NetworkIdentity* identity = GameManager::GetIdentityFromNetId(netId);
    return identity ? &identity->gameObject : nullptr;
}

// From the object's position to the middle of its visible parts.
Vector3 MiddleOf(const GameObject& item) {
    // Stays empty until the first renderer, as a box that began at zero would stretch to the
    // world's origin. Without renderers the offset is zero.
    std::optional<Bounds> whole;
    for (Renderer* renderer : item.GetAllInChildren<Renderer>()) {
        if (!whole) whole = renderer->WorldBounds();
        whole->Encapsulate(renderer->WorldBounds());
    }
    // An item at x 2 whose box runs from 1 to 5 gives 1. To bring its middle to 10, callers
    // subtract that and place it at 9.
    return whole ? whole->Center() - item.transform.Position() : Vector3();
}
}

void ShreddingMachine::OnCardStateChanged() {
    _rollersReadyAt = Time::Now() + double(spinUpSeconds);
    if (!_indicator) return;
    if (CardIn())
        _indicator->SetReadyAfter(true, spinUpSeconds);
    else
        _indicator->SetReady(false);
}

void ShreddingMachine::RpcSeizeItem(uint32_t itemNetId, Vector3 dropPosition, Quaternion dropRotation) {
    if (_indicator) _indicator->Blink(acceptDelay);
    GameObject* item = FindItem(itemNetId);
    if (!item) return;
    if (auto* held = item->Get<HeldItem>()) Hold(*held);
    // Otherwise the synchronised position could overwrite the tween's.
    if (auto* mover = item->Get<NetworkTransform>()) mover->SetEnabled(false);
    // The pose comes before MiddleOf, since the offset depends on how the item is turned.
    item->transform.SetPose(dropPosition, dropRotation);
    if (!enterStart) return;
    CancelTweens(*item);
    StartTween(*item, dropPosition, enterStart->transform.Position() - MiddleOf(*item),
               placementTweenDuration, [item](Vector3 place) { item->transform.SetPosition(place); },
               {.ease = Ease::InCubic});
}

void ShreddingMachine::RpcStartShred(uint32_t itemNetId, std::vector<Color> shredColors) {
    MarkWaypointDone();
    for (ShredderHintWaypoint* hint : GameObject::FindAll<ShredderHintWaypoint>()) hint->End();
    SoundFX::PlayAt(shredSound, enterEnd ? enterEnd->transform.Position() : transform.Position());
    TintChunks(shredColors);
    // Set before the item is looked up, so a peer that can't find it still gets sound and effects.
    // Max keeps a later deadline that is already set.
    _shredEffectsUntil = Max(_shredEffectsUntil, Time::Now() + double(conveyorInDuration));

    GameObject* item = FindItem(itemNetId);
    if (!item || !enterStart || !enterEnd) return;
    Vector3 middle = MiddleOf(*item), from = enterStart->transform.Position() - middle,
            to = enterEnd->transform.Position() - middle;
    // The tween from RpcSeizeItem may still be running, and both would write the position.
    CancelTweens(*item);
    StartTween(*item, conveyorInDuration, [=, size = shakeMagnitude, hertz = shakeFrequency](float share) {
        float time = float(Time::Now()) * hertz;
        // Maps noise from 0..1 to -1..1: 0.75 becomes 0.5, or 0.0075 units at the default
        // magnitude. The three offsets read different stretches of noise, so the axes don't move
        // in step.
        auto shake = [&](float line) { return GradientNoise(time + line, 0) * 2 - 1; };
        item->transform.SetPosition(Lerp(from, to, share) +
                                    Vector3{shake(0), shake(31.41f), shake(62.83f)} * size);
    });
}

// Each chunk gets one of the item's colours, a little darker or lighter.
void ShreddingMachine::TintChunks(const std::vector<Color>& colors) {
    if (!shredChunks || colors.empty()) return;
    size_t count = std::min(colors.size(), MaxChunkColors);
    Gradient tints;
    for (size_t i = 0; i < count; ++i) {
        // Two colours give keys at 0, 0.499, 0.501 and 1. The narrow gap makes a sharp step
        // between bands, while each band runs from darker to lighter.
        float begin = float(i) / float(count), end = float(i + 1) / float(count);
        tints.colors.push_back(
            {i == 0 ? 0 : begin + 0.001f, Lerp(colors[i], Color(0, 0, 0), chunkColorVariation)});
        tints.colors.push_back(
            {i + 1 == count ? 1 : end - 0.001f, Lerp(colors[i], Color(1, 1, 1), chunkColorVariation)});
    }
    shredChunks->colors = tints;
}

void ShreddingMachine::Update() {
    TurnRollers();
    Hum();
    ShowEffects();
}

void ShreddingMachine::TurnRollers() {
    // With the defaults, full speed is reached in 360 / 720 = half a second, and stopping takes as
    // long.
    _currentRollerSpeed =
        MoveTowards(_currentRollerSpeed, CardIn() ? rollerSpeed : 0, rollerAcceleration * Time::Delta());
    if (_currentRollerSpeed == 0) return;
    auto turn = [](const Ref<GameObject>& roller, float degrees) {
        if (roller)
            roller->transform.SetLocalRotation(roller->transform.LocalRotation() *
                                               Quaternion::Euler(degrees, 0, 0));
    };
    turn(topRoller, _currentRollerSpeed * Time::Delta());
    turn(bottomRoller, -_currentRollerSpeed * Time::Delta());
}

void ShreddingMachine::Hum() {
    float speed = rollerSpeed > 0 ? Clamp01(_currentRollerSpeed / rollerSpeed) : 0;
    if (speed == 0 || !idleLoopSound) return std::exchange(_hum, {}).Stop();
    if (!_hum.IsValid()) _hum = SoundFX::PlayLoopAttached(idleLoopSound, transform);
    // At half speed the volume is halved and the pitch, with the default 0.6, is 0.8.
    _hum.SetVolume(speed * idleLoopSound->volume);
    _hum.SetPitch(Lerp(idleLoopSpinUpPitch, 1, speed));
}

void ShreddingMachine::ShowEffects() {
    bool on = Time::Now() < _shredEffectsUntil;
    // Play and Stop are called only when the state changes, not in each frame.
    if (std::exchange(_shredEffectsOn, on) == on) return;
    for (const auto& effect : shredEffects) {
        if (!effect) continue;
        on ? effect->Play() : effect->Stop();
    }
}

void ShreddingMachine::OnDisable() {
    PayingMachine::OnDisable();
    // Hum no longer runs to stop the loop. The emptied handle lets it start a new one later.
    std::exchange(_hum, {}).Stop();
}
