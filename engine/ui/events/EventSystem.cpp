#include "engine/ui/events/EventSystem.h"

#include "engine/input/Input.h"
#include "engine/ui/controls/Selectable.h"
#include "engine/ui/events/InputModule.h"

#include <algorithm>

COMPONENT_CLASS(EventSystem) {
    FIELDS(sendsNavigation, firstSelected);
    type.Requires<InputModule>();
    type.order = -1000; // events come before the frame's other work
}
COMPONENT_CLASS(GraphicRaycaster) { type.Requires<Canvas>(); }

namespace {
struct PeerEventSystems {
    std::vector<EventSystem*> active;
};
PeerLocal<PeerEventSystems> s_systems;
}

EventSystem* EventSystem::Current() {
    auto& active = s_systems->active;
    return active.empty() ? nullptr : active.front();
}

void EventSystem::OnEnable() { s_systems->active.push_back(this); }
void EventSystem::OnDisable() {
    std::erase(s_systems->active, this);
    Select(nullptr);
}

void EventSystem::Start() {
    if (!_selected) Select(firstSelected.Get());
}

InputModule* EventSystem::Module() const {
    auto* module = gameObject.Get<InputModule>();
    return module && module->IsActive() ? module : nullptr;
}

bool EventSystem::Navigates() const { return sendsNavigation && !Input::Current().IsRebinding(); }

void EventSystem::Update() {
    if (Current() != this) return;
    if (InputModule* module = Module()) module->Process(*this);
}

void EventSystem::Select(GameObject* object) {
    if (object == _selected.Get() || _isSelecting) return;
    _isSelecting = true; // handlers can't change the selection
    SelectEvent event;
    Ref<GameObject> last = _selected;
    _selected = object;
    Send(last.Get(), &DeselectHandler::OnDeselect, event);
    Send(_selected.Get(), &SelectHandler::OnSelect, event);
    _isSelecting = false;
}

void GraphicRaycaster::Raycast(Vector2 pixel, std::vector<UiHit>& hits) const {
    if (auto* canvas = gameObject.Get<Canvas>(); canvas && canvas->IsActive() && canvas->IsRoot())
        canvas->Raycast(pixel, hits);
}

void EventSystem::RaycastAll(Vector2 pixel, std::vector<UiHit>& hits) const {
    // Canvases on the screen hide those in the world.
    std::vector<Canvas*> canvases = Canvas::All();
    std::reverse(canvases.begin(), canvases.end());
    std::stable_sort(canvases.begin(), canvases.end(), [](Canvas* a, Canvas* b) {
        if ((a->kind == Canvas::OnScreen) != (b->kind == Canvas::OnScreen))
            return a->kind == Canvas::OnScreen;
        return a->order > b->order;
    });
    size_t onScreen = 0;
    for (Canvas* canvas : canvases) {
        auto* raycaster = canvas->gameObject.Get<GraphicRaycaster>();
        if (raycaster && raycaster->IsActive()) raycaster->Raycast(pixel, hits);
        if (canvas->kind == Canvas::OnScreen) onScreen = hits.size();
    }
    std::stable_sort(hits.begin() + ptrdiff_t(onScreen), hits.end(), [](const UiHit& a, const UiHit& b) {
        return a.canvas != b.canvas && a.distance < b.distance;
    });
}
