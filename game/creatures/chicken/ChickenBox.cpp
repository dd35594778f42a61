#include "game/creatures/chicken/ChickenBox.h"

#include "engine/animation/Animator.h"
#include "engine/base/Log.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/math/Shapes.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/Light.h"
#include "game/broadcast/PADirector.h"
#include "game/creatures/chicken/CookedChicken.h"
#include "game/daycycle/GameEndController.h"
#include "game/notices/HudWaypoints.h"
#include "game/player/items/ClientHands.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(ChickenBox) {
    PRIVATE_FIELDS(spotlight, waypoint, packPoint, boxedChicken, peanuts, movingBox, arriveFrom, conveyorEnd,
                   packParticles, lidAnimator, arriveCurve, travelCurve, spotlightSound, packSound,
                   lidCloseSound, rollLoop, readyDelay, spotlightFadeIn, readyAnnouncement, lidCloseTrigger,
                   packSpeed, packArc, packEndScale, peanutsRise, peanutsRiseDuration, lidCloseDelay,
                   lidCloseDuration, arriveDuration, departDelay, travelDuration, endAfterDepartSeconds,
                   rollFadeOut);
    COMMAND(CmdPack, AnyClient);
}
COMPONENT_CLASS(ChickenBoxInteractable) { FIELDS(box); }

void ChickenBox::Awake() {
    auto check = [&](bool isThere, const char* what) {
        if (!isThere) LogError("ChickenBox: '{}' is not assigned.", what);
    };
    check(bool(_spotlight), "_spotlight"), check(bool(_waypoint), "_waypoint"),
        check(bool(_packPoint), "_packPoint");
    check(bool(_boxedChicken), "_boxedChicken"), check(bool(_packParticles), "_packParticles");
    check(bool(_peanuts), "_peanuts"), check(bool(_lidAnimator), "_lidAnimator");
    check(bool(_movingBox), "_movingBox"), check(bool(_conveyorEnd), "_conveyorEnd");
    check(bool(_arriveFrom), "_arriveFrom");
    if (_movingBox) {
        _restPos = _movingBox->transform.Position();
        if (_arriveFrom) _movingBox->transform.SetPosition(_arriveFrom->transform.Position());
    }
    if (_spotlight) {
        _spotlightIntensity = _spotlight->intensity;
        _spotlight->gameObject.SetActive(false);
    }
    if (_boxedChicken) _boxedChicken->SetActive(false);
}

// On the server

void ChickenBox::ServerArm() {
    SERVER_ONLY();
    if (_state == State::Dormant) StartRoutine(Arrive());
}

Routine ChickenBox::Arrive() {
    co_await Seconds{_readyDelay};
    if (_state != State::Dormant) co_return;
    _state = State::Arriving;
    if (PADirector* announcer = PADirector::Instance(); announcer && !_readyAnnouncement.empty())
        announcer->ServerAnnounce(_readyAnnouncement);
    co_await Seconds{_arriveDuration};
    if (_state == State::Arriving) _state = State::Ready;
}

// Only the player holding the chicken can pack it.
void ChickenBox::CmdPack(Connection& sender, Ref<CookedChicken> chicken) {
    if (!IsReady() || !chicken || !chicken->holder || !_packPoint) return;
    auto* hands = chicken->holder->gameObject.GetInParents<NetworkItemSync>();
    if (!hands || hands->Owner() != &sender || !ClientHands::Reach(sender, transform.Position())) return;
    hands->ServerTakeItem(chicken.Get());
    ServerPack(*chicken);
}

// Takes a chicken that is dropped in, even by somebody standing in front of it. One that is thrown onto the hatch goes
// in, too, since nobody could reach it there.
void ChickenBox::Update() {
    if (!IsServer() || !IsReady() || !_packPoint) return;
    constexpr Bounds InCrate{{-0.8f, -1, -0.7f}, {0.8f, 1, 0.7f}}, OnHatch{{-0.9f, 2.2f, 0}, {0.9f, 3, 1.7f}};
    for (CookedChicken* chicken : GameObject::FindAll<CookedChicken>()) {
        Vector3 place = chicken->transform.Position();
        bool isHere = InCrate.Contains(_packPoint->transform.ToLocalPoint(place)) ||
                      OnHatch.Contains(transform.ToLocalPoint(place));
        if (isHere && chicken->IsFree()) return ServerPack(*chicken);
    }
}

void ChickenBox::ServerPack(CookedChicken& chicken) {
    float distance = Distance(chicken.transform.Position(), _packPoint->transform.Position());
    float flightDuration = Max(0.25f, distance / _packSpeed);
    chicken.ServerBeginPack(flightDuration, _packEndScale);
    _state = State::Packing;
    StartRoutine(Pack(chicken, flightDuration));
}

Routine ChickenBox::Pack(Ref<CookedChicken> chicken, float flightDuration) {
    PublishRest(*chicken);
    Vector3 from = chicken->transform.Position(), to = _packPoint->transform.Position();
    Quaternion turn = chicken->transform.Rotation(), rest = _packPoint->transform.Rotation();
    auto* body = chicken->gameObject.Get<Rigidbody>();
    for (float t = 0; chicken && t < 1;) {
        co_await NextFrame{};
        t = Min(1, t + Time::Delta() / flightDuration);
        if (!chicken) break;
        Vector3 place = Lerp(from, to, t) + Vector3(0, 4 * _packArc * t * (1 - t), 0);
        chicken->transform.SetPose(place, Slerp(turn, rest, t));
        if (body) body->Teleport(place, Slerp(turn, rest, t));
    }
    if (chicken) chicken->ServerFinishPack();
    _state = State::Packed;
    co_await Seconds{_lidCloseDelay + _lidCloseDuration + _departDelay + _endAfterDepartSeconds};
    if (GameEndController* end = GameEndController::Instance())
        end->ServerEndGame(GameEnding::Cooked);
    else
        LogError("ChickenBox: no GameEndController");
}

void ChickenBox::PublishRest(const CookedChicken& chicken) {
    const Transform* model = chicken.Model();
    if (!model) return;
    const Transform &item = chicken.transform, &rest = _packPoint->transform;
    Vector3 own = item.WorldScale(), size = model->WorldScale();
    Vector3 scale = item.LocalScale() * _packEndScale;
    _boxedPos = rest.Position() + rest.Rotation() * (item.ToLocalPoint(model->Position()) * scale);
    _boxedRot = rest.Rotation() * (item.Rotation().Inverse() * model->Rotation());
    _boxedScale = scale * Vector3(size.x / own.x, size.y / own.y, size.z / own.z);
}

// On every peer

void ChickenBox::RequestPack(PlayerItemHolder& holder) {
    if (auto* chicken = dynamic_cast<CookedChicken*>(holder.CurrentItem()))
        Send<&ChickenBox::CmdPack>(Ref<CookedChicken>(chicken));
}

void ChickenBox::ShowState() {
    if (_state == State::Dormant) return;
    if (!_shown) Show(_state == State::Arriving);
    if (_waypoint) {
        if (_state == State::Arriving || _state == State::Ready)
            HudWaypoints::Show(*_waypoint);
        else
            HudWaypoints::Clear(_waypoint->Key());
    }
    if (_state == State::Packed) StartRoutine(CloseAndLeave());
}

void ChickenBox::Show(bool rideIn) {
    _shown = true;
    if (_spotlight) {
        _spotlight->gameObject.SetActive(true);
        StartTween(_spotlight->gameObject, 0.0f, _spotlightIntensity, _spotlightFadeIn,
                   [light = _spotlight](float intensity) { light->intensity = intensity; });
        SoundFX::PlayAttached(_spotlightSound, _spotlight->transform);
    }
    if (!_movingBox) return;
    if (rideIn && _arriveDuration > 0)
        Ride(_restPos, _arriveDuration, _arriveCurve, Ease::OutSine);
    else
        _movingBox->transform.SetPosition(_restPos);
}

void ChickenBox::Ride(Vector3 to, float seconds, const Curve& curve, Ease ease) {
    Transform& crate = _movingBox->transform;
    CancelTweens(*_movingBox);
    _roll.Stop();
    _roll = SoundFX::PlayLoopAttached(_rollLoop, crate);
    StartTween(*_movingBox, crate.Position(), to, seconds,
               [&crate](Vector3 place) { crate.SetPosition(place); },
               {.ease = ease, .curve = curve, .done = [this] { _roll.Stop(_rollFadeOut); }});
}

Routine ChickenBox::CloseAndLeave() {
    const Transform& crate = _movingBox ? _movingBox->transform : transform;
    if (_boxedChicken) {
        Transform& copy = _boxedChicken->transform;
        Vector3 above = copy.Parent() ? copy.Parent()->WorldScale() : Vector3::One(), size = _boxedScale;
        copy.SetPose(_boxedPos, _boxedRot);
        copy.SetLocalScale({size.x / above.x, size.y / above.y, size.z / above.z});
        _boxedChicken->SetActive(true);
    }
    if (_packParticles) _packParticles->Play();
    SoundFX::PlayAttached(_packSound, crate);
    if (_peanuts) {
        Transform& peanuts = _peanuts->transform;
        Vector3 low = peanuts.LocalPosition();
        StartTween(*_peanuts, low, low + Vector3(0, _peanutsRise, 0), _peanutsRiseDuration,
                   [&peanuts](Vector3 place) { peanuts.SetLocalPosition(place); },
                   {.ease = Ease::OutElastic});
    }
    co_await Seconds{_lidCloseDelay};
    if (_lidAnimator) _lidAnimator->SetTrigger(_lidCloseTrigger);
    SoundFX::PlayAttached(_lidCloseSound, crate);
    co_await Seconds{_lidCloseDuration + _departDelay};
    if (_movingBox && _conveyorEnd)
        Ride(_conveyorEnd->transform.Position(), _travelDuration, _travelCurve, Ease::InSine);
}

void ChickenBoxInteractable::Awake() {
    Super::Awake();
    if (!box) LogError("ChickenBoxInteractable '{}': box not assigned.", gameObject.name);
}

bool ChickenBoxInteractable::CanInteract(PlayerItemHolder& holder) {
    return box && box->IsReady() && dynamic_cast<CookedChicken*>(holder.CurrentItem());
}
