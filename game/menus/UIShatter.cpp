#include "game/menus/UIShatter.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/menus/ButtonCracks.h"
#include "game/menus/ShatterEffect.h"
#include "game/menus/UIParticleBurst.h"

COMPONENT_CLASS(UIShatter) {
    FIELDS(onShatter);
    PRIVATE_FIELDS(hitsToShatter, healDelay, healDuration, shakeDistance, shakeDuration, cracks, dust,
                   crackSound, shatterSound, healSound);
    OPERATION(Reassemble);
    type.Requires<Selectable>();
}

void UIShatter::Awake() { _selectable = gameObject.Get<Selectable>(); }

bool UIShatter::IsUsable() const { return IsActive() && !_isShattered && _selectable->IsUsable(); }

Vector2 UIShatter::Middle() const {
    Vector2 middle = _selectable->rect.GetRect().Center();
    return _selectable->rect.ToScreen(transform.ToWorldPoint({middle.x, middle.y, 0}));
}

// Hits

void UIShatter::OnPointerDown(PointerEvent& event) {
    if (event.button == PointerButton::Left && IsUsable()) Hit(event.position);
}

void UIShatter::OnSubmit(SubmitEvent&) {
    if (IsUsable()) Hit(Middle());
}

void UIShatter::ShatterNow() {
    if (!IsUsable()) return;
    _hits = std::max(_hits, _hitsToShatter - 1);
    Hit(Middle());
}

void UIShatter::Hit(Vector2 pixel) {
    _lastHit = Time::Unscaled();
    UIParticleBurst::Play(*_dust, _selectable->rect, true);
    if (_hits++ == 0) {
        _cracks->pattern = ShardPattern::ForSize(_selectable->rect.Size(), Dice());
        _cracks->hit = _cracks->rect.FromScreen(pixel).value_or(Vector2());
    }
    if (_hits >= _hitsToShatter) return Shatter(pixel);
    SoundFX::Play(_crackSound);
    Crack(float(_hits) / float(_hitsToShatter - 1), 0.15f);
    Shake();
}

void UIShatter::Shatter(Vector2 pixel) {
    _isShattered = true;
    SoundFX::Play(_shatterSound);
    ShatterEffect::Play(_selectable->rect, _cracks->pattern, pixel);
    Crack(0, 0);
    for (Graphic* graphic : gameObject.GetAllInChildren<Graphic>()) {
        if (!graphic->IsEnabled()) continue;
        graphic->SetEnabled(false);
        _hidden.push_back(graphic);
    }
    _selectable->SetInteractable(false);
    onShatter.Raise();
    shattered.Raise();
}

void UIShatter::Reassemble() {
    _hits = 0;
    Crack(0, 0);
    if (!std::exchange(_isShattered, false)) return;
    for (const Ref<Graphic>& graphic : std::exchange(_hidden, {}))
        if (graphic) graphic->SetEnabled(true);
    _selectable->SetInteractable(true);
}

void UIShatter::Update() {
    if (_healDelay <= 0 || _isShattered || _hits == 0 || Time::Unscaled() < _lastHit + double(_healDelay))
        return;
    _hits = 0;
    Crack(0, _healDuration);
    SoundFX::Play(_healSound);
}

// Looks

void UIShatter::Crack(float amount, float seconds) {
    _cracking.Cancel();
    if (seconds == 0)
        _cracks->amount = amount;
    else
        _cracking = StartTween(gameObject, _cracks->amount, amount, seconds,
                               [this](float now) { _cracks->amount = now; },
                               {.ease = Ease::OutQuad, .realTime = true});
}

void UIShatter::Shake() {
    constexpr float Interval = 0.1f; // between changes of direction
    RectTransform& place = _selectable->rect;
    if (!_shaking.IsRunning()) _rest = place.AnchoredPosition();
    _shaking.Cancel();
    Random& dice = Dice();
    _shaking =
        StartTween(gameObject, 1.0f, 0.0f, _shakeDuration,
                   [this, &place, &dice, way = dice.InCircle(), next = Interval](float strength) mutable {
                       next -= Time::UnscaledDelta();
                       if (next <= 0) way = dice.InCircle(), next += Interval;
                       place.SetAnchoredPosition(_rest + way * (_shakeDistance * strength));
                   },
                   {.ease = Ease::OutQuad, .realTime = true});
}
