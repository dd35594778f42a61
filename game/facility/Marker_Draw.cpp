// How a marker's stroke gets onto the board, and to the others.
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/facility/Marker.h"
#include "game/facility/Whiteboard.h"
#include "game/facility/WhiteboardSync.h"

Marker::Aim Marker::FindBoard(Vector3 origin, Vector3 direction) const {
    RaycastHit hit;
    if (!Physics::Raycast(origin, direction.Normalized(), hit, drawRange, Physics::UsualLayers,
                          Physics::Triggers::Ignore))
        return {};
    auto* board = hit.collider->gameObject.GetInParents<Whiteboard>();
    return {board, board ? board->PointToPixel(hit.point) : Vector2()};
}

void Marker::Draw(const HoldContext& context) {
    timeSinceFlush += Time::Delta();
    auto [board, pixel] = FindBoard(context.aimOrigin, context.aimDirection);
    if (currentBoard != board) LeaveBoard();
    if (!board) return;
    currentBoard = board;
    if (prevFramePixel && Time::Delta() > 0)
        currentDrawSpeed = Distance(pixel, *prevFramePixel) / Time::Delta();
    prevFramePixel = pixel;
    DrawTo(pixel);
    if (timeSinceFlush >= batchInterval) SendStamps();
}

// Stamps are never farther apart than the brush is wide, so that quick strokes have no gaps.
void Marker::DrawTo(Vector2 pixel) {
    if (!lastPixel) {
        AddStamp(pixel);
    } else {
        float way = Distance(pixel, *lastPixel);
        if (way < brushRadius) return;
        int count = CeilToInt(way / brushRadius);
        for (int i = 1; i <= count; ++i) AddStamp(Lerp(*lastPixel, pixel, float(i) / float(count)));
    }
    lastPixel = pixel;
    if (drawLoop.IsPlaying()) return;
    drawLoopPitch = drawLoopLowPitch;
    drawLoopVolume = 0;
    drawLoop = SoundFX::PlayLoopAttached(drawLoopSound, transform);
    drawLoop.SetVolume(0);
}

void Marker::AddStamp(Vector2 pixel) {
    currentBoard->ApplyStamp(pixel, brushRadius, colorIndex);
    pendingStamps.push_back({pixel, brushRadius, colorIndex});
}

void Marker::SendStamps() {
    if (pendingStamps.empty()) return;
    if (auto* sync = currentBoard ? currentBoard->gameObject.Get<WhiteboardSync>() : nullptr)
        sync->RequestDraw(std::move(pendingStamps));
    pendingStamps.clear();
    timeSinceFlush = 0;
}

void Marker::LeaveBoard() {
    SendStamps();
    currentBoard = nullptr;
    lastPixel.reset();
    prevFramePixel.reset();
}
