#include "game/computer/ScreenView.h"

#include "engine/objects/Transform.h"
#include "engine/render/Camera.h"
#include "engine/ui/layout/RectTransform.h"

bool IsScreenInView(const RectTransform& screen, float maxDistance) {
    const Camera* eyes = Camera::Main();
    if (!eyes) return true;
    Vector3 way = eyes->transform.Position() - screen.transform.Position();
    if (way.SqrLength() > maxDistance * maxDistance || Dot(way, screen.transform.Forward()) > 0) return false;
    Vector3 corners[4];
    screen.WorldCorners(corners);
    Bounds box{corners[0], corners[0]};
    for (Vector3 corner : corners) box.Encapsulate(corner);
    return eyes->Sees(box);
}
