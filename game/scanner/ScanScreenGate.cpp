/*
 * In each frame, puts the display's texture on this picture and tells the display whether this
 * screen is in view.
 */
#include "game/scanner/ScanScreenGate.h"

#include "engine/objects/GameObject.h"
#include "engine/render/Texture.h"
#include "engine/ui/canvas/UiImage.h"
#include "game/computer/ScreenView.h"

COMPONENT_CLASS(ScanScreenGate) {
    FIELDS(channel, maxViewDistance);
    type.Requires<RawImage>();
}

void ScanScreenGate::Update() {
    EggScanDisplay* display = EggScanDisplay::Get(channel);
    if (!display) return;
    RawImage& picture = *gameObject.Get<RawImage>();
    picture.texture = display->Texture();
    display->SetViewer(*this, IsScreenInView(picture.rect, maxViewDistance));
}

void ScanScreenGate::OnDisable() {
    // Update no longer runs once this is disabled, so the last answer would otherwise stand and
    // keep this screen registered as a viewer.
    if (EggScanDisplay* display = EggScanDisplay::Get(channel)) display->SetViewer(*this, false);
}
