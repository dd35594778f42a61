#include "game/puzzles/KeypadKey.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/puzzles/Keypad.h"

COMPONENT_CLASS(KeypadKey) {
    FIELDS(digit, clearKey, pressSound, cap, pressDepth, pressDuration, releaseDuration);
}

void KeypadKey::Awake() {
    Super::Awake();
    if (!cap) cap = gameObject;
    _restLocalPos = cap->transform.LocalPosition();
    if (!pressSound) LogError("[KeypadKey] '{}' has no Press Sound", gameObject.name);
}

void KeypadKey::Bind(Keypad& keypad, int index) {
    _keypad = keypad;
    _index = index;
}

bool KeypadKey::CanInteract(PlayerItemHolder& holder) {
    return holder.HasFreeHand() && _keypad && !_keypad->IsUnlocked();
}

void KeypadKey::Interact(PlayerItemHolder&) {
    if (!_keypad) return LogError("[KeypadKey] '{}' isn't listed on any Keypad", gameObject.name);
    _keypad->RequestPress(_index);
}

void KeypadKey::PlayPress() {
    SoundFX::PlayAt(pressSound, transform.Position());
    if (!cap) return;
    CancelTweens(*cap);
    auto move = [cap = cap](Vector3 position) { cap->transform.SetLocalPosition(position); };
    Vector3 pressed = _restLocalPos - cap->transform.LocalRotation().Up() * pressDepth;
    StartTween(*cap, _restLocalPos, pressed, pressDuration, move,
               {.ease = Ease::OutQuad, .done = [=, this] {
                    StartTween(*cap, pressed, _restLocalPos, releaseDuration, move, {.ease = Ease::OutQuad});
                }});
}
