#include "game/menus/PunchButton.h"

COMPONENT_CLASS(PunchButton) { FIELDS(punchScale, duration); }

void PunchButton::OnPointerDown(PointerEvent&) {
    _punch.Cancel();
    _punch = StartTween(gameObject, 1.0f, 1 - punchScale, duration,
                        [this](float scale) { transform.SetLocalScale(Vector3::One() * scale); },
                        {.ease = Ease::Punch, .realTime = true});
}

void PunchButton::OnDisable() {
    _punch.Cancel();
    transform.SetLocalScale(Vector3::One());
}
