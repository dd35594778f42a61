// The held item in front of the body, and the hands on it. Every peer does this for its own copy of the player.
#include "engine/animation/Animator.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "game/player/Player.h"
#include "game/player/body/PlayerCharacterModel.h"
#include "game/player/body/PlayerEffort.h"
#include "game/player/body/PlayerHandIK.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/motor/PlayerCharacter.h"

bool PlayerItemHolder::IsHandUsedByItem(HoldHand hand) const {
    return _currentItem && (_currentItem->PrimaryHand() == hand || _currentItem->HasSecondaryGrip());
}

std::optional<Vector3> PlayerItemHolder::GetSightOrigin(const HeldItem& item) const {
    bool isFresh = item.holder == this && Time::FrameNumber() - _sightFrame < 2;
    return isFresh ? std::optional(_sightOrigin) : std::nullopt;
}

static Vector3 Flat(Vector3 direction, Vector3 otherwise) {
    direction.y = 0;
    return direction.SqrLength() > 0.001f ? direction.Normalized() : otherwise;
}

float PlayerItemHolder::CrouchBlend() {
    bool crouches = playerCharacter && playerCharacter->IsCrouching();
    _crouchBlend = MoveTowards(_crouchBlend, crouches ? 1 : 0, Time::Delta() / crouchBlendTime);
    return _crouchBlend * _crouchBlend * (3 - 2 * _crouchBlend);
}

HoldContext PlayerItemHolder::BuildHoldContext(const HeldItem& item) {
    const Transform& motor = motorTransform->transform;
    const Transform& model = modelTransform ? modelTransform->transform : motor;
    Vector3 aim = _aim.rotation.Forward();
    Vector3 body = Flat(model.Forward(), {0, 0, 1});
    Vector3 ahead = Slerp(body, Flat(aim, motor.Forward()), item.LookInfluence());
    if (ahead.SqrLength() < 0.001f) ahead = body;
    Vector3 right = Cross(Vector3::Up(), ahead);
    float pitch = Asin(Clamp(-aim.y, -1.0f, 1.0f)) * RadToDeg; // positive looks down
    float crouch = CrouchBlend();

    float height = holdHeight + crouchOffset.y * crouch - item.VerticalPitchInfluence() * pitch / 90;
    Vector3 anchor = motor.Position() + Vector3::Up() * height +
                     ahead * (holdForward + crouchOffset.z * crouch) + right * (crouchOffset.x * crouch);
    return {.anchorPosition = anchor,
            .motorPosition = motor.Position(),
            .aimRotation = _aim.rotation,
            .bodyRotation = Quaternion::LookRotation(body),
            .aimDirection = aim,
            .aimOrigin = _aim.origin,
            .useHeld = _use,
            .secondaryUseHeld = _secondaryUse,
            .scroll = _scroll};
}

void PlayerItemHolder::DriveHeldItem() {
    if (!_currentItem || !motorTransform || _currentItem->holder != this) return;
    HeldItem& item = *_currentItem;
    HoldContext context = BuildHoldContext(item);
    // Otherwise the parts of a fast cart would seem to hit what its riders hold.
    if (_player && _player->CurrentStation())
        item.CarryWallCheckPoints(context.motorPosition - _posedAtMotor);
    _posedAtMotor = context.motorPosition;
    ItemPose pose = item.ApplySpring(context.motorPosition, item.ComputeHold(context), Time::Delta());

    _sightOrigin =
        context.motorPosition + Vector3::Up() * (wallCheckOriginHeight + crouchOffset.y * _crouchBlend);
    _sightFrame = Time::FrameNumber();
    ItemPose free = pose;
    pose.position = item.ApplyWallAvoidance(_sightOrigin, pose);
    pose.position = ClampToArmReach(item, pose);
    item.transform.SetPose(pose.position, pose.rotation);
    if (_player && _player->IsOwner()) {
        free.position = ClampToArmReach(item, free);
        free.position = KeepFromEyes(item, free);
        _pushedBack = pose.position - free.position;
        pose = free;
    }
    SetHandIK(item, pose);
}

void PlayerItemHolder::ShowEffort() const {
    auto* body = _currentItem && handIK ? handIK->gameObject.Get<PlayerEffort>() : nullptr;
    if (!body) return;
    auto [lift, blow] = _currentItem->BodyEffort();
    body->Strike(lift, blow);
}

// No hand can be farther from its shoulder than the arm is long.
Vector3 PlayerItemHolder::ClampToArmReach(const HeldItem& item, ItemPose pose) const {
    const Animator* animator = handIK ? handIK->gameObject.Get<Animator>() : nullptr;
    if (!animator) return pose.position;
    bool left = item.PrimaryHand() == HoldHand::Left;
    const Transform* upper = animator->Bone(left ? HumanBone::LeftUpperArm : HumanBone::RightUpperArm);
    const Transform* lower = animator->Bone(left ? HumanBone::LeftLowerArm : HumanBone::RightLowerArm);
    const Transform* hand = animator->Bone(left ? HumanBone::LeftHand : HumanBone::RightHand);
    if (!upper || !lower || !hand) return pose.position;
    float reach = reachFraction * (Distance(upper->Position(), lower->Position()) +
                                   Distance(lower->Position(), hand->Position()));
    ItemPose grip = item.GetPrimaryGripPose(pose);
    Vector3 wrist = grip.position - grip.rotation * PlayerHandIK::ToHandle(item.GripRadius());
    Vector3 way = wrist - upper->Position();
    float length = way.Length();
    return length > Max(reach, 0.001f) ? pose.position - way * ((length - reach) / length) : pose.position;
}

// Players working at their own feet would otherwise see little but the hand at the near end of the tool.
Vector3 PlayerItemHolder::KeepFromEyes(const HeldItem& item, ItemPose pose) const {
    constexpr float Nearest = 0.45f;
    Vector3 way = item.GetPrimaryGripPose(pose).position - _aim.origin;
    float length = way.Length();
    return length < Nearest ? pose.position + way * (Nearest / Max(length, 0.01f) - 1) : pose.position;
}

// Walls push items back towards their holder, who would see them grow or disappear from view. Holders see their own
// items and arms where they would be without walls, but scaled down and closer to the eye: this looks the same, and no
// wall hides them.
PlayerItemHolder::InView PlayerItemHolder::SeenFrom(Vector3 eye) const {
    const PlayerCharacterModel* body = playerCharacter ? playerCharacter->GetModel() : nullptr;
    ItemPose pose{_currentItem->transform.Position() - _pushedBack * _pickupBlend +
                      (body ? body->EyesBack() : Vector3()),
                  _currentItem->transform.Rotation()};
    float share = _currentItem->FreeShare(eye, pose);
    return {Lerp(eye, pose.position, share), share};
}

namespace {
struct Drawn {
    Ref<HeldItem> item;
    Vector3 position, scale; // restored after drawing
    Ref<PlayerCharacterModel> body;
};
PeerLocal<Drawn> s_drawn;

FrameHook s_bring(FrameStep::Present, "Held item before the eyes", &PlayerItemHolder::BringIntoView, 50);
FrameHook s_return(
    FrameStep::Present, "Held item back in hand",
    [] {
        auto [item, position, scale, body] = std::exchange(*s_drawn, {});
        if (body) body->ShowArmsInPlace();
        if (!item) return;
        item->transform.SetLocalPosition(position);
        item->transform.SetLocalScale(scale);
    },
    150);
}

void PlayerItemHolder::BringIntoView() {
    constexpr float OwnEyes = 1; // other cameras show the player from outside
    const Camera* camera = Graphics::IsOpen() ? Camera::PlayerView() : nullptr;
    const Player* player = camera ? Player::Local() : nullptr;
    const PlayerItemHolder* hands = player ? player->GetItemHolder() : nullptr;
    if (!hands || !hands->_currentItem || hands->_currentItem->holder != hands) return;
    Vector3 eye = camera->transform.Position();
    if (Distance(eye, hands->_aim.origin) > OwnEyes) return;
    Transform& item = hands->_currentItem->transform;
    *s_drawn = {hands->_currentItem, item.LocalPosition(), item.LocalScale(),
                player->GetCharacter()->GetModel()};
    InView seen = hands->SeenFrom(eye);
    if (s_drawn->body) s_drawn->body->ShowArms(eye, seen.scale);
    item.SetPosition(seen.position);
    item.SetLocalScale(item.LocalScale() * seen.scale);
}

void PlayerItemHolder::SetHandIK(const HeldItem& item, ItemPose pose) {
    if (!handIK) return;
    auto hold = [&](HoldHand hand, ItemPose grip) {
        handIK->Hold(hand, grip.position, grip.rotation, item.GripRadius());
    };
    HoldHand primary = item.PrimaryHand();
    hold(primary, item.GetPrimaryGripPose(pose));
    if (auto second = item.GetSecondaryGripPose(pose))
        hold(primary == HoldHand::Right ? HoldHand::Left : HoldHand::Right, *second);
}

void PlayerItemHolder::Reach(const Interactable& used) {
    PlayInteractionHand(used);
    if (networkSync) networkSync->ShowReach(used);
}

void PlayerItemHolder::PlayInteractionHand(const Interactable& used) {
    const Transform* target = used.HandTarget();
    if (!target) return;
    float share = used.HandStyle() == HandReachStyle::Pulse ? 0.5f : 1;
    _gesture = {used.HandFor(this), used.HandCloses(), target->gameObject, used.HandRotationWeight(),
                used.HandReachDuration() * share};
}

void PlayerItemHolder::UpdateInteractionHand() {
    if (_gesture.secondsLeft <= 0 || !handIK) return;
    _gesture.secondsLeft -= Time::Delta();
    if (_gesture.secondsLeft <= 0 || !_gesture.target) return;
    Vector3 position = _gesture.target->transform.Position();
    Quaternion rotation = _gesture.target->transform.Rotation();
    if (_gesture.closes)
        handIK->Hold(_gesture.hand, position, rotation, PlayerHandIK::HandleRadius, _gesture.rotationWeight);
    else
        handIK->Press(_gesture.hand, position, rotation, _gesture.rotationWeight);
}

void PlayerItemHolder::UpdateLate() {
    KeepPocketItemsWithBody();
    if (_player && _player->IsOwner()) _aim.Decide();
    if (!_currentItem || !motorTransform) return;
    HeldItem& item = *_currentItem;
    // The body might have moved since the item was posed.
    Vector3 motor = motorTransform->transform.Position();
    ItemPose pose{item.transform.Position() + motor - std::exchange(_posedAtMotor, motor),
                  item.transform.Rotation()};
    _pickupBlend += (1 - _pickupBlend) * Clamp01(Time::Delta() * pickupBlendSpeed);
    if (_pickupBlend < 0.999f) {
        pose.position = Lerp(_grabbedAt.position, pose.position, _pickupBlend);
        pose.rotation = Slerp(_grabbedAt.rotation, pose.rotation, _pickupBlend);
    }
    item.transform.SetPose(pose.position, pose.rotation);
    item.SnapshotWallCheckPoints();
}
