// Draws on a whiteboard while its holder is aiming at it, or wipes it. The holder's own board shows the stroke at
// once; the others receive it in pieces, about ten per second.
//
//     Marker.cpp       holding it, and its sounds
//     Marker_Draw.cpp  the stroke
#pragma once

#include "game/facility/BrushStamp.h"
#include "game/player/items/HeldItem.h"

class Whiteboard;

class Marker : public HeldItem {
    COMPONENT(Marker, HeldItem);

public:
    uint8_t colorIndex = 1;                          // 0 wipes
    float brushRadius = 3;                           // in the board's pixels
    float drawRange = 2;                             // metres
    float batchInterval = 0.1f;                      // seconds between messages
    Vector3 useOffset{0.15f, 0, 0.45f}, useRotation; // how it is held while writing
    float transitionSpeed = 10;
    Sound drawLoopSound;
    float drawLoopLowPitch = 0.5f; // for a stroke that hardly moves
    float maxDrawSpeed = 300;      // pixels per second at which the sound is at its maximum
    float drawLoopTransitionSpeed = 10;

    ItemPose ComputeHold(const HoldContext& context) override;
    bool HasActionTarget() const override;
    void GetActionPrompts(std::vector<std::string>& prompts) const override;
    void OnPocket() override { PutAway(); }
    void OnDrop() override { PutAway(); }
    void OnUseStart() override;
    void OnUseStop() override;

protected:
    void Awake() override;

private:
    struct Aim {
        Whiteboard* board = nullptr;
        Vector2 pixel;
    };
    Aim FindBoard(Vector3 origin, Vector3 direction) const;
    void Draw(const HoldContext& context);
    void DrawTo(Vector2 pixel);
    void AddStamp(Vector2 pixel);
    void SendStamps();
    void LeaveBoard();
    void PutAway();
    void UpdateSound();

    bool isDrawing = false;
    Ref<Whiteboard> currentBoard;
    std::optional<Vector2> lastPixel;      // the last one with a stamp
    std::optional<Vector2> prevFramePixel; // where it was aimed
    float currentDrawSpeed = 0;
    std::vector<BrushStamp> pendingStamps;
    float timeSinceFlush = 0;

    Vector3 baseOffset, baseRotation; // how it is carried
    float useBlend = 0;               // from carrying to writing
    SoundHandle drawLoop;
    float drawLoopPitch = 0, drawLoopVolume = 0;
};
