#include "game/tools/Pill.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/tools/PillVisual.h"

DESCRIBE_ENUM(PillEffect, Placebo, Jump, Sprint, SwingSpeed, Luck, Impaired, Acid)

COMPONENT_CLASS(Pill) {}

void Pill::OnServerStart() {
    HeldItem::OnServerStart();
    NOT_BUILT("pills that can be swallowed");
    if (!_effectAssigned) ServerSetEffect(PillEffect(Peer::Current().GetRandom().Int(0, 7)));
}

void Pill::OnClientStart() {
    HeldItem::OnClientStart();
    OnVariantChanged();
}

void Pill::OnVariantChanged() {
    if (auto* visual = gameObject.GetInChildren<PillVisual>(true)) visual->Show(_variant);
}

void Pill::ServerSetEffect(PillEffect effect) {
    SERVER_ONLY();
    _effect = effect;
    _effectAssigned = true;
}

void Pill::ServerSetVariant(int variant) {
    SERVER_ONLY();
    _variant = variant;
}
