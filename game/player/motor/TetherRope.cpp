#include "game/player/motor/TetherRope.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"

COMPONENT_CLASS(TetherRope) {}

int TetherRope::WrapCount() const {
    NOT_BUILT("cords that bend around things");
    return 0;
}
Vector3 TetherRope::GetSwingPivot() const { return transform.Position(); }
float TetherRope::GetRopeLength() const { return 0; }
