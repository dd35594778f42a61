#include "game/notices/HudWaypoints.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"
#include "game/day/Day.h"
#include "game/notices/TipPanel.h"
#include "game/player/Player.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>

COMPONENT_CLASS(HudWaypoints) {
    FIELDS(markerPrefab, arrowPrefab, pingMarkerPrefab, edgePadding, edgePaddingTop, edgePaddingBottom,
           nearDistance, farDistance, nearScale, farScale, defaultArriveRadius, arriveNeedsLineOfSight,
           fadeDuration, pulseMinAlpha, pulseMaxAlpha, pulseSpeed, raiseSound, reachedSound, keepsOff);
    type.order = 10; // after the camera has moved
}

namespace {
constexpr double Never = 1e300;
constexpr float Turn = 6.2831853f;

float Wave(float hertz, double time) { return 0.5f + 0.5f * Sin(Turn * float(std::fmod(hertz * time, 1.0))); }
}

void HudWaypoints::Awake() {
    *s_instance = this;
    for (auto [prefab, name] :
         {std::pair(&markerPrefab, "markerPrefab"), std::pair(&arrowPrefab, "arrowPrefab"),
          std::pair(&pingMarkerPrefab, "pingMarkerPrefab")})
        if (!*prefab) LogError("HudWaypoints '{}': {} not assigned", gameObject.name, name);
}

void HudWaypoints::OnDestroy() {
    if (*s_instance == this) *s_instance = nullptr;
}

// Raising

HudWaypoints* HudWaypoints::Find(std::string_view what, const std::string& id) {
    HudWaypoints* hud = Instance();
    if (!hud)
        LogError("[HudWaypoints] no HudWaypoints on HUD canvas, {} '{}' dropped", what, id);
    else if (id.empty())
        LogError("[HudWaypoints] Show() with empty id");
    return id.empty() ? nullptr : hud;
}

void HudWaypoints::Show(const std::string& id, Transform& target, const WaypointOptions& options) {
    if (HudWaypoints* hud = Find("waypoint", id))
        hud->Raise(id, &target.gameObject, target.Position(), options);
}

void HudWaypoints::Show(const std::string& id, Vector3 worldPoint, const WaypointOptions& options) {
    if (HudWaypoints* hud = Find("waypoint", id)) hud->Raise(id, nullptr, worldPoint, options);
}

void HudWaypoints::Show(WaypointTarget& target) { Show(target.Key(), target.transform, target); }

void HudWaypoints::ShowPing(const std::string& id, Transform* follow, Vector3 point, Color tint,
                            const std::string& label, float seconds) {
    HudWaypoints* hud = Find("ping", id);
    if (!hud) return;
    WaypointOptions options{.tint = tint, .clearAfterSeconds = Max(seconds, 0.1f)};
    hud->Raise(id, follow ? &follow->gameObject : nullptr, point, options, true).label = label;
}

HudWaypoints::Waypoint& HudWaypoints::Raise(const std::string& id, GameObject* follow, Vector3 point,
                                            const WaypointOptions& options, bool ping) {
    auto found =
        std::find_if(_waypoints.begin(), _waypoints.end(), [&](auto& each) { return each.id == id; });
    bool isNew = found == _waypoints.end();
    if (isNew) {
        found = _waypoints.emplace(_waypoints.end());
        found->id = id;
    }
    Waypoint& waypoint = *found;
    waypoint.follow = follow;
    waypoint.follows = follow != nullptr;
    waypoint.fixedPoint = point;
    waypoint.tint = options.tint;
    waypoint.label.clear();
    waypoint.labelKey = options.labelKey;
    waypoint.ping = ping;
    waypoint.atNight = options.atNight;
    waypoint.arriveRadius = options.arriveRadius > 0 ? options.arriveRadius : defaultArriveRadius;
    waypoint.reached = false;
    waypoint.sticky |= options.stickyUntilDone;
    if (options.clearAfterSeconds > 0) {
        waypoint.timerStartedAt = Time::Unscaled();
        waypoint.expiresAt = waypoint.timerStartedAt + double(options.clearAfterSeconds);
    }
    if (isNew || ping) StartAttention(size_t(found - _waypoints.begin()));
    if (isNew && !ping) SoundFX::Play(raiseSound);
    return waypoint;
}

void HudWaypoints::StartAttention(size_t index) {
    Waypoint& waypoint = _waypoints[index];
    waypoint.tween.Cancel();
    constexpr Attention attention;
    waypoint.attention = 1;
    waypoint.tween = StartTween(gameObject, 1.0f, 0, attention.duration,
                                [this, id = waypoint.id](float value) {
                                    for (Waypoint& each : _waypoints)
                                        if (each.id == id) each.attention = value;
                                },
                                {.ease = attention.ease, .realTime = true});
}

void HudWaypoints::Remove(size_t index) {
    _waypoints[index].tween.Cancel();
    _waypoints.erase(_waypoints.begin() + ptrdiff_t(index));
}

void HudWaypoints::Clear(const std::string& id) {
    HudWaypoints* hud = Instance();
    for (size_t i = hud ? hud->_waypoints.size() : 0; i-- > 0;)
        if (hud->_waypoints[i].id == id) hud->Remove(i);
}

void HudWaypoints::ClearAll() {
    if (HudWaypoints* hud = Instance())
        while (!hud->_waypoints.empty()) hud->Remove(hud->_waypoints.size() - 1);
}

bool HudWaypoints::IsShowing(const std::string& id) {
    const HudWaypoints* hud = Instance();
    return hud && std::any_of(hud->_waypoints.begin(), hud->_waypoints.end(),
                              [&](auto& each) { return each.id == id && !each.reached; });
}

void HudWaypoints::MarkDone(const std::string& id) {
    HudWaypoints* hud = Instance();
    if (!hud || id.empty()) return;
    ClearDone(id);
    hud->_doneIds.push_back(id);
    for (size_t i = hud->_waypoints.size(); i-- > 0;)
        if (hud->_waypoints[i].id == id && hud->_waypoints[i].sticky && hud->_waypoints[i].seen)
            hud->Remove(i);
}

void HudWaypoints::ClearDone(const std::string& id) {
    if (HudWaypoints* hud = Instance()) std::erase(hud->_doneIds, id);
}

// Each frame

// Before the day's work and after the bell, no marks are shown and their time stands still.
void HudWaypoints::HoldTime(bool stands) {
    double now = Time::Unscaled();
    if (stands && _hiddenSince < 0) _hiddenSince = now;
    if (stands || _hiddenSince < 0) return;
    for (Waypoint& waypoint : _waypoints)
        if (!waypoint.ping && waypoint.expiresAt < Never)
            waypoint.expiresAt += now - std::max(_hiddenSince, waypoint.timerStartedAt);
    _hiddenSince = -1;
}

void HudWaypoints::LateUpdate() {
    Camera* camera = Camera::Viewer();
    size_t marks = 0, pings = 0;
    FindCovered();
    if (camera && markerPrefab && arrowPrefab && !TipPanel::IsAtScreen()) {
        const bool isDay = Day::IsDayActive() && !Day::IsSleepPhase();
        HoldTime(!isDay);
        _pulse = pulseSpeed > 0 ? Lerp(pulseMinAlpha, pulseMaxAlpha, Wave(pulseSpeed, Time::Now()))
                                : pulseMaxAlpha;

        Vector3 eye = camera->transform.Position();
        for (size_t i = _waypoints.size(); i-- > 0;) {
            Waypoint& waypoint = _waypoints[i];
            if (!isDay && !waypoint.ping && !waypoint.atNight) continue;
            if (waypoint.follows && !waypoint.follow) {
                Remove(i);
                continue;
            }
            Vector3 place = waypoint.follow ? waypoint.follow->transform.Position() : waypoint.fixedPoint;
            if (!Advance(i, eye, place) || (waypoint.ping && !pingMarkerPrefab)) continue;
            auto isSame = [&](const Waypoint& other) {
                return !other.ping && other.follow == waypoint.follow;
            };
            if (waypoint.follow && !waypoint.ping &&
                std::any_of(_waypoints.begin(), _waypoints.begin() + ptrdiff_t(i), isSame))
                continue; // one mark is enough for each thing
            auto& pool = waypoint.ping ? _pingPool : _pool;
            Draw(waypoint, NextVisual(pool, waypoint.ping ? pings : marks, waypoint.ping), place, *camera);
        }
    }
    HideFrom(_pool, marks);
    HideFrom(_pingPool, pings);
}

bool HudWaypoints::HasArrived(const Waypoint& waypoint, Vector3 eye, Vector3 place) const {
    float distance = Distance(eye, place);
    if (waypoint.ping || distance > waypoint.arriveRadius) return false;
    return !arriveNeedsLineOfSight || distance <= 0.1f ||
           !Physics::Raycast(eye, (place - eye).Normalized(), distance - 0.1f, ~0u);
}

bool HudWaypoints::Advance(size_t index, Vector3 eye, Vector3 place) {
    Waypoint& waypoint = _waypoints[index];
    if (!waypoint.reached) {
        if (Time::Unscaled() >= waypoint.expiresAt) {
            waypoint.reached = true;
        } else if (HasArrived(waypoint, eye, place)) {
            bool isFirst = !std::exchange(waypoint.seen, true);
            waypoint.reached = !waypoint.sticky;
            if (isFirst || waypoint.reached) SoundFX::Play(reachedSound);
            bool isDone = std::find(_doneIds.begin(), _doneIds.end(), waypoint.id) != _doneIds.end();
            if (waypoint.sticky && isDone) return Remove(index), false;
        }
    }
    float goal = waypoint.reached ? 0 : 1;
    waypoint.fade = fadeDuration > 0 ? MoveTowards(waypoint.fade, goal, Time::Delta() / fadeDuration) : goal;
    if (waypoint.reached && waypoint.fade <= 0) return Remove(index), false;
    return true;
}

// A mark on the screen, or an arrow at its edge.
void HudWaypoints::Draw(const Waypoint& waypoint, Visual& visual, Vector3 place, const Camera& camera) {
    Vector2 screen = gameObject.Get<RectTransform>()->Size();
    Vector3 view = camera.WorldToViewport(place), way = place - camera.transform.Position();
    Vector2 point{view.x * screen.x, view.y * screen.y};
    bool isBehind = view.z <= 0;
    if (isBehind) point = screen - point;
    bool isSeen = !isBehind && point.x >= 0 && point.x <= screen.x && point.y >= 0 && point.y <= screen.y;
    visual.marker.rect->gameObject.SetActive(isSeen);
    if (visual.arrow.rect) visual.arrow.rect->gameObject.SetActive(!isSeen);

    if (isSeen) {
        DrawMarker(waypoint, visual.marker, point, way.Length());
    } else if (visual.arrow.rect) {
        // For players looking down at their feet, things ahead are behind the lens, but not at their back.
        bool isAtBack = isBehind && Dot(way.Flat(), camera.transform.Forward().Flat()) <= 0;
        Vector2 offset = point - screen / 2;
        DrawArrow(waypoint, visual.arrow, isAtBack ? TurnBack(offset, way) : offset);
    }
}

// Low at a side, where nobody takes it for something ahead, unless the place is overhead.
Vector2 HudWaypoints::TurnBack(Vector2 offset, Vector3 way) {
    constexpr float Aside = 5;
    bool isOverhead = way.y > way.Flat().Length();
    return {offset.x * Aside, Max(Abs(offset.y), 1.0f) * (isOverhead ? 1 : -1)};
}

// Returns the words' width.
float HudWaypoints::Write(const Waypoint& waypoint, const Mark& mark) {
    if (!mark.label) return 0;
    mark.label->text =
        waypoint.labelKey.empty() ? waypoint.label : LocalizationManager::Get(waypoint.labelKey);
    mark.label->transform.Parent()->gameObject.SetActive(!mark.label->text->empty()); // with its shade
    return mark.label->PreferredSize(mark.label->rect.Size().x).x;
}

void HudWaypoints::DrawMarker(const Waypoint& waypoint, Mark& mark, Vector2 point, float distance) {
    float far =
        farDistance == nearDistance ? 0 : Clamp01((distance - nearDistance) / (farDistance - nearDistance));
    float scale = Lerp(nearScale, farScale, far), words = Write(waypoint, mark) * scale;
    // A pin stands on its place, so that both can be seen; a ping's ring goes round it.
    Vector2 size = mark.rect->Size();
    point.y += (waypoint.ping ? mark.icon->rect.Size().y - size.y : size.y) / 2 * scale;
    // The mark stays on the screen with its words, and clear of what is at the top and bottom.
    Vector2 screen = gameObject.Get<RectTransform>()->Size();
    float side = words / 2 + 24;
    point = {Clamp(point.x, side, screen.x - side),
             Clamp(point.y, edgePaddingBottom, screen.y - edgePaddingTop)};
    Vector2 taken{Max(words, size.x), size.y};
    if (waypoint.ping)
        _places.push_back({point, taken}); // others make room for the ring
    else
        point = FindRoom(point, taken);
    Paint(waypoint, mark, point, scale);
}

// From the screen's middle in that direction, up to the edge.
void HudWaypoints::DrawArrow(const Waypoint& waypoint, Mark& mark, Vector2 way) {
    if (way.SqrLength() < 1e-4f) way = {0, 1};
    Vector2 centre = gameObject.Get<RectTransform>()->Size() / 2;
    float top = Max(edgePadding, way.y > 0 ? edgePaddingTop : edgePaddingBottom);
    float across = (centre.x - edgePadding) / Max(Abs(way.x), 1e-4f);
    float up = (centre.y - top) / Max(Abs(way.y), 1e-4f);
    float words = Write(waypoint, mark);
    Vector2 size = mark.rect->Size();
    size.x = Max(size.x, words);
    Paint(waypoint, mark, FindRoom(centre + way * Min(across, up), size), 1);
    mark.icon->transform.SetLocalRotation(Quaternion::AngleAxis(Atan2(way.y, way.x) * RadToDeg, {0, 0, 1}));
}

void HudWaypoints::FindCovered() {
    _places.clear();
    const auto* own = gameObject.Get<RectTransform>();
    for (const Ref<RectTransform>& other : keepsOff) {
        const auto* group = other ? other->gameObject.GetInParents<CanvasGroup>() : nullptr;
        if (!other || !other->gameObject.IsActive() || (group && group->alpha <= 0)) continue;
        Vector3 corners[4];
        other->WorldCorners(corners);
        auto low = own->FromScreen(other->ToScreen(corners[0])),
             high = own->FromScreen(other->ToScreen(corners[2]));
        Rect screen = own->GetRect();
        constexpr float Gap = 14;
        if (low && high)
            _places.push_back(
                {(*low + *high) / 2 - Vector2(screen.x, screen.y), *high - *low + Vector2(0, 2 * Gap)});
    }
}

// At the nearest free height. When the view turns, marks pass each other smoothly.
Vector2 HudWaypoints::FindRoom(Vector2 wanted, Vector2 size) {
    constexpr float Gap = 8, Softly = 16;
    const float top = gameObject.Get<RectTransform>()->Size().y - edgePaddingTop;
    auto shared = [&](const Place& other) { // of their widths
        return (size.x + other.size.x) / 2 + Gap - Abs(wanted.x - other.middle.x);
    };
    auto apart = [&](const Place& other) { return (size.y + other.size.y) / 2; };
    auto covered = [&](float y) {
        constexpr float Touching = 0.1f;
        float most = 0;
        for (const Place& other : _places)
            if (Abs(y - other.middle.y) < apart(other) - Touching) most = Max(most, shared(other));
        return most;
    };
    float free = wanted.y, way = top;
    for (const Place& other : _places)
        for (float y : {other.middle.y + apart(other), other.middle.y - apart(other)})
            if (y >= edgePaddingBottom && y <= top && Abs(y - wanted.y) < way && covered(y) <= 0)
                free = y, way = Abs(y - wanted.y);
    wanted.y = Lerp(wanted.y, free, Clamp01(covered(wanted.y) / Softly));
    _places.push_back({wanted, size});
    return wanted;
}

void HudWaypoints::Paint(const Waypoint& waypoint, Mark& mark, Vector2 position, float scale) {
    constexpr Attention attention;
    // This moves the transform itself, because a new anchored position would rebuild all layouts.
    Rect screen = gameObject.Get<RectTransform>()->GetRect();
    mark.rect->transform.SetLocalPosition({screen.x + position.x, screen.y + position.y, 0});
    scale *= 1 + attention.scalePunch * waypoint.attention;
    mark.rect->transform.SetLocalScale({scale, scale, scale});
    mark.group->alpha = waypoint.fade;
    Color color = waypoint.tint;
    color.a *= _pulse;
    float flash = Clamp01(waypoint.attention * Wave(attention.flashHz, Time::Unscaled()));
    Color white{1, 1, 1, color.a};
    mark.icon->color = Lerp(color, white, flash);
}

HudWaypoints::Mark HudWaypoints::MakeMark(const GameObject* original) {
    if (!original) return {};
    GameObject& object = Instantiate(*original, &transform);
    Mark mark;
    mark.rect = object.Get<RectTransform>();
    mark.rect->anchorMin = mark.rect->anchorMax = Vector2();
    mark.icon = object.GetInChildren<Graphic>(true);
    mark.group = object.Get<CanvasGroup>() ? object.Get<CanvasGroup>() : &object.Add<CanvasGroup>();
    mark.label = object.GetInChildren<UiText>(true);
    return mark;
}

HudWaypoints::Visual& HudWaypoints::NextVisual(std::vector<Visual>& pool, size_t& used, bool ping) {
    if (used == pool.size())
        pool.push_back(ping ? Visual{MakeMark(pingMarkerPrefab.Get()), {}}
                            : Visual{MakeMark(markerPrefab.Get()), MakeMark(arrowPrefab.Get())});
    return pool[used++];
}

void HudWaypoints::HideFrom(std::vector<Visual>& pool, size_t first) {
    for (size_t i = first; i < pool.size(); ++i)
        for (Mark* mark : {&pool[i].marker, &pool[i].arrow})
            if (mark->rect) mark->rect->gameObject.SetActive(false);
}
