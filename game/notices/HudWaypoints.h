// Marks on the local player's screen that lead to places: over the place while it is in view, otherwise as an arrow at
// the screen's edge. To show a mark to everybody, call this on every peer.
//
//     HudWaypoints::Show(*WaypointTarget::Find("shredder"));
//     HudWaypoints::MarkDone("shredder");
//
// A mark disappears when the player arrives, when its time is up, or when its object is gone. A sticky one stays until
// it is done. Pings are marks that other players set.
#pragma once

#include "engine/math/Ease.h"
#include "engine/objects/Singleton.h"
#include "engine/objects/Tween.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/audio/SoundFX.h"
#include "game/notices/WaypointTarget.h"

class CanvasGroup;
class Graphic;
class UiText;

class HudWaypoints : public Component, public Singleton<HudWaypoints> {
    COMPONENT(HudWaypoints, Component);

public:
    static void Show(const std::string& id, Transform& target, const WaypointOptions& options = {});
    static void Show(const std::string& id, Vector3 worldPoint, const WaypointOptions& options = {});
    static void Show(WaypointTarget& target);
    static void ShowPing(const std::string& id, Transform* follow, Vector3 point, Color tint,
                         const std::string& label, float seconds);
    static void Clear(const std::string& id);
    static void ClearAll();
    static bool IsShowing(const std::string& id);
    static void MarkDone(const std::string& id);
    static void ClearDone(const std::string& id);

protected:
    void Awake() override;
    void LateUpdate() override;
    void OnDestroy() override;

private:
    struct Attention { // what draws attention to a new mark
        float duration = 1.4f, scalePunch = 0.75f, flashHz = 4;
        Ease ease = Ease::OutQuad;
    };
    struct Waypoint {
        std::string id;
        Ref<GameObject> follow;
        bool follows = false;
        Vector3 fixedPoint;
        Color tint;
        float arriveRadius = 0, fade = 0, attention = 0;
        bool reached = false, sticky = false, seen = false, ping = false, atNight = false;
        double expiresAt = 1e300, timerStartedAt = 0; // real time
        std::string label, labelKey;                  // of a ping, and of other marks
        Tween tween;
    };
    struct Mark {
        Ref<RectTransform> rect;
        Ref<Graphic> icon;
        Ref<CanvasGroup> group;
        Ref<UiText> label;
    };
    struct Visual {
        Mark marker, arrow;
    };
    struct Place {
        Vector2 middle, size; // of the icon with its words
    };

    static HudWaypoints* Find(std::string_view what, const std::string& id);
    Waypoint& Raise(const std::string& id, GameObject* follow, Vector3 point, const WaypointOptions& options,
                    bool ping = false);
    void StartAttention(size_t index);
    void Remove(size_t index);
    bool HasArrived(const Waypoint& waypoint, Vector3 eye, Vector3 place) const;
    bool Advance(size_t index, Vector3 eye, Vector3 place); // false if it is gone
    void HoldTime(bool stands);
    void Draw(const Waypoint& waypoint, Visual& visual, Vector3 place, const class Camera& camera);
    void DrawMarker(const Waypoint& waypoint, Mark& mark, Vector2 point, float distance);
    void DrawArrow(const Waypoint& waypoint, Mark& mark, Vector2 way);
    static Vector2 TurnBack(Vector2 offset, Vector3 way);
    static float Write(const Waypoint& waypoint, const Mark& mark);
    void FindCovered();
    Vector2 FindRoom(Vector2 wanted, Vector2 size); // where there are no other words
    void Paint(const Waypoint& waypoint, Mark& mark, Vector2 position, float scale);
    Mark MakeMark(const GameObject* original);
    Visual& NextVisual(std::vector<Visual>& pool, size_t& used, bool ping);
    static void HideFrom(std::vector<Visual>& pool, size_t first);

    Ref<GameObject> markerPrefab, arrowPrefab, pingMarkerPrefab;
    float edgePadding = 64, edgePaddingTop = 96, edgePaddingBottom = 64;
    float nearDistance = 4, farDistance = 40, nearScale = 1.2f, farScale = 0.7f;
    float defaultArriveRadius = 4;
    bool arriveNeedsLineOfSight = false;
    float fadeDuration = 0.35f;
    float pulseMinAlpha = 0.75f, pulseMaxAlpha = 1, pulseSpeed = 1.2f;
    Sound raiseSound, reachedSound;
    std::vector<Ref<RectTransform>> keepsOff; // hints and tips

    std::vector<Waypoint> _waypoints;
    std::vector<Visual> _pool, _pingPool;
    std::vector<std::string> _doneIds;
    std::vector<Place> _places; // taken by other words and marks in this frame
    float _pulse = 1;
    double _hiddenSince = -1;
};
