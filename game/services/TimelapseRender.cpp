/*
 * Draws one camera's picture between events, with one guard per peer. Render raises preparing and
 * begun, then draws; Guard::End raises ended and clears the state.
 */
#include "game/services/TimelapseRender.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/render/Camera.h"

namespace {
struct Guard {
    Ref<Camera> current;
    bool isRendering = false; // even when a listener has destroyed the camera
    Event<Camera&> preparing, begun;
    Event<> ended;

    void End() {
        // Raised before the state is cleared: listeners still see whose picture it was, and a
        // render started by one of them is refused.
        ended.Raise();
        current = nullptr;
        isRendering = false;
    }
};
PeerLocal<Guard> s_guard;
}

void TimelapseRender::Render(Camera* camera, RenderTexture* target) {
    if (!camera || !target) return;
    Guard& guard = *s_guard;
    if (guard.isRendering) return LogError("[TimelapseRender] Render called while another render is running");
    guard.current = camera;
    guard.isRendering = true;
    // A destructor, so that ended also follows an early return or an exception.
    struct AtTheEnd {
        Guard& guard;
        ~AtTheEnd() { guard.End(); }
    } end{guard};

    guard.preparing.Raise(*camera);
    // A listener may have destroyed the camera. The Ref is then empty, and `camera` must not be
    // touched any more.
    if (guard.current) guard.begun.Raise(*camera);
    if (!guard.current) return;
    if (!camera->Render(*target))
        LogError("[TimelapseRender] Render request refused for '{}'", camera->gameObject.name);
}

Camera* TimelapseRender::Current() { return s_guard->current.Get(); }
bool TimelapseRender::IsCurrent(const Camera* camera) { return camera && camera == Current(); }

Event<Camera&>& TimelapseRender::Preparing() { return s_guard->preparing; }
Event<Camera&>& TimelapseRender::Begun() { return s_guard->begun; }
Event<>& TimelapseRender::Ended() { return s_guard->ended; }
