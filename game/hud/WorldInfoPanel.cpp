#include "game/hud/WorldInfoPanel.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(WorldInfoPanel) {
    FIELDS(canvasGroup, cardRoot, titleText, attributeContent, textRowPrefab, meterRowPrefab, plainRowPrefab,
           fadeDuration, range, probeRadius, releaseAngle, releaseRangePadding, moveSmoothing, dimAlpha,
           sideMargin, topMargin, bottomMargin);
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
    // Things behind a screen don't matter there, and limp players can't use anything.
    if (!eye || Player::IsAtScreen() || player->IsRagdolled()) {
        _target = nullptr;
    } else if (Time::Now() >= _nextLook) {
        _nextLook = Time::Now() + LookInterval;
        const AimTarget& aimed = player->GetItemHolder()->Aim().Target();
        _target = FindTarget(*eye, aimed);
        _hindrance = Hindrance(*eye, aimed);
    }
    if (!InfoOn(_target)) _target = nullptr;

    bool isShown = _target && _shown == _target;
    float goal = !isShown ? 0 : _hindrance.empty() ? 1 : dimAlpha;
    canvasGroup->alpha = MoveTowards(canvasGroup->alpha, goal, Time::Delta() / fadeDuration);
    if (_shown != _target && canvasGroup->alpha <= 0) {
        _shown = _target;
        _velocity = {};
        if (_shown) _place = BoxOf(*_shown).Center();
    }
    const IWorldInfo* info = InfoOn(_shown);
    if (!info || !eye) return;
    Place(*eye);
    titleText->text = info->GetInfoTitle();
    _attributes.clear();
    info->GetInfoAttributes(_attributes);
    if (isShown && !_hindrance.empty())
        _attributes.push_back(ItemAttribute::Plain(LocalizationManager::Get(_hindrance)));
    _rows.Show(_attributes, *attributeContent,
               {textRowPrefab.Get(), meterRowPrefab.Get(), plainRowPrefab.Get()});
}

// What the player is looking at

Component* WorldInfoPanel::FindTarget(const Camera& eye, const AimTarget& aimed) const {
    auto infoAbove = [](const Component* component) -> Component* {
        auto* info = component ? component->gameObject.GetInParents<IWorldInfo>() : nullptr;
        return info && info->ShowInfo() ? dynamic_cast<Component*>(info) : nullptr;
    };
    if (aimed.IsOfUse()) return infoAbove(aimed.thing.Get());
    // Players with full hands and pockets are working, and need no card for things beside their aim.
    constexpr float Thin = 0.01f;
    if (!Player::Local()->GetItemHolder()->CanTakeAnotherItem()) return infoAbove(Probe(eye, Thin));
    if (Component* found = infoAbove(aimed.refused.Get())) return found;
    if (Component* found = infoAbove(Probe(eye, probeRadius))) return found;
    return StillLooksAt(_target, eye) ? _target.Get() : nullptr;
}

Component* WorldInfoPanel::Probe(const Camera& eye, float radius) const {
    RaycastHit hit;
    const Transform& from = eye.transform;
    return Physics::SphereCast(from.Position(), radius, from.Forward(), hit, range) ? hit.collider : nullptr;
}

bool WorldInfoPanel::StillLooksAt(const Ref<Component>& target, const Camera& eye) const {
    if (!target) return false;
    Vector3 from = eye.transform.Position(), ahead = eye.transform.Forward(),
            place = target->transform.Position();
    float angle = Min(Angle(ahead, place - from), Angle(ahead, AnchorOf(target) - from));
    return Distance(from, place) <= range + releaseRangePadding && angle <= releaseAngle;
}

// Why the player can't take it now, as a text's key.
std::string WorldInfoPanel::Hindrance(const Camera& eye, const AimTarget& aimed) const {
    const auto* item = dynamic_cast<const HeldItem*>(_target.Get());
    if (!item || aimed.IsOfUse()) return {};
    const PlayerItemHolder& hands = *Player::Local()->GetItemHolder();
    Vector3 from = eye.transform.Position();
    Vector3 place = BoxOf(*item).ClosestPoint(from);
    if (Distance(from, place) > hands.InteractRange())
        return hands.Aim().CanStepTo(place) ? "Info_OutOfReach" : "";
    return hands.CanTakeAnotherItem() ? "" : "Info_HandsFull";
}

// The card

Vector3 WorldInfoPanel::AnchorOf(const Ref<Component>& component) const {
    const Transform* anchor = dynamic_cast<IWorldInfo*>(component.Get())->InfoAnchor();
    return (anchor ? *anchor : component->transform).Position();
}

Bounds WorldInfoPanel::BoxOf(const Component& component) {
    Bounds box = Bounds::Around(component.transform.Position(), {0.1f, 0.1f, 0.1f});
    for (const MeshRenderer* part : component.gameObject.GetAllInChildren<MeshRenderer>())
        box.Encapsulate(part->WorldBounds());
    return box;
}

// Beside the thing and the crosshair, in the screen's middle strip: tips and orders are above it, hands below.
void WorldInfoPanel::Place(const Camera& eye) {
    Bounds box = BoxOf(*_shown);
    _place = SmoothDamp(_place, box.Center(), _velocity, moveSmoothing, Time::Delta());
    Vector3 middle = eye.WorldToViewport(_place);
    float halfWidth = 0;
    for (int corner = 0; corner < 8; ++corner) {
        Vector3 half = box.Extents();
        Vector3 at =
            eye.WorldToViewport(_place + Vector3{corner & 1 ? half.x : -half.x, corner & 2 ? half.y : -half.y,
                                                 corner & 4 ? half.z : -half.z});
        if (at.z > 0) halfWidth = Max(halfWidth, Abs(at.x - middle.x));
    }
    // This moves the transform itself, because a new anchored position would rebuild all layouts.
    Rect screen = gameObject.Get<RectTransform>()->GetRect(), card = cardRoot->GetRect();
    constexpr float Gap = 24;
    float thing = middle.x * screen.width, away = halfWidth * screen.width + Gap, aim = screen.width / 2;
    bool fitsRight = thing + away + card.width <= screen.width - sideMargin;
    float x = fitsRight ? Max(thing + away, aim + Gap) : Min(thing - away, aim - Gap) - card.width;
    x = Clamp(x, sideMargin, screen.width - sideMargin - card.width);
    float y = Clamp(middle.y * screen.height, bottomMargin + card.height / 2,
                    screen.height - topMargin - card.height / 2);
    cardRoot->transform.SetLocalPosition({screen.x + x, screen.y + y, 0});
    cardRoot->gameObject.SetActive(middle.z > 0);
}
