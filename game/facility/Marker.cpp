#include "game/facility/Marker.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Camera.h"
#include "game/facility/Whiteboard.h"
#include "game/input/ControlGlyphs.h"

COMPONENT_CLASS(Marker) {
    FIELDS(colorIndex, brushRadius, drawRange, batchInterval, useOffset, useRotation, transitionSpeed,
           drawLoopSound, drawLoopLowPitch, maxDrawSpeed, drawLoopTransitionSpeed);
}

bool Marker::HasActionTarget() const {
    Camera* eyes = Camera::PlayerView();
    return holder && IsOwner() && eyes &&
           FindBoard(eyes->transform.Position(), eyes->transform.Forward()).board;
}

void Marker::Awake() {
    HeldItem::Awake();
    baseOffset = holdOffset;
    baseRotation = holdRotation;
}

void Marker::OnUseStart() {
    isDrawing = true;
    lastPixel.reset();
    timeSinceFlush = 0;
}

void Marker::OnUseStop() {
    isDrawing = false;
    LeaveBoard();
}

void Marker::PutAway() {
    OnUseStop();
    drawLoop.Stop();
    drawLoopVolume = 0;
    drawLoopPitch = drawLoopLowPitch;
    holdOffset = baseOffset;
    holdRotation = baseRotation;
    useBlend = 0;
}

ItemPose Marker::ComputeHold(const HoldContext& context) {
    useBlend = MoveTowards(useBlend, isDrawing ? 1 : 0, transitionSpeed * Time::Delta());
    holdOffset = Lerp(baseOffset, useOffset, useBlend);
    holdRotation = Lerp(baseRotation, useRotation, useBlend);
    if (IsOwner()) {
        currentDrawSpeed = 0;
        if (isDrawing) Draw(context);
        UpdateSound();
    }
    return HeldItem::ComputeHold(context);
}

// The faster the stroke, the higher it squeaks; it falls silent when the stroke rests.
void Marker::UpdateSound() {
    if (!drawLoop.IsPlaying()) return;
    float share = maxDrawSpeed > 0 ? Clamp01(currentDrawSpeed / maxDrawSpeed) : 0;
    float step = drawLoopTransitionSpeed * Time::Delta();
    drawLoopPitch = MoveTowards(drawLoopPitch, Lerp(drawLoopLowPitch, 1, share), step);
    drawLoopVolume = MoveTowards(drawLoopVolume, share, step);
    drawLoop.SetPitch(drawLoopPitch);
    drawLoop.SetVolume(drawLoopVolume);
    if (drawLoopVolume <= 0.001f && currentDrawSpeed <= 0) drawLoop.Stop();
}

void Marker::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("primary", colorIndex == 0 ? "Prompt_Erase" : "Prompt_Draw"));
}
