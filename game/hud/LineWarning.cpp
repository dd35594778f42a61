#include "game/hud/LineWarning.h"

#include "engine/net/NetworkClient.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/CanvasGroup.h"

COMPONENT_CLASS(LineWarning) { FIELDS(canvasGroup, silence, fadeSeconds); }

void LineWarning::Update() {
    bool silent = NetworkClient::IsConnected() && NetworkClient::Server().SilentFor() > double(silence);
    canvasGroup->alpha =
        MoveTowards(canvasGroup->alpha, silent ? 1.0f : 0.0f, Time::UnscaledDelta() / fadeSeconds);
}
