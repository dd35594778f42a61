// Names the nearest deposits on the screen, as far as scans have revealed them
#pragma once

#include "engine/objects/Component.h"

class Camera;
class CanvasGroup;
class Graphic;
class RectTransform;
class TerrainDepositManager;
class UiText;
struct Deposit;

class DepositHudMarkers : public Component {
    COMPONENT(DepositHudMarkers, Component);

public:
    Ref<GameObject> markerPrefab; // can have an image in the type's colour, and a text in its own group
    int maxMarkers = 24;
    float maxDistance = 0, fadeBand = 8; // beyond the distance they fade out; 0: never
    float nameRadius = 40;               // around the middle of the screen; names outside it fade out
    float cardDistance = 4;              // any closer, visible deposits have a card with their name
    float nearDistance = 3, farDistance = 30, nearScale = 1.3f, farScale = 0.6f;

protected:
    void LateUpdate() override;

private:
    struct Marker {
        Ref<RectTransform> rect;
        Ref<CanvasGroup> group;
        Ref<Graphic> circle;
        Ref<UiText> text;
        Ref<CanvasGroup> name; // the text and its shading
    };
    struct Candidate {
        const Deposit* deposit;
        Vector3 place;
        float distance, alpha;
    };

    void FindCandidates(const Camera& camera);
    void Show(const Candidate& candidate, Vector2 position, Marker& marker) const;
    Marker MakeMarker();

    Ref<TerrainDepositManager> _deposits;
    std::vector<Marker> _markers;
    std::vector<Candidate> _candidates;
};
