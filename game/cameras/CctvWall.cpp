/*
 * Decides in each frame whether one of the feeds gets a new picture. Nothing is set up until the
 * main camera is first inside the office area; then the feeds are collected in a fixed order,
 * dealt to the screens and given their textures. After that a timer sets the pace, quicker until
 * the feeds with screens have been drawn once, and the turn passes round those in view. A frame
 * that is slow, or in which another such render has begun, is left out.
 */
#include "game/cameras/CctvWall.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "game/cameras/CctvFeed.h"
#include "game/services/TimelapseRender.h"

#include <tuple>

COMPONENT_CLASS(CctvWall) {
    FIELDS(screens, layoutSeed, officeArea, resolution, textureProperty, screenMaterialIndex, blank,
           rendersPerSecond, fillRendersPerSecond, spikeTolerance);
}

void CctvWall::Awake() {
    if (!officeArea) LogError("[CctvWall] '{}' has no Office Area", gameObject.name);
    // 160 by 120 passes, as both sides are 480.
    if (resolution.x * 3 != resolution.y * 4)
        LogWarning("[CctvWall] '{}' resolution {}x{} isn't 4:3.", gameObject.name, resolution.x,
                   resolution.y);
    if (screens.empty()) LogError("[CctvWall] '{}' has no Screens.", gameObject.name);
}

void CctvWall::OnEnable() {
    TimelapseRender::Begun().Add(this, [this](Camera&) { _lastSpectatorRenderFrame = Time::FrameNumber(); });
}
void CctvWall::OnDisable() { TimelapseRender::Begun().Remove(this); }

bool CctvWall::IsWatched() const {
    const Camera* eye = Camera::Main();
    return Graphics::IsOpen() && officeArea && eye &&
           officeArea->GetBounds().Contains(eye->transform.Position());
}

void CctvWall::LateUpdate() {
    // The average from before this frame, so that a spike isn't measured against itself.
    float delta = Time::UnscaledDelta(), usual = _averageDelta;
    // Kept up even while nobody watches, so the average is current when somebody comes.
    _averageDelta += (delta - usual) * 0.05f;
    if (!IsWatched()) return;
    if (!std::exchange(_isSetUp, true)) SetupFeeds();
    if (feeds.empty()) return;

    _timer += delta;
    float rate = _filled < _toFill ? fillRendersPerSecond : rendersPerSecond;
    // With an average of 16.7 ms and a tolerance of 1.3, frames above 21.7 ms are skipped. The
    // timer isn't reset, so a picture that is due comes in the next good frame.
    if (delta > usual * spikeTolerance || _timer < 1 / rate) return;
    if (TimelapseRender::Current() || _lastSpectatorRenderFrame == Time::FrameNumber()) return;
    int next = NextVisible();
    if (next < 0) return;

    _timer = 0;
    // The search starts behind the feed just drawn, so that each has its turn.
    _next = (size_t(next) + 1) % feeds.size();
    const CctvFeed& feed = *feeds[size_t(next)];
    TimelapseRender::Render(&feed.GetCamera(), feed.Target());
    // Counts a feed only once; otherwise the quick phase would end too early.
    if (_hasPicture[size_t(next)]) return;
    _hasPicture[size_t(next)] = true;
    ++_filled;
}

int CctvWall::NextVisible() const {
    auto find = [&](bool withoutPicture) {
        for (size_t i = 0; i < feeds.size(); ++i) {
            // With five feeds and _next at 3, the order is 3, 4, 0, 1, 2.
            size_t at = (_next + i) % feeds.size();
            if (withoutPicture && _hasPicture[at]) continue;
            if (feeds[at] && feeds[at]->AnyScreenVisible()) return int(at);
        }
        return -1;
    };
    // Feeds without a picture go first. If none of those is in view, the others are refreshed
    // meanwhile.
    int found = _filled < _toFill ? find(true) : -1;
    return found < 0 ? find(false) : found;
}

void CctvWall::SetupFeeds() {
    auto all = GameObject::FindAll<CctvFeed>();
    // Sorted by place, because the deal depends on the order of the feeds and must come out alike
    // on each peer.
    std::sort(all.begin(), all.end(), [](const CctvFeed* a, const CctvFeed* b) {
        Vector3 p = a->transform.Position(), q = b->transform.Position();
        return std::tie(p.x, p.z, p.y) < std::tie(q.x, q.z, q.y);
    });
    feeds.assign(all.begin(), all.end());
    if (feeds.empty()) LogError("[CctvWall] '{}' found no CctvFeed in scene", gameObject.name);
    _hasPicture.assign(feeds.size(), false);
    // Before Setup, which puts the textures on the screens dealt here.
    DealScreens();
    for (CctvFeed* feed : all) {
        feed->Setup(resolution, textureProperty, screenMaterialIndex, blank);
        // A feed without a screen is never drawn; counting it would keep the quick rate going for
        // good.
        if (!feed->screens.empty()) ++_toFill;
    }
}
