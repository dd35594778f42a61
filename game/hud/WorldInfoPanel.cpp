#include "game/hud/WorldInfoPanel.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "game/player/Player.h"
#include "game/player/items/IWorldInfo.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(WorldInfoPanel) {
    FIELDS(canvasGroup, cardRoot, titleText, attributeContent, textRowPrefab, meterRowPrefab, plainRowPrefab,
           fadeDuration, range, probeRadius, releaseAngle, releaseRangePadding, heightOffset, moveSmoothing);
    type.order = 10; // after the camera has moved
}

IWorldInfo* WorldInfoPanel::InfoOn(const Ref<Component>& component) {
    auto* info = component ? dynamic_cast<IWorldInfo*>(component.Get()) : nullptr;
    return info && info->ShowInfo() ? info : nullptr;
}

void WorldInfoPanel::LateUpdate() {
    constexpr double LookInterval = 0.1;
    const Player* player = Player::Local();
    const Camera* eye = player ? player->ViewCamera() : nullptr;
    if (!eye) {
        _target = nullptr;
    } else if (Time::Now() >= _nextLook) {
        _nextLook = Time::Now() + LookInterval;
        _target = FindTarget(*eye);
    }
    if (!InfoOn(_target)) _target = nullptr;

    float goal = _target && _shown == _target ? 1 : 0;
    canvasGroup->alpha = MoveTowards(canvasGroup->alpha, goal, Time::Delta() / fadeDuration);
    if (_shown != _target && canvasGroup->alpha <= 0) {
        _shown = _target;
        _velocity = {};
        if (_shown) _place = AnchorOf(_shown);
    }
    const IWorldInfo* info = InfoOn(_shown);
    if (!info || !eye) return;
    Place(*eye);
    titleText->text = info->GetInfoTitle();
    _attributes.clear();
    info->GetInfoAttributes(_attributes);
    _rows.Show(_attributes, *attributeContent,
               {textRowPrefab.Get(), meterRowPrefab.Get(), plainRowPrefab.Get()});
}

// ---- What is looked at

Component* WorldInfoPanel::FindTarget(const Camera& eye) const {
    auto infoAbove = [](const Component* component) -> Component* {
        auto* info = component ? component->gameObject.GetInParents<IWorldInfo>() : nullptr;
        return info && info->ShowInfo() ? dynamic_cast<Component*>(info) : nullptr;
    };
    auto highlighted = Player::Local()->GetItemHolder()->FindInteractTarget();
    if (highlighted.kind != PlayerItemHolder::InteractTarget::Drop)
        if (Component* found = infoAbove(highlighted.hit.collider)) return found;
    if (Component* found = infoAbove(Probe(eye))) return found;
    return StillLooksAt(_target, eye) ? _target.Get() : nullptr;
}

Component* WorldInfoPanel::Probe(const Camera& eye) const {
    RaycastHit hit;
    const Transform& from = eye.transform;
    return Physics::SphereCast(from.Position(), probeRadius, from.Forward(), hit, range) ? hit.collider
                                                                                         : nullptr;
}

bool WorldInfoPanel::StillLooksAt(const Ref<Component>& target, const Camera& eye) const {
    if (!target) return false;
    Vector3 from = eye.transform.Position(), ahead = eye.transform.Forward(),
            place = target->transform.Position();
    float angle = Min(Angle(ahead, place - from), Angle(ahead, AnchorOf(target) - from));
    return Distance(from, place) <= range + releaseRangePadding && angle <= releaseAngle;
}

// ---- The card

Vector3 WorldInfoPanel::AnchorOf(const Ref<Component>& component) const {
    const Transform* anchor = dynamic_cast<IWorldInfo*>(component.Get())->InfoAnchor();
    return (anchor ? *anchor : component->transform).Position() + Vector3::Up() * heightOffset;
}

void WorldInfoPanel::Place(const Camera& eye) {
    _place = SmoothDamp(_place, AnchorOf(_shown), _velocity, moveSmoothing, Time::Delta());
    Vector3 view = eye.WorldToViewport(_place);
    // The transform itself moves: a new anchored position would have all layouts made anew.
    Rect screen = gameObject.Get<RectTransform>()->GetRect();
    cardRoot->transform.SetLocalPosition(
        {screen.x + view.x * screen.width, screen.y + view.y * screen.height, 0});
    cardRoot->gameObject.SetActive(view.z > 0);
}
