/*
 * Moves an item from the pose stored by Begin to a carry point, which Hold reads anew in each call
 * and so may move meanwhile.
 */
#include "game/fleet/robots/CarryBlend.h"

#include "engine/objects/Time.h"
#include "engine/objects/Transform.h"

void CarryBlend::Begin(const Transform& thing, float seconds) {
    _fromPosition = thing.Position();
    _fromRotation = thing.Rotation();
    _seconds = seconds;
    // Without a duration, the first Hold puts the item straight on the point.
    _share = seconds > 0 ? 0 : 1;
}

void CarryBlend::Hold(Transform& thing, const Transform& point) {
    if (_share < 1) _share = Min(1, _share + Time::Delta() / Max(_seconds, 1e-4f));
    float way = SmoothStep(0, 1, _share);
    thing.SetPose(Lerp(_fromPosition, point.Position(), way), Slerp(_fromRotation, point.Rotation(), way));
}
