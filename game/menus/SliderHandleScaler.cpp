#include "game/menus/SliderHandleScaler.h"

#include "engine/ui/controls/Slider.h"

COMPONENT_CLASS(SliderHandleScaler) {
    FIELDS(grabbedScale, tweenDuration);
    type.Requires<Slider>();
}

void SliderHandleScaler::Awake() { _slider = gameObject.Get<Slider>(); }

void SliderHandleScaler::OnPointerDown(PointerEvent&) {
    if (_slider->Interactable()) Scale(grabbedScale, tweenDuration);
}

void SliderHandleScaler::Scale(float scale, float seconds) {
    _scaling.Cancel();
    if (!_slider || !_slider->handle) return; // destroyed first, at the end of the scene
    Transform& handle = _slider->handle->transform;
    if (seconds == 0) return handle.SetLocalScale(Vector3::One() * scale);
    _scaling = StartTween(gameObject, handle.LocalScale().x, scale, seconds,
                          [&handle](float now) { handle.SetLocalScale(Vector3::One() * now); },
                          {.ease = Ease::OutQuad, .realTime = true});
}
