#include "game/scaffold/ScaffoldDebris.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/physics/Rigidbody.h"

COMPONENT_CLASS(ScaffoldDebris) {}

namespace {
constexpr float SettleSpeedSq = 0.5625f; // 0.75 m/s
constexpr float SettleDelay = 0.05f;     // seconds
constexpr float TimeToStartFalling = 0.5f;
constexpr float LongestLife = 10;
}

void ScaffoldDebris::Initialize(GameObject* impactEffect) {
    _impactEffect = impactEffect;
    _rb = gameObject.Get<Rigidbody>();
    CallLater(gameObject, LongestLife, [this] { Shatter(); });
}

// The delay matters because all debris is slow at first, too.
void ScaffoldDebris::FixedUpdate() {
    if (_destroyed || !_rb) return;
    if (_rb->Velocity().SqrLength() > SettleSpeedSq) {
        _settleTimer = 0;
        _fell = true;
        return;
    }
    _settleTimer += Time::FixedDelta;
    if (_settleTimer >= (_fell ? SettleDelay : TimeToStartFalling)) Shatter();
}

void ScaffoldDebris::Shatter() {
    if (_destroyed) return;
    _destroyed = true;
    if (_impactEffect) {
        _impactEffect->transform.SetParent(nullptr);
        _impactEffect->SetActive(true);
    }
    Destroy(gameObject);
}
