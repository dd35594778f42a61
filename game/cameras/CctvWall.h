// The office's wall of screens. It deals the scene's feeds out over its screens, the same way on every peer, and keeps
// the pictures fresh: one at a time, only for screens that the player in the office has in view, and never in a frame
// that is already slow.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Component.h"
#include "engine/render/Renderer.h"

#include <string>
#include <vector>

class CctvFeed;
class Collider;

class CctvWall : public Component {
    COMPONENT(CctvWall, Component);

public:
    std::vector<Ref<CctvFeed>> feeds; // of the whole scene, once somebody has come to look

    std::vector<Ref<Renderer>> screens;
    int layoutSeed = 12;
    Ref<Collider> officeArea; // the wall works while the player's eye is in its box
    Vector2Int resolution{160, 120};
    std::string textureProperty = "_BaseMap";             // of the screens' material
    int screenMaterialIndex = -1;                         // below 0: all of a screen's materials
    Color blank{0.02f, 0.03f, 0.02f};                     // before the first picture
    float rendersPerSecond = 2, fillRendersPerSecond = 8; // the latter until every feed has a picture
    float spikeTolerance = 1.3f; // frames longer than this many average ones draw no feed

protected:
    void Awake() override;
    void OnEnable() override;
    void LateUpdate() override;
    void OnDisable() override;

private:
    void SetupFeeds();
    void DealScreens();
    bool IsWatched() const;
    int NextVisible() const; // whose turn it is; -1: no feed is in view

    bool _isSetUp = false;
    std::vector<bool> _hasPicture; // for each feed
    int _filled = 0, _toFill = 0;  // feeds with a picture, and with a screen
    size_t _next = 0;
    float _timer = 0; // since the last picture
    float _averageDelta = 1 / 60.0f;
    int64_t _lastSpectatorRenderFrame = -1;
};
