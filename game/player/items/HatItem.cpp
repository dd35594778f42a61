#include "game/player/items/HatItem.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/effects/LyingShadow.h"
#include "game/player/Player.h"
#include "game/player/items/PlayerHatWearer.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/motor/GroundLayers.h"
#include "game/services/TimelapseRender.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(HatItem) {
    PRIVATE_FIELDS(itemNameKey, worldInfoKey, headPositionOffset, headRotationOffset,
                   firstPersonPositionOffset, firstPersonRotationOffset, swayMoveAmount, swayLookAmount,
                   swayFrequency, swayMaxOffset, swayMaxTilt, wearDuration, wearEase, removedAtDayRollover,
                   requiresBareHead, wearSound);
}

static PeerLocal<std::vector<Ref<HatItem>>> s_worn;
static FrameHook s_follow(FrameStep::LateUpdate, "Hats", &HatItem::FollowAll, 1);

static PlayerHatWearer* WearerOf(const PlayerItemHolder& holder) {
    const Player* player = holder.GetPlayer();
    return player ? player->gameObject.Get<PlayerHatWearer>() : nullptr;
}

void HatItem::Awake() {
    Interactable::Awake();
    gameObject.Add<LyingShadow>();
    for (Collider* collider : gameObject.GetAllInChildren<Collider>(true)) _colliders.emplace_back(collider);
    TimelapseRender::Begun().Add(this, [this](Camera&) { BeginPicture(); });
    TimelapseRender::Ended().Add(this, [this] { EndPicture(); });
}

void HatItem::OnDestroy() { std::erase(*s_worn, this); }

bool HatItem::CanInteract(PlayerItemHolder& holder) {
    const PlayerHatWearer* wearer = WearerOf(holder);
    return wearer && !_isWorn && wearer->HasRoomFor(*this);
}

Tips::Tip HatItem::WhyNot(const PlayerItemHolder& holder) const {
    const PlayerHatWearer* wearer = WearerOf(holder);
    return {wearer && !wearer->HasRoomFor(*this) ? "Tip_HatOnHead" : ""};
}

void HatItem::Interact(PlayerItemHolder& holder) {
    if (PlayerHatWearer* wearer = WearerOf(holder))
        wearer->RequestWear(*this);
    else
        LogError("[HatItem] '{}': player '{}' has no PlayerHatWearer", gameObject.name,
                 holder.gameObject.name);
}

std::string HatItem::GetInfoTitle() const { return LocalizationManager::Get(_itemNameKey); }

void HatItem::GetInfoAttributes(std::vector<ItemAttribute>& attributes) const {
    attributes.push_back(ItemAttribute::Plain(LocalizationManager::Get(_worldInfoKey)));
}

void HatItem::AttachTo(Transform& headBone, GameObject* firstPersonView, bool animate) {
    if (!std::exchange(_isWorn, true)) s_worn->emplace_back(this);
    for (const Ref<Collider>& collider : _colliders)
        if (collider) collider->SetEnabled(false);
    _headBone = headBone.gameObject;
    _firstPersonView = firstPersonView;
    ResetSway();
    _wearing.Cancel();
    _wearBlend = 1;
    if (!animate || _wearDuration <= 0) return Follow();
    _wornFrom = {transform.Position(), transform.Rotation()};
    _wearBlend = 0;
    _wearing = StartTween(gameObject, _wearDuration, [this](float share) { _wearBlend = share; },
                          {.ease = _wearEase});
}

void HatItem::Detach() {
    if (_isWorn) LayDown();
    _wearing.Cancel();
    _headBone = _firstPersonView = nullptr;
    ResetSway();
    _isWorn = false;
    _wearBlend = 1;
    std::erase(*s_worn, this);
    for (const Ref<Collider>& collider : _colliders)
        if (collider) collider->SetEnabled(true);
}

// Hats have no physics, so it can't fall by itself. Players who leave drop what is in their pockets below it.
void HatItem::LayDown() {
    static const uint32_t floors = GroundLayers() & ~Layers::Mask({"Items"});
    RaycastHit floor;
    if (!Physics::Raycast(transform.Position(), -Vector3::Up(), floor, Physics::Anywhere, floors)) return;
    Vector3 ahead = transform.Forward();
    transform.SetPose(floor.point, Quaternion::LookRotation(ahead.Flat()));
}

// Position

static ItemPose Under(const GameObject& object, Vector3 offset, Vector3 eulerAngles) {
    Quaternion rotation = object.transform.Rotation();
    return {object.transform.Position() + rotation * offset, rotation * Quaternion::Euler(eulerAngles)};
}

ItemPose HatItem::OnHead() const { return Under(*_headBone, _headPositionOffset, _headRotationOffset); }

ItemPose HatItem::BeforeEyes() const {
    return Under(*_firstPersonView, _firstPersonPositionOffset + _sway.offset,
                 _firstPersonRotationOffset + _sway.tilt);
}

void HatItem::FollowAll() {
    for (size_t i = 0; i < s_worn->size(); ++i)
        if (HatItem* hat = (*s_worn)[i].Get()) hat->Follow();
}

void HatItem::Follow() {
    if (!_headBone) return;
    if (_firstPersonView) UpdateSway();
    ItemPose pose = _firstPersonView ? BeforeEyes() : OnHead();
    if (_wearBlend < 1) {
        pose.position = Lerp(_wornFrom.position, pose.position, Clamp01(_wearBlend));
        pose.rotation = Slerp(_wornFrom.rotation, pose.rotation, _wearBlend);
    }
    transform.SetPose(pose.position, pose.rotation);
}

// In pictures for other eyes, the wearer has it on the head too.

void HatItem::BeginPicture() {
    if (!_headBone || !_firstPersonView) return;
    _beforePicture = {transform.Position(), transform.Rotation()};
    ItemPose pose = OnHead();
    transform.SetPose(pose.position, pose.rotation);
}

void HatItem::EndPicture() {
    if (auto pose = std::exchange(_beforePicture, {})) transform.SetPose(pose->position, pose->rotation);
}
