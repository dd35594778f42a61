/*
 * Puts markers over scanned deposits, nearest first, after the camera has moved. LateUpdate
 * gathers candidates, sorts them by distance and gives them markers from a pool, which grows as
 * needed up to maxMarkers and hides the spare ones. At most one marker shows its name, the one
 * closest to the middle of the screen. Candidates point into the manager's list, so they are
 * gathered anew each time.
 */
#include "game/deposits/DepositHudMarkers.h"

#include "engine/objects/GameObject.h"
#include "engine/render/Camera.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/economy/ResourceTypeNames.h"
#include "game/player/Player.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>

COMPONENT_CLASS(DepositHudMarkers) {
    FIELDS(markerPrefab, maxMarkers, maxDistance, fadeBand, nearDistance, farDistance, nearScale, farScale,
           nameRadius, cardDistance);
    type.order = 10; // after the camera has moved
}

void DepositHudMarkers::LateUpdate() {
    Camera* camera = Camera::Viewer();
    if (!_deposits) _deposits = GameObject::Find<TerrainDepositManager>();
    _candidates.clear();
    if (camera && _deposits && markerPrefab && !Player::IsAtScreen()) FindCandidates(*camera);

    // Here maxMarkers means that none is named, since `shown` never gets beyond it.
    size_t shown = 0, named = size_t(maxMarkers); // names would overlap, so only one is shown
    float nearest = 2 * nameRadius;
    Vector2 screen = gameObject.Get<RectTransform>()->Size();
    for (const Candidate& candidate : _candidates) {
        if (int(shown) == maxMarkers) break;
        Vector3 view = camera->WorldToViewport(candidate.place);
        // Those behind the camera don't use up a marker.
        if (view.z <= 0) continue;
        if (shown == _markers.size()) _markers.push_back(MakeMarker());
        Vector2 position{view.x * screen.x, view.y * screen.y};
        bool hasCard = candidate.deposit->state == DepositState::Exposed && candidate.distance < cardDistance;
        float aside = Distance(position, screen / 2);
        if (aside < nearest && !hasCard) nearest = aside, named = shown;
        Show(candidate, position, _markers[shown++]);
    }
    // Has to follow the loop, because Show hides each name. With a radius of 40, a marker 40 from
    // the middle has its name in full, at 60 it is half faded, and from 80 on none is chosen.
    if (named < shown && _markers[named].name)
        _markers[named].name->alpha = 1 - InverseLerp(nameRadius, 2 * nameRadius, nearest);
    for (size_t i = 0; i < _markers.size(); ++i) _markers[i].rect->gameObject.SetActive(i < shown);
}

void DepositHudMarkers::FindCandidates(const Camera& camera) {
    for (const Deposit& deposit : _deposits->Deposits()) {
        float alpha = _deposits->RevealStrength01(deposit);
        if (alpha <= 0.001f || !deposit.IsInGround() || !_deposits->KindOf(deposit).scannable) continue;
        Vector3 place = _deposits->ToWorld(deposit);
        float distance = Distance(place, camera.transform.Position());
        // With a maxDistance of 50 and a band of 8, alpha is halved at 54 and gone at 58, where
        // the candidate is dropped.
        if (maxDistance > 0) alpha *= 1 - Clamp01((distance - maxDistance) / Max(fadeBand, 0.01f));
        if (alpha > 0) _candidates.push_back({&deposit, place, distance, alpha});
    }
    std::ranges::sort(_candidates, {}, &Candidate::distance);
}

void DepositHudMarkers::Show(const Candidate& candidate, Vector2 position, Marker& marker) const {
    // Equal distances would divide by zero. With the default settings, 16.5 is halfway from 3 to
    // 30, so the scale is 0.95.
    float far = farDistance == nearDistance
                    ? 0
                    : Clamp01((candidate.distance - nearDistance) / (farDistance - nearDistance));
    marker.rect->SetAnchoredPosition(position);
    float scale = LerpUnclamped(nearScale, farScale, far);
    marker.rect->transform.SetLocalScale(Vector3::One() * scale);
    marker.group->alpha = candidate.alpha;
    const TerrainDepositType& type = _deposits->KindOf(*candidate.deposit);
    if (marker.text)
        marker.text->text = LocalizationManager::Get(ResourceTypeNames::NameKey(type.resourceType));
    if (marker.name) {
        marker.name->alpha = 0;
        marker.name->transform.SetLocalScale(Vector3::One() / Max(scale, 0.01f)); // keeps it readable from afar
    }
    if (marker.circle) marker.circle->color = type.scanColor;
}

// Anchored to the parent's lower left corner, so that the viewport position times the screen size
// can be used directly. The prefab may lack an image or a text, which Show and LateUpdate check
// for.
DepositHudMarkers::Marker DepositHudMarkers::MakeMarker() {
    GameObject& object = Instantiate(*markerPrefab, &transform);
    auto* rect = object.Get<RectTransform>();
    rect->anchorMin = rect->anchorMax = Vector2();
    auto* text = object.GetInChildren<UiText>(true);
    return {rect, object.Get<CanvasGroup>(), object.GetInChildren<UiImage>(true), text,
            text ? text->gameObject.GetInParents<CanvasGroup>() : nullptr};
}
